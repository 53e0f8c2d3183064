/** Capacity of classes and events, and the waiting list. */

import type { BookableItem, BookableRecord } from './bookables.ts';
import type { BookingRecord } from './bookings.ts';

type Counted = Pick<BookingRecord, 'bookableId' | 'bookableItemId' | 'status' | 'number'>;

/** Bookings without a number count as one person. */
export const peopleOf = ({ number }: { number?: unknown }): number => Math.max(1, Number(number) || 1);

export type Party = Pick<BookingRecord, 'id' | 'uid' | 'bookableItemId' | 'startTime' | 'number'>;

/** How many people these bookings are for. Who comes on twelve Wednesdays is one person, and with two friends each time three. */
export function peopleAmong(bookings: readonly Party[]): number {
  const most = new Map<string, number>();
  const onDate = new Map<string, number>();
  for (const party of bookings) {
    const who = party.uid ?? party.id;
    const date = `${who} ${party.bookableItemId} ${party.startTime?.getTime()}`;
    onDate.set(date, (onDate.get(date) ?? 0) + peopleOf(party));
    most.set(who, Math.max(most.get(who) ?? 0, onDate.get(date)!));
  }
  return [...most.values()].reduce((sum, number) => sum + number, 0);
}

/** Occupied places of an item. Both ids are needed: duplicated bookables share the ids of their items. */
export const placesTaken = (bookings: readonly Counted[], bookableId: string, itemId: string): number =>
  bookings
    .filter((one) => one.status === 'confirmed' && one.bookableId === bookableId && one.bookableItemId === itemId)
    .reduce((sum, booking) => sum + peopleOf(booking), 0);

type Bookable = Pick<BookableRecord, 'type' | 'disabled'>;

/** Whether somebody who waits can get a place there. */
export const givesPlaces = ({ type, disabled }: Bookable, { full }: Pick<BookableItem, 'full'>): boolean =>
  type !== 'ongoing' && !disabled && !full;

/** Where people wait for a place. Staff decide about all other requests, and about those for what they have closed. */
export const hasWaitingList = (bookable: Bookable, item: Pick<BookableItem, 'capacity' | 'full'>): boolean =>
  givesPlaces(bookable, item) && !!item.capacity;

/** Imported ones may not say when they were sent. */
const sentAt = (booking: { sentAt?: unknown }) => (booking.sentAt instanceof Date ? booking.sentAt.getTime() : Number.MAX_SAFE_INTEGER);

/** Those who wait and get the free places: the first whose whole party fits, then the next. */
export function nextInLine<T extends Pick<BookingRecord, 'number' | 'sentAt'>>(waiting: readonly T[], free: number): T[] {
  let left = free;
  return waiting
    .toSorted((a, b) => sentAt(a) - sentAt(b))
    .filter((party) => {
      const fits = peopleOf(party) <= left;
      if (fits) left -= peopleOf(party);
      return fits;
    });
}

/** What newcomers can have of a date with places. */
export const placesLeft = ({ capacity, number, held }: Pick<BookableItem, 'capacity' | 'number' | 'held'>): number =>
  Math.max(0, (capacity ?? 0) - (number ?? 0) - (held ?? 0));

/** Confirmed or on the waiting list ("request"). A group is never split. */
export function bookingStatus(
  { type, autoConfirm }: Pick<BookableRecord, 'type' | 'autoConfirm'>,
  { full, capacity, number, held }: Pick<BookableItem, 'full' | 'capacity' | 'number' | 'held'>,
  people = 1,
  taken = (number ?? 0) + (held ?? 0),
): 'confirmed' | 'request' {
  if (full) return 'request';
  if (type !== 'ongoing' && capacity) return taken + people <= capacity ? 'confirmed' : 'request';
  return autoConfirm ? 'confirmed' : 'request';
}
