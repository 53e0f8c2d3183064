/*
 * Edits one field of a form in the shared element modal, in two stages. While a new draft has no
 * type, the template offers the types as cards; choose() writes the type into the record, which
 * switches the template to a preview and the settings. Both work on the same draft: the settings
 * change the record, and the preview is built anew from it. Typed options and defaults pass
 * through asOptions and asDefault, which turn text into stored values and back.
 */
import { Component, Injector, afterNextRender, computed, inject, input, linkedSignal } from '@angular/core';
import { type FieldTree, FormField as FormFieldDirective } from '@angular/forms/signals';
import { IonIcon } from '@ionic/angular/ion-icon';
import { begun, defaultText, defaultValue } from '#domain/forms/answers';
import { returnConfigurationValueByKey, selectKind, settingOf } from '#domain/forms/fields';
import { type FieldType, type FormField, type FormFieldConfiguration, newSubmission } from '#domain/forms/form';
import { ChoiceFieldComponent } from '../../../kit/choice-field.component';
import type { ElementDraft } from '../../../kit/element-draft';
import { ElementModalComponent } from '../../../kit/element-modal.component';
import { FieldRowsComponent, RowDirective } from '../../../kit/field-rows.component';
import { FormItemComponent } from '../../answering/form-item.component';
import type { FieldKind } from './field-kind';
import { formItemTypes } from './field-types';
import { formChoices } from './form-choices';
import { type TypedAs, TypedFieldComponent, lineByLine } from './typed-field.component';

/** One field of a form. A new one begins with what people answer. */
@Component({
  selector: 'form-item-crud',
  imports: [
    ChoiceFieldComponent,
    ElementModalComponent,
    FieldRowsComponent,
    FormItemComponent,
    FormFieldDirective,
    IonIcon,
    RowDirective,
    TypedFieldComponent,
  ],
  template: `
    @let field = element().record();
    <app-element-modal [element]="$any(element())" [rows]="[]">
      @if (element().isNew && !field.type) {
        <h2 class="section">What do people answer?</h2>
        <div class="types">
          @for (type of types; track type.value) {
            <button type="button" class="card" (click)="choose(type.value)">
              <ion-icon color="primary" [name]="type.icon" aria-hidden="true" />
              {{ type.label }}
            </button>
          }
        </div>
      } @else {
        <h2 class="section">Members see</h2>
        <div [class.list]="!kind().form().displaySlides" inert>
          <app-form-item
            [mode]="kind().form().displaySlides ? 'card_label_top' : 'item_label_left'"
            [showDetail]="kind().form().wrapFieldDescriptions"
            [item]="filling().form!.items[0]!"
            [formSubmission]="filling"
          />
        </div>
        <h2 class="section">Settings</h2>
        <app-field-rows [rows]="kind().rows" [form]="form()">
          <ng-template appRow="configurations" let-settings>
            @if (isDictionary()) {
              <app-choice-field
                label="Form"
                [choices]="forms"
                [value]="settingOf(field, 'form_id')"
                (valueChange)="settings().value.set(withSetting('form_id', $any($event)))"
              />
            } @else {
              <app-typed-field label="Options" placeholder="One on each line" [rows]="3" [as]="asOptions" [formField]="settings" />
            }
          </ng-template>
          <ng-template appRow="value" let-value>
            <app-typed-field label="Default value" [as]="asDefault" [json]="field.type !== 'checkbox_select'" [formField]="value" />
          </ng-template>
          <ng-template appRow="conditionalRequiredValue" let-value>
            <app-choice-field label="Conditional value" [choices]="kind().options(field)" [formField]="value" />
          </ng-template>
        </app-field-rows>
      }
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
    .types {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(96px, 1fr));
      gap: var(--space-8);
    }
    button {
      display: flex;
      flex-direction: column;
      align-items: center;
      justify-content: center;
      gap: var(--space-8);
      min-height: 88px;
      margin: 0;
      padding: var(--space-8);
      border: 0;
      color: inherit;
      font: inherit;
      font-size: var(--text-14);
      cursor: pointer;
    }
    ion-icon {
      font-size: var(--text-24);
    }
  `,
})
export class FormItemCrudModal {
  private readonly injector = inject(Injector);
  readonly element = input.required<ElementDraft<FormField>>();

  protected readonly settingOf = settingOf;
  protected readonly types = formItemTypes;
  protected readonly kind = computed(() => this.element().kind as FieldKind);
  protected readonly form = computed(() => this.element().form as FieldTree<FormField>);

  /**
   * For these two types the configurations row is a choice of form, stored under form_id, in place
   * of typed options.
   */
  protected readonly isDictionary = computed(() => ['map', 'array'].includes(this.element().record().type!));
  protected readonly forms = formChoices();

  /** The field as somebody begins to fill it in. */
  protected readonly filling = linkedSignal(() => {
    const field = this.element().record();
    // A dictionary's default is a string while it can't be read, since asDefault leaves it so. The
    // preview begins with null then, as loose text is no dictionary.
    const value = typeof field.value === 'string' && this.isDictionary() ? null : field.value;
    // The form given to begun() holds this field alone, which is why the template reads items[0].
    // The preview receives the signal itself, and setting that signal leaves the draft's record
    // alone.
    return { ...newSubmission(), form: begun({ ...this.kind().form(), items: [{ ...field, value }] }) };
  });

  /** The first setting with the options' key, line by line. */
  protected readonly asOptions: TypedAs = {
    text: (settings) => lineByLine.text(returnConfigurationValueByKey(this.optionsKey(), settings as FormField['configurations'])),
    // The control is bound to the whole configurations array, so typed lines come back as a new
    // array: “Red, Blue” typed for the kind radio puts ['Red', 'Blue'] under radio_options and
    // leaves the other settings in place.
    value: (text) => this.withSetting(this.optionsKey(), lineByLine.value(text) as string[] | null),
  };

  /** What can't be read stays as it was typed, and keeps the form from being stored. */
  protected readonly asDefault: TypedAs = {
    // A string is shown untouched: it is either the default itself or text that couldn't be read.
    text: (value) => (typeof value === 'string' ? value : String(defaultText({ type: this.element().record().type, value }) ?? '')),
    value: (text) => {
      try {
        return defaultValue({ ...this.element().record(), value: text });
      } catch {
        // Reached by text such as “{” for a map. settled() runs the same conversion on this string
        // later, so it throws there too.
        return text;
      }
    },
  };

  private readonly optionsKey = () => `${selectKind(this.element().record())}_options`;

  protected withSetting(key: string, value: FormFieldConfiguration['value']): FormFieldConfiguration[] {
    const settings = this.element().record().configurations;
    const at = settings.findIndex((setting) => setting.key === key);
    // A new setting goes to the front. An empty value for a key that isn't there changes nothing
    // and returns the same array.
    if (at < 0) return value ? [{ key, value }, ...settings] : settings;
    // A falsy value removes the setting, while an empty list is truthy and stays: a lone comma
    // typed as options stores []. With duplicate keys just the first is changed.
    return value ? settings.with(at, { ...settings[at]!, value }) : settings.toSpliced(at, 1);
  }

  protected choose(type: FieldType) {
    this.element().record.update((field) => ({ ...field, type }));
    // The name control appears once the template has switched to the settings, so focus waits for
    // the next render. The injector is passed because a click handler runs outside an injection
    // context.
    afterNextRender(() => this.form().name().focusBoundControl(), { injector: this.injector });
  }
}
