import { type BookableItem, type BookableRecord, itemsOf } from '#domain/bookables';
import { type BookingRecord, owedBack } from '#domain/bookings';
import { placesTaken } from '#domain/capacity';
import { paymentIn } from '#domain/refunds';
import { nameOf } from '#domain/user-records';

type Bookings = readonly BookingRecord[];

/** One date of a class or one ticket, with who comes. */
export interface ItemEntry {
  id: string;
  item: BookableItem;
  bookings: Bookings;
}

const seconds = (time: Date) => Math.floor(time.getTime() / 1000);

/** What has no time is never over. */
export const isPast = ({ endTime }: Pick<BookingRecord, 'endTime'>, now: Date): boolean =>
  !!endTime && seconds(endTime) * 1000 < now.getTime();

export const isNow = ({ startTime, endTime }: Pick<BookingRecord, 'startTime' | 'endTime'>, now: Date): boolean =>
  !!startTime && !!endTime && startTime < now && now < endTime;

/** As the bookable has it by now. */
export const getLatestItem = (bookable: BookableRecord, item: BookableItem): BookableItem =>
  itemsOf(bookable).find(({ id }) => id === item.id) ?? item;

/** What somebody has booked. When a date moves, its bookings follow, but not the copies in them: those tell of one that is gone. */
const itemOf = (bookable: BookableRecord, { bookableItem, startTime, endTime }: BookingRecord): BookableItem =>
  getLatestItem(bookable, bookableItem.startTime && startTime ? { ...bookableItem, startTime, endTime } : bookableItem);

const returnBookingsByItem = (bookable: BookableRecord, bookings: Bookings): ItemEntry[] =>
  [...new Set(bookings.map(({ bookableItemId }) => bookableItemId))].map((id) => {
    const group = bookings.filter(({ bookableItemId }) => bookableItemId === id);
    // The time of a cancelled one stays as it was
    const [first] = [...group.filter(({ status }) => status !== 'cancelled'), ...group];
    return { id, item: itemOf(bookable, first!), bookings: group };
  });

/** Those that somebody has booked, and all others that the bookable has. `since` leaves out dates whose bookings aren't listed either. */
export function calculateDisplay(bookable: BookableRecord, bookings: Bookings, since: Date | null): ItemEntry[] {
  const booked = returnBookingsByItem(bookable, bookings);
  const others = itemsOf(bookable)
    .filter(({ id, startTime }) => !booked.some((entry) => entry.id === id) && !(since && startTime && startTime <= since))
    .map((item): ItemEntry => ({ id: item.id, item, bookings: [] }));
  const entries = [...booked, ...others];
  if (bookable.type !== 'recurring') return entries;
  return entries.toSorted((a, b) => (a.item.startTime?.getTime() ?? 0) - (b.item.startTime?.getTime() ?? 0));
}

/** Who sent it first stands first. */
export const returnBookingArrayByStatus = (status: BookingRecord['status'], bookings: Bookings): BookingRecord[] =>
  bookings.filter((booking) => booking.status === status).toSorted((a, b) => seconds(a.sentAt) - seconds(b.sentAt));

/** Whether staff still have to give back what was paid at the studio. */
export function isToRefund(booking: BookingRecord): boolean {
  // up to version 6.1, what was called off didn't say it
  const isUnsaid = booking.refundDue === undefined && (booking.calledOff || booking.inVain);
  return (isUnsaid ? paymentIn('bookings', booking).left : owedBack(booking)) > 0;
}

/** As staff look for somebody who stands before them. */
export const byName = (bookings: Bookings): BookingRecord[] =>
  bookings.toSorted((a, b) => nameOf(a).localeCompare(nameOf(b), undefined, { sensitivity: 'base' }));

/** For so long before it begins, people come to a class. */
const early = 15 * 60_000;

/** The place of the date for which people stand in the queue now, or else of the next one; -1 if there is none. */
export function dateThatIsOn(entries: readonly ItemEntry[], now: Date): number {
  const isLeft = ({ item: { startTime, endTime } }: ItemEntry) => !!startTime && (endTime ?? startTime) > now;
  const hasBegun = ({ item }: ItemEntry) => item.startTime!.getTime() - early <= now.getTime();
  const on = entries.findLastIndex((entry) => isLeft(entry) && hasBegun(entry));
  return on < 0 ? entries.findIndex(isLeft) : on;
}

/** How many people come, and out of how many. */
export function placesText(bookable: BookableRecord, { id, item, bookings }: ItemEntry) {
  const taken = placesTaken(bookings, bookable.id, id);
  const capacity = getLatestItem(bookable, item).capacity || null;
  return { text: capacity ? `${taken} /${capacity}` : `${taken}`, isOver: !!capacity && taken > capacity };
}
