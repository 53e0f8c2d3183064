/*
 * Lets a signed-in member have a verification mail sent, and confirm afterwards that the link in
 * it was pressed, or change the address of the account. The segment switches between the two
 * through the mode signal, which also decides which button the footer shows. On the verification
 * side the order is verify, then the link in the mail, then done, which loads the account again
 * and copies the result into the user's record. Failures end in an alert or a toast, and the
 * member stays on the page to try again.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { firstValueFrom } from 'rxjs';
import type { UserRecord } from '#domain/user-records';
import { isPlainEmail } from '#domain/users';
import { AuthService } from '../core/auth.service';
import type { ApiError } from '../core/cloud-api';
import { pageLeaver } from '../core/leave-page';
import { withPassword } from '../core/with-password';
import { Overlays } from '../platform/overlays/overlays.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { ACCOUNTS, DATABASE } from '../platform/hosts';
import { TimerService } from '../core/timer.service';
import { MemberPageComponent } from '../kit/page/member-page.component';

/** Members confirm their address here, or move their account to another one. */
@Component({
  selector: 'user-verification',
  imports: [IonButton, IonFooter, IonIcon, IonInput, IonLabel, IonSegment, IonSegmentButton, IonToolbar, MemberPageComponent],
  template: `
    <app-member-page noTabs width="form" [named]="{ name: 'Email', icon: 'shield-checkmark' }">
      <section>
        <ion-segment scrollable aria-label="What to do" [value]="mode()" (ionChange)="mode.set($any($event.detail.value))">
          <ion-segment-button value="verification"><ion-label>Verification</ion-label></ion-segment-button>
          <ion-segment-button value="change"><ion-label>Change</ion-label></ion-segment-button>
        </ion-segment>

        @if (mode() === 'change') {
          <ion-icon name="at" color="primary" aria-hidden="true" />
          <p>To change your email address, enter a new address below. Then press change.</p>
          <form id="change" (submit)="$event.preventDefault(); change()">
            <ion-input
              #address
              class="boxed ion-text-center"
              aria-label="New email address"
              type="email"
              autocomplete="email"
              [value]="email()"
              (ionInput)="email.set('' + (address.value ?? ''))"
            />
          </form>
        } @else if (user(); as user) {
          <ion-icon [name]="user.emailVerified ? 'shield-checkmark' : 'mail-unread-outline'" color="primary" aria-hidden="true" />
          <p>
            Email: <b>{{ user.email }}</b>.
            @if (user.emailVerified) {
              Your email address has already been verified.
            } @else {
              We will send a verification email to the above address. If you press the link in that email we will begin sending you
              important email reminders.
            }
          </p>
        } @else {
          <p>Please sign in to verify your email address.</p>
        }
      </section>
      <ion-footer>
        <ion-toolbar>
          @if (mode() === 'change') {
            <ion-button class="foot form" expand="block" type="submit" form="change">
              <ion-icon slot="start" name="send" aria-hidden="true" />Change
            </ion-button>
          } @else if (sent()) {
            <ion-button class="foot form" expand="block" (click)="done()"
              ><ion-icon slot="start" name="checkmark" aria-hidden="true" />Done</ion-button
            >
          } @else {
            <ion-button class="foot form" expand="block" [disabled]="!user()" (click)="verify()">
              <ion-icon slot="start" name="send" aria-hidden="true" />Verify
            </ion-button>
          }
        </ion-toolbar>
      </ion-footer>
    </app-member-page>
  `,
  styles: `
    section {
      text-align: center;
      line-height: 1.5;
    }
    section > ion-icon {
      margin-top: var(--space-32);
      font-size: 48px;
    }
    p {
      margin: var(--space-16) 0 var(--space-24);
      overflow-wrap: break-word;
    }
  `,
})
export class UserVerification {
  private readonly accounts = inject(ACCOUNTS);
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  private readonly timer = inject(TimerService);

  protected readonly user = this.auth.account;
  /**
   * The template tests only for 'change', so anything else would show the verification side.
   */
  protected readonly mode = signal<'verification' | 'change'>('verification');
  protected readonly email = signal('');
  /**
   * Keeps the address and not just a yes, so that the footer goes back from Done to Verify as soon
   * as the account has another address.
   */
  private readonly sentTo = signal<string | null>(null);
  /** A new address has to be sent a mail of its own. */
  protected readonly sent = computed(() => !!this.user() && this.sentTo() === this.user()?.email);

  protected async verify(): Promise<void> {
    // The button is disabled without a user, hence the assertion. The address is read before
    // anything is awaited, so that the one remembered below is the one the account had when the
    // mail was asked for.
    const { email } = this.user()!;
    try {
      await this.overlays.busy(() => this.accounts.sendVerification());
    } catch (error) {
      // Leaves before the address is remembered, so the button still says Verify and can be
      // pressed again.
      return this.feedback.presentAlert('Not sent', null, (error as Error).message);
    }
    // Set before the alert is awaited, so Done already stands in the footer while the message is
    // open.
    this.sentTo.set(email);
    await this.feedback.presentAlert(
      'Sent',
      null,
      `A verification email has been sent to your email address: ${email} . Press the link in the email to begin receiving important email ` +
        'reminders. Be sure to check your spam folder if you cannot find the email. Once you have pressed the email link press done.',
    );
  }

  protected done(): Promise<void> {
    // Hands over the promise itself, not its result: the account is still being loaded when
    // leaveAfter is called.
    return this.leaveAfter(this.isVerified(), '/profile');
  }

  /**
   * Resolves to whether the page may be left. Failures to load the account or to write the record
   * become a toast and false.
   */
  private async isVerified(): Promise<boolean> {
    try {
      // The link is opened outside this page, so the account held here can be out of date and has
      // to be loaded again before it is asked.
      const account = await this.accounts.reload();
      if (!account?.emailVerified) {
        await this.feedback.presentToast('Please press the link in the email first.', 3000);
        return false;
      }
      // Merges one field and leaves the rest of the record as it is. It is awaited inside the try,
      // so members hear of success only once the record says so too.
      await this.database.doc<UserRecord>(`users/${account.uid}`).merge({ validatedEmail: true });
    } catch (error) {
      await this.feedback.presentToast((error as Error).message, 3000);
      return false;
    }
    await this.feedback.presentToast('Your email address has been verified', 3000);
    // A verified address is not enough for true: while the timer service has a subject timer, this
    // is false although everything has been written.
    return !this.timer.subjectTimer();
  }

  protected async change(): Promise<void> {
    // Both are read before the password is asked for, so typing or signing in differently
    // meanwhile does not alter what is sent.
    const [uid, email] = [this.auth.uid(), this.email()];
    // Checked first, so that nobody has to enter a password for an address that is refused anyway.
    if (!isPlainEmail(email)) return this.feedback.presentToast('Please enter a valid email address', 1000);
    try {
      // Only the first value of the observable counts. A false result ends it without any message,
      // while errors go to the toast below.
      const isDone = await withPassword(this.overlays, (password) => firstValueFrom(this.auth.changeEmail(uid!, email, password)));
      if (!isDone) return;
    } catch (error) {
      return this.feedback.presentToast(`An error occurred. ${(error as ApiError).message}`, 4000);
    }
    // The new address has yet to be verified, which the account says
    await this.accounts.reload().catch((error: unknown) => console.warn(error));
    // Comes even when loading the account again has failed, since that is only logged: the address
    // itself has been changed by then.
    await this.feedback.presentToast('Updated user email. Please press the link in the mail that we have sent there.', 5000);
  }
}
