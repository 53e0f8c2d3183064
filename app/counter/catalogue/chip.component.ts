/*
 * Draws a chip with a check mark while `on` is true, and hands the same value to `appPressed`. It
 * keeps no state of its own: a tap changes nothing here until the caller passes another `on`.
 */
import { Component, input } from '@angular/core';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { PressedDirective } from '../../kit/pressed.directive';

/** One of several things that can be chosen. */
@Component({
  selector: 'app-counter-chip',
  imports: [IonChip, IonIcon, PressedDirective],
  template: `
    <ion-chip [appPressed]="on()">
      @if (on()) {
        <ion-icon name="checkmark" aria-hidden="true" />
      }
      <ng-content />
    </ion-chip>
  `,
  styles: `
    ion-chip {
      min-height: 44px;
      margin-inline: 0 var(--space-8);
    }
  `,
})
export class ChipComponent {
  readonly on = input.required<boolean>();
}
