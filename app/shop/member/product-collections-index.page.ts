/*
 * Lists the shop's collections, each as a link to its own page. The records come from
 * MenusService, the theme's defaults choose between grid and reading width, and a mapping function
 * turns each record into a row for the shared list component.
 */
import { Component, computed, inject } from '@angular/core';
import type { ProductCollectionRecord } from '#domain/products';
import { ThemeService } from '../../core/theme.service';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { MenusService } from '../menus.service';

/** The front of the shop. */
@Component({
  selector: 'product-collections-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [width]="grid() ? 'grid' : 'reading'" [named]="{ name: 'Collections', icon: 'list-circle' }">
      <app-member-list capitalize none="What you can buy appears here." [grid]="grid()" [of]="collections" [row]="row" />
    </app-member-page>
  `,
})
export class ProductCollectionsIndex {
  private readonly theme = inject(ThemeService);
  protected readonly collections = inject(MenusService).allMenus;
  /**
   * Any other setting, or none, gives the plain list.
   */
  protected readonly grid = computed(() => this.theme.defaults().selectproductcollectiondisplay === 'grid');

  /**
   * The template hands over the function itself, and the list calls it per record. A missing name
   * becomes an empty heading.
   */
  protected readonly row = ({ id, name, description, photo, icon }: ProductCollectionRecord): MemberRow => ({
    heading: name ?? '',
    line: description,
    image: photo,
    icon,
    link: `/collections/${id}`,
  });
}
