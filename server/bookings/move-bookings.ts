import { type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import { type BookingRecord, bookedTime } from '#domain/bookings';
import { textOf } from '#domain/encoding';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { same } from './occupancy.ts';

const moved = 'bookings of what has moved';

/** When staff move a date, its bookings move along. */
export function moveBookings({ documents, jobs, clock }: Business, isOwn: () => boolean) {
  const bookingsOf = (bookableId: string, itemId: string) =>
    documents.seek({ collection: 'bookings', where: [same('bookableId', bookableId), same('bookableItemId', itemId)], order: [] });

  documents.guard(`${bookablesPath}/{id}`, (change) => {
    if (isOwn()) return;
    const id = change.params['id']!;
    const [old, now] = [change.before, change.after] as (BookableRecord | null)[];
    if (!old || !now || now.type === 'ongoing') return;
    const before = new Map(itemsOf(old).map((item) => [item.id, item]));
    for (const item of itemsOf(now)) {
      const was = before.get(item.id);
      if (!was || textOf(bookedTime(old, was, null)) === textOf(bookedTime(now, item, null))) continue;
      void jobs.schedule({ kind: moved, key: `${id}/${item.id}`, at: clock.now(), data: { id, itemId: item.id } });
    }
  });

  jobs.handle(moved, async ({ id, itemId }) => {
    for (const path of await bookingsOf(id, itemId)) {
      const bookable = documents.read(`${bookablesPath}/${id}`) as BookableRecord | null;
      const item = bookable && itemsOf(bookable).find((one) => one.id === itemId);
      const booking = documents.read(path) as BookingRecord | null;
      if (item && booking && booking.status !== 'cancelled') {
        await documents.write(changeCopies(documents, 'bookings', booking, bookedTime(bookable, item, null)));
      }
    }
  });
}
