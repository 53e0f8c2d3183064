/*
 * Mounts a page with one form that can be filled in or read. A single submission signal holds the
 * answers: the answering components receive the signal itself, while the reading components
 * receive the form inside it. Turning over therefore shows what was just answered, without saving
 * anything. The layout comes from the address, and fields whose condition is not met are left out
 * in both views.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { begun } from '#domain/forms/answers';
import { type FormField, type FormSubmissionRecord, newField, newForm, newSubmission } from '#domain/forms/form';
import { FormDataComponent } from '../../app/forms/answering/form-data.component';
import { type FieldMode, FormItemComponent } from '../../app/forms/answering/form-item.component';
import { FormService } from '../../app/forms/form.service';
import { startEditor } from '../editors/start-editor';

/**
 * Derives the id from the name, so "Any injury" becomes "any-injury", and conditions elsewhere in
 * the list must use that form. Settings become a list of key and value pairs. `more` can override
 * the defaults, the name and the type, but not the configurations, which come last.
 */
const field = (name: string, type: FormField['type'], settings: Record<string, string | string[]> = {}, more: Partial<FormField> = {}) => ({
  ...newField(name.toLowerCase().replaceAll(' ', '-')),
  name,
  type,
  ...more,
  configurations: Object.entries(settings).map(([key, value]) => ({ key, value })),
});

/**
 * Several settings pair up by position, such as the ids "s" and "l" with small and large. The
 * picker's flat lists name a column and then its options, so Front stands for F and Right for R.
 * Doctor and Children need a stored form with the id "person".
 */
const items = [
  field(
    'Full name',
    'input_text',
    {},
    { required: true, explanation: 'As in your <b>passport</b>.', description: 'As your friends call you' },
  ),
  field('Guests', 'input_number', { incriment_only: 'yes', incriment_up_button: 'yes', incriment_down_button: 'yes' }),
  field('Age', 'input_number'),
  field('Story', 'text_area', { autoGrow: 'yes' }),
  field('Photo', 'image'),
  field('Certificate', 'file'),
  field('Energy', 'range', { min: '0', max: '10' }),
  field('Home', 'location', { omit_gps: 'yes' }),
  field('Size', 'radio_select', { radio_options: ['small', 'large'], radio_options_ids: ['s', 'l'] }),
  field('Colour', 'radio_select', { select_display: 'inline', radio_options: ['red', 'blue'], radio_options_icons: ['heart', ''] }),
  field('Sports', 'checkbox_select', {
    select_display: 'modal',
    checkbox_options: ['yoga', 'boxing', 'rowing'],
    select_modal_searchable: 'yes',
    select_modal_filter_options: 'ing,yoga',
  }),
  field('Birthday', 'date'),
  field('Any injury', 'toggle'),
  field('Injury', 'input_text', {}, { conditionalItemId: 'any-injury', conditionalOperator: 'equals', conditionalRequiredValue: true }),
  field('Signature', 'signature', {}, { reviewToRespondMarkdown: 'I train at my own risk.', required: true }),
  field('Doctor', 'map', { form_id: 'person', map_heading_key: 'Called' }),
  field('Children', 'array', { form_id: 'person', map_heading_key: 'Called' }),
  field('Seat', 'picker', { column_name: 'row,seat', column_options: 'row,Front,Back,seat,Left,Right', column_value: 'row,F,B,seat,L,R' }),
];

/** A form with every kind of field, in the layout that the address names; for tests only. */
@Component({
  selector: 'all-fields',
  host: { class: 'ion-page' },
  imports: [FormDataComponent, FormItemComponent, IonContent],
  template: `
    <ion-content>
      <div class="page form" [class.list]="mode === 'item_label_left'">
        @for (field of shown(); track field.id) {
          @if (reading()) {
            <app-form-data [form]="submission().form!" [itemId]="field.id" />
          } @else {
            <app-form-item showDetail [mode]="mode" [item]="field" [formSubmission]="submission" />
          }
        }
        <button (click)="reading.set(!reading())">Turn over</button>
      </div>
    </ion-content>
  `,
})
class AllFields {
  private readonly forms = inject(FormService);
  protected readonly mode = (new URLSearchParams(location.search).get('mode') ?? 'card_label_left') as FieldMode;
  /**
   * `begun` prepares the form for answering before any component sees it.
   */
  protected readonly submission = signal<FormSubmissionRecord>({
    ...newSubmission(),
    form: begun({ ...newForm(), name: 'Joining', items }),
  });
  protected readonly reading = signal(false);
  /**
   * Takes the items from the submission and not from the constant above, since the condition
   * depends on current answers: switching on "Any injury" makes Injury appear.
   */
  protected readonly shown = computed(() => {
    const items = this.submission().form?.items ?? [];
    return items.filter((field) => this.forms.displayForConditionalCheck(field, items));
  });
}

startEditor(AllFields);
