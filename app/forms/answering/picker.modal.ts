/*
 * Turns the one string that a picker field holds into a position for each wheel, and back again.
 * The value is split at its spaces on the way in, each turned wheel replaces its own part, and
 * Confirm joins the parts with spaces. The field itself isn't touched here: whoever opened the
 * sheet gets the joined string and answers with it.
 */
import { Component, afterNextRender, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonPicker } from '@ionic/angular/ion-picker';
import { IonPickerColumn } from '@ionic/angular/ion-picker-column';
import { IonPickerColumnOption } from '@ionic/angular/ion-picker-column-option';
import { pickerColumns } from '#domain/forms/fields';
import type { FormField } from '#domain/forms/form';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';

/** One wheel for each column. Closes with the chosen values under the role "save". */
@Component({
  selector: 'app-picker-modal',
  imports: [IonButton, IonPicker, IonPickerColumn, IonPickerColumnOption, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="item().name ?? ''">
      <ion-button end strong (click)="overlays.closeModal(chosen().join(' '), 'save')">Confirm</ion-button>
    </app-modal-header>
    <ion-picker>
      @for (column of pickerColumns(); track $index) {
        <ion-picker-column
          [attr.aria-label]="settled() ? column.name : null"
          [value]="chosen()[$index]"
          (ionChange)="choose($index, $event.detail.value)"
        >
          @for (option of column.options; track $index) {
            <ion-picker-column-option [value]="option.value">{{ option.text }}</ion-picker-column-option>
          }
        </ion-picker-column>
      }
    </ion-picker>
  `,
  styles: `
    ion-picker {
      margin-bottom: var(--space-24);
    }
  `,
})
export class PickerModal {
  protected readonly overlays = inject(Overlays);
  readonly item = input.required<FormField>();
  protected readonly pickerColumns = computed(() => pickerColumns(this.item()));
  /** A wheel takes no name while it is being set up. */
  protected readonly settled = signal(false);
  /** A wheel always stands at one of its options. */
  protected readonly chosen = linkedSignal(() => {
    // Parts and columns are matched by position: "7 pm" puts the first wheel at "7" and the second
    // at "pm". A part that is missing or matches no option gives the first option of its column,
    // and a column without options gives ''.
    const before = String(this.item().value ?? '').split(' ');
    return this.pickerColumns().map(({ options }, at) => (options.find(({ value }) => value === before[at]) ?? options[0])?.value ?? '');
  });

  constructor() {
    // The template binds the names of the wheels only from here on, 100 ms after the first render.
    afterNextRender(() => setTimeout(() => this.settled.set(true), 100));
  }

  protected choose(column: number, value: unknown) {
    // `with` gives a new array, which the signal needs to notice the change. The other wheels keep
    // their parts.
    this.chosen.update((all) => all.with(column, String(value)));
  }
}
