import type { BookingRecord } from '#domain/bookings';
import type { Data } from '#domain/documents';
import { toCents } from '#domain/money';
import type { OrderRecord } from '#domain/orders';
import { paymentIn } from '#domain/refunds';
import type { Documents } from '../business.ts';

/** Whether a booking is paid on its member's word alone. What staff note as paid has a time of its own. */
export const isOnTheirWord = ({ mode, paymentIntentId, chargeId, paidAt, sentAt }: BookingRecord) =>
  mode === 'user' && !paymentIntentId && !chargeId && paidAt?.getTime() === sentAt?.getTime();

/** Whether money has come in for a sale, and not all of it went back. */
export const isPaidFor = {
  orders: (order: OrderRecord): boolean => paymentIn('orders', order).left > 0,
  bookings: (booking: BookingRecord): boolean => paymentIn('bookings', booking).left > 0 && !isOnTheirWord(booking),
};

const isPaid = { field: 'paid', op: '==', value: true } as const;
const order = { where: [isPaid], brought: (record: Data) => isPaidFor.orders(record as OrderRecord) };
const booking = { where: [isPaid], brought: (record: Data) => isPaidFor.bookings(record as BookingRecord) };
/** Staff keep it in their books as paid. */
const formerBooking = {
  where: [isPaid],
  brought: (record: Data) => booking.brought(record) || (record['status'] !== 'cancelled' && paymentIn('bookings', record).left > 0),
};
const renewal = {
  where: [],
  brought: ({ invoice, refundedAmount }: Data) => invoice?.data?.object?.amount_paid > toCents(refundedAmount ?? 0),
};
const payments = {
  subscriptionPayments: renewal,
  orders: order,
  bookings: booking,
  ordersArchive: order,
  bookingsArchive: formerBooking,
  subscriptionPaymentsArchive: renewal,
};

/**
 * Whether money of this person has ever come in here: by card, or as staff have noted. What is unpaid, paid on their own word or given back
 * doesn't count. It can be asked in guards.
 */
export function hasPaid(documents: Pick<Documents, 'query'>, uid: string): boolean {
  const whose = { field: 'uid', op: '==', value: uid } as const;
  return Object.entries(payments).some(([collection, { where, brought }]) => {
    const found = (limit?: number) => documents.query({ collection, where: [whose, ...where], order: [], ...(limit && { limit }) });
    // the first few tell it of nearly everybody, and some have hundreds
    const few = found(5);
    return few.some(brought) || (few.length === 5 && found().some(brought));
  });
}
