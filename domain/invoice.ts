/** Invoices for orders, bookings and subscription payments. */

import { type BookingRecord, bookingTitle, bookingTotal } from './bookings.ts';
import { posMode } from './pos.ts';
import { dateText, withYear } from './dates.ts';
import { fromCents, round, sum } from './money.ts';
import type { OrderRecord } from './orders.ts';
import { type StripeCharge, type StripeInvoice, card, wayToPay } from './payments.ts';
import { type Taxes, taxInBooking, taxInOrder, taxRateOf } from './tax.ts';

export interface Customer {
  firstName?: string | null;
  lastName?: string | null;
  email?: string | null;
  phone?: string | null;
}

export interface Invoice {
  /** As customers know it. */
  number: string;
  customer: Customer;
  time: Date | null;
  status: string | null;
  /** Null for that of the location. */
  currency: string | null;
  /** The rows that add up to the total. Discounts are negative. */
  rows: { label: string; amount: number }[];
  /** The tax included in the total, and its rate in percent. */
  tax: number;
  taxRate: number | null;
  total: number;
  paid: boolean;
  /** As people read it. */
  paymentMethod: string;
  refunded: number;
  note: string | null;
}

const numberOf = (id: string | null) => id?.slice(0, 5) ?? '';

const charged = (rows: Invoice['rows']) => rows.filter(({ amount }) => amount);

export function orderInvoice(order: OrderRecord, taxes: Taxes): Invoice {
  const taxRate = taxRateOf(order, taxes);
  return {
    number: numberOf(order.id),
    customer: order as Customer,
    time: order.time,
    status: order.status,
    currency: order.currency ?? null,
    rows: [
      ...(order.cart ?? []).map(({ product, quantity, price, discount }) => ({
        label: `${product.title} (${quantity})`,
        // at the till, what comes off each line stands in one row below
        amount: order.mode === posMode ? sum([price, discount]) : price,
      })),
      ...charged([
        { label: 'Tip', amount: round(order.tipIncluded ?? 0, 2) },
        { label: 'Discounted', amount: -(order.discountApplied ?? 0) },
        { label: 'Fees', amount: round(order.inappFeesApplied ?? 0, 2) },
        { label: 'Shipping', amount: order.shippingPrice || 0 },
      ]),
    ],
    tax: taxInOrder(order, taxRate),
    taxRate,
    total: order.price,
    paid: order.paid,
    paymentMethod: wayToPay(order.paymentType, order).name,
    refunded: order.refundedAmount || 0,
    // in the shop, it is what the buyer has told staff
    note: (order.mode === posMode && order.notes) || null,
  };
}

export function bookingInvoice(booking: BookingRecord, taxes: Taxes): Invoice {
  const price = booking.bookableItem?.price ?? 0;
  const discount: number = booking.discountApplied || 0;
  const taxRate = taxRateOf(booking, taxes);
  return {
    number: numberOf(booking.id),
    customer: booking as Customer,
    time: booking.startTime,
    status: booking.status,
    currency: booking.currency ?? null,
    rows: [
      { label: bookingTitle(booking) + (booking.number > 1 ? ` (${booking.number})` : ''), amount: sum([price, discount]) },
      ...charged([
        { label: 'Fees', amount: booking.inappFeesApplied || 0 },
        { label: 'Tip', amount: round(booking.tipIncluded || 0, 2) },
        { label: 'Discounted', amount: -discount },
      ]),
    ],
    tax: taxInBooking(booking, taxRate),
    taxRate,
    total: bookingTotal(booking),
    paid: booking.paid,
    paymentMethod: wayToPay(booking.paymentMethod, booking).name,
    refunded: booking.refundedAmount || 0,
    note: booking.note || null,
  };
}

const atSecond = (seconds: number) => new Date(seconds * 1000);

/** Of one payment of a subscription: what the card provider charged, and what the business's books say of it. */
export function subscriptionInvoice(
  { id, amount_refunded }: Pick<StripeCharge, 'id'> & Partial<StripeCharge>,
  { date, amount_paid, currency, lines, title, taxRate, taxIncluded }: StripeInvoice,
  customer: Customer,
  zone: string | undefined,
): Invoice {
  const total = fromCents(amount_paid);
  const timeText = (seconds: number) => dateText(atSecond(seconds), zone, undefined, withYear);
  // what a change of plan adds comes first
  const period = lines.data
    .map((line) => line.period)
    .reduce((last, one) => (last && last.end >= one.end ? last : one), null as { start: number; end: number } | null);
  const paidFor = [title || 'Subscription', period && `${timeText(period.start)} - ${timeText(period.end)}`];
  return {
    // all begin alike
    number: id.slice(-5),
    customer,
    time: atSecond(date),
    status: null,
    currency: currency ?? null,
    rows: [{ label: paidFor.filter(Boolean).join(': '), amount: total }],
    tax: taxIncluded ?? 0,
    taxRate: taxRate ?? null,
    total,
    paid: true,
    paymentMethod: card.name,
    refunded: fromCents(amount_refunded ?? 0),
    note: null,
  };
}
