/*
 * Shows two buttons that start the app's real payment flow and lists the outcome of each attempt
 * as text. The buttons appear only once a key is available and somebody is signed in, and `launch`
 * relies on that when it takes the user id as present. Results are appended in the order in which
 * attempts end.
 */
import { Component, inject, signal } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideRouter } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { AuthService } from '../../app/core/auth.service';
import { provideControlKit } from '../../app/core/control-kit';
import { PaymentService } from '../../app/core/payment.service';

/** A shop with one thing to buy, for tests only. It says what came of every payment. */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonButton, IonContent],
  template: `
    <ion-app>
      <ion-content>
        <div class="page">
          @if (payments.stripeKeyAvailable() && auth.uid()) {
            <ion-button (click)="launch(1250)">Buy a pass</ion-button>
            <ion-button (click)="launch()">Keep a card</ion-button>
          }
          <ol>
            @for (result of results(); track $index) {
              <li>{{ result }}</li>
            }
          </ol>
        </div>
      </ion-content>
    </ion-app>
  `,
})
class PayPage {
  protected readonly payments = inject(PaymentService);
  protected readonly auth = inject(AuthService);
  protected readonly results = signal<string[]>([]);

  /**
   * With an amount, in cents, it asks for a payment; without one it only keeps a card.
   */
  protected async launch(amount?: number) {
    // Success and failure both become a line, so a rejected launch is still visible. An outcome
    // without an id reads, for instance, "cancelled: no payment".
    const result = await this.payments.launchStripeIntent(this.auth.uid()!, amount).then(
      ({ status, paymentIntentId = 'no payment' }) => `${status}: ${paymentIntentId}`,
      (failure: { message: string }) => `failed: ${failure.message}`,
    );
    // A new array is needed, since a signal does not notify when it gets the same object back.
    this.results.update((results) => [...results, result]);
  }
}

// The app takes this away itself, with its first page
document.getElementById('start')?.remove();

bootstrapApplication(PayPage, { providers: [provideControlKit(), provideRouter([])] }).catch((error: unknown) => console.error(error));
