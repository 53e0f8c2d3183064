/*
 * Shows the sign-up or the sign-in form under a matching heading, as its form input says. The
 * fields write into SignService, not into the sheet, so destroying the sheet wouldn't clear them;
 * the destroy hook therefore calls forgetPasswords.
 */
import { Component, DestroyRef, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { SignService } from '../sign.service';
import { ModalLogoComponent } from './modal-logo.component';
import { SigninFormComponent } from './signin-form.component';
import { SignupFormComponent } from './signup-form.component';

/** One of the two forms as a sheet over the landing. */
@Component({
  selector: 'app-sign-sheet',
  imports: [IonButton, IonContent, ModalHeaderComponent, ModalLogoComponent, SigninFormComponent, SignupFormComponent],
  template: `
    <app-modal-header [heading]="form() === 'signup' ? 'Sign up' : 'Sign in'" />
    <ion-content class="ion-padding">
      <app-modal-logo />
      @if (form() === 'signup') {
        <app-signup-form emailLabel="Email *" [emailPause]="500">
          <ion-button fill="clear" expand="block" (click)="sign.presentTermsModal()">Terms & conditions</ion-button>
        </app-signup-form>
      } @else {
        <app-signin-form />
      }
    </ion-content>
  `,
})
export class SignSheetComponent {
  /**
   * Anything but 'signup' gives the sign-in form.
   */
  readonly form = input.required<'signin' | 'signup'>();
  protected readonly sign = inject(SignService);

  constructor() {
    // Tied to destruction rather than to a button, so it runs whichever way the sheet is closed.
    inject(DestroyRef).onDestroy(() => this.sign.forgetPasswords());
  }
}
