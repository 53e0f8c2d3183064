/*
 * Watches writes to bookings and turns the few that concern staff into jobs, which word and send
 * the message. The guard compares the record before and after a change and schedules a job with
 * the booking's id, the kind of news and, for a move, the old start. The handler reads the booking
 * afresh, so news overtaken by a later change is dropped and the rest is worded from the current
 * state.
 */
import { type BookingRecord, bookingTitle } from '#domain/bookings';
import { dateText } from '#domain/dates';
import { nameOf } from '#domain/user-records';
import type { Business, Guarded } from '../business.ts';
import { tellStaff } from '../statuses/tell-staff.ts';

const kind = 'what members do with their bookings';

type News = 'asked for' | 'moved' | 'cancelled';

/** What staff don't know yet: they decide about some bookings, and keep their calendar by appointments. */
function newsIn({ before, after, caller }: Guarded): News | null {
  const [was, booking] = [before, after] as (BookingRecord | null)[];
  if (!booking) return null;
  const isOwn = !!caller && caller.uid === booking.uid;
  // A new record is news as a request by the member or from a write without a caller, not when
  // somebody else enters it for them.
  if (!was) return booking.status === 'request' && (isOwn || !caller) ? 'asked for' : null;
  if (booking.bookable?.type !== 'ongoing' || was.status === 'cancelled') return null;
  if (booking.status === 'cancelled') return booking.cancelledBy === 'user' ? 'cancelled' : null;
  // Two Date objects are never equal by identity, hence getTime(). A start that is added or
  // removed counts as a move as well, because undefined differs from a number.
  return isOwn && was.startTime?.getTime() !== booking.startTime?.getTime() ? 'moved' : null;
}

/** Tells staff what members ask of them, and what becomes of the appointments in their calendar. */
export function tellStaffOfBookings(business: Business) {
  const { clock, documents, jobs } = business;

  documents.guardLast('bookings/{id}', (change) => {
    const news = newsIn(change);
    if (!news) return;
    const { id } = change.params;
    // The job can't find the old start in the booking any more, so it has to travel along.
    const from = news === 'moved' ? change.before!['startTime'] : null;
    void jobs.schedule({ kind, key: `${id}/${news}`, at: clock.now(), data: { id, news, from } });
  });

  jobs.handle(kind, ({ id, news, from }) => {
    const booking = documents.read(`bookings/${id}`) as BookingRecord | null;
    const now = clock.now();
    if (!booking || (booking.startTime && booking.startTime <= now)) return;
    const { status, waits } = booking;
    // Somebody may have answered meanwhile, and waiting lists give their places by themselves
    if (news === 'asked for' && (status !== 'request' || waits)) return;
    if (news === 'moved' && status === 'cancelled') return;
    const time = (date: Date | null) => dateText(date, booking.locationTimezone, undefined, now);
    const thing = booking.bookable?.type === 'ongoing' ? 'Appointment' : 'Booking';
    const title = news === 'asked for' ? `${thing} to confirm` : `${thing} ${news}`;
    const when = time(booking.startTime) + (from ? ` (was ${time(from)})` : '');
    const text = [nameOf(booking), bookingTitle(booking), when].filter(Boolean).join(' – ');
    const data = { route: `/staffDetailBooking?id=${id}` };
    return () => void tellStaff(business, booking.location, { title, text, data }, { by: booking.uid });
  });
}
