/** How long people wait in a business with 20,000 members and 200,000 bookings. */
import { fork } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BookableRecord, newBookable, newClassItem } from '#domain/bookables';
import { newBooking } from '#domain/bookings';
import { features } from '#domain/collections';
import { copiesOf } from '#domain/copies';
import type { Write } from '#domain/documents';
import { systemClock } from '../../server/clock.ts';
import { openDatabase } from '../../server/database.ts';
import { openDocuments } from '../../server/documents/documents.ts';
import { requiredIndexes } from '../../server/documents/required-indexes.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { testBusiness } from '../business.ts';
import { startBrowser } from '../chromium.ts';
import { openApp, openBusiness, type Who } from '../person.ts';
import { figure, median } from './figure.ts';

const members = 20_000;
const bookings = 200_000;
const hour = 3600_000;
const day = 24 * hour;
/** Two years of classes, of which the last month is still to come. */
const days = 730;
/**
 * Midnight UTC 700 days ago: of the 730 days, 30 are still ahead.
 */
const firstDay = Math.floor(Date.now() / day) * day - (days - 30) * day;

const put = (path: string, data: object): Write => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } });

/** Each twice a week. */
const classes = Array.from({ length: 40 }, (_, n): BookableRecord => {
  const bookable = {
    ...newBookable(),
    id: `class${n}`,
    name: `Class ${n}`,
    type: 'recurring' as const,
    availableAt: firstLocation,
    index: n,
  };
  // 730 * 2 / 7 is 208.57, which Array.from cuts to 208 dates for each class.
  const bookableItems = Array.from({ length: (days * 2) / 7 }, (_, at) => {
    // Rounding at * 3.5 down gives the days 0, 3, 7, 10 and so on, so a class keeps its two
    // weekdays. The number of the class shifts weekday and hour: class 9 begins on day 2 at 15:00
    // UTC, and is next held on day 5.
    const startTime = new Date(firstDay + ((n % 7) + Math.floor(at * 3.5)) * day + (6 + (n % 12)) * hour);
    return {
      ...newClassItem(`${n}-${at}`),
      name: 'Class',
      price: 20,
      capacity: 40,
      startTime,
      endTime: new Date(startTime.getTime() + hour),
    };
  });
  return { ...bookable, recurringOptions: { eventMaxCapacity: null, bookableItems } };
});

function bookingOf(n: number) {
  const bookable = classes[n % classes.length]!;
  const { bookableItems } = bookable.recurringOptions;
  // Goes through all classes before it moves on to the next date: bookings 0 to 39 take the first
  // date of each, 40 to 79 the second. After 40 * 208 = 8320 it starts over, which leaves 24 or 25
  // bookings on a date, below its capacity of 40.
  const item = bookableItems[Math.floor(n / classes.length) % bookableItems.length]!;
  const [startTime, endTime] = [item.startTime!, item.endTime!];
  // 7919 shares no factor with 20,000, so 20,000 bookings in a row reach each member once, and
  // each ends up with ten. Booking 3 goes to member 23,757 - 20,000 = 3757.
  const uid = `member${(n * 7919) % members}`;
  return newBooking(bookable, item, {
    id: `booking${n}`,
    uid,
    firstName: 'anna',
    lastName: uid,
    location: firstLocation,
    number: 1,
    status: 'confirmed',
    price: 20,
    startTime,
    endTime,
    sentAt: new Date(startTime.getTime() - 3 * day),
    redeemed: false,
    paid: true,
    paymentMethod: 'cash',
    paymentIntentId: null,
    paymentAmount: 20,
    activeDiscountCode: null,
    rewardProgramActive: false,
  });
}

