/*
 * Lists products for a member: those of one collection when an id is set, otherwise all that the
 * shop has. One of two live queries is chosen by the id; its value, loading and error are merged
 * into a single signal, which goes through asMet to the member list. Each product then becomes a
 * row, and the template adds the price line below it. A change of id switches heading, query and
 * links together, since all of them read the same input.
 */
import { Component, computed, inject, input } from '@angular/core';
import { features } from '#domain/collections';
import {
  type ProductCollectionRecord,
  type ProductRecord,
  isOnlyShown,
  isSwitchedOff,
  markdownPercent,
  priceWith,
  productsPath,
} from '#domain/products';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { ProductService } from '../product.service';

/** The products of a collection, or all of them. */
@Component({
  selector: 'products-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="collections" />
      <app-member-list capitalize none="What you can buy appears here." from="products" [of]="menu" [in]="collection" [row]="row">
        <ng-template let-product>
          <p>
            @if (product.showMarkdownAsPercentage && product.preMarkdownPrice) {
              approx. {{ markdownPercent(product) }}% off {{ money(product.preMarkdownPrice) }}
            } @else if (price(product, []) || !isOnlyShown(product)) {
              {{ money(price(product, [])) }}
              @if (product.preMarkdownPrice) {
                : <s>{{ money(product.preMarkdownPrice) }}</s>
              }
            }
          </p>
        </ng-template>
      </app-member-list>
    </app-member-page>
  `,
})
export class ProductsIndex {
  protected readonly money = moneyWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  readonly id = input<string>();

  protected readonly name = collectionName('products', this.id, { name: 'Products', icon: 'list' });
  protected readonly collection = live(() =>
    this.id() ? this.database.doc<ProductCollectionRecord>(`${features.products.collections.path}/${this.id()}`) : null,
  );
  /**
   * Ordered by index like the full list, so products keep their relative order in both views.
   * Without an id there is no query here, as source then turns to the shared list.
   */
  private readonly its = live(() => {
    const products = this.database.collection<ProductRecord>(productsPath).orderBy('index');
    return this.id() ? products.where('collection', '==', this.id()) : null;
  }, []);
  private readonly all = inject(ProductService).products;
  /**
   * Returns the signal itself, not its value, so that value, loading and error below are read from
   * the same query.
   */
  private readonly source = () => (this.id() ? this.its : this.all);
  protected readonly menu = asMet('products').all(
    Object.assign(
      computed(() => this.source()()),
      { loading: computed(() => this.source().loading()), error: computed(() => this.source().error()) },
    ),
  );

  protected readonly markdownPercent = markdownPercent;
  protected readonly isOnlyShown = isOnlyShown;
  protected readonly price = priceWith;
  /**
   * An arrow function, as the list calls it without this page as its receiver. With id "a" and
   * product "b" the link is /collections/a/b, without an id /products/b.
   */
  protected readonly row = (product: ProductRecord): MemberRow => ({
    heading: product.title,
    image: product.imageUrls[0],
    icon: product.icon,
    look: isSwitchedOff(product, this.auth.getCurrentActiveLocationLid()) ? 'faded' : null,
    link: this.id() ? `/collections/${this.id()}/${product.id}` : `/products/${product.id}`,
  });
}
