/** How long a slow phone takes to open a page that it has never opened. */
import { startBrowser } from '../chromium.ts';
import { furnish, one } from '../furnished.ts';
import { openApp, openBusiness, type Who } from '../person.ts';
import { figure, median } from './figure.ts';
import { firstScreen, opened, slowPhone } from './slow-phone.ts';

/** What members open most, and what is largest of staff's. */
const pages: [who: Who, goal: number, addresses: string[]][] = [
  [
    ...(['member', 500] as const),
    [
      'profile',
      'groups',
      `bookables/${one}`,
      'bookings',
      'products',
      `products/${one}`,
      'purchases',
      'subscribables',
      'content',
      'support',
    ],
  ],
  ['staff', 1000, ['controls', `bookables/manager/${one}`, `products/manager/${one}`, `contentManager/${one}`, 'bookings/summary', 'pos']],
];

const [browser, business] = await Promise.all([startBrowser(), openBusiness()]);
let people = 0;
for (const [who, goal, addresses] of pages) {
  const again: number[] = [];
  for (const address of addresses) {
    // Opens only a picture, so that the app itself has not run on this device when the slow phone
    // begins.
    const { page } = await openApp(browser, business, who, { at: 'assets/icon.svg' });
    // Each address gets an account of its own, and the count goes on from members to staff:
    // "profile" furnishes member1, and "controls", the eleventh, member11.
    await furnish(business, business.accounts.find(`member${++people}@example.com`)!.uid);
    await page.goto('about:blank');
    await slowPhone(page);
    await page.goto(`${business.url}/#/location`);
    await firstScreen(page);
    // Gives the app three seconds after its first screen, outside the measured time.
    await page.waitForTimeout(3000);
    figure(`A ${who} opens ${address.replace(one, '…')} for the first time`, await opened(page, { to: `#/${address}` }), 'ms', goal);
    await opened(page, { to: '#/location' });
    // The same page in the same context, so whatever the first opening left there can be used
    // again. All addresses of this person share the one median.
    again.push(await opened(page, { to: `#/${address}` }));
    await page.context().close();
  }
  figure('… and once more, half of them at most', median(again), 'ms', 150);
}
await browser.close();
await business.business.close();
