import { type BookingRecord, cancelRefund, changeProblem, wasUsed } from '#domain/bookings';
import { fromCents, sum } from '#domain/money';
import type { Business } from '../business.ts';
import { giveAllBack, giveBack } from '../payments/used.ts';
import { paidByCard } from './in-vain.ts';
import { same } from './room.ts';

/**
 * Whoever deletes their account comes to nothing any more, so others get the places. Money goes back as it does when a member cancels,
 * and all of it for a place that they have only waited for.
 */
export function freePlacesOfWhoLeaves({ documents }: Pick<Business, 'documents'>) {
  documents.guard('users/{uid}', ({ params, after, time, write }) => {
    if (after) return;
    const bookings = documents.query({ collection: 'bookings', where: [same('uid', params['uid']!)], order: [] }) as BookingRecord[];
    for (const booking of bookings) {
      const { id, status, startTime, paymentIntentId } = booking;
      if (status === 'cancelled' || wasUsed(booking) || (startTime && startTime <= time)) continue;
      const path = `bookings/${id}`;
      let cents = 0;
      if (status === 'request') {
        const all = giveAllBack(documents, path, paymentIntentId, paidByCard(booking));
        cents = all.cents;
        write(...all.writes);
      } else if (!changeProblem(booking, 'cancel', time)) {
        cents = giveBack(documents, { path, write }, paymentIntentId, cancelRefund(booking));
      }
      const refundedAmount = sum([booking['refundedAmount'] ?? 0, fromCents(cents)]);
      write({ type: 'merge', path, data: { status: 'cancelled', cancelledBy: 'user', refundedAmount } });
    }
  });
}
