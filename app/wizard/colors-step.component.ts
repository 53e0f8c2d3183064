/*
 * Shows the suggested colors as round buttons and previews the theme that the pressed one gives. A
 * press remembers the color and puts the derived look into the theme service's redefined
 * variables, from which the sample is drawn. From there the choice is either stored by take() or
 * thrown away by leave(). Both go by the same signal, which holds null while no choice is waiting
 * to be saved.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { setupKind, setupLook } from '#domain/quick-themes';
import { readableOn } from '#domain/theme';
import { live } from '../core/live';
import { lookSaver } from '../core/look-saver';
import { ThemeService } from '../core/theme.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import type { PaletteSettings } from '../theme/variables/color-editor.component';
import { ThemeSampleComponent } from '../theme/variables/theme-sample.component';
import type { StepBody } from './step';

/** One colour makes the whole look, which shows at once. */
@Component({
  selector: 'app-colors-step',
  imports: [IonIcon, ThemeSampleComponent],
  template: `
    @if (palette().length) {
      <h2 class="section" id="colors">Select primary color</h2>
      <div class="card" role="group" aria-labelledby="colors">
        @for (color of palette(); track color) {
          <button
            type="button"
            [attr.aria-label]="color"
            [attr.aria-pressed]="color === active()"
            [style.background]="color"
            [style.color]="readableOn(color)"
            (click)="changeColor(color)"
          >
            @if (color === active()) {
              <ion-icon name="checkmark" aria-hidden="true" />
            }
          </button>
        }
      </div>
      <app-theme-sample [variables]="look()" [images]="theme.images()" variable="appprimary" groupId="" />
    }
  `,
  styles: `
    .card {
      display: grid;
      grid-template-columns: repeat(6, 44px);
      justify-content: space-between;
      gap: var(--space-12) 0;
    }
    button {
      display: grid;
      place-items: center;
      height: 44px;
      padding: 0;
      border: 1px solid rgb(0 0 0 / 12%);
      border-radius: 50%;
      font-size: var(--text-24);
      cursor: pointer;
    }
    [aria-pressed='true'] {
      outline: 2px solid var(--ion-text-color);
      outline-offset: 2px;
    }
  `,
})
export class ColorsStepComponent implements StepBody {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly save = lookSaver();
  protected readonly theme = inject(ThemeService);
  protected readonly readableOn = readableOn;
  readonly id = 'them';

  private readonly suggested = live(() => this.database.doc<PaletteSettings>('theme/palette'), undefined);
  /**
   * Empty while the palette loads, which hides the whole step and keeps the two fallback colors
   * from flashing up. The Set drops repeated colors, because the template tracks the buttons by
   * color. The fallback is for a missing list only: a stored empty one stays empty.
   */
  protected readonly palette = computed(() => {
    if (this.suggested.loading()) return [];
    return [...new Set(this.suggested()?.colors ?? ['#333333', '#cccccc'])];
  });
  /**
   * The color pressed but not yet saved. While it is null, the stored primary color carries the
   * checkmark and the button reads "Skip".
   */
  private readonly modcolor = signal<string | null>(null);
  protected readonly active = computed(() => this.modcolor() ?? this.theme.defaults().appprimary);
  /**
   * Redefined variables come last, so an unsaved change wins over the stored default.
   */
  protected readonly look = computed(() => ({ ...this.theme.defaults(), ...this.theme.redefinedVariables() }));
  readonly cta = computed(() => (this.modcolor() ? 'Save' : 'Skip'));

  protected async changeColor(color: string) {
    // Set before the wait, so the checkmark and "Save" appear at once.
    this.modcolor.set(color);
    await this.theme.applyQuickTheme(setupKind, color);
    // Has to follow the quick theme: spread last, the values of setupLook win over what is already
    // redefined under the same keys.
    this.theme.redefinedVariables.update((variables) => ({ ...variables, ...setupLook(this.theme.defaults()) }));
  }

  async take(): Promise<boolean> {
    const saved = await this.feedback.saved(this.save.variables());
    // Cleared only after a successful save, so that a later leave() finds nothing to discard.
    // After a failure the choice stays, and can be saved again or dropped.
    if (saved) this.modcolor.set(null);
    return saved;
  }

  leave() {
    // Without a choice of its own the step leaves the theme's changes alone.
    if (!this.modcolor()) return;
    this.modcolor.set(null);
    this.theme.discardThemeChanges();
  }
}
