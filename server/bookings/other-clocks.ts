import { type BookableRecord, bookablesPath, placeholdersPath } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { type Clocks, onOtherClocks, timesOnOtherClocks } from '#domain/class-rules';
import type { Write } from '#domain/documents';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { knownZone, sameTimeIn } from '#domain/time-zones';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { allLocations, standsAt } from '../locations/location-of.ts';
import { same } from './occupancy.ts';

/**
 * What is still to come keeps its time of day when its location's time zone is corrected, or when it moves to a location in another
 * zone. All in one transaction, though everybody waits half a second for a thousand appointments: in between, somebody could book a time
 * that is taken.
 */
export function keepTimesOfDay({ documents }: Business, isOwn: () => boolean, follow: (id: string) => void) {
  const zoneAt = (location: LocationRecord) => knownZone(location.openingHoursTz);

  documents.guard(`${bookablesPath}/{id}`, ({ params, before, after, time, correct, write }) => {
    if (isOwn() || !before || !after || before['availableAt'] === after['availableAt']) return;
    const all = allLocations(documents);
    const [was, is] = [before, after].map(({ availableAt }) => standsAt(all, availableAt));
    if (!was || !is || was === is) return;
    const clocks = { from: zoneAt(was), to: zoneAt(is), now: time };
    if (clocks.from !== clocks.to) {
      correct(timesOnOtherClocks(after as BookableRecord, clocks, before as BookableRecord));
      write(...diaryOn(params['id']!, clocks));
    }
    follow(params['id']!);
  });

  documents.guard(`${locationsPath}/{id}`, ({ params, before, after, time, write }) => {
    const becomesDefault = !!after?.['default'] && !before?.['default'];
    if (before && after && before['openingHoursTz'] === after['openingHoursTz'] && !becomesDefault) return;
    const stored = allLocations(documents);
    // Whichever was the default until now gives it up only after this
    const now = becomesDefault ? stored.map((one) => ({ ...one, default: one.id === params['id'] })) : stored;
    const others = stored.filter(({ id }) => id !== params['id']);
    const old = before ? [...others, before as LocationRecord].sort((a, b) => (a.id < b.id ? -1 : 1)) : others;
    for (const bookable of documents.query({ collection: bookablesPath, where: [], order: [] }) as BookableRecord[]) {
      const [was, is] = [old, now].map((all) => standsAt(all, bookable.availableAt));
      if (!was || !is || was === is) continue;
      const clocks = { from: zoneAt(was), to: zoneAt(is), now: time };
      if (clocks.from !== clocks.to) {
        const changes = Object.entries(timesOnOtherClocks(bookable, clocks)).map(([field, value]): [string[], unknown] => [[field], value]);
        write({ type: 'update', path: `${bookablesPath}/${bookable.id}`, changes }, ...diaryOn(bookable.id, clocks));
      }
      follow(bookable.id);
    }
  });

  /** The appointments and the blocked times of a calendar. People in classes and at events follow what they have booked. */
  function diaryOn(id: string, clocks: Clocks): Write[] {
    const { from, to, now } = clocks;
    const toCome = (field: string) => ({ field, op: '>' as const, value: now });
    const bookings = documents.query({ collection: 'bookings', where: [same('bookableId', id), toCome('startTime')], order: [] });
    const appointments = (bookings as BookingRecord[]).filter(
      ({ status, bookable }) => status !== 'cancelled' && bookable?.type === 'ongoing',
    );
    const blocked = documents.query({ collection: placeholdersPath, where: [same('bookable', id), toCome('end')], order: [] });
    return [
      ...appointments.flatMap((booking) => {
        const { startTime, endTime } = onOtherClocks(booking, clocks);
        return changeCopies(documents, 'bookings', booking, { startTime, endTime });
      }),
      ...blocked.map(({ id: its, start, end }): Write => {
        const data = { start: start > now ? sameTimeIn(start, from, to) : start, end: sameTimeIn(end, from, to) };
        return { type: 'merge', path: `${placeholdersPath}/${its}`, data };
      }),
    ];
  }
}
