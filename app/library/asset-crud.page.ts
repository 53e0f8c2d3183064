/*
 * Edits one record of the library on an editor page, with its fields as rows and its data as JSON
 * text. The draft holds the record, and the form, the JSON text and the offer all work on that
 * same signal. The text is a second place where changes can wait, so it has to be kept in the
 * record before anything is saved or installed. From the foot of the page the asset can also be
 * duplicated, put into packages or installed as it stands.
 */
import { Component, computed, inject, input } from '@angular/core';
import { form, readonly, validate } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type AssetMergeField, type PlatformAssetRecord, newAsset, newMergeField, skipGroup } from '#domain/library/assets';
import { AssetLibrary, libraryContent } from '../core/asset-library.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { CodeFieldComponent } from '../kit/code-field.component';
import { draft } from '../kit/draft';
import { EditorPageComponent } from '../kit/editor-page.component';
import { type EditorTab, type ElementKind, choices, rulesOf } from '../kit/field-rows';
import { RowDirective } from '../kit/field-rows.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { notInstalled } from './asset-installer.service';
import { dataText } from './data-text';
import { MutualSkipsComponent } from './mutual-skips.component';
import { offeredRecord } from './offered';
import { SingleInstaller } from './single-installer.service';

type Option = AssetMergeField['options'][number];

/**
 * Options are the innermost list: they are edited within a merge field, which is itself an element
 * of the asset's list.
 */
const optionKind: ElementKind<Option> = {
  name: 'Option',
  fresh: () => ({ name: '', description: '', value: '' }),
  note: ({ value }) => value,
  rows: [
    { label: 'Name', key: 'name', control: 'text', placeholder: 'name' },
    { label: 'Description', key: 'description', control: 'text', placeholder: 'description' },
    { label: 'Value', key: 'value', control: 'text', placeholder: 'value' },
  ],
};

/**
 * The keys are what is stored and the labels what staff read. The prefix "select_" has a meaning
 * of its own: the "Options" row below appears for types that begin with it.
 */
const types = {
  string: 'string',
  boolean: 'boolean',
  number: 'number',
  image: 'image',
  select_radio: 'radio',
  select_checkbox: 'check',
  date: 'date',
};

/** What is asked when the asset is installed. */
const mergeKind: ElementKind<AssetMergeField & Record<string, unknown>> = {
  name: 'Merge',
  fresh: newMergeField as () => AssetMergeField & Record<string, unknown>,
  // Shows, for example, "address.city · radio" for the type select_radio. A part that is still
  // empty is dropped together with its dot.
  note: ({ key, type }) => [key, type && types[type]].filter(Boolean).join(' · '),
  badges: ({ mandatory }) => (mandatory ? [{ text: 'Mandatory', color: 'primary' }] : []),
  rows: [
    { label: 'Name', key: 'name', control: 'text', placeholder: 'name', expected: true, help: 'The question.' },
    { label: 'Description', key: 'description', control: 'textarea' },
    {
      label: 'Key',
      key: 'key',
      control: 'text',
      placeholder: 'key',
      expected: true,
      help: 'Where the answer goes in the data, as "address.city".',
    },
    {
      label: 'Type',
      key: 'type',
      control: 'choice',
      placeholder: 'type',
      expected: true,
      choices: Object.entries(types).map(([value, label]) => ({ value, label })),
    },
    { label: 'Options', key: 'options', control: 'list', of: optionKind, when: ({ type }) => !!type?.startsWith('select_') },
    { label: 'Mandatory', key: 'mandatory', control: 'toggle' },
  ],
};

/**
 * Serves twice: the page draws its rows from it, and the form takes its rules from it. A row that
 * is changed here changes both.
 */
const tabs: readonly EditorTab<PlatformAssetRecord>[] = [
  {
    value: 'asset',
    label: 'Asset',
    rows: [
      { label: 'Name', key: 'name', control: 'text' },
      { label: 'Description', key: 'description', control: 'textarea' },
      {
        label: 'Allow multiples',
        key: 'allowMultiplesUpTo',
        control: 'number',
        // The other methods change one record that is there already, so copies make sense only for
        // "add".
        when: ({ method }) => method === 'add',
        help: 'How many copies somebody may install at once.',
      },
      {
        label: 'Invisible in package',
        key: 'invisibleInPackage',
        control: 'toggle',
        help: 'It is installed with its package, and nobody is asked about it.',
      },
      {
        label: 'Quick product',
        key: 'quickProduct',
        control: 'toggle',
        // Quick products and quick content depend on different types, so at most one of the two
        // toggles shows. Neither does for an asset about which nobody is asked.
        when: ({ type, invisibleInPackage }) => type === 'product' && !invisibleInPackage,
      },
      {
        label: 'Quick content',
        key: 'quickContent',
        control: 'toggle',
        when: ({ type, invisibleInPackage }) => type === 'content' && !invisibleInPackage,
      },
      { label: 'Set-up', control: 'heading' },
      { label: 'Mutual skips', key: 'mutualAssetSkipIds', control: 'own' },
      { label: 'Merges', key: 'mergeFields', control: 'list', of: mergeKind },
      { label: 'Detail', control: 'heading' },
      { label: 'Type', key: 'type', control: 'text' },
      { label: 'ID', key: 'id', control: 'text', when: ({ id }) => id !== null, required: true },
      { label: 'Method', key: 'method', control: 'choice', choices: choices(['add', 'set', 'update']) },
      { label: 'Path', key: 'firestorePath', control: 'text' },
      { label: 'Asset ID', key: 'assetId', control: 'text' },
      { label: 'Set value', key: 'setValue', control: 'text' },
    ],
  },
];

