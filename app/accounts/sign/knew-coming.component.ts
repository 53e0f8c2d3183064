/*
 * Shows a sheet with a single password field and signs in with the email that SignService already
 * holds. The typed password goes straight into the service's signal, so the sheet keeps no copy. A
 * submit with a password that canLogIn refuses turns the message on; an accepted one closes the
 * sheet and then starts the sign-in.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { SignService } from '../sign.service';
import { ModalLogoComponent } from './modal-logo.component';
import { SignFieldComponent } from './sign-field.component';
import { wrongFieldOpener } from './wrong-field';

/** Greets somebody whose account was made for them, and waits for the password that they choose by the link in their mail. */
@Component({
  selector: 'app-knew-coming',
  imports: [IonButton, IonContent, ModalHeaderComponent, ModalLogoComponent, SignFieldComponent],
  template: `
    <app-modal-header heading="Welcome" />
    <ion-content class="ion-padding">
      <app-modal-logo />
      <p>We knew you were coming! So we already set up an account for you.</p>
      <p>Setup your password using the email we just sent to "{{ sign.email() }}". (if you can't find it, check spam or junk)</p>
      <p>Then use your new password to sign in here.</p>
      <form (submit)="signin($event)">
        <!-- Enter works at once, also right after a password manager has filled the form -->
        <input type="submit" hidden />
        <!-- So that the password is kept for the right account -->
        <input type="email" name="email" autocomplete="email" hidden readonly [value]="sign.email()" />
        <app-sign-field
          label="Password"
          type="password"
          autocomplete="current-password"
          [message]="asked() && !sign.canLogIn() ? 'Please enter your new password.' : ''"
          [(value)]="sign.password"
        />
        <ion-button type="submit" expand="block" [disabled]="sign.entering()"> Sign in </ion-button>
      </form>
    </ion-content>
  `,
})
export class KnewComingComponent {
  protected readonly sign = inject(SignService);
  private readonly overlays = inject(Overlays);
  /**
   * Stays false until a submit is refused, so the message doesn't greet somebody who hasn't tried
   * yet. Once true it stays so, and canLogIn alone hides or shows the message.
   */
  protected readonly asked = signal(false);
  private readonly openWrongField = wrongFieldOpener();

  protected async signin(event: Event): Promise<void> {
    event.preventDefault();
    // The disabled button doesn't stop Enter, which submits through the hidden input, so a second
    // attempt during a running one ends here.
    if (this.sign.entering()) return;
    if (!this.sign.canLogIn()) {
      this.asked.set(true);
      return this.openWrongField();
    }
    await this.overlays.closeModal();
    // The sheet is gone by now, but the password lives in SignService and nothing here clears it
    // on closing. The promise isn't awaited, so the catch keeps a refusal from becoming an
    // unhandled rejection.
    this.sign.emailSignin().catch(() => undefined);
  }
}
