import { type BookableItem, type BookableRecord, itemsOf } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { placesTaken } from '#domain/capacity';

type Bookings = readonly BookingRecord[];

/** One date of a class or one ticket, with who comes. */
export interface ItemEntry {
  id: string;
  /** As it was when the first of them booked. */
  item: BookableItem;
  bookings: Bookings;
}

const seconds = (time: Date) => Math.floor(time.getTime() / 1000);

/** What has no time is never over. */
export const isPast = ({ endTime }: Pick<BookingRecord, 'endTime'>, now: Date): boolean =>
  !!endTime && seconds(endTime) * 1000 < now.getTime();

export const isNow = ({ startTime, endTime }: Pick<BookingRecord, 'startTime' | 'endTime'>, now: Date): boolean =>
  !!startTime && !!endTime && startTime < now && now < endTime;

const returnBookingsByItem = (bookings: Bookings): ItemEntry[] =>
  [...new Set(bookings.map(({ bookableItemId }) => bookableItemId))].map((id) => {
    const group = bookings.filter(({ bookableItemId }) => bookableItemId === id);
    return { id, item: group[0]!.bookableItem, bookings: group };
  });

/** Those that somebody has booked, and all others that the bookable has. `since` leaves out dates whose bookings aren't listed either. */
export function calculateDisplay(bookable: BookableRecord, bookings: Bookings, since: Date | null): ItemEntry[] {
  const booked = returnBookingsByItem(bookings);
  const others = itemsOf(bookable)
    .filter(({ id, startTime }) => !booked.some((entry) => entry.id === id) && !(since && startTime && startTime <= since))
    .map((item): ItemEntry => ({ id: item.id, item, bookings: [] }));
  const entries = [...booked, ...others];
  if (bookable.type !== 'recurring') return entries;
  return entries.toSorted((a, b) => (a.item.startTime?.getTime() ?? 0) - (b.item.startTime?.getTime() ?? 0));
}

/** As the bookable has it by now. */
export const getLatestItem = (bookable: BookableRecord, item: BookableItem): BookableItem =>
  itemsOf(bookable).find(({ id }) => id === item.id) ?? item;

/** Who sent it first stands first. */
export const returnBookingArrayByStatus = (status: BookingRecord['status'], bookings: Bookings): BookingRecord[] =>
  bookings.filter((booking) => booking.status === status).toSorted((a, b) => seconds(a.sentAt) - seconds(b.sentAt));

/** How many people come, and out of how many. */
export function placesText(bookable: BookableRecord, { id, item, bookings }: ItemEntry) {
  const taken = placesTaken(bookings, bookable.id, id);
  const capacity = getLatestItem(bookable, item).capacity || null;
  return { text: capacity ? `${taken} /${capacity}` : `${taken}`, isOver: !!capacity && taken > capacity };
}
