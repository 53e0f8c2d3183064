import { Component, Injector, computed, inject, input, runInInjectionContext } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { byIndex } from '#domain/collections';
import { type AssetName, assetType } from '#domain/library/asset-types';
import { live } from '../core/live';
import { type KeepsOwn, MergeAssetService } from '../core/merge-asset.service';
import { DATABASE } from '../platform/hosts';
import { CollectionRowsComponent } from './collections/collection-rows.component';
import { type RowAction, type Stored, uploadAction } from './collections/row-actions';
import type { Help } from './editor-help.modal';
import { EmptyComponent } from './empty.component';
import { ReorderActionsComponent } from './reorder-actions.component';
import { reordering } from './reordering';
import { StaffPageComponent } from './staff-page.component';

/** Describes a page with the records of one collection, in the order that staff give them. */
export interface OrderedKind {
  heading: string;
  /** What one is called: "relator". */
  what: string;
  /** What belongs there, for who sees none yet. */
  about: string;
  collection: string;
  /** Where one is edited; a new one under "add". */
  route: string;
  backTo: string;
  icon: string;
  help: Help;
  /** What stands below the name of one. */
  line?: (record: Stored) => string;
  /** As what other apps can install one. */
  offered?: AssetName;
  /** The history has nothing of them. */
  untracked?: true;
  /** Staff can duplicate one, and merge two. */
  copied?: boolean;
  keeps?: KeepsOwn;
  /** What staff read that the other one loses in a merge: "price and text", and what becomes of that. */
  replaces?: string;
  lost?: string;
}

@Component({
  selector: 'app-ordered-page',
  imports: [CollectionRowsComponent, EmptyComponent, IonButton, IonIcon, ReorderActionsComponent, StaffPageComponent],
  template: `
    @let its = kind();
    <app-staff-page [heading]="its.heading" [backTo]="its.backTo" [changes]="its.untracked ? null : its.collection" [help]="its.help">
      <ng-container ngProjectAs="[actions]">
        @if (order.items().length > (its.copied ? 0 : 1)) {
          <app-reorder-actions [reordering]="order" />
        }
        <ion-button fill="clear" aria-label="Add" (click)="open('add')">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      </ng-container>
      @if (order.items().length) {
        <app-collection-rows
          capitalize
          nameField="name"
          unnamed="Unnamed"
          [what]="its.what"
          [line]="its.line ?? noLine"
          [order]="order"
          [rowActions]="actions()"
          (opened)="open($event.id)"
        />
      } @else {
        <app-empty button="Add" [line]="its.about" [of]="records" [icon]="its.icon" (press)="open('add')" />
      }
    </app-staff-page>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class OrderedPageComponent {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);
  private readonly merging = inject(MergeAssetService);
  readonly kind = input.required<OrderedKind>();
  /** Only those with this marker, which their editor gets along. */
  readonly marker = input<string | null>(null);
  protected readonly noLine = () => undefined;

  protected readonly records = live(() => {
    const all = this.database.collection<Stored>(this.kind().collection);
    return this.marker() ? all.where('marker', '==', this.marker()) : all;
  }, []);
  protected readonly order = reordering(
    () => this.kind().collection,
    computed(() => this.records().toSorted(byIndex)),
  );

  protected readonly actions = computed((): RowAction[] => {
    const { collection, copied, offered } = this.kind();
    return [
      ...(copied ? this.copying(collection) : []),
      ...(offered ? [runInInjectionContext(this.injector, () => uploadAction(assetType(offered)))] : []),
    ];
  });

  private copying(collection: string): RowAction[] {
    const [path, merge, { keeps, replaces, lost }] = [`${collection}/`, this.merging, this.kind()];
    return [
      { label: 'Duplicate', icon: 'copy', at: 'beside', run: (record) => merge.duplicateItem(record, path, collection, 'name', { keeps }) },
      {
        label: 'Merge',
        icon: 'git-merge',
        at: 'end',
        run: (record) => merge.mergeItem(record, this.order.items(), collection, path, 'name', { keeps, replaces, lost }),
      },
    ];
  }

  protected open(id: string) {
    return this.router.navigate([this.kind().route, id], { queryParams: { marker: this.marker() } });
  }
}
