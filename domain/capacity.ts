/** Capacity of classes and events, and the waiting list. */

import type { BookableItem, BookableRecord } from './bookables.ts';
import type { BookingRecord } from './bookings.ts';

type Counted = Pick<BookingRecord, 'bookableId' | 'bookableItemId' | 'status' | 'number'>;

/** Bookings without a number count as one person. */
const peopleOf = ({ number }: { number?: unknown }): number => Math.max(1, Number(number) || 1);

/** Occupied places of an item. Both ids are needed: duplicated bookables share the ids of their items. */
export const placesTaken = (bookings: readonly Counted[], bookableId: string, itemId: string): number =>
  bookings
    .filter((one) => one.status === 'confirmed' && one.bookableId === bookableId && one.bookableItemId === itemId)
    .reduce((sum, booking) => sum + peopleOf(booking), 0);

/** Confirmed or on the waiting list ("request"). A group is never split. */
export function bookingStatus(
  { type, autoConfirm }: Pick<BookableRecord, 'type' | 'autoConfirm'>,
  { full, capacity, number }: Pick<BookableItem, 'full' | 'capacity' | 'number'>,
  people = 1,
  taken = number ?? 0,
): 'confirmed' | 'request' {
  if (full) return 'request';
  if (type !== 'ongoing' && capacity) return taken + people <= capacity ? 'confirmed' : 'request';
  return autoConfirm ? 'confirmed' : 'request';
}
