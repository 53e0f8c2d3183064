/*
 * Sends refunds to the backend and remembers in one signal how much of each sale has gone back.
 * `ask` first looks the sale up, then asks for the amount and hands it to `refund`, which notes
 * the new sum. `follow` lays these sums over the sale that a page shows, so the page changes
 * without reading the record again. Amounts to refund are counted in cents, while `refundedAmount`
 * and the noted sums are not.
 */
import { Injectable, type Signal, computed, effect, inject, signal } from '@angular/core';
import type { RecordOf } from '#domain/copies';
import { fromCents, sum, typedCents } from '#domain/money';
import type { PayingCard, Refunding } from '#domain/payments';
import { type Refundable, paymentIn, wayBack } from '#domain/refunds';
import type { ApiError } from '../core/cloud-api';
import { moneyWriter } from '../core/money';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { Overlays } from '../platform/overlays/overlays.service';

type Sale = RecordOf<Refundable>;

/** Gives people their money back. */
@Injectable({ providedIn: 'root' })
export class RefundsService {
  private readonly feedback = inject(UiFeedbackService);
  private readonly money = moneyWriter();
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);

  /** What the backend has told of refunds, by the ids of the sales. */
  private readonly refunded = signal<Record<string, number>>({});

  /**
   * For a page that shows a sale. Not all staff can read the archive, where a walk-in's has its only copy: they see it as it was before, and
   * the backend tells what has gone back since.
   */
  follow<K extends Refundable>(kind: K, shown: Signal<RecordOf<K> | null>): Signal<RecordOf<K> | null> {
    // Gives only the id, so that the effect asks again for another sale but not whenever the same
    // record arrives anew. It is null for a sale that isn't archived or that has a `uid`.
    const archived = computed(() => (shown()?.archived && !shown()!.uid ? shown()!.id : null));
    // An effect needs an injection context, so `follow` has to be called while the page is
    // constructed.
    effect(() => {
      const id = archived();
      if (id) void this.look(kind, { id });
    });
    return computed(() => shown() && this.asItIs(shown()!));
  }

  private asItIs<S extends Sale>(shown: S): S {
    const told = this.refunded()[shown.id] ?? 0;
    // The larger amount wins, as an older answer must not hide a newer record: with 5 shown and 12
    // told the copy says 12, with 12 shown and 5 told the record stays as it is.
    return shown.archived && told > (shown.refundedAmount ?? 0) ? { ...shown, refundedAmount: told } : shown;
  }

  /** Null while there is no answer: then staff go by what they see. */
  private async look(kind: Refundable, { id, uid }: { id: string; uid?: string | null }): Promise<Refunding | null> {
    try {
      const answer = await this.payments.refunding(kind, { id, uid });
      // Noted before the answer is returned, so `asItIs` in `ask` already counts it.
      this.note(id, answer.refundedAmount);
      return answer;
    } catch (error) {
      console.error(error);
      return null;
    }
  }

  private note(id: string, amount: number) {
    // A new object each time, since a signal doesn't notice a change inside the same one.
    this.refunded.update((all) => ({ ...all, [id]: amount }));
  }

  /** Asks staff how much of it goes back, and sees to that. */
  async ask(kind: Refundable, shown: Sale): Promise<void> {
    const answer = await this.overlays.busy(() => this.look(kind, shown));
    const card = answer?.card ?? null;
    const sale = this.asItIs(shown);
    const { left } = paymentIn(kind, sale);
    if (!left) return this.feedback.presentAlert('Refunded', null, 'All of it has gone back meanwhile.');
    const price = this.money(fromCents(left), sale);
    const { data, role } = await this.overlays.ask({
      header: `Refund ${kind === 'orders' ? 'order' : 'booking'} (${price})`,
      message: wayBack(kind, sale, price, card),
      inputs: [
        {
          name: 'refundAmount',
          type: 'text',
          placeholder: 'Only a part of it',
          attributes: { inputmode: 'decimal', 'aria-label': 'Amount' },
        },
      ],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Refund part', role: 'part' },
        { text: 'Refund all', role: 'all' },
      ],
    });
    // Cancelling matches neither role below, and nothing happens. A part is capped at what is
    // left: 20.00 typed with 14.75 left refunds 1475 cents.
    const typed = data?.values['refundAmount'] ?? '';
    if (role === 'all') await this.refund(kind, sale, left, card);
    else if (role === 'part' && typed.trim()) await this.refund(kind, sale, Math.min(typedCents(typed), left), card);
    else if (role === 'part') await this.feedback.presentAlert('How much?', null, 'Type the part that goes back, or choose “Refund all”.');
  }

  private async refund(kind: Refundable, sale: Sale, cents: number, card: PayingCard | null): Promise<void> {
    // Catches a typed 0 before anything is sent.
    if (!cents) return this.feedback.presentAlert('Error', null, 'Please type an amount above 0, such as 14.75.');
    try {
      await this.overlays.busy(() => this.payments.refundSale(kind, sale, cents));
    } catch (failure) {
      // Returning from here skips the note below, so a failed refund doesn't count as gone back.
      console.error(failure);
      const { isOpen, message } = failure as ApiError;
      return this.feedback.presentAlert(isOpen ? 'Not known yet' : 'Error', null, message);
    }
    // Adds to what was known before: 5 returned earlier and 1475 cents now make 19.75.
    this.note(sale.id, sum([sale.refundedAmount ?? 0, fromCents(cents)]));
    const way = wayBack(kind, sale, this.money(fromCents(cents), sale), card);
    await this.feedback.presentAlert('Refunded', null, `Successfully refunded. ${way}.`);
  }
}
