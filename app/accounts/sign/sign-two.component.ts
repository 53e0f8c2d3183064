/*
 * Switches between a welcome with two buttons and one of the two forms, driven by the mode and
 * asksWho of SignService. The forms' code is fetched when the browser is idle and rendered once
 * asksWho is true. A deferred block doesn't go back after it has been shown, so the inner switch
 * is what removes a form when the mode matches no case. Going from one form to the other creates a
 * new component, yet the typed text survives because it lives in the service.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { SignService } from '../sign.service';
import { SignScreenComponent } from './sign-screen.component';
import { SignWelcomeComponent } from './sign-welcome.component';
import { SigninFormComponent } from './signin-form.component';
import { SignupFormComponent } from './signup-form.component';

/** One screen at a time on a plain colour. */
@Component({
  selector: 'app-sign-two',
  imports: [IonButton, SignScreenComponent, SignWelcomeComponent, SigninFormComponent, SignupFormComponent],
  template: `
    @defer (when sign.asksWho(); prefetch on idle) {
      @switch (sign.mode()) {
        @case ('signin') {
          <app-sign-screen heading="Sign in">
            <app-signin-form>
              <ion-button expand="block" fill="outline" (click)="sign.mode.set('signup')">Sign up</ion-button>
            </app-signin-form>
          </app-sign-screen>
        }
        @case ('signup') {
          <app-sign-screen heading="Create an account">
            <app-signup-form>
              <ion-button expand="block" fill="outline" (click)="sign.mode.set('signin')">Sign in</ion-button>
              <ion-button expand="block" fill="clear" (click)="sign.presentTermsModal()">Terms</ion-button>
            </app-signup-form>
          </app-sign-screen>
        }
      }
    }
    @if (!sign.asksWho()) {
      <app-sign-welcome />
      <ion-button size="large" expand="block" (click)="sign.mode.set('signup')">Sign up</ion-button>
      <ion-button size="large" expand="block" fill="outline" (click)="sign.mode.set('signin')">Sign in</ion-button>
    }
  `,
  styleUrl: 'inline-layout.css',
  host: { style: '--field: transparent' },
})
export class SignTwoComponent {
  protected readonly sign = inject(SignService);
}
