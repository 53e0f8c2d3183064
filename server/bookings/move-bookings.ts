import { type BookableRecord, bookablesPath, itemsOf, placeholdersPath } from '#domain/bookables';
import { type BookingRecord, bookedTime } from '#domain/bookings';
import type { QuerySpec } from '#domain/documents';
import { textOf } from '#domain/encoding';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { same } from './occupancy.ts';

const [moved, merged] = ['bookings of what has moved', 'bookings of what was merged'];

/** Bookings go where staff take what was booked: to another time, or to another bookable that has taken its place. */
export function moveBookings({ documents, jobs, clock }: Business, isOwn: () => boolean) {
  const itsBookings = (bookableId: string, collection = 'bookings', ...where: QuerySpec['where']) =>
    documents.seek({ collection, where: [same('bookableId', bookableId), ...where], order: [] });

  documents.guard(`${bookablesPath}/{id}`, (change) => {
    if (isOwn()) return;
    const { params, after, correct } = change;
    const id = params['id']!;
    const from: unknown = after?.['mergedFrom'];
    if (typeof from === 'string' && from) {
      correct({ mergedFrom: null });
      void jobs.schedule({ kind: merged, key: from, at: clock.now(), data: { from, to: id } });
    }
    const [old, now] = [change.before, after] as (BookableRecord | null)[];
    if (!old || !now || now.type === 'ongoing') return;
    const before = new Map(itemsOf(old).map((item) => [item.id, item]));
    for (const item of itemsOf(now)) {
      const was = before.get(item.id);
      if (!was || textOf(bookedTime(old, was, null)) === textOf(bookedTime(now, item, null))) continue;
      void jobs.schedule({ kind: moved, key: `${id}/${item.id}`, at: clock.now(), data: { id, itemId: item.id } });
    }
  });

  jobs.handle(moved, async ({ id, itemId }) => {
    for (const path of await itsBookings(id, 'bookings', same('bookableItemId', itemId))) {
      const bookable = documents.read(`${bookablesPath}/${id}`) as BookableRecord | null;
      const item = bookable && itemsOf(bookable).find((one) => one.id === itemId);
      const booking = documents.read(path) as BookingRecord | null;
      if (item && booking && booking.status !== 'cancelled') {
        await documents.write(changeCopies(documents, 'bookings', booking, bookedTime(bookable, item, null)));
      }
    }
  });

  jobs.handle(merged, async ({ from, to }) => {
    const name = documents.read(`${bookablesPath}/${to}`)?.['name'] ?? null;
    for (const collection of ['bookings', 'bookingsArchive']) {
      for (const path of await itsBookings(from, collection)) {
        const booking = documents.read(path) as BookingRecord | null;
        if (!booking) continue;
        const fields = { bookableId: to, bookableName: name, 'bookable.id': to, 'bookable.name': name };
        await documents.write(changeCopies(documents, 'bookings', booking, fields));
      }
    }
    const blocked = await documents.seek({ collection: placeholdersPath, where: [same('bookable', from)], order: [] });
    await documents.write(blocked.map((path) => ({ type: 'update', path, changes: [['bookable', to]] })));
  });
}
