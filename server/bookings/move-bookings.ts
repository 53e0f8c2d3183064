import { type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import { type BookingRecord, bookedTime } from '#domain/bookings';
import { textOf } from '#domain/encoding';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { locationOfBookable } from '../locations/location-of.ts';
import { same } from './occupancy.ts';
import { leavingToStaff } from './untold.ts';

const moved = 'bookings of what has moved';

/** When staff move a date, or a bookable to another location, the bookings move along. Returns a function that has those of one do so. */
export function moveBookings(business: Business, isOwn: () => boolean) {
  const { documents, jobs, clock } = business;
  const untold = leavingToStaff(business, 'not told of a move', 'has moved');

  const follow = (id: string, itemId?: string) =>
    void jobs.schedule({ kind: moved, key: itemId ? `${id}/${itemId}` : id, at: clock.now(), data: { id, itemId } });

  documents.guardLast(`${bookablesPath}/{id}`, (change) => {
    if (isOwn()) return;
    const id = change.params['id']!;
    const [old, now] = [change.before, change.after] as (BookableRecord | null)[];
    if (!old || !now || now.type === 'ongoing') return;
    const before = new Map(itemsOf(old).map((item) => [item.id, item]));
    for (const item of itemsOf(now)) {
      const was = before.get(item.id);
      if (was && textOf(bookedTime(old, was, null)) !== textOf(bookedTime(now, item, null))) follow(id, item.id);
    }
  });

  /** Its time by now, and for one that is still to come its place. */
  function placeOf(booking: BookingRecord): Partial<BookingRecord> {
    const bookable = documents.read(`${bookablesPath}/${booking.bookableId}`) as BookableRecord | null;
    if (!bookable || booking.status === 'cancelled') return {};
    const item = bookable.type !== 'ongoing' && itemsOf(bookable).find(({ id }) => id === booking.bookableItemId);
    const time = item ? bookedTime(bookable, item, null) : { startTime: booking.startTime, endTime: booking.endTime };
    const location = locationOfBookable(documents, bookable);
    const isOver = time.startTime && time.startTime <= clock.now();
    return { ...time, ...(!isOver && location.id && { location: location.id, locationTimezone: location.openingHoursTz }) };
  }

  jobs.handle(moved, async ({ id, itemId }) => {
    const where = itemId
      ? [same('bookableId', id), same('bookableItemId', itemId)]
      : [same('bookableId', id), { field: 'startTime', op: '>' as const, value: clock.now() }];
    for (const path of await documents.seek({ collection: 'bookings', where, order: [] })) {
      const booking = documents.read(path) as BookingRecord | null;
      if (!booking) continue;
      const changes = Object.entries(placeOf(booking)).filter(
        ([field, value]) => textOf(value) !== textOf(booking[field as keyof BookingRecord]),
      );
      if (!changes.length) continue;
      const fields = Object.fromEntries(changes);
      const now = { ...booking, ...fields };
      const comes = now.status === 'confirmed' && now.startTime && now.startTime > clock.now();
      await documents.write([...changeCopies(documents, 'bookings', booking, fields), ...(comes ? untold(now) : [])]);
    }
  });

  return follow;
}
