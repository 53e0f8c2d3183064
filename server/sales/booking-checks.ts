import type { BookableItem, BookableRecord } from '#domain/bookables';
import { gone, isStillOffered } from '#domain/bookings';
import { bookingStatus } from '#domain/capacity';
import { isStaff } from '#domain/roles';
import { isFree, placesOf } from '../bookings/occupancy.ts';
import { type Business, CallError, type Caller } from '../business.ts';
import type { Paying } from './paying.ts';
import { offerOf } from './places.ts';

/** Availability checks for booking forms. The guard on bookings uses the same rules. */
export function answerChecks({ clock, documents, functions }: Business, paying: Paying) {
  const asked = (bookableId: unknown, itemId: unknown) => {
    const offer = offerOf(documents, bookableId, itemId);
    if (!offer) throw new CallError(404, gone.item);
    return offer;
  };

  /** The places that somebody can't have. */
  const takenFor = ({ uid }: Caller, bookable: BookableRecord, item: BookableItem) => {
    const { number, held } = placesOf(documents, bookable, item, clock.now(), { others: paying.others(uid, 'bookings') });
    return number + held;
  };

  functions.add({
    path: 'stripeExpressApp/bookings/check',
    who: 'member',
    run({ caller, body }): { allow: boolean; message: string } {
      const { bookable, item } = asked(body['bookable']?.id, body['item']?.id);
      const time = new Date(body['time']);
      if (bookable.type !== 'ongoing') {
        const allow = !item.full && (!item.capacity || takenFor(caller!, bookable, item) < item.capacity);
        return { allow, message: allow ? '' : 'All places are taken.' };
      }
      const others = paying.others(caller!.uid, 'bookings');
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
      return { status: bookingStatus(bookable, item, Number(body['number']) || 1, numberConfirmed), numberConfirmed };
    },
  });
}
