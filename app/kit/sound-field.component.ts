/*
 * Shows the chosen key in a picker line and lets `SoundSelectorModal` supply a new one. Clearing
 * sets the value to null without opening anything.
 */
import { Component, inject, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { Overlays } from '../platform/overlays/overlays.service';
import { PickerFieldComponent } from './picker-field.component';

/** Holds the key of one of the app's own sounds. */
@Component({
  selector: 'app-sound-field',
  imports: [PickerFieldComponent],
  template: `
    <app-picker-field [label]="label()" [filled]="!!value()" (pick)="pick()" (clear)="value.set(null); touch.emit()">{{
      value()
    }}</app-picker-field>
  `,
})
export class SoundFieldComponent implements FormValueControl<string | null> {
  private readonly overlays = inject(Overlays);
  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly label = input('Sound');

  protected async pick() {
    const { SoundSelectorModal } = await import('./sound-selector.modal');
    const { data, role } = await this.overlays.openModal<object, string>(SoundSelectorModal);
    // Closing the modal in another way leaves the present value as it is.
    if (role === 'selected' && data) this.value.set(data);
    // Reached however the modal was closed, so the field counts as touched even when nothing was
    // chosen.
    this.touch.emit();
  }
}
