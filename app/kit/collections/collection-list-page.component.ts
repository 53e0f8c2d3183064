/*
 * Lists a feature's collections and leads from each to its page, which has one route for all and
 * is steered by query parameters. A live query fills `collections`, and a sorted copy of it goes
 * into `order`, which the rows and the reorder buttons share. `loose` takes the ids of the same
 * records to look for an item outside them; only if there is one does the page end with a row that
 * opens the items of all.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { byIndex } from '#domain/collections';
import { offeredType } from '#domain/library/asset-types';
import { live } from '../../core/live';
import { DATABASE } from '../../platform/hosts';
import { EditorToolsComponent } from '../editor-tools.component';
import { EmptyComponent } from '../empty.component';
import { ListRowComponent } from '../list-row.component';
import { ReorderActionsComponent } from '../reorder-actions.component';
import { reordering } from '../reordering';
import { StaffPageComponent } from '../staff-page.component';
import { COLLECTION_PAGES } from './collection-pages';
import { CollectionRowsComponent } from './collection-rows.component';
import { type RowAction, type Stored, uploadAction } from './row-actions';

/** All collections of a feature, which its page provides with `collectionPages`. */
@Component({
  selector: 'app-collection-list-page',
  imports: [
    CollectionRowsComponent,
    EditorToolsComponent,
    EmptyComponent,
    IonButton,
    IonIcon,
    IonList,
    ListRowComponent,
    ReorderActionsComponent,
    StaffPageComponent,
  ],
  template: `
    <app-staff-page
      [heading]="title"
      [backTo]="pages.backTo ?? '/controls'"
      [changes]="pages.collections.path"
      [help]="pages.help.list"
      [helpId]="pages.help.id + '-collections-helper-modal'"
    >
      <app-reorder-actions actions [reordering]="order" />
      <ion-button actions fill="clear" aria-label="Add" (click)="open('add')">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
      <app-editor-tools slot="fixed" [type]="title.toLowerCase()" [route]="pages.collections.route" />
      @if (order.items().length) {
        <app-collection-rows
          capitalize
          what="collection"
          [order]="order"
          [nameField]="pages.collections.name"
          [line]="line"
          [rowActions]="actions"
          (opened)="open($event.id)"
        />
      } @else {
        <app-empty
          [of]="collections"
          icon="albums-outline"
          [line]="pages.plural + ' that belong together.'"
          button="Add"
          (press)="open('add')"
        />
      }
      @if (loose().length) {
        <ion-list>
          <app-list-row opens [heading]="'All ' + pages.plural.toLowerCase()" line="Some are in no collection." (press)="open()" />
        </ion-list>
      }
    </app-staff-page>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class CollectionListPage {
  private readonly router = inject(Router);
  protected readonly pages = inject(COLLECTION_PAGES);
  protected readonly title = `${this.pages.singular} collections`;

  private readonly database = inject(DATABASE);
  /**
   * The template gives the empty state this whole query and not just its records, so its loading
   * and error states go along.
   */
  protected readonly collections = live(() => this.database.collection<Stored>(this.pages.collections.path), []);
  protected readonly order = reordering(
    this.pages.collections.path,
    computed(() => this.collections().toSorted(byIndex)),
  );
  /** What was installed by itself, or comes from a script, may name no collection of this business. It is still found. */
  protected readonly loose = live(() => {
    // Waits for the ids. With the list still empty, items of every collection would pass for loose
    // ones.
    if (this.collections.loading()) return null;
    const { belongsTo, items } = this.pages;
    const ids = this.collections().map(({ id }) => id);
    // With the ids 'a' and 'b', an item that names 'a' is passed over and one that names 'c' is
    // found. One is enough, as the template only asks whether there are any.
    return this.database
      .collection(items.path)
      .without(...(items.unlisted ?? []))
      .where(belongsTo, 'not-in', ids)
      .limit(1);
  }, []);
  /**
   * An arrow function, because the rows get it as an input and call it without this page as
   * `this`.
   */
  protected readonly line = (collection: Stored) => this.pages.collectionLine?.(collection);
  /**
   * An action at 'beside' has its button only while the rows are being ordered, so that is when
   * Settings is within reach.
   */
  protected readonly actions: RowAction[] = [
    { label: 'Settings', icon: 'pencil', at: 'beside', run: ({ id }) => this.openSettings(id) },
    uploadAction(offeredType(this.pages.collections)),
  ];

  /**
   * Without an id this opens the items of all, with 'add' a new collection. The router drops what
   * is undefined, so `open()` adds neither parameter, while `open('k1', 'edit')` adds
   * collectionId=k1 and mode=edit, which starts that page on its settings.
   */
  protected open(collectionId?: string, mode?: 'edit') {
    return this.router.navigate([this.pages.managerRoute], { queryParams: { ...this.pages.queryParams, collectionId, mode } });
  }

  /**
   * Ordering is on when Settings is pressed, so it is ended before the page is left. The check
   * matters, as `toggle` would otherwise start it.
   */
  private openSettings(id: string) {
    if (this.order.active()) this.order.toggle();
    return this.open(id, 'edit');
  }
}
