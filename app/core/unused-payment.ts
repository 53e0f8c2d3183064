import { dateText } from '#domain/dates';
import { fromCents, moneyText } from '#domain/money';
import type { UnusedPayment } from '#domain/payments';
import { unbroken } from './dates';

/** What somebody who is about to pay reads of what they have paid before. */
export interface PaidBefore {
  /** Null if it isn't enough. */
  id: string | null;
  text: string;
}

/** The payment that comes closest to these cents, or else the newest one. `taken` are the currencies of the business. */
export function paidBefore(
  unused: readonly UnusedPayment[],
  { cents, currency, taken }: { cents: number; currency: string; taken: string[] },
): PaidBefore | null {
  const enough = unused.filter((one) => one.currency === currency && one.amount >= cents).toSorted((a, b) => a.amount - b.amount);
  const payment = enough[0] ?? unused.toSorted((a, b) => b.paidAt - a.paidAt)[0];
  if (!payment) return null;
  const amount = moneyText(fromCents(payment.amount), payment.currency, taken);
  const time = unbroken(dateText(new Date(payment.paidAt), null, 'time'));
  const paid = `You paid ${amount} at ${time}, and nothing has been bought with it yet.`;
  if (!enough.length) return { id: null, text: `${paid} It isn’t enough for this, and goes back to your card within the hour.` };
  return { id: payment.id, text: `${paid} It pays for this.${payment.amount > cents ? ' The rest goes back to your card.' : ''}` };
}
