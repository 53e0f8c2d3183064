/*
 * Registers three calls that tell a form or the till in advance whether bookings would go through;
 * nothing is stored here. The two for members look up one offer and judge it by what others have
 * taken. The one for staff turns a whole sale into provisional records, tests each alone and then
 * beside the rest of the sale. What paying.others gives for the caller goes into every one of
 * these judgements.
 */
import type { BookableItem, BookableRecord } from '#domain/bookables';
import { type BookingRecord, bookedTime, gone, isStillOffered } from '#domain/bookings';
import { bookingStatus } from '#domain/capacity';
import { isStaff } from '#domain/roles';
import { isFree, placesOf } from '../bookings/occupancy.ts';
import { type Business, CallError, type Caller, type Documents } from '../business.ts';
import type { Paying } from './paying.ts';
import { offerOf, ownBookings, problemAtTill } from './places.ts';

/**
 * Used when a booking would pass by itself but fails beside the rest of its sale; any earlier
 * problem has its own wording.
 */
const crowded = {
  appointment: 'It overlaps with another appointment in this transaction.',
  place: 'There are not enough places for everybody in this transaction.',
};

/** Availability checks for booking forms and the till. The guard on bookings uses the same rules. */
export function answerChecks({ clock, documents, functions }: Business, paying: Paying) {
  const asked = (bookableId: unknown, itemId: unknown) => {
    const offer = offerOf(documents, bookableId, itemId);
    if (!offer) throw new CallError(404, gone.item);
    return offer;
  };

  /** The places that somebody can't have. */
  const takenFor = ({ uid }: Caller, bookable: BookableRecord, item: BookableItem) => {
    // Held places count like the others, so callers have to compare the sum, not number alone,
    // with the capacity.
    const { number, held } = placesOf(documents, bookable, item, clock.now(), { others: paying.others(uid, 'bookings') });
    return number + held;
  };

  functions.add({
    path: 'stripeExpressApp/bookings/check',
    who: 'member',
    run({ caller, body }): { allow: boolean; message: string } {
      // A body without bookable or item gives undefined ids instead of a TypeError, and asked
      // answers 404 if there is no offer for them.
      const { bookable, item } = asked(body['bookable']?.id, body['item']?.id);
      // A missing or unreadable time becomes an Invalid Date without throwing. That matters to
      // ongoing bookables only, as the branch for the others never looks at it.
      const time = new Date(body['time']);
      if (bookable.type !== 'ongoing') {
        // No capacity, or 0, means no limit, but full closes the item regardless. With a capacity
        // of 10, 9 taken still allows one more and 10 doesn't.
        const allow = !item.full && (!item.capacity || takenFor(caller!, bookable, item) < item.capacity);
        return { allow, message: allow ? '' : 'All places are taken.' };
      }
      const others = paying.others(caller!.uid, 'bookings');
      // The test for NaN comes first, so the later rules never get an invalid date. Passing
      // bookingId as except keeps a booking that is being moved from standing in its own way.
      const allow =
        !Number.isNaN(time.getTime()) &&
        // members have to book in advance, staff don't
        (isStaff(caller!.roles) || isStillOffered(bookable, time, clock.now())) &&
        isFree(documents, bookable, item, time, { others, except: body['bookingId'] });
      return { allow, message: allow ? '' : gone.appointment };
    },
  });

  functions.add({
    path: 'stripeExpressApp/bookings/class/check',
    who: 'member',
    /** Whether a group of this size would be confirmed or put on the waiting list. */
    run({ caller, body }): { status: 'confirmed' | 'request'; numberConfirmed: number } {
      const { bookable, item } = asked(body['bookableId'], body['bookableItemId']);
      const numberConfirmed = takenFor(caller!, bookable, item);
      // A missing, zero or unreadable number counts as a group of 1.
      return { status: bookingStatus(bookable, item, Number(body['number']) || 1, numberConfirmed), numberConfirmed };
    },
  });

  functions.add({
    path: 'stripeExpressApp/bookings/till/check',
    who: 'staff',
    /** What speaks against each booking of a sale, before anybody pays. They are stored together, so they are judged together. */
    run({ caller, body }): (string | null)[] {
      const { uid, bookings } = body;
      if (!Array.isArray(bookings)) throw new CallError(400, 'What is it that is going to be sold?');
      // Read once, so that all lines are judged at the same moment and against the same payments.
      const [now, others] = [clock.now(), paying.others(caller!.uid, 'bookings')];
      // The position serves as id ("0", "1" and so on), by which a line can later be excepted from
      // its own sale. A line without an offer stays in the list, so the answers keep the order of
      // the lines.
      const sale = bookings.map((line, place) => {
        const { bookable, item } = offerOf(documents, line?.bookableId, line?.bookableItemId) ?? {};
        return {
          id: String(place),
          uid: typeof uid === 'string' ? uid : null,
          bookableId: bookable?.id ?? '',
          bookable,
          bookableItemId: item?.id ?? '',
          bookableItem: item,
          number: 1,
          status: line?.waits ? ('request' as const) : ('confirmed' as const),
          ...(bookable && item ? bookedTime(bookable, item, line.startTime ? new Date(line.startTime) : null) : { startTime: null }),
        };
      });
      return sale.map((booking) => {
        const { id, bookable } = booking;
        const problems = [ownPlace(documents, booking), problemAtTill(documents, booking, now, { others })].filter(Boolean);
        if (problems.length) return problems.join(' ');
        // The second round needs the finished list, hence the separate map. Lines see each other
        // in both directions, so the first of two that collide isn't favoured over the second.
        const isCrowded = !!problemAtTill(documents, booking, now, { others: [...others, ...sale], except: id });
        return isCrowded ? crowded[bookable!.type === 'ongoing' ? 'appointment' : 'place'] : null;
      });
    },
  });
}

type Wanted = Pick<BookingRecord, 'id' | 'uid' | 'bookableId' | 'bookableItemId' | 'startTime'>;

/** Who is taken for a walk-in may have booked before. What is sold together is meant to be several. */
function ownPlace(documents: Documents, wanted: Wanted & { bookable?: BookableRecord }): string | null {
  const isAppointment = wanted.bookable?.type === 'ongoing';
  // Appointments are the same only if they start at the same moment, compared as numbers because
  // two Dates are never identical. For anything else, the start doesn't matter.
  const isSame = ({ startTime }: BookingRecord) => !isAppointment || startTime?.getTime() === wanted.startTime?.getTime();
  // A walk-in without an account has no uid, and so nothing to find.
  const own = wanted.uid ? ownBookings(documents, wanted).find(isSame) : null;
  if (!own) return null;
  // A free item is never called unpaid, even if its booking isn't marked as paid.
  const unpaid = !own.paid && own.bookableItem?.price ? ', and not paid yet' : '';
  return `They have ${own.status === 'request' ? 'asked for' : 'booked'} it already${unpaid}.`;
}
