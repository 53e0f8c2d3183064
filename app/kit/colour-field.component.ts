/*
 * Keeps one nullable text in `value` and lets three controls write to it: a text input, the
 * browser's colour picker and a row of theme buttons. Each sets the model directly, so the other
 * two follow through their bindings. Typed text is stored as it stands, even half written; only
 * what the picker shows is converted, by `colour`.
 */
import { Component, computed, inject, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { colorIn, hexOf } from '#domain/colors';
import { ThemeService } from '../core/theme.service';

/** Holds a colour as text. It can be typed as on any website, or picked from the theme's colours of today or all there are. */
@Component({
  selector: 'app-colour-field',
  imports: [IonInput, IonItem],
  template: `
    <ion-item>
      <ion-input
        labelPlacement="stacked"
        placeholder="#3366cc"
        clearInput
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
    <div role="group" [attr.aria-label]="'Theme colors for ' + label()">
      @for (one of ofTheme(); track one.name) {
        <button
          type="button"
          [title]="one.name"
          [attr.aria-label]="one.name"
          [attr.aria-pressed]="one.colour === value()"
          [disabled]="disabled()"
          (click)="value.set(one.colour)"
        >
          <span [style.background]="one.colour"></span>
        </button>
      }
    </div>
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
    div {
      display: flex;
      padding: 0 var(--space-4) var(--space-8);
    }
    button {
      display: grid;
      place-items: center;
      width: 44px;
      height: 44px;
      padding: 0;
      border: 0;
      background: none;
      cursor: pointer;
    }
    span {
      width: 28px;
      height: 28px;
      border: 1px solid var(--ion-border-color);
      border-radius: 50%;
    }
    [aria-pressed='true'] span {
      outline: 2px solid var(--ion-text-color);
      outline-offset: 2px;
    }
  `,
})
export class ColourFieldComponent implements FormValueControl<string | null> {
  /**
   * Null means that no colour is chosen. Emptying the text input gives null too, through `||
   * null`, and the picker is then dimmed.
   */
  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly disabled = input(false);
  readonly label = input('Color');

  private readonly theme = inject(ThemeService).defaults;
  /**
   * A button counts as pressed only if its text equals `value` exactly: with "#3366cc" in the
   * theme, a typed "#3366CC" presses none.
   */
  protected readonly ofTheme = computed(() => {
    const { appprimary, appsecondary, applight, appmedium, appdark } = this.theme();
    const colours = { Primary: appprimary, Secondary: appsecondary, Light: applight, Medium: appmedium, Dark: appdark };
    // An empty array drops the entry: a theme with only `appprimary` and `appdark` set gives two
    // buttons, Primary and Dark.
    return Object.entries(colours).flatMap(([name, colour]) => (colour ? { name, colour } : []));
  });
  protected readonly colour = computed(() => {
    const colour = colorIn(this.value() ?? '');
    // A native colour input needs a "#rrggbb" text. White stands in where no colour can be read,
    // for display only: `value` stays as it was.
    return colour ? hexOf(colour) : '#ffffff';
  });
}
