/*
 * Draws a chip around whatever text it is given and marks it with a checkmark while it is on; it
 * keeps no state, so its user handles the click and passes the new value back in.
 */
import { Component, input } from '@angular/core';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { PressedDirective } from '../../kit/pressed.directive';

/** One of several things that can be chosen. */
@Component({
  selector: 'app-pos-chip',
  imports: [IonChip, IonIcon, IonLabel, PressedDirective],
  template: `
    <ion-chip [appPressed]="on()">
      @if (on()) {
        <ion-icon name="checkmark" aria-hidden="true" />
      }
      <ion-label><ng-content /></ion-label>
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
