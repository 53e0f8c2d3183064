/*
 * Brings bookings in line with their bookable after staff have changed it. A guard notices new
 * names and times and only schedules a job; the job looks up the bookings, works out what each
 * should say by now, and hands the differences to `storeMoves` one member at a time. As it
 * compares with the bookable as it stands when it runs, several quick changes end up as one move,
 * and a later job finds nothing left to do.
 */
import { type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import { type BookingRecord, bookedTime } from '#domain/bookings';
import { type Condition, type Data, type Write, newId } from '#domain/documents';
import { textOf } from '#domain/encoding';
import { lastSegment } from '#domain/paths';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { inBatches } from '../in-batches.ts';
import { locationOfBookable } from '../locations/location-of.ts';
import { same } from './occupancy.ts';
import type { Move } from './words.ts';

const moved = 'bookings of what has moved';

/**
 * When staff move or rename a date, or a bookable as a whole, the bookings follow. Returns a function that has those of one bookable do
 * so.
 */
export async function moveBookings(
  business: Business,
  isOwn: () => boolean,
  storeMoves: (moves: readonly Move[], writes: readonly Write[]) => Promise<void>,
) {
  const { documents, jobs, clock } = business;

  /** Without `items`, everything of it that is still to come. */
  const follow = (id: string, more: { items?: string[]; onlyNames?: boolean } = {}) =>
    void jobs.schedule({ kind: moved, key: `${id}/${newId()}`, at: clock.now(), data: { id, ...more } });

  documents.guardLast(`${bookablesPath}/{id}`, (change) => {
    // The caller decides through `isOwn` which changes are passed over; for those, no job is
    // scheduled here.
    if (isOwn()) return;
    const id = change.params['id']!;
    const [old, now] = [change.before, change.after] as (BookableRecord | null)[];
    if (!old || !now) return;
    // By id, since dates may change their order. A date that is new has no entry and so no
    // bookings to follow, and one that was removed isn't looked at.
    const before = new Map(itemsOf(old).map((item) => [item.id, item]));
    const items = itemsOf(now).filter((item) => {
      const was = before.get(item.id);
      // Times are compared as text, because `!==` on two objects tells whether they are the same
      // object, not whether they hold the same time.
      return was && (was.name !== item.name || textOf(bookedTime(old, was, null)) !== textOf(bookedTime(now, item, null)));
    });
    if (items.length) follow(id, { items: items.map((item) => item.id) });
    // One change can schedule both jobs: this one reaches everything still to come, but leaves
    // times and places as they are.
    if (old.name !== now.name) follow(id, { onlyNames: true });
  });

  /** With its time by now, and for one that is still to come with its names and its place. */
  function asNow(booking: BookingRecord, onlyNames: boolean): BookingRecord {
    const bookable = documents.read(`${bookablesPath}/${booking.bookableId}`) as BookableRecord | null;
    // Returned as it is, the booking shows no difference and is left out of the writes.
    if (!bookable || booking.status === 'cancelled') return booking;
    const item = itemsOf(bookable).find(({ id }) => id === booking.bookableItemId);
    // An 'ongoing' booking has a time of its own, which no item could give. If the date is gone
    // from the bookable, the time stays too.
    const timed = item && bookable.type !== 'ongoing' && !onlyNames ? { ...booking, ...bookedTime(bookable, item, null) } : booking;
    // Checked with the new time: what has begun by then may get its time corrected, but keeps the
    // names and the place it was booked under.
    if (timed.startTime && timed.startTime <= clock.now()) return timed;
    const { name } = bookable;
    const named = {
      ...timed,
      bookableName: name,
      bookable: { ...booking.bookable, name },
      bookableItem: { ...booking.bookableItem, ...(item && { name: item.name }) },
    };
    const location = locationOfBookable(documents, bookable);
    return onlyNames || !location.id ? named : { ...named, location: location.id, locationTimezone: location.openingHoursTz };
  }

  /** Nothing else of the copies changes: they tell what was booked, and for how much. */
  function changesIn({ was, is }: Move): Data {
    // An empty result means that the booking is up to date, and the handler passes it over.
    const fields = (['startTime', 'endTime', 'bookableName', 'location', 'locationTimezone'] as const).filter(
      (field) => textOf(was[field]) !== textOf(is[field]),
    );
    const copies = (['bookable', 'bookableItem'] as const).filter((field) => was[field]?.name !== is[field]?.name);
    return Object.fromEntries([
      ...fields.map((field) => [field, is[field]]),
      ...copies.map((field) => [`${field}.name`, is[field].name]),
    ]) as Data;
  }

  jobs.handle(moved, async ({ id, itemId, items = itemId && [itemId], onlyNames = false }) => {
    const toCome: Condition[] = [
      { field: 'startTime', op: '>', value: clock.now() },
      { field: 'startTime', op: '==', value: null },
    ];
    // Each condition becomes a query of its own. No start can be both later than now and null, so
    // no booking is found twice. Given items are looked up whatever their time.
    const which: Condition[] = items ? [{ field: 'bookableItemId', op: 'in', value: items }] : toCome;
    const found = await Promise.all(
      which.map((one) => documents.seek({ collection: 'bookings', where: [same('bookableId', id), one], order: [] })),
    );
    const moveOf = (path: string): Move[] => {
      const was = documents.read(path) as BookingRecord | null;
      const move = was && { was, is: asNow(was, onlyNames) };
      return move && Object.keys(changesIn(move)).length ? [move] : [];
    };
    const byMember = new Map<string, string[]>();
    await inBatches(found.flat(), (path) => {
      // Only paths are kept, to be read again before writing. A booking without a `uid` forms a
      // group by itself.
      for (const { was } of moveOf(path)) byMember.set(was.uid ?? path, [...(byMember.get(was.uid ?? path) ?? []), path]);
    });
    for (const paths of byMember.values()) {
      // As they are by now
      const moves = paths.flatMap(moveOf);
      // What an earlier run has stored gives no moves any more, so running the job again tells
      // nobody twice.
      const writes = moves.flatMap((move) => changeCopies(documents, 'bookings', move.was, changesIn(move)));
      if (writes.length) await storeMoves(moves, writes);
    }
  });

  // Until version 6.2, they kept the name from when they were booked
  await changeDataOnce(business, 'bookings:names', async () => {
    const all = await documents.seek({ collection: bookablesPath, where: [], order: [] });
    await documents.write([], () => all.forEach((path) => follow(lastSegment(path), { onlyNames: true })));
  });

  // With nothing but an id, times and places follow as well, for everything that is still to come;
  // the guard above never asks for that itself.
  return follow;
}
