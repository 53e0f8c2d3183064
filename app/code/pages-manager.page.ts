/*
 * Lists the stored pages in index order, or shows an invitation to write the first one when there
 * are none. The live collection feeds a sorted copy, which goes into the reordering object. The
 * template, the rows and the merge action all read the list from that object, so they work on the
 * same items. Opening and adding go through the router, while duplicating and merging are handed
 * to the merge service.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { byIndex } from '#domain/collections';
import { assetType } from '#domain/library/asset-types';
import { live } from '../core/live';
import { MergeAssetService } from '../core/merge-asset.service';
import { CollectionRowsComponent } from '../kit/collections/collection-rows.component';
import { type RowAction, type Stored, uploadAction } from '../kit/collections/row-actions';
import { EmptyComponent } from '../kit/empty.component';
import { ReorderActionsComponent } from '../kit/reorder-actions.component';
import { reordering } from '../kit/reordering';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { help } from './help';

/** The pages that staff wrote themselves. */
@Component({
  selector: 'app-pages-manager',
  imports: [CollectionRowsComponent, EmptyComponent, IonButton, IonIcon, ReorderActionsComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Code" backTo="/controls" changes="pages" helpId="page-collections-helper-modal" [help]="help">
      <ng-container ngProjectAs="[actions]">
        @if (order.items().length) {
          <app-reorder-actions [reordering]="order" />
        }
        <ion-button id="settings-pop" fill="clear" aria-label="Settings" (click)="openSettings()">
          <ion-icon slot="icon-only" name="settings" aria-hidden="true" />
        </ion-button>
        <ion-button fill="clear" aria-label="Add" (click)="open('add')">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      </ng-container>
      @if (order.items().length) {
        <app-collection-rows
          capitalize
          what="page"
          nameField="title"
          unnamed="No title"
          [order]="order"
          [rowActions]="actions"
          (opened)="open($event.id)"
        />
      } @else {
        <app-empty
          [of]="pages"
          icon="code-slash-outline"
          line="Pages that you write in HTML, with styles and scripts."
          button="Add"
          (press)="open('add')"
        />
      }
    </app-staff-page>
  `,
})
export class PagesManagerPage {
  private readonly database = inject(DATABASE);
  private readonly merging = inject(MergeAssetService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  protected readonly help = help;

  protected readonly pages = live(() => this.database.collection<Stored>('pages'), []);
  /**
   * A page without an index is compared as if it had 99, and a stored 0 stays 0 because ??
   * replaces only null and undefined. toSorted returns a new array; sorting in place would change
   * the one that the signal holds.
   */
  protected readonly order = reordering(
    'pages',
    computed(() => this.pages().toSorted((a, b) => byIndex({ index: a['index'] ?? 99 }, { index: b['index'] ?? 99 }))),
  );
  protected readonly actions: readonly RowAction[] = [
    { label: 'Duplicate', icon: 'duplicate', at: 'beside', run: (page) => this.merging.duplicateItem(page, 'pages/', 'pages', 'title') },
    uploadAction(assetType('page')),
    {
      label: 'Merge',
      icon: 'git-merge',
      at: 'end',
      // The items are read when the action runs, not when this array is built, so the merge gets
      // the list as it stands at that moment.
      run: (page) => this.merging.mergeItem(page, this.order.items(), 'pages', 'pages/', 'title'),
    },
  ];

  /**
   * The last segment is either the id of a page or the word "add", which the buttons for a new
   * page pass.
   */
  protected open(pid: string) {
    return this.router.navigate(['/pages-manager', pid]);
  }

  /**
   * The modal is imported on demand, so its code isn't fetched with this page. Later calls get the
   * module that is already loaded.
   */
  protected async openSettings() {
    const { PageSettingsModal } = await import('./page-settings.modal');
    await this.overlays.openSheet(PageSettingsModal);
  }
}