/** What nobody has to hear of any more is written without the features, which would react to each. */
async function fill(dataDir: string) {
  // The block closes this business before its folder is opened again below.
  {
    await using business = await testBusiness({ dataDir }, systemClock);
    const indexes = business.db.prepare('SELECT count(*) AS made FROM documents_indexes');
    // The business has to stay open until the table counts as many indexes as are required.
    while (Number(indexes.get()!['made']) < requiredIndexes.length) await new Promise((resolve) => setTimeout(resolve, 100));
  }
  const { db, close } = openDatabase(dataDir);
  const store = openDocuments(db, systemClock);
  const write = async (count: number, writesOf: (n: number) => Write[]) => {
    // Writes full thousands, so the count has to be a multiple of 1000: 1500 would make 2000 calls
    // of writesOf.
    for (let from = 0; from < count; from += 1000) {
      await store.documents.write(Array.from({ length: 1000 }, (_, n) => writesOf(from + n)).flat());
    }
  };
  await store.documents.write(classes.map((bookable) => put(`${features.bookables.items.path}/${bookable.id}`, bookable)));
  await write(members, (n) => {
    const person = { uid: `member${n}`, firstName: 'anna', lastName: `member${n}`, email: `m${n}@example.com`, phone: null };
    return [put(`users/member${n}`, { ...person, activeLocation: firstLocation, signedUp: new Date(firstDay + (n % days) * day) })];
  });
  await write(bookings, (n) => {
    const booking = bookingOf(n);
    const { business, member, archive } = copiesOf('bookings', booking);
    // Each booking is stored twice: for the member, and for the business or, if its class began
    // more than 30 days ago, in the archive.
    return [put(booking.startTime!.getTime() < Date.now() - 30 * day ? archive! : business, booking), put(member!, booking)];
  });
  await store.close();
  close();
}

const pages: [who: Who, what: string, route: string, sign: string][] = [
  ['member', 'What can be booked', '/bookables', 'Class 0'],
  ['staff', 'The users', '/controls/users', 'Member'],
  ['staff', 'A member with their bookings', '/controls/users/member7', 'Member7'],
  ['staff', 'The calendar of all classes', '/bookings/summary', 'Class'],
];

/**
 * With a folder as its argument, this only fills it. Without one it measures, after starting
 * itself once more as the process that fills, so that the memory used for filling is gone before
 * the clock starts.
 */
const [, , folder] = process.argv;
if (folder) await fill(folder);
else {
  const dataDir = mkdtempSync(join(tmpdir(), 'bench-'));
  await new Promise((resolve) => fork(import.meta.filename, [dataDir]).once('exit', resolve));
  // The browser starts within this time too, as both are awaited together.
  const began = performance.now();
  const [browser, business] = await Promise.all([startBrowser(), openBusiness({ dataDir })]);
  figure(`A business with ${members.toLocaleString('en')} members opens`, performance.now() - began, 'ms');
  for (const [who, what, route, sign] of pages) {
    const { page } = await openApp(browser, business, who, { at: '#/location', width: 1280 });
    await page.locator('ion-router-outlet ion-content').first().waitFor();
    const times = [];
    for (let i = 0; i < 5; i++) {
      // Each round starts from the same other page, which gets a second to settle outside the
      // measured time.
      await page.evaluate(() => void (location.hash = '#/location'));
      await page.waitForTimeout(1000);
      times.push(
        await page.evaluate(
          async ([route, sign]) => {
            const start = performance.now();
            location.hash = `#${route}`;
            // Pages that were left can stay in the document, hidden, so only the last one shown is
            // searched for the sign.
            const isThere = () =>
              [...document.querySelectorAll<HTMLElement>('.ion-page:not(.ion-page-hidden)')].at(-1)?.innerText.includes(sign!);
            // Looks once a frame and gives up after 20 seconds. Such a page then counts with about
            // 20,000 ms instead of stopping the run.
            while (!isThere() && performance.now() - start < 20_000) await new Promise(requestAnimationFrame);
            return performance.now() - start;
          },
          [route, sign],
        ),
      );
    }
    // Kept apart from the other four, as their median is to tell how the page opens once it has
    // been there.
    figure(`… ${what}, the first time`, times[0]!, 'ms');
    figure(`… ${what}, from then on`, median(times.slice(1)), 'ms');
    await page.context().close();
  }
  await browser.close();
  await business.business.close();
  rmSync(dataDir, { recursive: true });
}
