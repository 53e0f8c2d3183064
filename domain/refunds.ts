/** Refunds: how much of a payment can still be given back. */

import { type BookingRecord, amountPaid } from './bookings.ts';
import { toCents } from './money.ts';
import type { OrderRecord } from './orders.ts';
import { type PayingCard, wayToPay } from './payments.ts';
import { posMode } from './pos.ts';
import { type Steps, firstStatus, nextStatus } from './status-steps.ts';

/** What was sold, and can be given back for money. */
export type Refundable = 'orders' | 'bookings';

type Both = 'paid' | 'chargeId' | 'paymentIntentId' | 'refundedAmount';
type Paid = Partial<Pick<OrderRecord, Both | 'paymentType' | 'price'>> &
  Partial<Pick<BookingRecord, Both | 'paymentMethod' | 'paymentAmount' | 'bookableItem' | 'inappFeesApplied'>>;

/** How such a record was paid, and how much of that can still go back, in cents. */
export function paymentIn(kind: Refundable, record: Paid) {
  const { paid, paymentType, paymentMethod, price, chargeId, paymentIntentId, refundedAmount } = record;
  const amount = kind === 'orders' ? price : amountPaid(record as BookingRecord);
  const { comesBack, name: method } = wayToPay(kind === 'orders' ? paymentType : paymentMethod, { paymentIntentId, chargeId });
  return {
    comesBack,
    method,
    charge: chargeId || null,
    payment: paymentIntentId || null,
    left: paid ? Math.max(0, toCents(amount ?? 0) - toCents(refundedAmount ?? 0)) : 0,
  };
}

/** Where a refund of this price goes, as staff read it before they make it. */
export function wayBack(kind: Refundable, record: Paid, price: string, card: PayingCard | null): string {
  const { comesBack, method } = paymentIn(kind, record);
  if (comesBack) return `Back to ${card ? `${card.brand} ${card.last4}` : 'the card'}, in a few days`;
  return `Hand over ${price}${method ? ` (${method})` : ''}`;
}

/** Whether staff can say that it was noted as paid by mistake: no card has paid, and nothing went back yet. */
export function mayBeMistaken(kind: Refundable, record: Paid): boolean {
  const { charge, payment, left } = paymentIn(kind, record);
  return left > 0 && !charge && !payment && !record.refundedAmount;
}

/**
 * What a record says from when staff have taken back that it was paid. What they sell at the till opens and earns at once, paid or not: so
 * `notPaidAfterAll` has it wait from now on, as everything else does.
 */
export const notPaid = {
  orders: { paid: false, paidAt: null, paymentType: null, notPaidAfterAll: true },
  bookings: { paid: false, paidAt: null, paymentMethod: null, paymentAmount: 0, refundDue: 0, notPaidAfterAll: true },
} satisfies { orders: Partial<OrderRecord>; bookings: Partial<BookingRecord> };

/** Whether somebody still has to pay for an order. */
export const owes = ({ paid, price }: Partial<OrderRecord>): boolean => !paid && (price ?? 0) > 0;

/** Whether the buyer has an order, as far as its step says so. With one step alone, none does. */
export const hasLeft = ({ shipped, mode, status }: Partial<OrderRecord>, steps: Steps): boolean =>
  !!shipped || mode === posMode || (status !== firstStatus(steps) && !nextStatus(steps, status));

/** Whether an order that is put away may not have been handed out. What was paid in money is refunded instead. */
export const mayBeHere = (order: Partial<OrderRecord>, steps: Steps): boolean =>
  (owes(order) || (!order.paid && !!order.claimsTaken)) && !isUndone(order) && !isCalledOff(order) && !hasLeft(order, steps);

/** Whether staff have put away an order that was neither paid nor handed out. Its stock is back. */
export const isCalledOff = ({ stockTaken }: Partial<OrderRecord>): boolean => stockTaken === false;

/** Whether an order was refunded completely. A partial refund doesn't undo it. */
export const isUndone = (order: Partial<OrderRecord>): boolean => (order.refundedAmount ?? 0) > 0 && !paymentIn('orders', order).left;

/** Whether nothing came of an order. */
export const cameBack = (order: Partial<OrderRecord>): boolean => isUndone(order) || isCalledOff(order);

/** What became of an order of which nothing came, as its buyer reads it. */
export const outcomeOf = (order: Partial<OrderRecord>): 'Cancelled' | 'Refunded' | null =>
  isUndone(order) ? 'Refunded' : !order.paid && isCalledOff(order) ? 'Cancelled' : null;
