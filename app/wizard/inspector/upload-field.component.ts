/*
 * Form control for a picture: picking one runs the shared upload helper and puts the address it
 * returns into `value`, and clearing sets null.
 */
import { Component, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { addPicture } from '../../kit/media/add-picture';
import { PickerFieldComponent } from '../../kit/picker-field.component';

/** Holds the address of a picture that comes from this device. */
@Component({
  selector: 'app-upload-field',
  imports: [PickerFieldComponent],
  template: `
    <app-picker-field [label]="label()" [filled]="!!value()" (pick)="selectImage()" (clear)="value.set(null)">
      <img [src]="value()" alt="" />
    </app-picker-field>
  `,
  styles: `
    img {
      width: 44px;
      height: 44px;
      border-radius: var(--picture-radius);
      object-fit: cover;
    }
  `,
})
export class UploadFieldComponent implements FormValueControl<string | null> {
  /**
   * Called once while the component is built; what it returns is the function that `selectImage`
   * runs for each pick.
   */
  private readonly addPicture = addPicture();
  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly label = input.required<string>();

  protected async selectImage() {
    const url = await this.addPicture('Wizard', 'wizard');
    // Without an address the earlier picture stays. The field counts as touched either way.
    if (url) this.value.set(url);
    this.touch.emit();
  }
}
