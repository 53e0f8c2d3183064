import { type BookableItem, type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import type { Settings } from '../server/settings.ts';
import { studio } from './studio.ts';
import { allDone, sent } from './wait-for-jobs.ts';

/** The studio with everything done, and what tests of its background work ask for. */
export async function openStudio(settings: Partial<Settings> = {}) {
  const business = await studio(settings);
  const { clock, documents } = business;
  const done = () => allDone(business);
  await done();
  // Messages that came from opening are counted here, once all work is done, so news begins with
  // what a test causes.
  let heard = sent(business).length;
  return Object.assign(business, {
    done,
    item: (bookable: string, id?: string): BookableItem => {
      const items = itemsOf(documents.read(`${bookablesPath}/${bookable}`) as BookableRecord);
      // Without an id, or with one that isn't found, the first item is taken.
      return items.find((one) => one.id === id) ?? items[0]!;
    },
    change: (bookable: string, ...changes: [string, unknown][]) =>
      documents.write([{ type: 'update', path: `${bookablesPath}/${bookable}`, changes }]),
    /** What members have been told since the last time. */
    async news() {
      await done();
      const all = sent(business);
      // A message without text gives an empty string, so the number of entries still equals the
      // number of messages.
      const fresh = all.slice(heard).map((message) => ('text' in message ? message.text.split('\n')[0]! : ''));
      heard = all.length;
      return fresh;
    },
    async until(time: Date) {
      // The clock moves by the difference: from 09:00 to 09:30 that is 1800 seconds. Work that has
      // become due is then finished before returning.
      clock.move({ seconds: (time.getTime() - clock.now().getTime()) / 1000 });
      await done();
    },
  });
}
