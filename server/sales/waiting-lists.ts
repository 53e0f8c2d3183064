import { isFreeToCancel } from '#domain/bookings';
import { hasWaitingList, peopleOf } from '#domain/capacity';
import { waitingList } from '../bookings/availability.ts';
import { placesOf, waitingFor } from '../bookings/occupancy.ts';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { canBeTold } from '../messages/member-message.ts';
import { correctCopies } from './guard-copies.ts';
import type { Paying } from './paying.ts';
import { offerOf } from './places.ts';

const minute = 60_000;
const hour = 60 * minute;

/** Gives places that become free to those who wait for them. */
export function keepWaitingLists(business: Business, paying: Paying) {
  const { clock, documents, jobs } = business;
  const others = () => paying.others(null, 'bookings');

  /** Notes which requests wait for a place. All others are for staff to decide, also those that they write down while there is room. */
  documents.guardLast('bookings/{id}', (change) => {
    const { before, after, trusted, time } = change;
    if (after?.['status'] !== 'request' || before?.['status'] === 'request') return;
    if (trusted && typeof after['waits'] === 'boolean') return;
    const { bookable, item } = offerOf(documents, after['bookableId'], after['bookableItemId']) ?? {};
    const isFull = () => {
      const { number, held } = placesOf(documents, bookable!, item!, time, { except: after['id'] });
      return number + held + peopleOf(after) > item!.capacity!;
    };
    const waits = !!bookable && !!item && hasWaitingList(bookable, item) && (!trusted || isFull());
    // the list is sorted by it, and the clock of a till may be wrong; what comes back from the archive is older
    const isOld = after['sentAt'] instanceof Date && time.getTime() - after['sentAt'].getTime() > hour;
    correctCopies(documents, change, 'bookings', after['uid'], { waits, ...(change.caller && !isOld && { sentAt: time }) });
  });

  jobs.handle(waitingList, async (data) => {
    const { bookable, item } = offerOf(documents, data['id'], data['item']) ?? {};
    if (!bookable || !item) return;
    const now = clock.now();
    const waiting = waitingFor(documents, bookable, item, now);
    const { next, isLastHour } = placesOf(documents, bookable, item, now, { others: others() });
    const getsOne = new Set(next.map(({ id }) => id));
    // without a limit they get what newcomers get
    const isGiven = !isLastHour && (item.capacity || bookable.autoConfirm);
    await documents.write(
      waiting.flatMap((booking) => {
        const isNext = getsOne.has(booking.id);
        // nobody is bound to come who can't be told, or couldn't get out of it
        const isSure = isNext && isGiven && canBeTold(business, booking.uid) && isFreeToCancel(booking, now);
        if (!isSure && isNext === !!booking.placeFreeAt) return [];
        return changeCopies(documents, 'bookings', booking, isSure ? { status: 'confirmed' } : { placeFreeAt: isNext ? now : null });
      }),
    );
    // what is being paid for right now may become free without a word
    const isBeingPaid = others().some((one) => one['bookableId'] === bookable.id && one['bookableItemId'] === item.id);
    if (isBeingPaid && waiting.length) {
      await jobs.schedule({ kind: waitingList, key: `${bookable.id}/${item.id}`, at: new Date(now.getTime() + minute), data });
    }
  });
}
