/*
 * Shows the picture at `src` as a button for replacing it, with a second button beside it for
 * removing it. It keeps no state and changes no answer: both presses only go out as events, and
 * the parent decides what becomes of the answer and which `src` is shown next.
 */
import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';

/** A picture that was given as an answer, and the ways to give another one or none. */
@Component({
  selector: 'app-picture',
  imports: [IonButton, IonIcon],
  template: `
    <button type="button" aria-label="Change" (click)="replace.emit()"><img [src]="src()" alt="" /></button>
    <ion-button fill="clear" aria-label="Remove" (click)="remove.emit()">
      <ion-icon slot="icon-only" name="close" aria-hidden="true" />
    </ion-button>
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
    }
    button {
      padding: 0;
      border: 0;
      background: none;
      cursor: pointer;
    }
    img {
      display: block;
      max-width: 120px;
      max-height: 80px;
      border-radius: var(--picture-radius);
      background: #ffffff;
    }
  `,
})
export class PictureComponent {
  readonly src = input.required<string>();
  readonly replace = output();
  readonly remove = output();
}
