/** Takes the pictures of the README, from the app as it is built: node scripts/screenshots.ts */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { type BookableItem, type BookableRecord, bookablesPath, itemsOf } from '#domain/bookables';
import { type BookingRecord, newBooking } from '#domain/bookings';
import { dayjs } from '#domain/dates';
import { newId } from '#domain/documents';
import type { Business } from '../server/business.ts';
import { firstLocation } from '../server/seed/documents.ts';
import { startBrowser } from '../tests/chromium.ts';
import { openApp, openBusiness, type Person } from '../tests/person.ts';
import { takeStudioOver } from '../tests/take-over.ts';

/**
 * Bookings and both browsers use the same zone, so an appointment at 9 is drawn at 9 wherever this
 * runs.
 */
const zone = 'Australia/Sydney';
const colour = '#4450a8';
const calendarColours = { studioClasses: '#f0ac7d', studioTraining: '#a3aeea' };
const sharply = { deviceScaleFactor: 2 };

/** Who has an appointment next week, on which day, at which hour. */
const appointments: [name: string, day: number, hour: number][] = [
  ['Anna Bell', 1, 9],
  ['Tom Reed', 1, 11],
  ['Mia Chen', 1, 14],
  ['Leo Hart', 2, 10.5],
  ['Ruth Allen', 2, 13],
  ['Omar Aziz', 2, 15],
  ['Ella Novak', 3, 9.5],
  ['Jack Moss', 3, 12],
  ['Sara Lind', 3, 14],
  ['Anna Bell', 4, 10.5],
  ['Ines Costa', 4, 13.5],
  ['Paul Webb', 4, 15.5],
  ['Mia Chen', 5, 9],
  ['Kim Park', 5, 11],
  ['Tom Reed', 5, 14],
];

/**
 * What all bookings here have in common. `as const` keeps words like "confirmed" as exact types
 * instead of any string.
 */
const terms = {
  uid: null,
  location: firstLocation,
  status: 'confirmed',
  sentAt: new Date(),
  redeemed: false,
  paid: true,
  paymentMethod: 'cash',
  paymentIntentId: null,
  paymentAmount: null,
  activeDiscountCode: null,
  rewardProgramActive: false,
} as const;

const [browser, business] = await Promise.all([startBrowser(), openBusiness()]);
const { documents } = business;
// The present theme is spread in first, so the object is written whole with one colour exchanged.
await documents.write([
  { type: 'merge', path: 'theme/theme', data: { theme: { ...documents.read('theme/theme')!['theme'], appprimary: colour } } },
]);
const staff = await openApp(browser, business, 'owner', { width: 1280, height: 1050, at: '#/wizard', zone }, sharply);
await takeStudioOver(staff);
await documents.write(
  Object.entries(calendarColours).map(([id, staffCalendarColor]) => ({
    type: 'merge',
    path: `${bookablesPath}/${id}`,
    data: { staffCalendarColor },
  })),
);
// Comes before the member's app is opened and the calendar is shown, so both pictures are taken
// with the bookings in place.
await book(business.business);

/**
 * At two pixels for each point, this picture is 780 by 1688, and the calendar's 2560 by 2100.
 */
const member = await openApp(browser, business, 'member', { width: 390, height: 844, zone }, sharply);
await member.see('Good to see you');
await shoot(member, 'home');

await staff.open('#/bookings/summary');
// The bookings lie in next week, one step on from the present one. The name below shows that they
// have arrived on the screen.
await staff.tap('Next');
await staff.see('Personal training (Anna Bell)');
await shoot(staff, 'calendar');

await browser.close();
await business.business.close();

/** Fills the classes and the calendar of next week. */
async function book({ documents }: Business) {
  const [classes, training] = ['studioClasses', 'studioTraining'].map((id) => documents.read(`${bookablesPath}/${id}`) as BookableRecord);
  // Day 0 of the list above. Being relative to today, the appointments lie ahead whenever the
  // pictures are taken.
  const sunday = dayjs().tz(zone).startOf('week').add(1, 'week');
  // Stores one booking under a new id. Without a name, the split gives an empty first name and no
  // last name. An item without a price costs 0.
  const store = (bookable: BookableRecord, item: BookableItem, own: Pick<BookingRecord, 'startTime' | 'endTime' | 'number'>, name = '') => {
    const id = newId();
    const [firstName, lastName] = name.split(' ');
    const booking = newBooking(bookable, item, { ...terms, ...own, id, firstName, lastName, price: item.price ?? 0 });
    return documents.write([{ type: 'set', path: `bookings/${id}`, data: booking }]);
  };
  const session = itemsOf(training!).find(({ id }) => id === 'studioSession')!;
  for (const [name, day, hour] of appointments) {
    // Half hours are fractions: day 2 with hour 10.5 is Tuesday at 10:30, and the end is an hour
    // later, at 11:30.
    const start = sunday.add(day, 'day').add(hour, 'hour');
    await store(training!, session, { startTime: start.toDate(), endTime: start.add(1, 'hour').toDate(), number: 1 }, name);
  }
  for (const [place, item] of itemsOf(classes!).entries()) {
    const { startTime, endTime } = item;
    // Items without a time of their own are left out. The number runs 7, 10, 8, 11, 9 and then
    // starts again: varied, yet the same in every run.
    if (startTime) await store(classes!, item, { startTime, endTime: endTime!, number: 7 + ((place * 3) % 5) });
  }
}

async function shoot({ page }: Person, name: string) {
  // A quiet network doesn't mean that all is drawn: the half second more lets late drawing and
  // movements end.
  await page.waitForLoadState('networkidle');
  await page.waitForTimeout(500);
  const picture = await sharp(await page.screenshot())
    .webp({ quality: 85 })
    .toBuffer();
  await writeFile(join(import.meta.dirname, 'screenshots', `${name}.webp`), picture);
  console.log(`${name}: ${Math.round(picture.length / 1000)} kB`);
}
