/*
 * Lets staff choose an icon by name, through a form field or through a bare function that other
 * code can await. The field never edits the name as text: a pick opens the selector modal and
 * writes its answer to the value, and a clear sets that to null.
 */
import { Component, inject, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonIcon } from '@ionic/angular/ion-icon';
import { Overlays } from '../platform/overlays/overlays.service';
import { PickerFieldComponent } from './picker-field.component';

/** Has staff choose an icon. Null when they think better of it. */
export async function pickIcon(overlays: Overlays): Promise<string | null> {
  // Loaded at the first pick, so the selector's code stays out of whatever imports the field.
  const { IconSelectorModal } = await import('./icon-selector.modal');
  const { data, role } = await overlays.openModal<object, string>(IconSelectorModal);
  return role === 'set' && data ? data : null;
}

/** Holds the name of an icon. */
@Component({
  selector: 'app-icon-field',
  imports: [IonIcon, PickerFieldComponent],
  template: `
    <app-picker-field [label]="label()" [filled]="!!value()" (pick)="pick()" (clear)="value.set(null); touch.emit()">
      <ion-icon [name]="value()" aria-hidden="true" />
    </app-picker-field>
  `,
  styles: `
    ion-icon {
      font-size: var(--text-24);
    }
  `,
})
export class IconFieldComponent implements FormValueControl<string | null> {
  private readonly overlays = inject(Overlays);
  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly label = input('Icon');

  protected async pick() {
    const name = await pickIcon(this.overlays);
    // Null here means the modal was left without a choice, so the icon that was set stays.
    if (name) this.value.set(name);
    this.touch.emit();
  }
}
