/** Refunds: how much of a payment can still be given back. */

import { type BookingRecord, amountPaid } from './bookings.ts';
import type { Data } from './documents.ts';
import { toCents } from './money.ts';
import { wayToPay } from './payments.ts';

/** What was sold, and can be given back for money. */
export type Refundable = 'orders' | 'bookings';

/** How such a record was paid, and how much of that can still go back, in cents. */
export function paymentIn(kind: Refundable, record: Data) {
  const { paid, paymentType, paymentMethod, price, chargeId, paymentIntentId, refundedAmount } = record;
  const amount = kind === 'orders' ? price : amountPaid(record as BookingRecord);
  return {
    comesBack: wayToPay(kind === 'orders' ? paymentType : paymentMethod, { paymentIntentId, chargeId }).comesBack,
    charge: (chargeId as string | null) || null,
    payment: (paymentIntentId as string | null) || null,
    left: paid ? Math.max(0, toCents(amount ?? 0) - toCents(refundedAmount ?? 0)) : 0,
  };
}

/** Whether staff have put away an order that was neither paid nor handed out. Its stock is back. */
export const isCalledOff = ({ stockTaken }: Data): boolean => stockTaken === false;

/** Whether an order was refunded completely. A partial refund doesn't undo it. */
export const isUndone = (order: Data): boolean => order['refundedAmount'] > 0 && !paymentIn('orders', order).left;
