/** How much somebody can have without paying who has never paid here. */

import type { BookingRecord } from '#domain/bookings';
import type { Data } from '#domain/documents';
import type { OrderRecord } from '#domain/orders';
import { hasLeft } from '#domain/refunds';
import { same } from '../bookings/occupancy.ts';
import type { Documents } from '../business.ts';
import { checkoutSettings } from '../checkout/buyers.ts';
import { refuse } from '../documents/guards.ts';
import { hasPaid, isPaidFor } from '../payments/has-paid.ts';
import type { Sold } from './guard-copies.ts';

const most = 5;
const payFirst = `Before your first payment here, you can have ${most} unpaid bookings and orders. Please pay now, or ask staff.`;

const isOwed: Record<Sold, (record: Data, now: Date, documents: Documents) => boolean> = {
  // what staff have handed out is paid at the counter, whether they note that or not
  orders: (record, _now, documents) => {
    const order = record as OrderRecord;
    return order.price > 0 && !isPaidFor.orders(order) && !hasLeft(order, checkoutSettings(documents).orderStatus);
  },
  // what members book says `user`
  bookings: (record, now) => {
    const booking = record as BookingRecord;
    const { mode, status, bookableItem, startTime, endTime } = booking;
    const isOpen = status !== 'cancelled' && !((endTime ?? startTime ?? now) < now);
    return mode === 'user' && isOpen && (bookableItem?.price ?? 0) > 0 && !isPaidFor.bookings(booking);
  },
};

/** Dates of a class that were booked together have the same time. */
const purchaseOf = (kind: Sold, { id, bookable, bookableId, sentAt }: Data) =>
  kind === 'bookings' && bookable?.type === 'recurring' ? `${bookableId} ${sentAt?.getTime()}` : id;

/** Free accounts could take all places and products without ever paying. A first course of ten evenings can be paid at the studio. */
export function limitUnpaid(documents: Documents) {
  const tooMuch = (uid: string, now: Date) => {
    const owed = (['orders', 'bookings'] as const).flatMap((kind) =>
      documents
        .query({ collection: kind, where: [same('uid', uid)], order: [] })
        .filter((one) => isOwed[kind](one, now, documents))
        .map((one) => purchaseOf(kind, one)),
    );
    return owed.length > most && new Set(owed).size > 1;
  };
  for (const kind of ['orders', 'bookings'] as const) {
    documents.guardLast(`${kind}/{id}`, ({ before, after, trusted, time }) => {
      if (before || !after || trusted || !isOwed[kind](after, time, documents)) return;
      const { uid } = after;
      if (!hasPaid(documents, uid) && tooMuch(uid, time)) refuse(payFirst);
    });
  }
}
