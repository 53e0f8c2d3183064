import { type BookableRecord, bookablesPath, formerBookablesPath, isLongOver, itemsOf } from '#domain/bookables';
import { type BookingRecord, copyForBooking } from '#domain/bookings';
import type { Write } from '#domain/documents';
import { lastSegment } from '#domain/paths';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { find } from '../documents/find.ts';
import { inBatches } from '../in-batches.ts';
import { successorOf } from '../merging/successor.ts';
import { reminder } from './messages.ts';
import { same } from './occupancy.ts';

const pathOf = (id: string) => `${formerBookablesPath}/${id}`;

/** Its items stand in the bookings. */
const copied = (id: string, bookable: BookableRecord): Write => ({ type: 'set', path: pathOf(id), data: copyForBooking(bookable, '') });

/** Staff go on finding bookings of what they have deleted, until these are archived. */
export async function keepFormerBookables(business: Business) {
  const { clock, documents, jobs } = business;

  const isBooked = (id: string) =>
    documents.paths({ collection: 'bookings', where: [same('bookableId', id)], order: [], limit: 1 }).length > 0;

  documents.guardLast(`${bookablesPath}/{id}`, ({ params, before, after, write }) => {
    const id = params['id']!;
    if (!after && isBooked(id)) write(copied(id, before as BookableRecord));
    if (!before && documents.read(pathOf(id))) write({ type: 'delete', path: pathOf(id) });
  });

  /** What nobody can find: one that staff store, or bring back from the archive. */
  const copyFor = ({ bookableId: id, bookable }: BookingRecord): Write[] =>
    bookable?.type && !find(documents, bookablesPath, id) && !find(documents, formerBookablesPath, id) ? [copied(id, bookable)] : [];

  documents.guardLast('bookings/{id}', ({ before, after, write }) => {
    const was: unknown = before?.['bookableId'];
    if (was === after?.['bookableId']) return;
    if (find(documents, formerBookablesPath, was) && !isBooked(was as string)) write({ type: 'delete', path: pathOf(was as string) });
    if (after) write(...copyFor(after as BookingRecord));
  });

  /** An appointment outlives its type, an event its tickets, and a class its earlier dates. */
  function isThere(booking: BookingRecord): boolean {
    const { bookableId, bookableItemId } = booking;
    const bookable = find(documents, bookablesPath, bookableId) as BookableRecord | null;
    // What was merged is on its way to the other one
    if (!bookable) return successorOf(documents, bookablesPath, bookableId) !== bookableId;
    const isDated = bookable.type === 'recurring' && !isLongOver(booking, clock.now());
    return !isDated || itemsOf(bookable).some(({ id }) => id === bookableItemId);
  }

  // Staff weren't always asked what becomes of its people, so nobody is reminded of what was deleted until now
  await changeDataOnce(business, 'bookings:of what was deleted', async () => {
    const gone = new Set<string>();
    const copies = new Map<string, Write>();
    await inBatches(await documents.seek({ collection: 'bookings', where: [], order: [] }), (path) => {
      const booking = documents.read(path) as BookingRecord | null;
      if (!booking || isThere(booking)) return;
      gone.add(path);
      for (const copy of copyFor(booking)) copies.set(copy.path, copy);
    });
    const planned = [same('automationTrigger', 'booking'), { field: 'archived', op: '==' as const, value: false }];
    const steps = await documents.seek({ collection: 'reminders', group: true, where: planned, order: [] });
    const over = steps.filter((path) => gone.has(documents.read(path)?.['automationSource']));
    await documents.write([...copies.values(), ...over.map((path): Write => ({ type: 'delete', path }))], () => {
      for (const path of gone) void jobs.cancel(reminder, lastSegment(path));
    });
  });
}
