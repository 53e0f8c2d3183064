/*
 * Shows a subscription's open payment as a row with a button to pay it, and nothing at all while
 * no such payment is known. The signal that the template reads is filled by look(), which runs
 * when the subscription id changes and through onReturn. A press on the button goes to pay(),
 * which either empties the signal and tells the parent, or looks again to show what is still open.
 */
import { Component, effect, inject, input, output, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { fromCents } from '#domain/money';
import type { OpenPayment } from '#domain/payments';
import { moneyWriter } from '../../core/money';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { onReturn } from '../../core/visits';
import { ListRowComponent } from '../../kit/list-row.component';

/** What couldn't be charged for a subscription by itself: its owner pays it here, with any card, and answers their bank. */
@Component({
  selector: 'app-open-payment',
  imports: [IonButton, ListRowComponent],
  template: `
    @if (payment(); as open) {
      <div class="list">
        <app-list-row
          icon="card"
          [heading]="money(fromCents(open.amount), open) + ' could not be charged'"
          line="Your card was refused, or your bank wants to ask you first."
        >
          <ion-button slot="end" (click)="pay(open)">Pay now</ion-button>
        </app-list-row>
      </div>
    }
  `,
  styles: `
    ion-button {
      --padding-start: var(--space-12);
      --padding-end: var(--space-12);
    }
  `,
})
export class OpenPaymentComponent {
  protected readonly money = moneyWriter();
  protected readonly fromCents = fromCents;
  private readonly feedback = inject(UiFeedbackService);
  private readonly payments = inject(PaymentService);

  /** At the card provider. What staff gave for free has none. */
  readonly subscriptionId = input.required<string>();
  readonly paid = output();

  protected readonly payment = signal<OpenPayment | null>(null);

  constructor() {
    effect(() => {
      this.subscriptionId();
      // The id is read just above to make it the trigger. Whatever signals look() and the service
      // read on the way stay out of the effect, so they can't start another request.
      void untracked(() => this.look());
    });
    onReturn(() => this.look());
  }

  private async look(): Promise<void> {
    const id = this.subscriptionId();
    if (!id) return this.payment.set(null);
    try {
      this.payment.set((await this.payments.openPayment(id)).openPayment);
    } catch (error) {
      // the list of invoices says so when the provider can't be asked
      console.error(error);
    }
  }

  protected async pay(open: OpenPayment): Promise<void> {
    try {
      // Without a paid outcome nothing is announced. The row is loaded anew, since the attempt may
      // have changed what is open.
      if (!(await this.payments.payOpen(open))) return await this.look();
    } catch (error) {
      console.error(error);
      await this.feedback.presentAlert('Error', null, (error as Error).message);
      return this.look();
    }
    // The row goes at once, without another request, and the parent hears of it before the toast
    // is awaited.
    this.payment.set(null);
    this.paid.emit();
    await this.feedback.presentToast('Thank you. This is paid.', 2000);
  }
}
