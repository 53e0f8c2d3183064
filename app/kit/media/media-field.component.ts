/*
 * Wraps one nullable address in a picker row: a non-empty address makes the row filled, and
 * clearing sets it to null. Picking and clearing both report a touch, so the form learns of the
 * visit either way.
 */
import { Component, inject, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonIcon } from '@ionic/angular/ion-icon';
import { Overlays } from '../../platform/overlays/overlays.service';
import { PickerFieldComponent } from '../picker-field.component';
import { pickMedia } from './pick-media';

/** Holds the address of a picture, a film or a sound from the media library. */
@Component({
  selector: 'app-media-field',
  imports: [IonIcon, PickerFieldComponent],
  template: `
    <app-picker-field [label]="label()" [filled]="!!value()" (pick)="pick()" (clear)="value.set(null); touch.emit()">
      @if (type() === 'image') {
        <img [src]="value()" alt="" />
      } @else {
        <ion-icon [name]="type() === 'video' ? 'film-outline' : 'musical-notes-outline'" aria-hidden="true" />
      }
    </app-picker-field>
  `,
  styles: `
    img {
      width: 56px;
      height: 56px;
      margin-block: var(--space-8);
      border-radius: 8px;
      object-fit: cover;
    }
    ion-icon {
      font-size: var(--text-24);
    }
  `,
})
export class MediaFieldComponent implements FormValueControl<string | null> {
  private readonly overlays = inject(Overlays);
  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly label = input('Image');
  /**
   * Decides both what the picker offers and what stands in the row: the image itself, or an icon
   * for films and sounds.
   */
  readonly type = input<'image' | 'video' | 'audio'>('image');

  protected async pick() {
    const url = await pickMedia(this.overlays, this.type());
    // Leaving the picker without a choice keeps the address that was there; the touch below is
    // still reported.
    if (url) this.value.set(url);
    this.touch.emit();
  }
}
