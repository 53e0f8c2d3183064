/*
 * Asks staff to give money back when a booking has some to return, and withdraws the question when
 * nothing is left. Guards on current and archived bookings raise or settle it when the amount
 * changes. The answer of staff settles it too, and is noted in the booking if that still exists.
 */
import { type BookingRecord, bookingTitle, owedBack } from '#domain/bookings';
import { copiesOf } from '#domain/copies';
import { wayToPay } from '#domain/payments';
import { nameOf } from '#domain/user-records';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { priceText } from '../locations/location-of.ts';

/**
 * With `{id}` as the id, the paths come out as patterns for the guards below.
 */
const { business: current, archive } = copiesOf('bookings', { id: '{id}' });

/** What was paid in cash or the like can't go back by itself when its member cancels, or has waited in vain. It stands on the dashboard until staff have given it. */
export function showWhatIsOwed({ documents, matters }: Business) {
  const owed = matters.kind('owed for a booking', async (answer, id) => {
    const paths = Object.values(copiesOf('bookings', { id }));
    const booking = paths.map((path) => path && documents.read(path)).find(Boolean) as BookingRecord | undefined;
    const { refundDue = 0, refundedAmount = 0 } = booking ?? {};
    // Never lowers what was refunded: 20 due and 5 refunded become 20, while 5 due and 8 refunded
    // stay 8.
    const settled = answer === 'given' ? { refundedAmount: Math.max(refundDue, refundedAmount) } : { refundDue: 0 };
    await documents.write([owed.settled(id), ...(booking ? changeCopies(documents, 'bookings', { ...booking, id }, settled) : [])]);
  });

  for (const pattern of [current, archive!]) {
    documents.guardLast(pattern, ({ params, before, after, write }) => {
      const booking = after as BookingRecord | null;
      const left = booking ? owedBack(booking) : 0;
      // Edits that leave the amount alone don't raise the question again, and deleting a booking
      // doesn't settle it.
      if (!booking || left === owedBack(before ?? {})) return;
      const id = params['id']!;
      if (!left) return write(owed.settled(id));
      const { name } = wayToPay(booking.paymentMethod, booking);
      const matter = owed.raised({
        about: id,
        heading: `${nameOf(booking)} gets ${priceText(documents, left, booking)} back`,
        line: `They had paid by ${name} for ${bookingTitle(booking)}.`,
        route: `/staffDetailBooking?id=${id}`,
        answers: [
          { id: 'given', label: 'Given back' },
          { id: 'nothing', label: 'There is nothing to give back' },
        ],
      });
      write(matter);
    });
  }
}
