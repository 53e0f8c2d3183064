/*
 * Collects a pair of Stripe keys and hands them over to be stored. The form writes what is typed
 * into the `keys` signal, and `cta` checks the pair there with each change. As long as the pair
 * isn't accepted the button says "Skip", and the wizard then moves on without calling `take`. With
 * "Submit" it calls `take`, which passes the pair to `connect` and empties the fields once that
 * has worked.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { areStripeKeys } from '#domain/integrations';
import { PaymentService } from '../core/payment.service';
import { connectStripe } from '../integrations/connect-stripe';
import type { FieldRow } from '../kit/field-rows';
import { FieldRowsComponent } from '../kit/field-rows.component';
import { ListRowComponent } from '../kit/list-row.component';
import { openInBrowser } from '../platform/phone/browser';
import type { StepBody } from './step';

interface Keys {
  publishableKey: string | null;
  secretKey: string | null;
}

/**
 * Both the start value of the fields and the one to which they return after saving.
 */
const noKeys: Keys = { publishableKey: null, secretKey: null };

/** The business's account at the card service. Until there is one, payments run in test mode. */
@Component({
  selector: 'app-payment-step',
  imports: [FieldRowsComponent, IonIcon, IonList, ListRowComponent],
  template: `
    <ion-list>
      @for (line of lines; track line.address) {
        <app-list-row opens [detail]="false" [heading]="line.text" (press)="open(line.address)">
          <ion-icon slot="end" name="open" color="medium" aria-hidden="true" />
        </app-list-row>
      }
    </ion-list>
    <app-field-rows [rows]="rows" [form]="form" />
    @if (keys().publishableKey && keys().secretKey && cta() === 'Skip') {
      <p role="alert">These aren’t a publishable and a secret key of Stripe.</p>
    }
    <p class="muted">
      @if (payments.testMode()) {
        Until then payments are in test mode: people can book and buy, and no money moves. Your keys end the test mode, and the
        subscriptions that were made in it.
      } @else if (payments.stripeKeyAvailable()) {
        Your account is linked. Other keys take the place of those that your app has.
      }
    </p>
  `,
  styles: `
    p {
      margin: var(--space-12) 0 0;
      line-height: 1.5;
    }
    [role='alert'] {
      color: var(--ion-color-danger);
    }
  `,
})
export class PaymentStepComponent implements StepBody {
  private readonly connect = connectStripe();
  protected readonly payments = inject(PaymentService);
  protected readonly open = openInBrowser;
  /**
   * Has to equal the id of the wizard's step, because the wizard page finds the component of the
   * current step by it.
   */
  readonly id = 'stripe';

  protected readonly lines = [
    { text: '1. Create a Stripe account at stripe.com', address: 'https://stripe.com' },
    { text: '2. Activate the account to process payments', address: 'https://dashboard.stripe.com/account/details' },
    { text: '3. Enter the Stripe API keys below', address: 'https://dashboard.stripe.com/apikeys' },
  ];
  protected readonly rows: readonly FieldRow<Keys>[] = [
    { label: 'Publishable', key: 'publishableKey', control: 'text', placeholder: "add 'pk_live_51H...'" },
    { label: 'Secret', key: 'secretKey', control: 'secret', placeholder: "add 'sk_live_51H...'" },
  ];
  protected readonly keys = signal(noKeys);
  /**
   * The signal is the form's model, so `keys()` is what the fields show, and setting the signal
   * changes the fields.
   */
  protected readonly form = form(this.keys);
  /**
   * Decides more than the label. With one key entered it is "Skip" and the template stays silent;
   * with two that aren't accepted it is still "Skip", but the alert appears, so nobody takes
   * skipping for saving.
   */
  readonly cta = computed(() => (areStripeKeys(this.keys().publishableKey, this.keys().secretKey) ? 'Submit' : 'Skip'));

  async take(): Promise<boolean> {
    // The assertions rest on the caller: the wizard gets here only when `cta` isn't "Skip", which
    // means that the pair has passed the check.
    const saved = await this.connect(this.keys().publishableKey!, this.keys().secretKey!);
    // After a failure the entries stay, to be corrected. After a success the secret key is no
    // longer held here, and `cta` falls back to "Skip", so coming back to this step doesn't send
    // the same keys again.
    if (saved) this.keys.set(noKeys);
    return saved;
  }
}
