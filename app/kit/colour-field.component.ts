import { Component, computed, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { TinyColor } from '@ctrl/tinycolor';

/** Holds a colour as text. It can be typed as on any website, or picked from the device's own colours. */
@Component({
  selector: 'app-colour-field',
  imports: [IonInput, IonItem],
  template: `
    <ion-item>
      <ion-input
        labelPlacement="stacked"
        placeholder="#3366cc"
        [label]="label()"
        [value]="value()"
        [disabled]="disabled()"
        (ionInput)="value.set($any($event.detail.value) || null)"
        (ionBlur)="touch.emit()"
      />
      <input
        slot="end"
        type="color"
        [attr.aria-label]="'Pick ' + label()"
        [value]="colour()"
        [class.none]="!value()"
        [disabled]="disabled()"
        (input)="value.set($any($event.target).value)"
        (blur)="touch.emit()"
      />
    </ion-item>
  `,
  styles: `
    input {
      width: 44px;
      height: 44px;
      padding: 4px;
      border: 0;
      background: none;
      cursor: pointer;
    }
    input::-webkit-color-swatch {
      border: 1px solid var(--ion-border-color);
      border-radius: var(--picture-radius);
    }
    .none {
      opacity: 0.4;
    }
  `,
})
export class ColourFieldComponent implements FormValueControl<string | null> {
  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly disabled = input(false);
  readonly label = input('Color');

  protected readonly colour = computed(() => {
    const colour = new TinyColor(this.value() ?? '#ffffff');
    return colour.isValid ? colour.toHexString() : '#ffffff';
  });
}
