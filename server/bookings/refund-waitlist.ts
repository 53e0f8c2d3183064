/** Refunds for people on the waiting list who didn't get a place. */

import { type BookingRecord, claimedProgram, pointsPaid, wasUsed } from '#domain/bookings';
import { copiesOf } from '#domain/copies';
import type { Write } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { paymentIn } from '#domain/refunds';
import { type RewardProgramRecord, programsPath } from '#domain/rewards';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { giveAllBack } from '../payments/payment-ledger.ts';
import { awarding } from '../rewards/stamps.ts';

const kind = 'waited in vain';

/** The card payment that is left, in cents. Cash is refunded at the till. */
export const paidByCard = (booking: Partial<BookingRecord>) =>
  (({ comesBack, left }) => (comesBack ? left : 0))(paymentIn('bookings', booking));

type Parts = Pick<Business, 'clock' | 'documents'>;

/** What gives everything back to somebody who never had a place, and what the booking says about it then. */
export function givingAllBack(
  business: Parts,
  booking: BookingRecord,
): { writes: Write[]; later: number; fields: Pick<BookingRecord, 'refundedAmount' | 'refundedPoints'> } {
  const { documents } = business;
  const { id, refundedAmount = 0, refundedPoints = 0, uid } = booking;
  const { cents, later, writes } = giveAllBack(documents, `bookings/${id}`, booking.paymentIntentId, paidByCard(booking));
  const programId = claimedProgram(booking);
  const program = find(documents, programsPath, programId) as RewardProgramRecord | null;
  const stamps = booking.claimsTaken && uid && programId ? pointsPaid(booking, program) - refundedPoints : 0;
  const points = stamps > 0 ? awarding(business, uid!, [{ programId: programId!, stamps }]) : [];
  return {
    writes: [...writes, ...points],
    later,
    fields: { refundedAmount: sum([refundedAmount, fromCents(cents)]), refundedPoints: refundedPoints + Math.max(0, stamps) },
  };
}

/** When the waiting list is over, for a booking that was paid by card or with stamps. */
const overAt = (booking: Partial<BookingRecord> | null): Date | null =>
  booking?.status === 'request' && !wasUsed(booking as BookingRecord) && (paidByCard(booking) || booking.claimsTaken)
    ? (booking.endTime ?? booking.startTime ?? null)
    : null;

/** Refunds everything to those who are still waiting then. */
export function refundWaitlist(business: Business) {
  const { clock, documents, jobs } = business;

  documents.guardLast('bookings/{id}', ({ params, before, after }) => {
    const at = overAt(after);
    if (at && at.getTime() !== overAt(before)?.getTime()) void jobs.schedule({ kind, key: params['id']!, at, data: { id: params['id'] } });
  });

  jobs.handle(kind, async ({ id }) => {
    const { business: path, archive } = copiesOf('bookings', { id });
    const booking = (documents.read(path) ?? documents.read(archive!)) as BookingRecord | null;
    const at = overAt(booking);
    if (!booking || !at) return;
    if (at > clock.now()) return jobs.schedule({ kind, key: id, at, data: { id } });

    const { writes, fields } = givingAllBack(business, { ...booking, id });
    if (writes.length) await documents.write([...writes, ...changeCopies(documents, 'bookings', { ...booking, id }, fields)]);
  });
}
