/** Revenue for the reports: what came in, by way of payment. */

import { type BookingRecord, amountPaid } from './bookings.ts';
import { textOf } from './encoding.ts';
import { exact, fromCents, payable, round, sum } from './money.ts';
import type { OrderRecord } from './orders.ts';
import { type StripeCharge, cardMethod, isByCard, isTestPayment } from './payments.ts';
import { isCalledOff } from './refunds.ts';
import { taxInBooking, taxInOrder } from './tax.ts';

/** What came in with one record. */
export interface Revenue {
  method: string | null | undefined;
  byCard: boolean;
  /** Null for that of the business's only location. */
  currency: string | null;
  gross: number;
  refunded: number;
  /** Tax on the part that wasn't refunded. */
  tax: number;
  /** Not paid, and nobody has to. */
  isOff?: boolean;
  /** Where it is taxed. */
  country?: string | null;
}

/** What came in in one currency and country. */
export interface RevenueSum {
  currency: string | null;
  country: string | null;
  gross: number;
  net: number;
  gst: number;
}

/** The records that were paid in one way, and what they add up to: one sum for each currency and country. */
export interface PaymentMethodRow<T> {
  name: string;
  number: number;
  sums: readonly RevenueSum[];
  records: readonly T[];
}

/** Never adds up different currencies, nor the taxes of two countries. */
function sumsOf(taken: readonly Revenue[]): RevenueSum[] {
  const places = new Map(taken.map(({ currency, country = null }) => [textOf([currency, country]), { currency, country }]));
  if (!places.size) places.set('', { currency: null, country: null });
  return [...places]
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([, { currency, country }]) => {
      const own = taken.filter((one) => one.currency === currency && (one.country ?? null) === country);
      const [gross, refunded] = [sum(own.map((one) => one.gross)), sum(own.map((one) => one.refunded))];
      const gst = round(sum(own.map(({ tax }) => tax)), 2);
      return { currency, country, gross: round(gross, 2), net: round(exact(gross - refunded), 2), gst };
    });
}

/** Revenue by way of payment. Unknown or former ways count only in the total. */
export function paymentMethodTable<T>(
  records: readonly T[],
  instoreMethods: readonly string[],
  taken: (record: T) => Revenue,
): PaymentMethodRow<T>[] {
  const all = records.map((record) => ({ record, ...taken(record) }));
  const row = (name: string, chosen: typeof all): PaymentMethodRow<T> => ({
    name,
    number: chosen.length,
    sums: sumsOf(chosen),
    records: chosen.map(({ record }) => record),
  });
  const paidBy = (method: string | null) => all.filter((one) => !one.byCard && one.method === method);
  const [debts, off] = [false, true].map((isOff) => paidBy(null).filter((one) => !!one.isOff === isOff)) as [typeof all, typeof all];
  return [
    row('total', all),
    row(cardMethod, all.filter(({ byCard }) => byCard)), // prettier-ignore
    ...instoreMethods.map((name) => row(name === cardMethod ? `${name} (in-store)` : name, paidBy(name))),
    row('unpaid', debts),
    ...(off.length ? [row('cancelled', off)] : []),
  ];
}

/** The tax in what wasn't refunded, in whole cents, as files show it for each. */
const keptOf = (tax: number, gross: number, refunded: number) => (gross ? payable((tax * (gross - refunded)) / gross) : 0);

/** `taxRate` is the one of `taxRateOf`, here and for orders. */
export function revenueOfBooking(
  booking: BookingRecord & { refundedAmount?: number },
  taxRate: number | null,
  cardsAreReal: boolean,
): Revenue {
  const { paymentMethod: method, paymentIntentId, currency = null } = booking;
  const byCard = isByCard(method, booking);
  if (cardsAreReal && isTestPayment(paymentIntentId)) return { method, byCard, currency, gross: 0, refunded: 0, tax: 0 };
  const [gross, refunded] = [amountPaid(booking), booking.refundedAmount ?? 0];
  const isOff = !booking.paid && (booking.status === 'cancelled' || booking.status === 'request');
  return { method, byCard, currency, gross, refunded, tax: keptOf(taxInBooking(booking, taxRate), gross, refunded), isOff };
}

export function revenueOfOrder(order: OrderRecord, taxRate: number | null, cardsAreReal: boolean): Revenue {
  const { paymentType: method, paymentIntentId, price, refundedAmount, paid, currency = null } = order;
  const byCard = isByCard(method, order);
  if (cardsAreReal && isTestPayment(paymentIntentId)) return { method, byCard, currency, gross: 0, refunded: 0, tax: 0 };
  const [gross, refunded] = [(paid && price) || 0, refundedAmount || 0];
  const isOff = !paid && isCalledOff(order);
  return { method, byCard, currency, gross, refunded, tax: keptOf(taxInOrder(order, taxRate), gross, refunded), isOff };
}

/** What a charge for a subscription has brought in, as its file shows it. What was refused holds no tax. */
export function revenueOfCharge({ amount, amount_refunded, paid, booked }: StripeCharge) {
  const [gross, refunded] = [fromCents(amount), fromCents(amount_refunded ?? 0)];
  return { amount: gross, paid: paid ? gross : 0, refunded, tax: paid && booked ? keptOf(booked.taxIncluded, gross, refunded) : null };
}
