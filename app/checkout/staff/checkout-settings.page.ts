/*
 * Shows the checkout settings as one long form, or cut down to a single section when the address
 * has a cst part. The sections come from the rows file and are filtered once. Both the form's
 * rules and the visible rows are derived from what is left, so they cannot disagree. Payment
 * methods and tips are lists and get their own templates; the upload setting appears when no
 * section is named.
 */
import { Component, computed } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { checkoutSettingsPath } from '#domain/checkout';
import { splitPath } from '#domain/paths';
import { pagePath } from '../../core/address';
import { draft } from '../../kit/draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { EntryListComponent } from '../../kit/entry-list.component';
import { type FieldRow, rulesOf } from '../../kit/field-rows';
import { FieldRowsComponent, RowDirective } from '../../kit/field-rows.component';
import { groupChoices } from '../../kit/group-choices';
import { UploadSettingComponent } from '../../kit/upload-setting.component';
import { type Settings, newSettings, paymentMethod, sections, tip } from './checkout-settings.rows';

const { collection, id } = splitPath(checkoutSettingsPath);
const help: Help = { paragraphs: [], lessons: 'checkout' };

/** How the business sells: all of it, or the one section that the address names. */
@Component({
  selector: 'app-checkout-settings',
  imports: [EditorPageComponent, EntryListComponent, FieldRowsComponent, FormField, RowDirective, UploadSettingComponent],
  template: `
    <app-editor-page
      heading="Checkout settings"
      listRoute="/controls/checkout"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: '', saved: 'Saved checkout settings.' }"
    >
      <app-field-rows [rows]="rows()" [form]="form">
        <ng-template appRow="instorePaymentMethods">
          <app-entry-list [of]="paymentMethod" [formField]="form.instorePaymentMethods" />
        </ng-template>
        <ng-template appRow="tipSuggestions">
          <app-entry-list [of]="tip" [formField]="form.tipSuggestions" />
        </ng-template>
      </app-field-rows>
      @if (!section) {
        <app-upload-setting type="checkout_settings" />
      }
    </app-editor-page>
  `,
})
export class CheckoutSettingsPage {
  protected readonly section = pagePath().get('cst');
  protected readonly help = help;
  protected readonly paymentMethod = paymentMethod;
  protected readonly tip = tip;

  /**
   * Has to stand above form, whose initializer reads it. Without a section in the address every
   * one passes; with tips just that one does, and a key that matches none leaves the page without
   * rows.
   */
  private readonly sections = sections(groupChoices()).filter(({ key }) => !this.section || key === this.section);
  protected readonly draft = draft<Settings>({
    collection,
    id: () => id,
    fresh: newSettings,
    changeType: 'checkout-settings',
    settings: true,
    elementIds: true,
  });
  /**
   * Rules are taken from the shown sections alone, so a field that is not on the page gets no rule
   * from its row here.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.sections.flatMap(({ rows }) => rows)));
  /**
   * Flattens the sections into one list, each led by a heading row. For tips that gives two rows:
   * the heading and the list of suggestions.
   */
  protected readonly rows = computed(() =>
    this.sections.flatMap(({ heading, rows }): FieldRow<Settings>[] => [{ label: heading, control: 'heading' }, ...rows]),
  );
}
