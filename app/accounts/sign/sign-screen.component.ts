/*
 * Puts a heading and a close button above whatever form is projected into it. Closing first calls
 * forgetPasswords and then sets the mode to 'sign', which matches neither form in
 * SignTwoComponent's switch, so the form is taken away. The email isn't touched by this template,
 * since the forms keep their text in SignService.
 */
import { Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { SignService } from '../sign.service';

/** One of the two forms as a screen of its own, with the way back to the landing. */
@Component({
  selector: 'app-sign-screen',
  imports: [IonButton, IonIcon],
  template: `
    <header>
      <h1>{{ heading() }}</h1>
      <ion-button fill="clear" shape="round" aria-label="Close" (click)="sign.forgetPasswords(); sign.mode.set('sign')">
        <ion-icon slot="icon-only" name="close" aria-hidden="true" />
      </ion-button>
    </header>
    <ng-content />
  `,
  styles: `
    :host {
      display: block;
    }
    header {
      display: flex;
      align-items: center;
      justify-content: space-between;
      margin-bottom: var(--space-16);
    }
    h1 {
      margin: 0;
      font-size: var(--text-24);
      font-weight: 800;
    }
  `,
})
export class SignScreenComponent {
  readonly heading = input.required<string>();
  protected readonly sign = inject(SignService);
}
