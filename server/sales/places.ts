/** Whether there is a place at that time, for new bookings and for those that are moved. */

import { type BookableItem, type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import { type BookingRecord, bookedTime, bookingTitle, gone, isElsewhere, isStillOffered, mostPlaces } from '#domain/bookings';
import { bookingStatus, peopleOf } from '#domain/capacity';
import { features } from '#domain/collections';
import { type Data, DocumentError } from '#domain/documents';
import { textOf } from '#domain/encoding';
import { bookableUntil } from '#domain/free-times';
import { isOpenToGroups } from '#domain/visibility';
import { type Taken, bookedBetween, isFree, isOnce, placesOf, same } from '../bookings/occupancy.ts';
import type { Documents, Guarded } from '../business.ts';
import { asMet } from '../documents/closed-records.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import type { MemberSale } from './member-sale.ts';
import type { Paying } from './paying.ts';

/** What is booked: an item, and the bookable that it belongs to. */
export interface Offer {
  bookable: BookableRecord;
  item: BookableItem;
}

/** Both as they are stored now. */
export function offerOf(documents: Pick<Documents, 'read'>, bookableId: unknown, itemId: unknown): Offer | null {
  const bookable = find(documents, bookablesPath, bookableId) as BookableRecord | null;
  const item = bookable && itemsOf(bookable).find(({ id }) => id === itemId);
  return item ? { bookable, item } : null;
}

/** Whether it is for somebody in these groups. */
export function isOpenTo(documents: Pick<Documents, 'read'>, { bookable, item }: Offer, groups: readonly string[]): boolean {
  return [asMet(documents, features.bookables, bookable, groups), item].every((one) =>
    isOpenToGroups(one, groups, { allIsEveryone: true }),
  );
}

export function judgeOffer({ documents, person: { groups } }: MemberSale, offer: Offer) {
  const { bookable, item } = offer;
  // `full` is what staff have closed, perhaps while it was being paid for
  if (bookable.disabled || item.full || !isOpenTo(documents, offer, groups)) refuse(gone.item);
}

export function judgeNumber({ number }: BookingRecord, { bookable }: Offer) {
  if (!Number.isInteger(number) || number < 1) refuse('How many are coming?');
  if (number > mostPlaces(bookable)) refuse(`You can book for ${mostPlaces(bookable)} at most.`);
}

/** Returns the status of a new booking, and what it was when its payment began. Refuses it if that differs from what the member saw. */
export function judgePlace(sale: MemberSale, booking: BookingRecord, offer: Offer) {
  const { documents, change, uid, paying } = sale;
  const { bookable, item } = offer;
  const reserved = reservedFor(sale, booking);
  if (reserved && reserved.location !== sale.location) refuse(isElsewhere);
  if (reserved?.status === 'confirmed') judgeWhoPaidFirst(sale, booking, offer);
  const taken = { others: paying.others(uid, 'bookings'), except: booking.id };
  const isAppointment = bookable.type === 'ongoing';
  if (!isAppointment) judgeDate(booking, offer, reserved ? null : change.time);
  else if (!(booking.startTime instanceof Date)) refuse('Please choose a time to come.');
  else if (!reserved) judgeTime(documents, offer, booking.startTime, change.time, taken);
  // nobody keeps an hour by asking for it
  else if (reserved.status === 'request' && !isFree(documents, bookable, item, booking.startTime, taken)) refuse(gone.appointment);
  if (isOnce(bookable)) judgeOnlyOne(sale, booking);

  const { number, held } = isAppointment ? { number: 0, held: 0 } : placesOf(documents, bookable, item, change.time, taken);
  const status: BookingRecord['status'] = reserved?.status ?? bookingStatus(bookable, item, booking.number, number + held);
  if (booking.status !== status) refuse(gone.place);
  return { status, reserved };
}

/** The same booking as it was when its payment began. Its place is kept since. */
function reservedFor({ uid, paying }: MemberSale, booking: BookingRecord): BookingRecord | null {
  const wanted = (one: Data) =>
    textOf([one['bookableId'], one['bookableItemId'], one['number'], one['startTime'], !!one['rewardProgramActive']]);
  const own = wanted(booking);
  return paying.take(uid, 'bookings', (one) => wanted(one) === own) as BookingRecord | null;
}

/** A reserved place is gone only if somebody else's money came first. */
function judgeWhoPaidFirst({ documents, change, uid, paying }: MemberSale, booking: BookingRecord, { bookable, item }: Offer) {
  const { since, others, isAhead } = paying.ahead(uid, 'bookings');
  const taken = { others, except: booking.id };
  const isAppointment = bookable.type === 'ongoing';
  const { startTime, endTime } = bookedTime(bookable, item, booking.startTime);
  const isFull = isAppointment
    ? !isFree(documents, bookable, item, startTime!, taken)
    : !!item.capacity && placesOf(documents, bookable, item, change.time, taken).number + booking.number > item.capacity;
  if (!isFull) return;
  const stored = documents.query(
    isAppointment
      ? bookedBetween(bookable.id, startTime!, startTime!)
      : { collection: 'bookings', where: [same('bookableId', bookable.id), same('bookableItemId', item.id)], order: [] },
  );
  const competes = (one: Data) =>
    one['bookableId'] === bookable.id &&
    one['status'] === 'confirmed' &&
    (isAppointment ? one['startTime'] < endTime! && one['endTime'] > startTime! : one['bookableItemId'] === item.id);
  // who had a place before and pays for it meanwhile takes none
  const sold = stored.filter((one) => one['sentAt'] >= since && isAhead(one));
  if ([...others, ...sold].some(competes)) refuse(gone.first);
}

/** A date of a class, or an event: it has to be the one that the member saw, and not long past. Without `now` it was reserved in time. */
function judgeDate({ startTime: seen }: BookingRecord, { bookable, item }: Offer, now: Date | null) {
  const { startTime } = bookedTime(bookable, item, null);
  if (!startTime) return;
  if (now && !isStillOffered(bookable, startTime, now)) refuse(gone.item);
  if (seen instanceof Date && seen.getTime() !== startTime.getTime()) refuse(gone.place);
}

/** The time of an appointment. */
export function judgeTime(documents: Documents, { bookable, item }: Offer, time: Date, now: Date, taken: Taken) {
  const isOffered = isStillOffered(bookable, time, now) && time <= bookableUntil(bookable, now);
  if (!isOffered || !isFree(documents, bookable, item, time, taken)) refuse(gone.appointment);
}

function judgeOnlyOne({ documents }: MemberSale, booking: BookingRecord) {
  if (ownBookings(documents, booking).length) refuse('You have booked this already.');
}

/** What the same person has booked besides, or asked for. */
export function ownBookings(
  documents: Documents,
  { id, uid, bookableId, bookableItemId }: Pick<BookingRecord, 'id' | 'uid' | 'bookableId' | 'bookableItemId'>,
): BookingRecord[] {
  const where = [same('uid', uid!), same('bookableId', bookableId), same('bookableItemId', bookableItemId)];
  const own = documents.query({ collection: 'bookings', where, order: [] }) as BookingRecord[];
  return own.filter((one) => one.id !== id && one.status !== 'cancelled');
}

type Wanted = Pick<BookingRecord, 'id' | 'bookableId' | 'bookableItemId' | 'number' | 'startTime' | 'status'>;

/** What speaks against selling this at the till. Staff may do so all the same, once they know. */
export function problemAtTill(documents: Documents, wanted: Wanted, now: Date, taken: Taken): string | null {
  const offer = offerOf(documents, wanted.bookableId, wanted.bookableItemId);
  if (!offer) return gone.item;
  const isClosed = offer.bookable.disabled || offer.item.full;
  return [isClosed && 'It is disabled.', noPlace(documents, wanted, offer, now, taken)].filter(Boolean).join(' ') || null;
}

function noPlace(documents: Documents, wanted: Wanted, { bookable, item }: Offer, now: Date, taken: Taken): string | null {
  if (wanted.status === 'request') return null;
  if (bookable.type === 'ongoing') {
    return wanted.startTime && isFree(documents, bookable, item, wanted.startTime, taken) ? null : gone.appointment;
  }
  if (!item.capacity) return null;
  const { number, held } = placesOf(documents, bookable, item, now, taken);
  return number + held + peopleOf(wanted) > item.capacity ? `${number + held} of ${item.capacity} places are taken.` : null;
}

/** Two tills can have found the same place free. */
export function judgeStillFree(documents: Documents, { caller, time }: Guarded, booking: BookingRecord, paying: Paying) {
  const problem = problemAtTill(documents, booking, time, { others: paying.others(caller!.uid, 'bookings'), except: booking.id });
  if (problem) throw new DocumentError('taken', `${bookingTitle(booking)}: ${problem}`);
}
