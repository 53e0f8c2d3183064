/*
 * Shows a number as text in an Ionic input and turns typed text back into a number or null. Focus
 * on a field that holds 0 selects its text, so that typing replaces the zero.
 */
import { Component, input } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { selectText } from '../core/select-text';
import { TypedField } from './typed-field';

/** Holds a number, or null while it is empty. */
@Component({
  selector: 'app-number-field',
  imports: [IonInput, IonItem],
  template: `
    <ion-item>
      <ion-input
        labelPlacement="stacked"
        type="number"
        inputmode="decimal"
        autocomplete="off"
        [label]="label()"
        [placeholder]="placeholder()"
        [value]="typed()"
        [disabled]="disabled()"
        (focusin)="value() === 0 && selectText($event)"
        (ionInput)="type($any($event.detail.value))"
        (ionBlur)="look(); touch.emit()"
      />
    </ion-item>
  `,
})
export class NumberFieldComponent extends TypedField<number> {
  protected readonly selectText = selectText;
  readonly placeholder = input<string>();

  protected textOf(value: number | null) {
    // With ?? only null becomes empty text; 0 still shows as "0".
    return String(value ?? '');
  }

  protected valueOf(text: string) {
    // Only empty text gives null: "0" is a non-empty string, so a typed zero stays 0.
    return text ? Number(text) : null;
  }
}
