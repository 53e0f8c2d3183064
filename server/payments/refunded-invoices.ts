import { fromCents } from '#domain/money';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import type { Cards } from './cards.ts';
import { eachDay } from './each-day.ts';
import { paymentOf } from './invoice-taxes.ts';

/** A bank may send a refund back until then. */
const month = 30 * 24 * 60 * 60 * 1000;

/** Staff refund memberships at the card service itself, which is asked what has gone back. */
export const followRefundedInvoices = (business: Business, { provider }: Pick<Cards, 'provider'>) =>
  eachDay(business, 'refunds of memberships', async () => {
    const { clock, documents } = business;
    const since = new Date(clock.now().getTime() - month);
    for (const { invoice, amount } of await provider().refundedInvoices(since)) {
      const payment = paymentOf(documents, invoice);
      const refundedAmount = fromCents(amount);
      if (!payment || (payment.refundedAmount ?? 0) === refundedAmount) continue;
      await documents.write(changeCopies(documents, 'subscriptionPayments', payment, { refundedAmount }));
    }
  });
