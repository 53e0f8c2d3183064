/** Occupancy: how many places of a class are taken, and which times of a calendar. */

import { type BookableItem, type BookableRecord, placeholdersPath } from '#domain/bookables';
import { type BookingRecord, bookedTime, wasUsed } from '#domain/bookings';
import type { Data, QuerySpec } from '#domain/documents';
import { type Calendar, freeTimes } from '#domain/free-times';
import { givesPlaces, nextInLine, peopleOf, placesTaken } from '#domain/capacity';
import type { Documents } from '../business.ts';
import { locationOfBookable } from '../locations/location-of.ts';

type Reader = Pick<Documents, 'read' | 'query'>;

const hour = 60 * 60 * 1000;
const day = 24 * hour;

/** What to count. `others` are bookings that are being paid for right now. */
export interface Taken {
  others?: readonly Data[];
  /** This booking isn't counted. */
  except?: string;
}

const confirmed = (bookings: readonly Data[], { others = [], except }: Taken, bookableId: string) =>
  [...bookings, ...others].filter(
    (one) => one['id'] !== except && one['bookableId'] === bookableId && one['status'] === 'confirmed',
  ) as BookingRecord[];

export const same = (field: string, value: string) => ({ field, op: '==' as const, value });

const bookingsIn = (documents: Reader, bookable: BookableRecord, item: BookableItem, status: BookingRecord['status']) => {
  const where = [same('bookableId', bookable.id), same('bookableItemId', item.id), same('status', status)];
  return documents.query({ collection: 'bookings', where, order: [] }) as BookingRecord[];
};

/** Whether a member can have one place of a date only. */
export const isOnce = ({ type, allowDoubleBook }: BookableRecord): boolean => type === 'recurring' && !allowDoubleBook;

/** Everybody who waits for a place of a class or event that hasn't begun. */
export function waitingFor(documents: Reader, bookable: BookableRecord, item: BookableItem, now: Date, except?: string): BookingRecord[] {
  const { startTime } = bookedTime(bookable, item, null);
  if (!givesPlaces(bookable, item) || (startTime && startTime <= now)) return [];
  // older ones don't say it; without a limit there was never a list for them
  const waits = (booking: BookingRecord) => booking.waits ?? !!item.capacity;
  return bookingsIn(documents, bookable, item, 'request').filter((booking) => booking.id !== except && waits(booking) && !wasUsed(booking));
}

/** How a class or event is taken, and for whom there is a place among those who wait. */
export function placesOf(documents: Reader, bookable: BookableRecord, item: BookableItem, now: Date, taken: Taken = {}) {
  const attending = confirmed(bookingsIn(documents, bookable, item, 'confirmed'), taken, bookable.id);
  const counted = placesTaken(attending, bookable.id, item.id);
  const number = bookable.broughtBack ? Math.max(counted, item.capacity ?? 0) : counted;
  const free = item.capacity ? item.capacity - number : Infinity;
  // who has bought a place at the till meanwhile needs no second one
  const hasOne = ({ uid }: BookingRecord) =>
    !!uid && isOnce(bookable) && attending.some((one) => one.uid === uid && one.bookableItemId === item.id);
  const waiting = free > 0 ? waitingFor(documents, bookable, item, now, taken.except).filter((one) => !hasOne(one)) : [];
  const next = nextInLine(waiting, free);
  const { startTime } = bookedTime(bookable, item, null);
  const lastHour = startTime && new Date(startTime.getTime() - hour);
  const isLastHour = !!lastHour && lastHour <= now;
  // from then on newcomers can have these places, too
  const held = !item.capacity || isLastHour ? 0 : next.reduce((sum, party) => sum + peopleOf(party), 0);
  return { number, held, next, lastHour, isLastHour };
}

/** A query for the bookings of a calendar between two moments. */
export const bookedBetween = (bookableId: string, from: Date, until: Date): QuerySpec => ({
  collection: 'bookings',
  where: [
    same('bookableId', bookableId),
    same('status', 'confirmed'),
    // includes those that began the day before
    { field: 'startTime', op: '>=', value: new Date(from.getTime() - day) },
    { field: 'startTime', op: '<=', value: new Date(until.getTime() + day) },
  ],
  order: [],
});

/** Everything that takes up time in a calendar from this moment on. */
export function calendarOf(documents: Reader, bookable: BookableRecord, from: Date, bookings: Calendar['bookings']): Calendar {
  const placeholders = documents.query({
    collection: placeholdersPath,
    where: [same('bookable', bookable.id), { field: 'end', op: '>', value: from }],
    order: [],
  });
  const location = locationOfBookable(documents, bookable);
  return { bookable, location, placeholders: placeholders as unknown as Calendar['placeholders'], bookings };
}

export function isFree(documents: Reader, bookable: BookableRecord, item: BookableItem, time: Date, taken: Taken = {}): boolean {
  if (bookable.broughtBack) return false;
  const bookings = confirmed(documents.query(bookedBetween(bookable.id, time, time)), taken, bookable.id);
  return freeTimes(item, calendarOf(documents, bookable, time, bookings), time, time).length > 0;
}
