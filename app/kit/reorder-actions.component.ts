/*
 * Draws a single button that follows the state of the `Reordering` it is given: `save()` while
 * `changed()` is true, otherwise `toggle()`. It keeps no state of its own. A successful save
 * resets both `changed` and `active`, and moving the records back to their stored order brings
 * back the closing button.
 */
import { Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Reordering } from './reordering';

/** Starts and ends the reordering of a list; once something was moved, stores the new order. */
@Component({
  selector: 'app-reorder-actions',
  imports: [IonButton, IonIcon],
  template: `
    @if (reordering().changed()) {
      <ion-button fill="clear" aria-label="Save the order" (click)="reordering().save()">
        <ion-icon slot="icon-only" name="save" aria-hidden="true" />
      </ion-button>
    } @else {
      <ion-button fill="clear" aria-label="Reorder" [attr.aria-pressed]="reordering().active()" (click)="reordering().toggle()">
        <ion-icon slot="icon-only" [name]="reordering().active() ? 'close' : 'ellipsis-vertical'" aria-hidden="true" />
      </ion-button>
    }
  `,
})
export class ReorderActionsComponent {
  readonly reordering = input.required<Reordering<unknown>>();
}
