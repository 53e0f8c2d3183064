/*
 * Edits one configuration of a form field inside the shared element modal. A new draft shows the
 * rows of its kind there, while an existing one shows its key as text. The value below is a choice
 * of forms when the key is form_id and typed text otherwise, read as a comma-separated list for
 * keys that hold lists.
 */
import { Component, computed, input } from '@angular/core';
import { FormField } from '@angular/forms/signals';
import { ChoiceFieldComponent } from '../../../kit/choice-field.component';
import type { ElementDraft } from '../../../kit/element-draft';
import { ElementModalComponent } from '../../../kit/element-modal.component';
import type { Any, FieldRow } from '../../../kit/field-rows';
import { holdsList } from './configuration-keys';
import type { Configuration, ConfigurationKind } from './configuration-kind';
import { formChoices } from './form-choices';
import { type TypedAs, TypedFieldComponent, withCommas } from './typed-field.component';

/**
 * Empty text stays an empty string here, where withCommas turns it into null.
 */
const asTyped: TypedAs = { text: (value) => String(value ?? ''), value: (text) => text };

/** One setting of a field. Its key is chosen once. */
@Component({
  selector: 'form-item-configuration-crud',
  imports: [ChoiceFieldComponent, ElementModalComponent, FormField, TypedFieldComponent],
  template: `
    @let its = element();
    @let key = its.record().key;
    <app-element-modal [element]="$any(its)" [rows]="its.isNew ? its.kind.rows : keyOnly">
      @if (note(); as note) {
        <p class="muted">{{ note }}</p>
      }
      <div class="list">
        @if (key === 'form_id') {
          <app-choice-field label="Form" [choices]="forms" [formField]="$any(its.form.value)" />
        } @else {
          <app-typed-field label="Value" [rows]="3" [as]="holdsList(key) ? withCommas : asTyped" [formField]="$any(its.form.value)" />
        }
      </div>
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
    p {
      margin-inline: var(--space-16);
      overflow-wrap: anywhere;
    }
  `,
})
export class FormItemConfigurationCrudModal {
  readonly element = input.required<ElementDraft<Configuration>>();

  protected readonly asTyped = asTyped;
  protected readonly holdsList = holdsList;
  protected readonly withCommas = withCommas;
  /**
   * The title is read inside the function because the required input has no value yet while fields
   * are being initialised.
   */
  protected readonly keyOnly: readonly FieldRow<Any>[] = [
    { label: 'Key', control: 'reading', text: (setting) => this.element().kind.title!(setting, 0) },
  ];
  protected readonly forms = formChoices();

  /**
   * Looks the chosen key up among the offered ones. A key that isn't there gives undefined and an
   * existing draft gives null, and both hide the paragraph.
   */
  protected readonly note = computed(() => {
    const { record, isNew, kind } = this.element();
    return isNew ? (kind as ConfigurationKind).offered.find(({ keyName }) => keyName === record().key)?.note : null;
  });
}