/** Edits one asset of the library: what it installs, and what whoever installs it is asked. */
@Component({
  selector: 'asset-crud',
  imports: [CodeFieldComponent, EditorPageComponent, IonButton, IonFooter, IonIcon, MutualSkipsComponent, RowDirective],
  template: `
    <app-editor-page
      heading="Asset"
      listRoute="/controls/import-assets"
      [asksToDelete]="offered.asksToDelete()"
      [deletable]="offered.isOpen()"
      [beforeSave]="offered.beforeSave"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Saved asset changes', saved: 'Saved asset changes' }"
      [tabs]="tabs"
      [history]="false"
    >
      <ng-template appRow="mutualAssetSkipIds">
        <app-mutual-skips
          [asset]="draft.record()"
          [library]="content.assets()"
          [ids]="draft.record().mutualAssetSkipIds"
          (idsChange)="setSkips($event)"
        />
      </ng-template>
      <h2 class="section">
        Data
        <ion-button
          fill="clear"
          color="medium"
          [attr.aria-label]="data.shown() ? 'Hide the data' : 'Show the data'"
          (click)="data.shown.set(!data.shown())"
        >
          <ion-icon slot="icon-only" [name]="data.shown() ? 'close' : 'code'" aria-hidden="true" />
        </ion-button>
      </h2>
      <!-- Below the screen's end it would draw every line of what came in later -->
      @if (data.shown() && draft.state() !== 'loading') {
        <app-code-field label="Data" language="json" [value]="data.text()" (valueChange)="data.type($event)" />
        <p role="status">{{ data.problem() }}</p>
      }
      @if (draft.state() === 'ready') {
        <ion-footer>
          <div class="foot">
            <div class="others">
              <ion-button fill="outline" (click)="duplicate()">
                <ion-icon slot="start" name="copy" aria-hidden="true" />Duplicate
              </ion-button>
              <ion-button fill="outline" (click)="selectPackage()">
                <ion-icon slot="start" name="list" aria-hidden="true" />Add to package
              </ion-button>
            </div>
            <ion-button expand="block" (click)="install()">
              <ion-icon slot="start" name="cloud-download" aria-hidden="true" />Install
            </ion-button>
          </div>
        </ion-footer>
      }
    </app-editor-page>
  `,
  styles: `
    app-editor-page {
      --page-width: var(--width-reading);
      --code-height: 300px;
    }
    h2 {
      display: flex;
      align-items: center;
      justify-content: space-between;
    }
    /* Each in one line on a phone */
    .foot .others {
      grid-template-columns: auto auto;
    }
    p {
      margin: var(--space-8) 0 0;
      color: var(--ion-color-danger);
      overflow-wrap: anywhere;
    }
  `,
})
export class AssetCrud {
  private readonly feedback = inject(UiFeedbackService);
  private readonly library = inject(AssetLibrary);
  private readonly overlays = inject(Overlays);
  readonly id = input<string>();
  /** Stands behind the id, as ";description=". */
  readonly description = input<string>();
  private readonly router = inject(Router);
  /**
   * Supplies the assets among which mutual skips are chosen, and the packages that selectPackage
   * offers.
   */
  protected readonly content = libraryContent('names');
  private readonly installer = inject(SingleInstaller);
  protected readonly tabs = tabs;

