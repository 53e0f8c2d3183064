/*
 * Lets staff set one colour through modcolor, which the parent shares by two-way binding. The
 * colour field and the palette's buttons both write to that one model, and the swatch and the
 * pressed button follow from it. The segment only decides what stands above the field: the
 * palette, a hint, or the hint with the app's pictures. The palette is fetched once, when the
 * component is made.
 */
import { Component, computed, inject, input, model, signal } from '@angular/core';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { ThemeService } from '../../core/theme.service';
import { ColourFieldComponent } from '../../kit/colour-field.component';
import { DATABASE } from '../../platform/hosts';

/** `theme/palette`: colours that are offered to staff. */
export interface PaletteSettings {
  colors?: string[];
}

/**
 * As const keeps the values as literals, from which colorSelectType takes its type. The template
 * compares with the same words, so a value renamed here must be changed there too.
 */
const views = [
  { value: 'picker', label: 'Picker' },
  { value: 'suggested', label: 'Suggested' },
  { value: 'examples', label: 'Examples' },
] as const;

/** A new colour beside the present one, picked, chosen from suggestions, or taken from the business's own pictures. */
@Component({
  selector: 'app-color-editor',
  imports: [ColourFieldComponent, IonLabel, IonSegment, IonSegmentButton],
  template: `
    <div class="columns">
      <div>
        <h2>Current value</h2>
        @if (current()) {
          <span class="swatch" [style.background]="current()"></span>{{ current() }}
        }
      </div>
      <div>
        <h2>New value</h2>
        @if (modcolor() !== current()) {
          <span class="swatch" [style.background]="modcolor()"></span>{{ modcolor() }}
        }
      </div>
    </div>
    <ion-segment
      scrollable
      aria-label="Where the color comes from"
      [value]="colorSelectType()"
      (ionChange)="colorSelectType.set($any($event.detail.value))"
    >
      @for (view of views; track view.value) {
        <ion-segment-button [value]="view.value">
          <ion-label>{{ view.label }}</ion-label>
        </ion-segment-button>
      }
    </ion-segment>
    @if (colorSelectType() === 'suggested') {
      <div class="palette">
        @for (color of palette(); track color) {
          <button type="button" [attr.aria-pressed]="color === modcolor()" (click)="setColorFromPalette(color)">
            <span class="swatch" [style.background]="color"></span>{{ color }}
          </button>
        }
      </div>
    } @else {
      <p class="muted">
        Press below to launch the color picker.
        @if (colorSelectType() === 'examples') {
          You can use the eyedropper tool to extract colors from your brand images.
        }
      </p>
    }
    @if (colorSelectType() === 'examples') {
      <div class="examples">
        @for (image of examples(); track image) {
          <img [src]="image" alt="" />
        }
      </div>
    }
    <div class="list">
      <app-colour-field label="Color" [value]="modcolor()" (valueChange)="modcolor.set($event ?? '')" />
    </div>
  `,
  styles: `
    .columns {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--space-12);
      min-height: 76px;
    }
    h2 {
      margin: 0 0 var(--space-8);
      font-size: var(--text-14);
    }
    .swatch {
      display: inline-block;
      width: 36px;
      height: 36px;
      margin-inline-end: var(--space-8);
      border: 1px solid var(--ion-border-color);
      border-radius: 50%;
      vertical-align: middle;
    }
    ion-segment {
      margin-block: var(--space-12);
    }
    .palette {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(76px, 1fr));
    }
    .palette button {
      display: grid;
      justify-items: center;
      gap: var(--space-4);
      padding: var(--space-8) 0;
      border: 0;
      background: none;
      color: inherit;
      font: inherit;
      font-size: var(--text-12);
      cursor: pointer;
    }
    .palette .swatch {
      margin: 0;
    }
    [aria-pressed='true'] .swatch {
      outline: 2px solid var(--ion-text-color);
      outline-offset: 2px;
    }
    .examples {
      display: flex;
      gap: var(--space-8);
    }
    img {
      min-width: 0;
      max-height: 120px;
      border: 1px solid #cccccc;
      object-fit: contain;
    }
  `,
})
export class ColorEditorComponent {
  private readonly theme = inject(ThemeService);
  protected readonly views = views;

  /**
   * Compared with modcolor as plain text, so one colour written in two ways, such as #FFF and
   * #ffffff, shows as a new value.
   */
  readonly current = input<string | null>();
  /**
   * Emptying the colour field puts an empty string here, not null, as the model holds text only.
   */
  readonly modcolor = model.required<string>();
  protected readonly colorSelectType = signal<(typeof views)[number]['value']>('picker');
  protected readonly palette = signal<readonly string[]>([]);
  /**
   * Follows the theme's pictures, so a newly set logo appears at once. Those that are not set fall
   * out: with only a sign-in logo the list has one item.
   */
  protected readonly examples = computed(() => {
    const { navbarlogo, inappicon, signinlogo } = this.theme.images();
    return [navbarlogo, inappicon, signinlogo].filter(Boolean);
  });

  constructor() {
    // The injection has to happen during construction. The Set drops repeated colours, because the
    // template tracks the buttons by the colour itself: red, blue, red becomes red, blue. Without
    // settings or colors the Set is empty. A failed read leaves the palette empty with a warning,
    // and the colour field still works.
    inject(DATABASE)
      .doc<PaletteSettings>('theme/palette')
      .get()
      .then(
        (settings) => this.palette.set([...new Set(settings?.colors)]),
        (error: unknown) => console.warn(error),
      );
  }

  protected setColorFromPalette(color: string) {
    this.modcolor.set(color);
  }
}
