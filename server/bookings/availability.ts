/*
 * Computes how many places of a class date are taken and when appointments can be booked, and
 * stores both in the record of the bookable. Guards on bookings, placeholders and bookables
 * schedule a job, which reads the record, computes, and writes the list of items back if a figure
 * differs. Two variables tie these together: `changed` tells the job that what it has read is out
 * of date, and `isOwn` keeps the guard from answering the job's own write with another job.
 */
import { type BookableItem, type BookableRecord, bookablesPath, itemsOf, optionsOf, placeholdersPath } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { type Calendar, bookableUntil, timesIn } from '#domain/free-times';
import { textOf } from '#domain/encoding';
import type { Business, CloudFunction } from '../business.ts';
import { find } from '../documents/find.ts';
import { inBatches } from '../in-batches.ts';
import { bookedBetween, calendarOf, placesOf } from './occupancy.ts';

const kind = 'places and free times';
/** The job that gives free places of a date to those who wait. */
export const waitingList = 'waiting list';
/** Free times are computed for this much time at once. */
const stretch = 28 * 24 * 60 * 60 * 1000;

const isAppointment = (booking: Partial<BookingRecord>) => booking.bookable?.type === 'ongoing';

/** What a booking takes. Places are also held for those who wait for them. */
const takenBy = (booking: Partial<BookingRecord> | null) =>
  booking?.status === 'confirmed' || (booking?.status === 'request' && !isAppointment(booking))
    ? (['status', 'bookableId', 'bookableItemId', 'number', 'startTime', 'endTime'] as const).map((field) => booking[field] ?? null)
    : null;

/**
 * A record without times differs even from an empty list, so `[]` gets written for it.
 */
const areSame = (a: readonly Date[] | null | undefined, b: readonly Date[]) =>
  a?.length === b.length && b.every((time, i) => time.getTime() === a[i]!.getTime());

/**
 * Both ends belong to a stretch, so it stops one millisecond before the next begins. Day 0 to day
 * 60 gives three: from 0, from 28 and from 56, the last one cut off at 60.
 */
function* stretches(items: readonly BookableItem[], from: Date, until: Date): Generator<[BookableItem, Date, Date]> {
  for (const item of items) {
    for (let start = from.getTime(); start <= until.getTime(); start += stretch) {
      yield [item, new Date(start), new Date(Math.min(start + stretch - 1, until.getTime()))];
    }
  }
}

