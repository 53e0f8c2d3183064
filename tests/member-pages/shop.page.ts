/*
 * A small app of two pages that puts the member list and page components to work on the products
 * of a shop. The address picks the collection, whose products are queried up to a limit and turned
 * into rows by `row`, and a row links to the product page, which finds its product by the id in
 * the query. The list and the query share `limit`: the list can raise it through the two-way
 * binding, and the query reads it.
 */
import { Component, computed, inject, provideAppInitializer, signal } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { ActivatedRoute, RouteReuseStrategy, provideRouter, withHashLocation } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import type { Data } from '#domain/documents';
import { pageQuery } from '../../app/core/address';
import { provideControlKit } from '../../app/core/control-kit';
import { live } from '../../app/core/live';
import { liveRecord } from '../../app/core/live-copy';
import { ThemeService } from '../../app/core/theme.service';
import { MemberListComponent, type MemberRow } from '../../app/kit/page/member-list.component';
import { MemberPageComponent } from '../../app/kit/page/member-page.component';
import { NavbarComponent } from '../../app/kit/page/navbar.component';
import { DATABASE } from '../../app/platform/hosts';

interface Product extends Data {
  id: string;
}

/** The products of a shop collection, as any member's list is made. */
@Component({
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="name()">
      <app-member-list capitalize [of]="products" [in]="collection" [row]="row" [(limit)]="limit" />
    </app-member-page>
  `,
})
class ProductsPage {
  private readonly database = inject(DATABASE);
  /**
   * Read once, as the page stays with one collection: `IonicRouteStrategy` doesn't reuse a page
   * for another `:id`. The route can't match without the id, hence the `!`.
   */
  private readonly id = inject(ActivatedRoute).snapshot.paramMap.get('id')!;

  /**
   * Starts at ten products. It has to be read inside the function of `products`, or a raised limit
   * couldn't reach the query.
   */
  protected readonly limit = signal(10);
  /**
   * Null stands in until the collection is there, and `name` is null for as long.
   */
  protected readonly collection = live(() => this.database.doc(`collections/collections/collections/${this.id}`), null);
  protected readonly products = live(
    () => this.database.collection<Product>('products').where('collection', '==', this.id).orderBy('index').limit(this.limit()),
    [],
  );
  protected readonly name = computed(() => this.collection() && { name: this.collection()!['name'], icon: 'list' });
  /**
   * An arrow function in a field, so that the template can hand it on as a value. The swipe action
   * leads to the same address as the row itself.
   */
  protected readonly row = (product: Product): MemberRow => ({
    heading: product['title'],
    line: `$${product['price']}`,
    image: product['image'],
    icon: product['icon'],
    link: `/product?id=${product.id}`,
    actions: [{ icon: 'folder', label: 'Keep', link: `/product?id=${product.id}` }],
  });
}

/** What was tapped. */
@Component({
  imports: [MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="{ name: 'Product' }">
      <app-navbar defaultBack="shop/mats" />
      <h1>{{ product()?.['title'] }}</h1>
    </app-member-page>
  `,
})
class ProductPage {
  private readonly database = inject(DATABASE);
  private readonly query = pageQuery();
  /**
   * The id is read inside the function, when the record is asked for. The product can be missing
   * at first, which is why the template uses `?.`.
   */
  protected readonly product = liveRecord(() => this.database.doc(`products/${this.query.get('id')}`));
}

@Component({ selector: 'app-root', imports: [IonApp, IonRouterOutlet], template: '<ion-app><ion-router-outlet /></ion-app>' })
class Shop {}

// The app takes this away itself, with its first page
document.getElementById('start')?.remove();

// The hash location gives addresses such as `#/shop/mats`. The initializer loads the theme before
// the first page is drawn, and a failed start is written to the console of the browser.
bootstrapApplication(Shop, {
  providers: [
    provideControlKit(),
    provideRouter(
      [
        { path: 'shop/:id', component: ProductsPage },
        { path: 'product', component: ProductPage },
      ],
      withHashLocation(),
    ),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    provideAppInitializer(() => inject(ThemeService).loadThemeInInitializer()),
  ],
}).catch((error: unknown) => console.error(error));