  /**
   * Stands above the data, the form and the offer, because class fields are set from top to bottom
   * and those three read it while they are being set.
   */
  protected readonly draft = draft<PlatformAssetRecord>({
    database: this.library.documents,
    collection: () => this.library.path('assets'),
    id: this.id,
    // A description in the address fills in a new asset. Without one the field starts as null
    // rather than undefined.
    fresh: () => newAsset(new Date(), { description: this.description() ?? null }),
  });
  protected readonly data = dataText(this.draft.record);
  protected readonly form = form(this.draft.record, (path) => {
    rulesOf(tabs)(path);
    // Else each value in it became a field, and the page stood still with a large one
    readonly(path.asset!);
    // The JSON text isn't a field of the form, so its problem is reported by hand. Otherwise the
    // form would count as valid while the text can't be read.
    validate(path, () => {
      const message = this.data.problem();
      return message ? { kind: 'json', message } : null;
    });
  });
  protected readonly offered = offeredRecord(this.draft, this.draft.record);
  /**
   * The spread comes first, so that changed, add and save below replace those of the offer. A
   * change counts whether it is in the record or still in the JSON text.
   */
  protected readonly editor = {
    ...this.offered.editor,
    changed: computed(() => this.draft.changed() || this.data.changed()),
    add: async () => {
      await this.keepData();
      return this.draft.add();
    },
    // The order matters: the text is kept first because it can change the record that the next
    // lines read. A new id ends here with a copy, and only an asset under its old id goes on to
    // have its skips worked out and be saved.
    save: async () => {
      await this.keepData();
      const { id } = this.draft.record();
      if (id !== this.draft.id()) return this.saveAs(id!);
      // Works out the skips from the record as it is about to be stored, so this has to come
      // before the save.
      this.setSkips(skipGroup(this.draft.record(), this.content.assets()));
      return this.draft.save();
    },
  };

  /** Somebody may have put a picture of this app into it. */
  private async keepData() {
    // Has to happen before the record is read, or what was typed as JSON would be missing from the
    // asset that is prepared here.
    this.data.keep();
    const { asset: built } = this.draft.record();
    const asset = await this.library.withFiles('offer', built);
    // The comparison is by identity: the same object means that nothing was replaced, and the
    // record stays untouched. The update starts from the record of this moment, so changes to
    // other fields made during the wait survive.
    if (asset !== built) this.draft.record.update((now) => ({ ...now, asset }));
  }

  /** With another id it is another asset, and the first one stays as it was. */
  private async saveAs(id: string) {
    const other = this.library.collection('assets')!.doc(id);
    // Asked before writing, because the record would otherwise take the place of a different
    // asset.
    if (await other.get()) throw new Error('Another asset has this id.');
    await other.set(this.draft.record());
    // The changes now live under the new id, so this draft lets go of them before the page moves
    // on.
    this.draft.discard();
    await this.router.navigate(['/controls/import-assets', id]);
  }

  /**
   * Replaces the whole list rather than adding to it. Both the skips on the screen and the save
   * come through here.
   */
  protected setSkips(mutualAssetSkipIds: string[]) {
    this.draft.record.update((asset) => ({ ...asset, mutualAssetSkipIds }));
  }

  /** As it stands on the screen, saved or not. */
  protected install() {
    // An unreadable text stops the installation with its message, since the record would lack what
    // the screen shows. Otherwise the text is kept first and the record read afterwards.
    const problem = this.data.problem();
    if (problem) return this.feedback.presentAlert(notInstalled, null, problem);
    this.data.keep();
    return this.installer.import(this.draft.record());
  }

  protected async duplicate() {
    // Stays on the page when the copy couldn't be stored, so that staff can try again from here.
    if (await this.feedback.saved(this.library.duplicateAsset(this.draft.record())))
      await this.router.navigate(['/controls/import-assets']);
  }

  protected async selectPackage() {
    const id = this.draft.id()!;
    // Only packages that may be changed are offered, so one that contains this asset can be absent
    // from the list.
    const own = this.content.packages().filter((one) => this.library.mayChange(one));
    // Sorts a copy, which leaves the shared list as it is. Packages without an industry count as
    // an empty text and come first.
    const packages = own.toSorted((a, b) => (a.industry ?? '').localeCompare(b.industry ?? ''));
    // Boxes start ticked for packages that have the asset already. A package "Starter" for the
    // industry "Cafe" with three assets reads "(Cafe) Starter (3)", and without an industry just
    // "Starter (3)".
    const { data, role } = await this.overlays.ask({
      header: 'Select packages',
      inputs: packages.map(({ id: value, industry, name, assets, ids }) => ({
        type: 'checkbox',
        value: value!,
        checked: ids.includes(id),
        label: `${industry ? `(${industry}) ` : ''}${name} (${assets.length})`,
      })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'To packages (no save)', role: 'packages' },
        { text: 'Save package(s)', role: 'save' },
      ],
    });
    // This way out stores nothing, whatever was ticked. Cancelling or closing the question falls
    // to the next line.
    if (role === 'packages') await this.router.navigate(['/controls/import-packages']);
    if (role !== 'save') return;
    // Takes the ticked ids and also all packages that were offered, because a box that was
    // unticked can be noticed only by comparing the two.
    const saved = this.library.choosePackages(id, data!.values, packages);
    // The writing has begun by now, and the busy sign just covers the wait for it. The toast
    // appears only after a success.
    if (await this.overlays.busy(() => this.feedback.saved(saved))) await this.feedback.presentToast('Saved packages', 1000);
  }
}
