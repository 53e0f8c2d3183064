import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { SignService } from '../sign.service';
import { SignFieldComponent } from './sign-field.component';

/** The one form to sign in, with the way to a new password. Layouts put their further buttons below the form. */
@Component({
  selector: 'app-signin-form',
  imports: [IonButton, SignFieldComponent],
  template: `
    <form (submit)="signin($event)">
      <!-- Enter works at once, also right after a password manager has filled the form -->
      <input type="submit" hidden />
      <app-sign-field
        label="Email"
        type="email"
        autocomplete="email"
        [(value)]="sign.email"
        (typed)="sign.emailTyped(1000)"
        (left)="sign.emailLeft()"
      />
      <app-sign-field label="Password" type="password" autocomplete="current-password" [(value)]="sign.password" />
      <ion-button type="submit" expand="block" [disabled]="sign.disableLogin()"> Sign in </ion-button>
    </form>
    <ng-content />
    <ion-button fill="clear" expand="block" [disabled]="!sign.email()" (click)="sign.toConfirmPasswordPage()"
      >Forgotten password?</ion-button
    >
  `,
  styles: `
    form {
      margin-bottom: var(--space-8);
    }
  `,
})
export class SigninFormComponent {
  protected readonly sign = inject(SignService);

  protected signin(event: Event): void {
    event.preventDefault();
    if (this.sign.disableLogin()) return;
    // Who was refused has been told why
    this.sign.emailSignin().catch(() => undefined);
  }
}
