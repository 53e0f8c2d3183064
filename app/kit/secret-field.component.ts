/*
 * Edits a key without showing a stored one: for that, `value` holds the marker `secretIsSet`,
 * which the template draws as an empty input with a hint.
 */
import { Component, input, linkedSignal, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { secretIsSet } from '#domain/secrets';

/** Takes a key that nobody can read once it is stored. Left empty, it keeps the stored one. */
@Component({
  selector: 'app-secret-field',
  imports: [IonInput, IonItem],
  template: `
    <ion-item>
      <ion-input
        labelPlacement="stacked"
        type="password"
        autocomplete="new-password"
        [label]="label()"
        [placeholder]="isStored() ? 'Stored. Type a new one to replace it' : placeholder()"
        [value]="value() === secretIsSet ? '' : value()"
        (ionInput)="type($any($event.detail.value))"
        (ionBlur)="touch.emit()"
      />
    </ion-item>
  `,
})
export class SecretFieldComponent implements FormValueControl<string | null> {
  protected readonly secretIsSet = secretIsSet;

  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly label = input.required<string>();
  readonly placeholder = input<string>();

  protected readonly isStored = linkedSignal<string | null, boolean>({
    source: this.value,
    // Once true, this stays true. Typing replaces the marker in `value`, and then only the
    // previous result still tells that a key is stored.
    computation: (value, before) => !!before?.value || value === secretIsSet,
  });

  protected type(text: string | null) {
    // Typing "abc" and deleting it again brings back the marker if a key is stored, otherwise
    // null. Spaces alone count as empty.
    this.value.set(text?.trim() || (this.isStored() ? secretIsSet : null));
  }
}
