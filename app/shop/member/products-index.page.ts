import { Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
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
      <app-member-list capitalize [of]="menu" [in]="collection" [row]="row">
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
  private readonly menuId = inject(ActivatedRoute).snapshot.paramMap.get('id');

  protected readonly name = collectionName('products', this.menuId, { name: 'Products', icon: 'list' });
  protected readonly collection = live(() =>
    this.menuId ? this.database.doc<ProductCollectionRecord>(`${features.products.collections.path}/${this.menuId}`) : null,
  );
  protected readonly menu = this.menuId
    ? live(() => this.database.collection<ProductRecord>(productsPath).where('collection', '==', this.menuId).orderBy('index'), [])
    : inject(ProductService).products;

  protected readonly markdownPercent = markdownPercent;
  protected readonly isOnlyShown = isOnlyShown;
  protected readonly price = priceWith;
  protected readonly row = (product: ProductRecord): MemberRow => ({
    heading: product.title,
    image: product.imageUrls[0],
    icon: product.icon,
    look: isSwitchedOff(product, this.auth.getCurrentActiveLocationLid()) ? 'faded' : null,
    link: this.menuId ? `/collections/${this.menuId}/${product.id}` : `/products/${product.id}`,
  });
}
