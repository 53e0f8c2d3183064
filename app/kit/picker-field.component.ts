/*
 * Draws one of two lines, depending on `filled`: one that is a button as a whole and emits `pick`,
 * or one whose only button stands at its end and emits `clear`. It holds no value and opens
 * nothing itself. The owner answers both events and passes a new `filled`, which then switches the
 * line. Projected content is drawn only while filled, inside the clearing button, so a tap on the
 * shown value clears it as well as one on the cross.
 */
import { Component, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';

/** The line of a field whose value is picked somewhere else: empty it opens the picker, filled it shows what was picked. */
@Component({
  selector: 'app-picker-field',
  imports: [IonIcon, IonItem, IonLabel],
  template: `
    @if (filled()) {
      <ion-item lines="none">
        <ion-label>{{ label() }}</ion-label>
        <button slot="end" type="button" [attr.aria-label]="'Remove ' + label()" (click)="clear.emit()">
          <ng-content />
          <ion-icon name="close-circle" aria-hidden="true" />
        </button>
      </ion-item>
    } @else {
      <ion-item lines="none" button [detail]="false" (click)="pick.emit()">
        <ion-label>{{ label() }}</ion-label>
        <ion-icon slot="end" color="primary" name="add-circle-outline" aria-hidden="true" />
      </ion-item>
    }
  `,
  styles: `
    button {
      display: flex;
      align-items: center;
      gap: var(--space-8);
      min-height: 44px;
      padding: 0;
      border: 0;
      background: none;
      color: inherit;
      font: inherit;
      cursor: pointer;
    }
    button > ion-icon {
      font-size: var(--text-20);
      color: var(--muted);
    }
  `,
})
export class PickerFieldComponent {
  readonly label = input.required<string>();
  readonly filled = input.required<boolean>();
  readonly pick = output();
  readonly clear = output();
}
