import { Component, computed, input } from '@angular/core';
import { FieldTree, FormField } from '@angular/forms/signals';
import { IonInput, IonItem, IonList, IonNote, IonTextarea, IonToggle } from '@ionic/angular';
import type { Data } from '#domain/documents';
import { FieldRow, fieldAt } from './field-rows';

/** Draws the lines of an editor over a form. */
@Component({
  selector: 'app-field-rows',
  imports: [FormField, IonInput, IonItem, IonList, IonNote, IonTextarea, IonToggle],
  template: `
    <ion-list>
      @for (row of shown(); track row.key + row.label) {
        @let field = $any(fieldAt(form(), row.key));
        <ion-item>
          @switch (row.control) {
            @case ('toggle') {
              <ion-toggle [formField]="field">{{ row.label }}</ion-toggle>
            }
            @case ('textarea') {
              <ion-textarea labelPlacement="stacked" autoGrow [label]="row.label" [placeholder]="row.placeholder" [formField]="field" />
            }
            @case ('text') {
              <ion-input labelPlacement="stacked" [label]="row.label" [placeholder]="row.placeholder" [formField]="field" />
            }
          }
        </ion-item>
        @if (row.help) {
          <ion-note>{{ row.help }}</ion-note>
        }
      }
    </ion-list>
  `,
})
export class FieldRowsComponent<T extends Data> {
  readonly rows = input.required<readonly FieldRow<T>[]>();
  readonly form = input.required<FieldTree<T>>();

  protected readonly fieldAt = (form: FieldTree<T>, key: string) => fieldAt(form as unknown as FieldTree<Data>, key);
  protected readonly shown = computed(() => {
    const record = this.form()().value();
    return this.rows().filter(({ when }) => !when || when(record as T));
  });
}
