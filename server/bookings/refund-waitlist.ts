/** What becomes of people who asked for something that nobody confirmed until it was over, or somebody else's. */

import { type BookingRecord, cancelRefund, claimedProgram, owedOnCancel, pointsPaid, wasUsed } from '#domain/bookings';
import { copiesOf } from '#domain/copies';
import type { Write } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { paymentIn } from '#domain/refunds';
import { lastSegment } from '#domain/paths';
import { type RewardProgramRecord, programsPath } from '#domain/rewards';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { inBatches } from '../in-batches.ts';
import { giveAllBack, paymentOf } from '../payments/payment-ledger.ts';
import { awarding } from '../rewards/stamps.ts';
import { same } from './occupancy.ts';

const [kind, taken] = ['waited in vain', 'hour of a calendar that is taken'];
const day = 24 * 60 * 60 * 1000;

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

/** What only staff can give back on cancelling, in cents: also what a card has paid before the backend kept payments. */
export const owedByStaff = (documents: Parts['documents'], booking: BookingRecord): number =>
  owedOnCancel(booking) || (paymentOf(documents, booking.paymentIntentId) ? 0 : cancelRefund(booking));

/** When it is over, for what somebody still waits for. */
function overAt(booking: Partial<BookingRecord> | null): Date | null {
  if (booking?.status !== 'request' || booking.inVain || wasUsed(booking as BookingRecord)) return null;
  const over = booking.endTime ?? booking.startTime;
  return over instanceof Date ? over : null;
}

/** The hour that an appointment takes from others. */
const takenBy = (booking: Partial<BookingRecord> | null): Date | null =>
  (booking?.status === 'confirmed' && booking.bookable?.type === 'ongoing' && booking.startTime) || null;

/** Those who are still waiting then have waited in vain, and get everything back. */
export async function refundWaitlist(business: Business) {
  const { clock, documents, jobs } = business;
  /** What was over already when it was noted, or came back from the archive, is no news to anybody: money goes back, and that is all. */
  const watch = (id: string, at: Date, isNews = at > clock.now()) => jobs.schedule({ kind, key: id, at, data: { id, isNews } });

  documents.guardLast('bookings/{id}', ({ params, before, after, time }) => {
    const id = params['id']!;
    const at = overAt(after);
    if (at && at.getTime() !== overAt(before)?.getTime()) void watch(id, at);
    const hour = takenBy(after);
    if (hour && hour > time && hour.getTime() !== takenBy(before)?.getTime()) {
      void jobs.schedule({ kind: taken, key: id, at: time, data: { id, at: time } });
    }
  });

  /** `isNews`: they hear of it. */
  async function giveUp(booking: BookingRecord, isNews: boolean) {
    const { writes, fields } = givingAllBack(business, booking);
    const owed = owedByStaff(documents, booking);
    const refundDue = sum([fields.refundedAmount ?? 0, fromCents(owed)]);
    const changes = { ...fields, ...(isNews && { inVain: true }), ...(isNews && owed && { refundDue }) };
    if (isNews || writes.length) await documents.write([...writes, ...changeCopies(documents, 'bookings', booking, changes)]);
  }

  jobs.handle(taken, async ({ id, at }) => {
    const booking = documents.read(`bookings/${id}`) as BookingRecord | null;
    const start = takenBy(booking);
    if (!booking || !start || start <= clock.now()) return;
    const end = booking.endTime ?? start;
    const around = [
      { field: 'startTime', op: '>' as const, value: new Date(start.getTime() - day) },
      { field: 'startTime', op: '<' as const, value: end },
    ];
    const where = [same('bookableId', booking.bookableId), same('status', 'request'), ...around];
    for (const path of documents.paths({ collection: 'bookings', where, order: [] })) {
      // As it is by now: staff may confirm this one as well
      const one = documents.read(path) as BookingRecord;
      const over = overAt(one);
      const isOwn = !!one.uid && one.uid === booking.uid;
      // staff who have noted it since then knew
      const isLater = one.sentAt >= at;
      if (over && over > start && !isOwn && !isLater) await giveUp(one, true);
    }
  });

  jobs.handle(kind, async ({ id, isNews }) => {
    const { business: path, archive } = copiesOf('bookings', { id });
    const booking = (documents.read(path) ?? documents.read(archive!)) as BookingRecord | null;
    const at = overAt(booking);
    if (!booking || !at) return;
    if (at > clock.now()) return watch(id, at);

    await giveUp({ ...booking, id }, isNews);
  });

  // Version 6.1 watched only what was paid
  await changeDataOnce(business, 'bookings:who waits in vain', async () => {
    const where = [same('status', 'request')];
    const watched: Promise<void>[] = [];
    await inBatches(await documents.seek({ collection: 'bookings', where, order: [] }), (path) => {
      const at = overAt(documents.read(path));
      if (at && at > clock.now()) watched.push(watch(lastSegment(path), at));
    });
    await Promise.all(watched);
  });
}
