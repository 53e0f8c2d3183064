import type { BookableItem, BookableRecord } from './bookables.ts';
import type { BookingRecord } from './bookings.ts';

type Counted = Pick<BookingRecord, 'bookableId' | 'bookableItemId' | 'status' | 'number'>;

/** Old bookings and staff's own may have no number. */
const peopleOf = ({ number }: { number?: unknown }): number => Math.max(1, Number(number) || 1);

/** How many come to an item. Duplicated bookables share the ids of their items. */
export const placesTaken = (bookings: readonly Counted[], bookableId: string, itemId: string): number =>
  bookings
    .filter((one) => one.status === 'confirmed' && one.bookableId === bookableId && one.bookableItemId === itemId)
    .reduce((sum, booking) => sum + peopleOf(booking), 0);

/** What becomes of a new booking. A party is confirmed whole, or waits whole. */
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
