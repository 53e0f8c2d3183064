/*
 * Keeps the dates of recurring bookables up to date with their weekly rules. A daily job goes
 * through the bookables and schedules one job for each, which drops the dates that are long over
 * and adds those that are due. Staff can start the same round through an endpoint, and so does a
 * change of a location's opening hours or time zone. Separately, a guard corrects the recurring
 * options in the same write when dates have been deleted.
 */
import { type BookableRecord, bookablesPath, isLongOver, itemsOf } from '#domain/bookables';
import { byStart, dueIn, rememberingDeleted, occurrencesOf } from '#domain/class-rules';
import { newId } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { lastSegment } from '#domain/paths';
import { knownZone } from '#domain/time-zones';
import { textOf } from '#domain/encoding';
import type { Business } from '../business.ts';
import { locationOfBookable } from '../locations/location-of.ts';

const [all, one] = ['everything that can be booked', 'weekly rules'];

/** Daily job: extends recurring classes and free times by a day, and leaves out dates that are long over. */
export async function extendRecurringClasses({ clock, documents, functions, jobs }: Business, refresh: (id: string) => Promise<void>) {
  const begin = () => jobs.schedule({ kind: all, key: '', at: clock.now() });

  await jobs.daily(all, async () => {
    const now = clock.now();
    const ids = (await documents.seek({ collection: bookablesPath, where: [], order: [] })).map(lastSegment);
    // No documents of its own to write: the callback queues the work for all bookables within one
    // write.
    await documents.write([], () => {
      for (const id of ids) {
        void refresh(id);
        void jobs.schedule({ kind: one, key: id, at: now, data: { id } });
      }
    });
  });

  jobs.handle(one, async ({ id }) => {
    const path = `${bookablesPath}/${id}`;
    const bookable = documents.read(path) as BookableRecord | null;
    // By the time this job runs, the bookable may have been deleted or changed its type.
    if (bookable?.type !== 'recurring') return;
    const now = clock.now();
    const before = itemsOf(bookable);
    const items = before.filter((item) => !isLongOver(item, now));
    const zone = knownZone(locationOfBookable(documents, bookable).openingHoursTz);
    const due = dueIn(occurrencesOf(bookable.recurranceConfigs ?? [], zone, now, newId), items);
    // Without this, each daily run would write bookables in which nothing has changed.
    if (!due.length && items.length === before.length) return;
    // Dropping dates leaves the rest in order, so sorting is needed only when some are added.
    const dates = due.length ? byStart([...items, ...due]) : items;
    await documents.write([{ type: 'update', path, changes: [['recurringOptions.bookableItems', dates]] }]);
  });

  documents.guard(`${bookablesPath}/{id}`, ({ before, after, correct }) => {
    const [was, is] = [before, after] as (BookableRecord | null)[];
    if (was?.type !== 'recurring' || is?.type !== 'recurring') return;
    const left = new Set(itemsOf(is).map(({ id }) => id));
    // Ids are compared, not times: a date that was merely moved doesn't count as deleted.
    if (!was.recurringOptions.calledOff?.length && itemsOf(was).every(({ id }) => left.has(id))) return;
    const zone = knownZone(locationOfBookable(documents, is).openingHoursTz);
    const recurringOptions = rememberingDeleted(was, is, zone, clock.now());
    // A missing `calledOff` counts as an empty one, so its absence alone is no reason for a
    // correction.
    if (textOf(recurringOptions) !== textOf({ calledOff: [], ...is.recurringOptions })) correct({ recurringOptions });
  });

  documents.guard(`${locationsPath}/{id}`, ({ before, after }) => {
    // Compared as text, since opening hours are nested and `!==` on them would compare identity.
    const [was, is] = [before, after].map((location) =>
      textOf([location?.['openingHours'], location?.['openingHoursSplits'], location?.['openingHoursTz']]),
    );
    if (was !== is) void begin();
  });

  functions.add({ path: 'stripeExpressApp/bookables/update', who: 'staff', run: begin });
}
