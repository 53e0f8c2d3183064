/*
 * Collects a new account's details in SignService and submits them when firstWrong finds nothing.
 * Messages come from two sources: the errors the service lists, mostly refreshed by the fields'
 * typed and left events, and the one check that stopped the last submit. The first name is checked
 * while typing only if it isn't empty, and in any case when it is left, so clearing it brings no
 * message at once. Work waiting from before the account is listed above the button, and each entry
 * can be dropped by its id.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { SignupCheck, signupMessages } from '#domain/users';
import { AuthService } from '../../core/auth.service';
import { SignService } from '../sign.service';
import { wrongFieldOpener } from './wrong-field';
import { waitingWork } from '../waiting-work';
import { SignFieldComponent } from './sign-field.component';

/** The one form for a new account. Layouts put their further buttons below it. */
@Component({
  selector: 'app-signup-form',
  imports: [IonButton, IonIcon, SignFieldComponent],
  template: `
    <form (submit)="signup($event)">
      <!-- Enter works at once, also right after a password manager has filled the form -->
      <input type="submit" hidden />
      <app-sign-field
        type="email"
        autocomplete="email"
        [label]="emailLabel()"
        [message]="message('email')"
        [(value)]="sign.email"
        (typed)="sign.emailTyped(emailPause())"
        (left)="sign.emailLeft()"
      />
      <div class="names">
        <app-sign-field
          label="First name *"
          autocomplete="given-name"
          [message]="message('firstName')"
          [(value)]="sign.firstName"
          (typed)="sign.firstName() && sign.checkError('firstName')"
          (left)="sign.checkError('firstName')"
        />
        <app-sign-field
          label="Last name *"
          autocomplete="family-name"
          [message]="message('surname')"
          [(value)]="sign.lastName"
          (typed)="sign.checkError('surname')"
        />
      </div>
      <app-sign-field label="Phone number" type="tel" autocomplete="tel" [(value)]="sign.phoneNumber" />
      <app-sign-field
        label="Password *"
        type="password"
        autocomplete="new-password"
        [message]="message('password')"
        [(value)]="sign.password"
        (typed)="sign.checkError('password')"
      />
      <app-sign-field
        label="Confirm password *"
        type="password"
        autocomplete="new-password"
        [message]="message('passwordConfirm')"
        [(value)]="sign.confirmPassword"
        (typed)="sign.checkError('passwordConfirm')"
      />
      @if (guestsWork().length) {
        <div class="work">
          <p>This comes into your account. Leave out what isn't yours:</p>
          @for (work of guestsWork(); track work.id) {
            <ion-button size="small" fill="outline" [attr.aria-label]="'Leave out ' + work.text" (click)="sign.guest.forget(work.id)">
              {{ work.text }}<ion-icon slot="end" name="close" aria-hidden="true" />
            </ion-button>
          }
          @if (auth.lostByReload(); as text) {
            <p role="status">{{ text }}</p>
          }
        </div>
      }
      <ion-button type="submit" expand="block" [disabled]="sign.entering()"> Sign up </ion-button>
    </form>
    <ng-content />
  `,
  styles: `
    form {
      margin-bottom: var(--space-8);
    }
    .work {
      margin: var(--space-8) 0;
    }
    .names {
      display: grid;
      grid-template-columns: repeat(2, minmax(0, 1fr));
      gap: var(--space-8);
    }
    /* The message beside it waits for this one */
    .names :first-child {
      --message-width: 200%;
    }
  `,
})
export class SignupFormComponent {
  /**
   * The sheet passes 'Email *' and a pause of 500; SignTwoComponent keeps the defaults.
   */
  readonly emailLabel = input('Email');
  /** How long a pause in typing is, in milliseconds. */
  readonly emailPause = input(1000);
  protected readonly sign = inject(SignService);

  /**
   * Holds message texts, not the names of checks, so a lookup goes through signupMessages. The set
   * is rebuilt when errorLine changes and shared by all the fields.
   */
  private readonly messages = computed(() => new Set(this.sign.errorLine()));
  /** The first that was wrong at the last press. */
  private readonly asked = signal<SignupCheck | null>(null);
  /**
   * Called after asked is set, so the message's state is already in place.
   */
  private readonly openWrongField = wrongFieldOpener();
  /**
   * Gives the text for a check, or an empty string. If a submit stopped at 'surname', its text
   * shows even when errorLine lacks it, and goes once isWrong('surname') is false and errorLine
   * doesn't hold it. Other faulty fields stay quiet until the service lists them or a later submit
   * stops at them.
   */
  protected readonly message = (check: SignupCheck) =>
    this.messages().has(signupMessages[check]) || (this.asked() === check && this.sign.isWrong(check)) ? signupMessages[check] : '';

  protected readonly auth = inject(AuthService);
  /**
   * Read as a signal in the template; an empty list hides the whole block, the reload notice in it
   * included.
   */
  protected readonly guestsWork = waitingWork();

  protected signup(event: Event): void {
    event.preventDefault();
    // Enter submits through the hidden input even while the button is disabled, so a running
    // attempt has to be caught here.
    if (this.sign.entering()) return;
    // Evaluated anew at each submit. A null result both clears the mark of an earlier attempt and
    // lets the sign-up go on; anything else stops it, one field at a time.
    this.asked.set(this.sign.firstWrong());
    if (this.asked()) return this.openWrongField();
    // Who was refused has been told why
    this.sign.signup().catch(() => undefined);
  }
}
