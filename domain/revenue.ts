/** Revenue for the reports: what came in, by way of payment. */

import { type BookingRecord, amountPaid } from './bookings.ts';
import { exact, round, sum } from './money.ts';
import type { OrderRecord } from './orders.ts';
import { isTestPayment } from './payments.ts';
import { taxInBooking, taxInOrder } from './tax.ts';

/** What came in with one record. */
export interface Revenue {
  method: string | null | undefined;
  gross: number;
  refunded: number;
  /** Tax on the part that wasn't refunded. */
  tax: number;
}

/** The records that were paid in one way, and what they add up to. */
export interface PaymentMethodRow<T> {
  name: string;
  number: number;
  gross: number;
  net: number;
  gst: number;
  records: readonly T[];
}

/** Revenue by way of payment. Unknown or former ways count only in the total. */
export function paymentMethodTable<T>(
  records: readonly T[],
  instoreMethods: readonly string[],
  taken: (record: T) => Revenue,
): PaymentMethodRow<T>[] {
  const all = records.map((record) => ({ record, ...taken(record) }));
  const row = (name: string, chosen: typeof all): PaymentMethodRow<T> => {
    const [gross, refunded] = [sum(chosen.map((one) => one.gross)), sum(chosen.map((one) => one.refunded))];
    const [net, gst] = [exact(gross - refunded), sum(chosen.map(({ tax }) => tax))];
    return {
      ...{ name, number: chosen.length, gross: round(gross, 2), net: round(net, 2), gst: round(gst, 2) },
      records: chosen.map(({ record }) => record),
    };
  };
  const paidBy = (method: string | null) => all.filter((one) => one.method === method);
  return [
    row('total', all),
    row('stripe', paidBy('stripe')),
    ...instoreMethods.filter((name) => name !== 'stripe').map((name) => row(name, paidBy(name))),
    row('unpaid', paidBy(null)),
  ];
}

/** The tax in what wasn't refunded. */
const keptOf = (tax: number, gross: number, refunded: number) => (gross ? exact((tax * (gross - refunded)) / gross) : 0);

/** `taxRate` is the one of `taxRateOf`, here and for orders. */
export function revenueOfBooking(
  booking: BookingRecord & { refundedAmount?: number },
  taxRate: number | null,
  cardsAreReal: boolean,
): Revenue {
  const { paymentMethod: method, paymentIntentId } = booking;
  if (cardsAreReal && isTestPayment(paymentIntentId)) return { method, gross: 0, refunded: 0, tax: 0 };
  const [gross, refunded] = [amountPaid(booking), booking.refundedAmount ?? 0];
  return { method, gross, refunded, tax: keptOf(taxInBooking(booking, taxRate), gross, refunded) };
}

export function revenueOfOrder(order: OrderRecord, taxRate: number | null, cardsAreReal: boolean): Revenue {
  const { paymentType: method, paymentIntentId, price, refundedAmount } = order;
  if (cardsAreReal && isTestPayment(paymentIntentId)) return { method, gross: 0, refunded: 0, tax: 0 };
  const [gross, refunded] = [price || 0, refundedAmount || 0];
  return { method, gross, refunded, tax: keptOf(taxInOrder(order, taxRate), gross, refunded) };
}