/** Updates `number` and `availableTimes` of bookables after every change. Writes nothing else. */
export function keepAvailability({ clock, documents, functions, jobs }: Business) {
  /** Bookables that changed while they were being computed. */
  const changed = new Set<string>();
  let isOwn = false;

  /** Schedules an update of one item, or of all. Several requests are done together (debounce). */
  const refresh = (id: string, item?: string) =>
    jobs.schedule({ kind, key: item ? `${id}/${item}` : id, at: clock.now(), data: { id, item } });

  documents.guardLast('bookings/{id}', ({ before, after }) => {
    // A change that takes or frees nothing, such as another payment method, ends here.
    if (textOf(takenBy(before)) === textOf(takenBy(after))) return;
    // Both sides count: a booking that moves frees a place in one bookable and takes one in
    // another. An appointment names no item, so all items of its bookable are computed.
    for (const booking of [before, after]) {
      if (!booking?.['bookableId']) continue;
      void refresh(booking['bookableId'], isAppointment(booking) ? undefined : booking['bookableItemId']);
    }
  });
  documents.guard(`${placeholdersPath}/{id}`, ({ before, after }) => {
    for (const id of new Set([before?.['bookable'], after?.['bookable']])) if (id) void refresh(id);
  });
  documents.guard(`${bookablesPath}/{id}`, ({ params }) => {
    if (isOwn) return;
    // Set at once, not in the job, so that a computation already under way sees it before it
    // writes.
    changed.add(params['id']!);
    void refresh(params['id']!);
  });

  functions.add(
    ...['Class', 'Event', 'Calendar'].map((type): CloudFunction => ({
      path: `stripeExpressApp/booking/compute${type}Availabilities`,
      who: 'member',
      run: ({ body }) => (find(documents, bookablesPath, body['bookableId']) ? refresh(body['bookableId']) : undefined),
    })),
  );

  async function attendanceOf(bookable: BookableRecord, only?: string): Promise<Map<string, Partial<BookableItem>>> {
    const found = new Map<string, Partial<BookableItem>>();
    await inBatches(itemsOf(bookable), (item) => {
      const { id } = item;
      if (only && id !== only) return;
      const now = clock.now();
      const { number, held, next, lastHour } = placesOf(documents, bookable, item, now);
      // Returns just the items whose figures differ; a missing `held` counts as 0.
      if (number !== item.number || held !== (item.held ?? 0)) found.set(id, { number, held });
      const key = `${bookable.id}/${id}`;
      // also when a place is gone of which somebody has been told
      if (next.length || number !== item.number)
        void jobs.schedule({ kind: waitingList, key, at: now, data: { id: bookable.id, item: id } });
      // Held places are counted anew when the last hour begins. A key of its own keeps this job
      // apart from an update asked for now.
      if (held && lastHour) void jobs.schedule({ kind, key: `${key} in its last hour`, at: lastHour, data: { id: bookable.id, item: id } });
    });
    return found;
  }

  async function timesOf(bookable: BookableRecord): Promise<Map<string, Partial<BookableItem>>> {
    const from = clock.now();
    const until = bookableUntil(bookable, from);
    const bookings: Calendar['bookings'][number][] = [];
    // Each booking is read when its turn comes. One that has gone by then has no status and is
    // left out.
    await inBatches(await documents.seek(bookedBetween(bookable.id, from, until)), (path) => {
      const { status, startTime, endTime, bookableItem } = (documents.read(path) ?? {}) as BookingRecord;
      if (status === 'confirmed') bookings.push({ startTime, endTime, bookableItem });
    });
    const items = itemsOf(bookable);
    const free = timesIn(calendarOf(documents, bookable, from, bookings));
    const times = new Map(items.map(({ id }) => [id, [] as Date[]]));
    await inBatches(stretches(items, from, until), ([item, start, end]) => void times.get(item.id)!.push(...free(item, start, end)));
    const changed = items.filter(({ id, availableTimes }) => !areSame(availableTimes, times.get(id)!));
    return new Map(changed.map(({ id }) => [id, { availableTimes: times.get(id)! }]));
  }

  jobs.handle(
    kind,
    async ({ id, item }) => {
      for (;;) {
        // Cleared before the record is read, so a change that comes after the reading is noticed
        // below.
        changed.delete(id);
        const bookable = find(documents, bookablesPath, id) as BookableRecord | null;
        if (!bookable?.type) return;
        const figures = await (bookable.type === 'ongoing' ? timesOf(bookable) : attendanceOf(bookable, item));
        // Skip: this write would overwrite the change. It is computed again anyway.
        if (changed.has(id)) continue;
        if (!figures.size) return;
        // Nothing is awaited between the check above and the write, so no change can slip in. The
        // whole list is replaced, with the new figures laid over the items as they were read.
        const items = itemsOf(bookable).map((one) => ({ ...one, ...figures.get(one.id) }));
        // True just while `write` is being called, not until its promise settles, so that changes
        // by others in the meantime still count.
        isOwn = true;
        const written = documents.write([
          { type: 'update', path: `${bookablesPath}/${id}`, changes: [[[optionsOf[bookable.type], 'bookableItems'], items]] },
        ]);
        isOwn = false;
        return written;
      }
    },
    1,
  );

  return {
    refresh,
    /** True while only these figures are being written. */
    isOwn: () => isOwn,
  };
}
