import { type BookingRecord, bookingTitle } from '#domain/bookings';
import type { Write } from '#domain/documents';
import { nameOf } from '#domain/user-records';
import type { Business } from '../business.ts';
import { canBeTold } from '../messages/member-message.ts';

/** Who has no account hears from staff that what they have booked "has moved" or the like, once for all dates of a class. */
export function leavingToStaff(business: Business, kind: string, news: string) {
  const untold = business.matters.kind(kind, (_answer, about) => untold.settle(about));

  return (booking: BookingRecord): Write[] => {
    const { id, uid, bookableId, phone } = booking;
    if (canBeTold(business, uid)) return [];
    const matter = untold.raised({
      about: `${bookableId}/${uid ?? id}`,
      heading: `${nameOf(booking)} doesn’t know that ${bookingTitle(booking)} ${news}`,
      line: `They have no account. Please tell them${phone ? `: ${phone}` : '.'}`,
      route: uid ? `/controls/users/${uid}/bookings` : `/staffDetailBooking?id=${id}`,
      answers: [{ id: 'told', label: 'They know' }],
    });
    return [matter];
  };
}
