/**
 * A member's main road in the engine of iPhones and in Firefox, which the other tests don't open. After `npm run build`, on Debian:
 *
 *     apt install webkit2gtk-driver firefox-esr xvfb
 *     xvfb-run -a npx node tests/engines/main-road.ts
 *
 * With `webkit` or `firefox` behind it, it opens only that one.
 */
import assert from 'node:assert/strict';
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { bookablesPath, newBookable } from '#domain/bookables';
import { checkoutSettingsPath } from '#domain/checkout';
import { firstLocation } from '../../server/seed/documents.ts';
import { openBusiness, until } from '../person.ts';
import { firefox } from './firefox.ts';
import { Visitor } from './visitor.ts';
import { webkit } from './webkit.ts';

/**
 * The names are also what can be asked for on the command line, and what the pictures of failures
 * are called.
 */
const engines = { webkit, firefox };
const hour = 60 * 60_000;

for (const [name, launch] of Object.entries(engines)) {
  if (process.argv[2] && process.argv[2] !== name) continue;
  const business = await openBusiness();
  const { documents } = business;
  let visits = 0;
  // Stands in for the address that is called on booking, and counts the calls. Port 0 takes any
  // that is free.
  const elsewhere = createServer((_, answer) => void answer.end(`Visit ${++visits}`)).listen(0);
  // Hour 34 runs over into the next day: 24 + 10 is ten o'clock tomorrow, which is still to come
  // whenever this runs.
  const startTime = new Date(new Date().setHours(34, 0, 0, 0));
  const yoga = { id: 'one', name: 'Morning', price: 20, capacity: 10, startTime, endTime: new Date(+startTime + hour) };
  await documents.write([
    { type: 'merge', path: checkoutSettingsPath, data: { allowedPaidOrderingGroups: ['all'] } },
    {
      type: 'set',
      path: `${bookablesPath}/yoga`,
      data: {
        ...newBookable(),
        id: 'yoga',
        name: 'Yoga',
        type: 'recurring',
        inappPayment: 'required',
        onBookRoute: `http://localhost:${(elsewhere.address() as AddressInfo).port}`,
        availableAt: firstLocation,
        recurringOptions: { eventMaxCapacity: null, bookableItems: [yoga] },
      },
    },
  ]);
  const member = await business.member('staff');
  const engine = await launch();
  const anna = new Visitor(engine, business.url);
  try {
    await anna.start('#/sign');
    await anna.tap('Sign in');
    await anna.fill('Email', member.email);
    await anna.fill('Password', member.password);
    await anna.tap('Sign in');
    // Signing in must be over before the next start, which loads the app anew.
    await anna.finds('The home page', () => !location.hash.startsWith('#/sign'));

    await anna.start('#/bookables/yoga');
    await anna.tap('Morning');
    await anna.tap('Continue');
    await anna.tap('Pay $20');
    await anna.tap('Works');
    await anna.tap('Pay $20');
    // The booking is through once the server above has been called, whatever the screen says by
    // then.
    await until(() => visits > 0);

    await anna.start('#/mymedia');
    await anna.tap('Add a picture');
    await anna.tap('Add');
    // The name of the picture that `prepare` puts in place of the browser's own chooser.
    await anna.see('beach');

    // Once the page has come to rest, which has taken it back to midnight before
    await anna.start('#/bookings/summary');
    await anna.finds('The calendar', () => document.querySelector('app-time-grid .now'));
    await pause(1000);
    // As text, because waiting goes on for as long as the answer is falsy: the number 0 would
    // never be taken for an answer, but "0" is.
    const top = await anna.finds('Its place', () => `${document.querySelector('app-time-grid')!.scrollTop}`);
    // Soon after midnight the top may be the right place, so this counts only from two o'clock on.
    if (new Date().getHours() > 1) assert.notEqual(top, '0');
    console.log(`${name}: all is well`);
  } catch (error) {
    const picture = join(tmpdir(), `${name}.png`);
    await writeFile(picture, await engine.picture());
    console.error(`${name} fails. Its screen is in ${picture}`, error);
    // Unlike process.exit, this lets everything below be closed and the next engine have its turn.
    process.exitCode = 1;
  } finally {
    await engine.close();
    // Connections that are kept alive would otherwise hold the server, and with it this program,
    // open.
    elsewhere.close().closeAllConnections();
    await business.business.close();
  }
}
