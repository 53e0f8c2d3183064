/*
 * Switches subscriptions to a saved card, one after another, and tells the person how it went. The
 * offer collects the member's subscriptions with an unpaid amount, asks once about all of them,
 * and only after a yes looks up the card and hands both on for payment. Payment can also be
 * started directly with a known card.
 */
import { Injectable, inject } from '@angular/core';
import type { SubscriptionRecord } from '#domain/subscriptions';
import { Overlays } from '../platform/overlays/overlays.service';
import { AuthService } from './auth.service';
import type { ApiError } from './cloud-api';
import { moneyWriter } from './money';
import { PaymentService } from './payment.service';
import { UiFeedbackService } from './ui-feedback.service';

/** Has a saved card pay for subscriptions. */
@Injectable({ providedIn: 'root' })
export class NewCardService {
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly money = moneyWriter();
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);

  /** The card that was saved last. */
  async newest(): Promise<string | undefined> {
    // Relies on the list having the newest card first; undefined when it is empty. Somebody must
    // be signed in.
    return (await this.payments.getMethods(this.auth.uid()!)).data[0]?.id;
  }

  /** From now on, and at once what is open. Says how that went. */
  async pays(subscriptions: readonly SubscriptionRecord[], cardId: string): Promise<boolean> {
    try {
      // Stops at the first false: if the second of three gives it, the first has already gone
      // through and the third isn't tried. No message is shown then.
      for (const { subscriptionId } of subscriptions) if (!(await this.payments.payFromNowOn(subscriptionId, cardId))) return false;
    } catch (error) {
      console.error(error);
      const { isOpen, message } = error as ApiError;
      await this.feedback.presentAlert(isOpen ? 'Not known yet' : 'Not paid', null, message);
      return false;
    }
    await this.feedback.presentToast('Thank you. This card pays from now on.', 2000);
    return true;
  }

  /** Whoever has saved a card while another one can't pay for a subscription is asked whether this one shall. */
  async offer(): Promise<void> {
    const open = this.auth.mySubscriptions().filter(({ unpaid }) => unpaid);
    if (!open.length) return;
    const owed = open.map(({ unpaid, subscribableTitle }) => `${this.money(unpaid!.amount, unpaid!)} for “${subscribableTitle}”`);
    const question = `Your other card could not pay ${owed.join(' and ')}. Shall this one pay that now, and from now on?`;
    if (!(await this.overlays.confirm('Pay with your new card?', question, 'Pay now', 'Not now'))) return;
    // A failed lookup is logged and becomes undefined, so it ends in the same alert as having no
    // card.
    const card = await this.newest().catch((error: unknown) => void console.error(error));
    if (card) await this.pays(open, card);
    else
      await this.feedback.presentAlert(
        'Not paid',
        null,
        'Your cards can’t be read right now. You can choose one where you read “Subscriptions”.',
      );
  }
}
