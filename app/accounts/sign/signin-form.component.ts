/*
 * Binds email and password to SignService and signs in with them when canLogIn agrees. Otherwise
 * it picks the one field to ask for, records it in a signal that the messages read, and calls the
 * opener for wrong fields. The way to a new password uses the same asking when no email has been
 * entered.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { signupMessages } from '#domain/users';
import { SignService } from '../sign.service';
import { SignFieldComponent } from './sign-field.component';
import { wrongFieldOpener } from './wrong-field';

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
        [message]="asked() === 'email' && !hasEmail() ? 'Please enter your email address.' : ''"
        [(value)]="sign.email"
        (typed)="sign.emailTyped(1000)"
        (left)="sign.emailLeft()"
      />
      <app-sign-field
        label="Password"
        type="password"
        autocomplete="current-password"
        [message]="asked() === 'password' && !sign.canLogIn() ? (sign.password() ? tooShort : 'Please enter your password.') : ''"
        [(value)]="sign.password"
      />
      <ion-button type="submit" expand="block" [disabled]="sign.entering()"> Sign in </ion-button>
    </form>
    <ng-content />
    <ion-button fill="clear" expand="block" (click)="renewPassword()">Forgotten password?</ion-button>
  `,
  styles: `
    form {
      margin-bottom: var(--space-8);
    }
  `,
})
export class SigninFormComponent {
  protected readonly sign = inject(SignService);

  /** The field without which there is no going on. */
  protected readonly asked = signal<'email' | 'password' | null>(null);
  protected readonly hasEmail = () => this.sign.email().length > 5;
  protected readonly tooShort = signupMessages.password;
  private readonly openWrongField = wrongFieldOpener();

  /**
   * Asking for the same field twice leaves the signal unchanged, but the opener is still called,
   * so a repeated press isn't lost.
   */
  private ask(field: 'email' | 'password'): void {
    this.asked.set(field);
    this.openWrongField();
  }

  /**
   * Needs just a non-empty email, less than hasEmail wants. When it is empty, hasEmail is false
   * too, so the message for the email does appear.
   */
  protected renewPassword(): unknown {
    return this.sign.email() ? this.sign.toConfirmPasswordPage() : this.ask('email');
  }

  protected signin(event: Event): void {
    event.preventDefault();
    if (this.sign.entering()) return;
    // The email is asked for first. With 12 characters in it the password is at fault: an empty
    // one gets the request to enter it, a filled one the tooShort text.
    if (!this.sign.canLogIn()) return this.ask(this.hasEmail() ? 'password' : 'email');
    // Who was refused has been told why
    this.sign.emailSignin().catch(() => undefined);
  }
}
