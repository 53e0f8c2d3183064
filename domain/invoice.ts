/** Invoices for orders, bookings and subscription payments. */

import { type BookingRecord, bookingTitle, bookingTotal } from './bookings.ts';
import { posMode } from './pos.ts';
import { dateText } from './dates.ts';
import { fromCents, payable, round, sum, taxIn } from './money.ts';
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
  id: string | null;
  customer: Customer;
  time: Date | null;
  status: string | null;
  /** Null for that of the location. */
  currency: string | null;
  /** The rows that add up to the total. Discounts are negative. */
  rows: { label: string; amount: number }[];
  /** The tax included in the total. */
  tax: number;
  total: number;
  paid: boolean;
  /** As people read it. */
  paymentMethod: string;
  refunded: number;
  note: string | null;
}

const charged = (rows: Invoice['rows']) => rows.filter(({ amount }) => amount);

export function orderInvoice(order: OrderRecord, taxes: Taxes): Invoice {
  return {
    id: order.id,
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
    tax: taxInOrder(order, taxRateOf(order, taxes)),
    total: order.price,
    paid: order.paid,
    paymentMethod: wayToPay(order.paymentType, order).name,
    refunded: order.refundedAmount || 0,
    note: null,
  };
}

export function bookingInvoice(booking: BookingRecord, taxes: Taxes): Invoice {
  const price = booking.bookableItem?.price ?? 0;
  const discount: number = booking.discountApplied || 0;
  return {
    id: booking.id,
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
    tax: taxInBooking(booking, taxRateOf(booking, taxes)),
    total: bookingTotal(booking),
    paid: booking.paid,
    paymentMethod: wayToPay(booking.paymentMethod, booking).name,
    refunded: booking.refundedAmount || 0,
    note: booking.note || null,
  };
}

const atSecond = (seconds: number) => new Date(seconds * 1000);

/** Of one payment of a subscription. The card provider's own invoice tells what it was for. */
export function subscriptionInvoice(
  { id, amount_refunded }: Pick<StripeCharge, 'id'> & Partial<StripeCharge>,
  { date, amount_paid, currency, lines, taxRate }: StripeInvoice,
  customer: Customer,
  gst: unknown,
  taxes: Taxes,
): Invoice {
  const total = fromCents(amount_paid);
  const timeText = (seconds: number) => dateText(atSecond(seconds), taxes.openingHoursTz);
  const period = lines.data[0]?.period;
  return {
    id,
    customer,
    time: atSecond(date),
    status: null,
    currency: currency ?? null,
    rows: [{ label: period ? `${timeText(period.start)} - ${timeText(period.end)}` : 'Subscription', amount: total }],
    tax: gst === 'inclusive' ? payable(taxIn(total, taxRateOf({ taxRate, date: atSecond(date) }, taxes))) : 0,
    total,
    paid: true,
    paymentMethod: card.name,
    refunded: fromCents(amount_refunded ?? 0),
    note: null,
  };
}
