/*
 * Edits a package as a draft whose record holds both the fields and the ordered ids of its assets.
 * The rows are derived from those ids, and adding, moving, removing and duplicating an asset write
 * back through `setIds`. Adding and duplicating save at once, while moving and removing only
 * change the draft. The page is given the draft as wrapped by `offeredRecord`, which also decides
 * whether the actions on assets are shown.
 */
import { Component, computed, inject, input, signal, viewChild } from '@angular/core';
import { form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type PlatformAssetRecord, type PlatformPackageRecord, newPackage } from '#domain/library/assets';
import { AssetLibrary, libraryContent } from '../core/asset-library.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { CollectionRowsComponent } from '../kit/collections/collection-rows.component';
import type { RowAction, Stored } from '../kit/collections/row-actions';
import { draft } from '../kit/draft';
import { EditorPageComponent } from '../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../kit/field-rows';
import { ReorderActionsComponent } from '../kit/reorder-actions.component';
import { moved } from '../kit/reorder-list.component';
import type { Reordering } from '../kit/reordering';
import { Overlays } from '../platform/overlays/overlays.service';
import { AssetInstaller } from './asset-installer.service';
import { offeredRecord } from './offered';
import { kindOfAsset, pickAssets } from './pick-assets';

/**
 * These rows give both the fields on the page and the rules of the form. The ids have no row here,
 * as they are edited in the list of assets below the fields.
 */
const tabs: readonly EditorTab<PlatformPackageRecord>[] = [
  {
    value: 'package',
    label: 'Package',
    rows: [
      { label: 'Name', key: 'name', control: 'text' },
      { label: 'Description', key: 'description', control: 'textarea' },
      { label: 'Type', key: 'type', control: 'text' },
      { label: 'Icon', key: 'icon', control: 'icon' },
      {
        label: 'Industry',
        key: 'industry',
        control: 'text',
        help: 'Businesses of this trade are offered it. After a blank comes the name of an icon: "Yoga body".',
      },
    ],
  },
];

/** Edits one package: what is in it, and in which order it is installed. */
@Component({
  selector: 'package-crud',
  imports: [CollectionRowsComponent, EditorPageComponent, IonButton, IonFooter, IonIcon, ReorderActionsComponent],
  template: `
    <app-editor-page
      #page
      heading="Package"
      listRoute="/controls/import-packages"
      [asksToDelete]="offered.asksToDelete()"
      [deletable]="offered.isOpen()"
      [beforeSave]="offered.beforeSave"
      [draft]="offered.editor"
      [form]="form"
      [texts]="{ added: 'Saved package', saved: 'Saved package' }"
      [tabs]="tabs"
      [history]="false"
    >
      <h2 class="section">
        Assets
        <span>
          @if (offered.isOpen()) {
            @if (order.items().length) {
              <app-reorder-actions [reordering]="order" />
            }
            <ion-button fill="clear" aria-label="Add assets" (click)="addAsset()">
              <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
            </ion-button>
          }
        </span>
      </h2>
      @if (order.items().length) {
        <app-collection-rows
          nameField="name"
          what="asset"
          [unnamed]="content.loading() || content.error() ? '' : 'Not in the library any more'"
          [line]="line"
          [order]="order"
          [rowActions]="offered.isOpen() ? actions : []"
          (opened)="toAsset($event.id)"
        />
      } @else {
        <p class="card muted">None</p>
      }
      @if (draft.state() === 'ready') {
        <ion-footer>
          <div class="foot shared">
            <ion-button fill="outline" (click)="duplicate()"><ion-icon slot="start" name="copy" aria-hidden="true" />Duplicate</ion-button>
            <ion-button (click)="installer.importPackage(draft.record())">
              <ion-icon slot="start" name="cloud-download" aria-hidden="true" />Import
            </ion-button>
          </div>
        </ion-footer>
      }
    </app-editor-page>
  `,
  styles: `
    h2 {
      display: flex;
      align-items: center;
      justify-content: space-between;
    }
    span {
      display: flex;
    }
  `,
})
export class PackageCrud {
  private readonly feedback = inject(UiFeedbackService);
  private readonly library = inject(AssetLibrary);
  private readonly overlays = inject(Overlays);
  readonly id = input<string>();
  private readonly router = inject(Router);
  /**
   * Can be read only once the view is there, so it is called inside methods and never while the
   * fields are set up.
   */
  private readonly page = viewChild.required(EditorPageComponent);
  protected readonly content = libraryContent('names');
  protected readonly installer = inject(AssetInstaller);
  protected readonly tabs = tabs;

