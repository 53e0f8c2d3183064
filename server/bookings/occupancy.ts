/** Occupancy: how many places of a class are taken, and which times of a calendar. */

import { type BookableItem, type BookableRecord, placeholdersPath } from '#domain/bookables';
import { type BookingRecord, bookedTime, wasUsed } from '#domain/bookings';
import type { Data, QuerySpec } from '#domain/documents';
import { type Calendar, freeTimes } from '#domain/free-times';
import { hasWaitingList, nextInLine, peopleOf, placesTaken } from '#domain/capacity';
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

/** How many places of a class or event are taken. */
export function peopleIn(documents: Reader, bookableId: string, itemId: string, taken: Taken = {}): number {
  const where = [same('bookableId', bookableId), same('bookableItemId', itemId), same('status', 'confirmed')];
  return placesTaken(confirmed(documents.query({ collection: 'bookings', where, order: [] }), taken, bookableId), bookableId, itemId);
}

/** Everybody who waits for a place of a class or event that hasn't begun. */
export function waitingFor(documents: Reader, bookable: BookableRecord, item: BookableItem, now: Date, except?: string): BookingRecord[] {
  const { startTime } = bookedTime(bookable, item, null);
  if (!hasWaitingList(bookable, item) || (startTime && startTime <= now)) return [];
  const where = [same('bookableId', bookable.id), same('bookableItemId', item.id), same('status', 'request')];
  const requests = documents.query({ collection: 'bookings', where, order: [] }) as BookingRecord[];
  return requests.filter((booking) => booking.id !== except && booking.waits !== false && !wasUsed(booking));
}

/** How a class or event is taken, and for whom there is a place among those who wait. */
export function placesOf(documents: Reader, bookable: BookableRecord, item: BookableItem, now: Date, taken: Taken = {}) {
  const number = peopleIn(documents, bookable.id, item.id, taken);
  const free = (item.capacity ?? 0) - number;
  const next = free > 0 ? nextInLine(waitingFor(documents, bookable, item, now, taken.except), free) : [];
  const { startTime } = bookedTime(bookable, item, null);
  const lastHour = startTime && new Date(startTime.getTime() - hour);
  // from then on newcomers can have these places, too
  const held = lastHour && lastHour <= now ? 0 : next.reduce((sum, party) => sum + peopleOf(party), 0);
  return { number, held, next, lastHour };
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
  const bookings = confirmed(documents.query(bookedBetween(bookable.id, time, time)), taken, bookable.id);
  return freeTimes(item, calendarOf(documents, bookable, time, bookings), time, time).length > 0;
}
