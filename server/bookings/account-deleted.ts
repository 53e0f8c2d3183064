/*
 * Cancels the coming bookings of a deleted account. The handler reads the bookings of the uid,
 * turns those still open into refund writes plus a cancellation, and hands all of them to the
 * store in a single write.
 */
import { type BookingRecord, cancelRefund, changeProblem, wasUsed } from '#domain/bookings';
import type { Write } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { afterAccountDeleted } from '../accounts/after-account-deleted.ts';
import type { Business } from '../business.ts';
import { giveAllBack, giveBack } from '../payments/payment-ledger.ts';
import { paidByCard } from './refund-waitlist.ts';
import { same } from './occupancy.ts';

/** A deleted account frees its places. Money is refunded as if the member had cancelled; for a place on the waiting list, all of it. */
export function freePlacesOfDeletedAccounts(business: Business) {
  const { clock, documents } = business;
  afterAccountDeleted(business, 'places of a deleted person', async (uid) => {
    const now = clock.now();
    const bookings = documents.query({ collection: 'bookings', where: [same('uid', uid)], order: [] }) as BookingRecord[];
    const writes = bookings.flatMap((booking): Write[] => {
      const { id, status, startTime, paymentIntentId } = booking;
      // Bookings that are cancelled, used or begun stay as they are. Without a start time a
      // booking can't have begun, so it is cancelled.
      if (status === 'cancelled' || wasUsed(booking) || (startTime && startTime <= now)) return [];
      const path = `bookings/${id}`;
      // A confirmed place that can no longer be cancelled gives back 0, but is freed all the same.
      const back =
        status === 'request'
          ? giveAllBack(documents, path, paymentIntentId, paidByCard(booking))
          : giveBack(documents, path, paymentIntentId, changeProblem(booking, 'cancel', now) ? 0 : cancelRefund(booking));
      // Adds to what was given back before: 7.5 in the record and 1000 cents now make 17.5.
      const refundedAmount = sum([booking.refundedAmount ?? 0, fromCents(back.cents)]);
      return [...back.writes, { type: 'merge', path, data: { status: 'cancelled', cancelledBy: 'user', refundedAmount } }];
    });
    await documents.write(writes);
  });
}
