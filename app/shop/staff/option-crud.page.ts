/*
 * Edits one product option, or makes a new one that may start with a given group and category. The
 * editor page works on a draft whose add, save and delete are wrapped here. It asks for
 * confirmation first; then add and save tidy the record in place, the draft writes it, and the
 * page is left for /controls. After an addition the new id is also put into the options service,
 * for whoever is waiting for it.
 */
import { Component, inject, input } from '@angular/core';
import { FormField, type FieldTree, form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { type ProductOptionRecord, newProductOption, productOptionsPath } from '#domain/products';
import { pageLeaver } from '../../core/leave-page';
import { ChoiceSheetModal } from '../../kit/choice-sheet.modal';
import { draft } from '../../kit/draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../../kit/field-rows';
import { RowDirective } from '../../kit/field-rows.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ProductOptionsService } from '../product-options.service';

/**
 * " Size " becomes "size" and null becomes empty text. The options service groups by exact text,
 * so without this "Size" and "size" would be two categories.
 */
const tidy = (text: string | null) => (text ?? '').trim().toLowerCase();

const help: Help = {
  heading: 'Option',
  paragraphs: [
    'A category is what members choose from, such as "Size". Its options are what they choose: "Small" and "Large".',
    "A group keeps categories together in your own list of options, such as all that belongs to shirts. Members don't see it.",
    'The price is added to that of the product.',
  ],
  lessons: 'products',
};

/**
 * Rows with the control "own" are drawn by this page's own templates, which are matched by key.
 * The keys of picked must therefore be the same as those of the two rows here.
 */
const tabs: readonly EditorTab<ProductOptionRecord>[] = [
  {
    value: 'option',
    label: 'Option',
    rows: [
      { label: 'Group', key: 'categoryGroup', control: 'own' },
      { label: 'Category', key: 'category', control: 'own' },
      { label: 'Name', key: 'name', control: 'text', expected: true },
      { label: 'Price', key: 'price', control: 'number', placeholder: '0' },
    ],
  },
];

/** Adds, edits and deletes one option, which many products may offer. */
@Component({
  selector: 'option-crud',
  imports: [EditorPageComponent, FormField, IonButton, IonIcon, IonInput, IonItem, RowDirective],
  template: `
    <app-editor-page
      heading="Option"
      listRoute="/controls"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Added option', saved: 'Saved option' }"
      [help]="help"
      [tabs]="tabs"
      [history]="false"
      [beforeSave]="isMeant"
      asksToDelete="Delete option?"
    >
      @for (row of picked; track row.key) {
        <ng-template [appRow]="row.key" let-field>
          <ion-item>
            <ion-input labelPlacement="stacked" [label]="row.label" [formField]="$any(field)" />
            <ion-button slot="end" fill="clear" [attr.aria-label]="'Select existing ' + row.label" (click)="pick(field, row.known())">
              <ion-icon slot="icon-only" name="caret-down-circle-outline" aria-hidden="true" />
            </ion-button>
          </ion-item>
        </ng-template>
      }
    </app-editor-page>
  `,
})
export class OptionCrud {
  private readonly leaveAfter = pageLeaver();
  private readonly options = inject(ProductOptionsService);
  private readonly overlays = inject(Overlays);
  readonly oid = input<string>();
  readonly categoryGroup = input<string>();
  readonly category = input<string>();
  protected readonly help = help;
  protected readonly tabs = tabs;
  /**
   * The signals are stored unread; the template calls known when the button is clicked and so
   * offers what exists by then.
   */
  protected readonly picked = [
    { key: 'categoryGroup', label: 'Group', known: this.options.allCategoryGroups },
    { key: 'category', label: 'Category', known: this.options.allCategories },
  ];

  protected readonly draft = draft<ProductOptionRecord>({
    collection: productOptionsPath,
    id: this.oid,
    // The group and category from the inputs come last, so they replace those of the empty option.
    fresh: () => ({ ...newProductOption(), categoryGroup: this.categoryGroup() ?? '', category: this.category() ?? '' }),
    changeType: 'option',
  });
  protected readonly form = form(this.draft.record, rulesOf(tabs));

  /**
   * Takes over all of the draft and replaces the three writing methods. The page must be given
   * this object, as the draft's own methods would neither tidy nor leave.
   */
  protected readonly editor = {
    ...this.draft,
    add: async () => {
      // Only a new option has its name put in lower case; on saving, the name stays as it was
      // typed. It must happen before the draft writes the record.
      this.tidy(({ name }) => ({ name: tidy(name) }));
      const added = this.draft.add();
      // The id is set within the promise that leaveOnce waits for, so it is in place before the
      // write counts as done. If adding fails, added stays as it was.
      await this.leaveOnce(added.then((id) => this.options.added.set(id)));
      return added;
    },
    save: async () => {
      this.tidy();
      await this.leaveOnce(this.draft.save());
    },
    delete: async () => {
      await this.leaveOnce(this.draft.delete());
    },
  };

  /** Other products may offer it, too. */
  protected readonly isMeant = () => {
    // Deleting has a question of its own, so only two verbs are needed here.
    const verb = this.draft.state() === 'new' ? 'Add' : 'Edit';
    return this.overlays.confirm(verb, `${verb} option?`, verb);
  };

  protected async pick(field: FieldTree<unknown>, known: readonly string[]) {
    // Options without a group or category put an empty text into the known values, which would be
    // a blank choice.
    const choices = known.filter(Boolean).map((value) => ({ value, label: value }));
    // The sheet gets the field's value signal itself, and its answer isn't used here: a choice
    // reaches the form through that signal.
    await this.overlays.openSheet(ChoiceSheetModal, { heading: 'Select existing', choices, chosen: field().value });
  }

  /**
   * What also returns is spread last and so wins over the tidied fields. It is given the option as
   * it was before tidying.
   */
  private tidy(also: (option: ProductOptionRecord) => Partial<ProductOptionRecord> = () => ({})) {
    this.draft.record.update((option) => ({
      ...option,
      categoryGroup: tidy(option.categoryGroup),
      category: tidy(option.category),
      // It is added up wherever the option is chosen
      price: option.price ?? 0,
      ...also(option),
    }));
  }

  /**
   * Turns whatever the write answers into true, as the deletion and the save give nothing that
   * could tell success. A rejected write stays rejected and never becomes true.
   */
  private leaveOnce = (write: Promise<unknown>) =>
    this.leaveAfter(
      write.then(() => true),
      '/controls',
    );
}