  /**
   * The fields below build on this one, so it has to stand before them.
   */
  protected readonly draft = draft<PlatformPackageRecord>({
    database: this.library.documents,
    collection: () => this.library.path('packages'),
    // Read through a function, because the input has no value yet while the class is being set up.
    id: () => this.id(),
    fresh: newPackage,
  });
  /**
   * The form works on the record of the draft itself, so typed fields and changed ids end up in
   * the same record.
   */
  protected readonly form = form(this.draft.record, rulesOf(tabs));
  /**
   * The page gets `offered.editor`, with the state for a library that is away. The footer asks the
   * draft itself, and so shows only when the record is really there.
   */
  protected readonly offered = offeredRecord(this.draft, this.draft.record);

  private readonly ids = computed(() => this.draft.record().ids);
  private readonly arranging = signal(false);
  /** The order is a part of the package, and saved with it. */
  protected readonly order: Reordering<Stored> = {
    items: computed(() => this.ids().map((id) => (this.content.returnAsset(id) ?? { id }) as Stored)),
    active: this.arranging,
    changed: signal(false),
    // Turns the arranging of rows on or off, without touching the order.
    toggle: () => this.arranging.update((on) => !on),
    // `moved` works out the new order from the current ids, and the rows follow from the record.
    move: (step) => this.setIds(moved(this.ids(), step)),
    save: () => this.page().save(),
  };
  protected readonly actions: readonly RowAction[] = [
    // A second one of a record would only take the place of the first
    {
      label: 'Duplicate',
      icon: 'copy-outline',
      at: 'beside',
      // A row whose asset is gone has only an id and no method, so it passes this test;
      // duplicating it then ends in the error thrown below.
      when: ({ method }) => method !== 'add',
      run: ({ id }) => this.duplicateAsset(id),
    },
    { label: 'Remove', icon: 'trash-outline', at: 'beside', run: ({ id }) => this.setIds(this.ids().filter((other) => other !== id)) },
  ];
  /**
   * Joins what applies: with a limit of 3 and the invisible mark, the kind is followed by "up to 3
   * · invisible in package". A limit of 1 or none adds nothing, and empty notes are filtered out
   * so that no stray dot is left.
   */
  protected readonly line = (asset: Stored) => {
    const { allowMultiplesUpTo: most, invisibleInPackage } = asset as unknown as PlatformAssetRecord;
    const notes = [kindOfAsset(asset as never), most! > 1 && `up to ${most}`, invisibleInPackage && 'invisible in package'];
    return notes.filter(Boolean).join(' · ');
  };

  private setIds(ids: string[]) {
    // Puts a new record in place of the old one and keeps its other fields, including edits not
    // saved yet.
    this.draft.record.update((one) => ({ ...one, ids }));
  }

  protected async addAsset() {
    // The ids already in the package are passed along, since the picks are appended below as they
    // come.
    const picked = await pickAssets(this.overlays, 'Select asset', this.content.assets(), this.ids());
    // Closing without a pick leaves the draft alone and saves nothing.
    if (!picked.length) return;
    this.setIds([...this.ids(), ...picked]);
    await this.page().save();
  }

  /** The copy stands behind the first one. */
  private async duplicateAsset(id: string) {
    // The order matters: the asset is copied in the library first, and only then does its id enter
    // the package, so a failed copy leaves the package as it was. With a, b in the package, a copy
    // c of a gives a, c, b. The draft is then saved with the new order.
    const copied = async () => {
      const asset = await this.library.collection<PlatformAssetRecord>('assets')!.doc(id).get();
      if (!asset) throw new Error('It is not in the library any more.');
      const copy = await this.library.duplicateAsset(asset);
      this.setIds(this.ids().toSpliced(this.ids().indexOf(id) + 1, 0, copy));
      await this.draft.save();
    };
    // The steps run as one promise, so that a missing asset, a failed copy and a failed save all
    // reach the feedback in the same way.
    await this.feedback.saved(copied());
  }

  protected async duplicate() {
    // The copy is made of the record as it stands in the draft, with edits not saved yet. Only
    // when that succeeds does the page go to the list; otherwise staff stay here with their draft.
    if (await this.feedback.saved(this.library.duplicatePackage(this.draft.record())))
      await this.router.navigate(['/controls/import-packages']);
  }

  protected toAsset(id: string) {
    return this.router.navigate(['/controls/import-assets', id]);
  }
}
