/*
 * Draws one of two Ionic buttons, a wide one or one that floats in the corner, but listens on the
 * host element around it, to which clicks bubble up. While the button is disabled the host itself
 * takes the focus, and Enter on it emits. An enabled button turns Enter into a click by itself, so
 * handling the key there too would emit twice.
 */
import { Component, booleanAttribute, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';

export interface FormCta {
  icon: string;
  text: string;
  color: string;
  /**
   * Greys the button out without silencing it, so whoever handles press has to check again.
   */
  disabled: boolean;
}

/** The button that sends a form. A disabled one can be pressed, by key as well: whoever wonders is told why. */
@Component({
  selector: 'app-form-cta',
  host: {
    '(click)': 'press.emit()',
    // What gives false here keeps the key from the button itself
    '(keydown.enter)': 'cta().disabled ? press.emit() : null',
    '[attr.tabindex]': 'cta().disabled ? 0 : null',
    '[attr.role]': "cta().disabled ? 'button' : null",
    '[attr.aria-label]': 'cta().disabled ? cta().text : null',
    '[class.corner]': 'corner()',
  },
  imports: [IonButton, IonFab, IonFabButton, IonIcon],
  template: `
    @if (corner()) {
      <ion-fab vertical="bottom" horizontal="end">
        <ion-fab-button [color]="cta().color" [disabled]="cta().disabled" [attr.aria-label]="cta().text">
          <ion-icon [name]="cta().icon" aria-hidden="true" />
        </ion-fab-button>
      </ion-fab>
    } @else {
      <ion-button expand="block" [color]="cta().color" [disabled]="cta().disabled">
        <ion-icon slot="start" [name]="cta().icon" aria-hidden="true" />
        {{ cta().text }}
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: block;
    }
    :host(.corner) {
      display: contents;
    }
  `,
})
export class FormCtaComponent {
  readonly cta = input.required<FormCta>();
  /**
   * The bare attribute, without a value, counts as true.
   */
  readonly corner = input(false, { transform: booleanAttribute });
  readonly press = output();
}
