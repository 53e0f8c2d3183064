/** The app's first load on a slow phone, and the first tap. */
import type { Socket } from 'node:net';
import type { Browser } from 'playwright-core';
import { startBrowser } from '../chromium.ts';
import { openApp, openBusiness, type OpenBusiness, type Who } from '../person.ts';
import { figure, median } from './figure.ts';
import { firstScreen, opened, slowPhone } from './slow-phone.ts';

const [browser, business] = await Promise.all([startBrowser(), openBusiness()]);
for (const who of ['guest', 'member'] as const) {
  const loads = [];
  // Five loads, each with an app opened for it alone. The median is the third of them in order, so
  // a single slow one doesn't move the figure.
  for (let i = 0; i < 5; i++) loads.push(await firstLoad(browser, business, who));
  figure(`First load of a ${who}, compressed`, median(loads.map(({ bytes }) => bytes)) / 1000, 'kB', who === 'guest' ? 220 : undefined);
  figure(`First screen that a ${who} can use`, median(loads.map(({ time }) => time)), 'ms', 2000);
  if (who === 'guest') figure('"Login" right after it', median(loads.map(({ login }) => login)), 'ms', 400);
}
figure('What the phone of a guest who looks in once fetches after that', (await fetchedAhead(browser, business)) / 1000, 'kB', 600);
await browser.close();
await business.business.close();

async function firstLoad(browser: Browser, business: OpenBusiness, who: Who) {
  // A guest's device has never seen the app. A member's knows it, but has to fetch a new version.
  const { page } = await openApp(browser, business, who, { at: who === 'guest' ? 'assets/icon.svg' : '' });
  // The member's app has to have run up to its first list before it is left and loaded again, this
  // time measured.
  if (who === 'member') await page.locator('ion-router-outlet ion-item').first().waitFor();
  await page.goto('about:blank');
  const fetched = await slowPhone(page);
  await page.goto(business.url);
  const time = await firstScreen(page);
  // Asked for before "Sign in" is pressed, so that what the tap fetches stays out of the size of
  // the first screen.
  const bytes = fetched(time);
  const login = who === 'guest' ? await opened(page, { press: 'Sign in', sign: 'ion-modal input' }) : 0;
  await page.context().close();
  return { bytes, time, login };
}

/** Counted where it is sent from, as the app's service worker fetches it. */
async function fetchedAhead(browser: Browser, business: OpenBusiness): Promise<number> {
  const lines: Socket[] = [];
  // Has to listen before the app is opened, or its first connections would be missed. Closed ones
  // stay in the list, as their bytes still count.
  business.http.server.on('connection', (line) => lines.push(line));
  const sent = () => lines.reduce((sum, { bytesWritten }) => sum + bytesWritten, 0);
  const { page } = await openApp(browser, business, 'guest', {}, { serviceWorkers: 'allow' });
  await page.locator('ion-router-outlet ion-content ion-button').first().waitFor();
  // What was sent up to the first screen is taken off at the end.
  const before = sent();
  // Ends once ten seconds pass without another byte. No sum can be -1, so there is at least one
  // wait.
  for (let last = -1; last !== sent(); await page.waitForTimeout(10_000)) last = sent();
  await page.context().close();
  return sent() - before;
}
