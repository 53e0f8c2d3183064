/** The app's first load on a slow phone: an empty cache, a processor four times slower than this machine's, and a weak line. */
import type { Browser } from 'playwright-core';
import { startBrowser } from '../chromium.ts';
import { openApp, openBusiness, type OpenBusiness, type Who } from '../person.ts';
import { figure, median } from './figure.ts';

const slowness = 4;
const line = { offline: false, latency: 150, downloadThroughput: 1_600_000 / 8, uploadThroughput: 750_000 / 8 };

const [browser, business] = await Promise.all([startBrowser(), openBusiness()]);
for (const who of ['guest', 'member'] as const) {
  const loads = [];
  for (let i = 0; i < 5; i++) loads.push(await firstLoad(browser, business, who));
  figure(`First load of a ${who}, compressed`, median(loads.map(({ bytes }) => bytes)) / 1000, 'kB');
  figure(`First screen that a ${who} can use`, median(loads.map(({ time }) => time)), 'ms');
}
await browser.close();
await business.business.close();

async function firstLoad(browser: Browser, business: OpenBusiness, who: Who) {
  // A guest's device has never seen the app. A member's knows it, but has to fetch a new version.
  const { page } = await openApp(browser, business, who, { at: who === 'guest' ? 'assets/icon.svg' : '' });
  if (who === 'member') await page.locator('ion-router-outlet ion-item').first().waitFor();
  await page.goto('about:blank');
  const device = await page.context().newCDPSession(page);
  await device.send('Network.enable');
  await device.send('Network.clearBrowserCache');
  await device.send('Network.emulateNetworkConditions', line);
  await device.send('Emulation.setCPUThrottlingRate', { rate: slowness });
  let bytes = 0;
  device.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength));
  await page.addInitScript(() => {
    /** Whether it can be seen, and a press on its middle reaches it. */
    const isReached = (control: Element) => {
      if (!control.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return false;
      const { x, y, width, height } = control.getBoundingClientRect();
      const pressed = width && document.elementFromPoint(x + width / 2, y + height / 2);
      return !!pressed && control.contains(pressed);
    };
    const look = () => {
      const controls = document.querySelectorAll('ion-router-outlet ion-content :is(ion-button, ion-input, ion-item, a, button)');
      const isCovered = document.getElementById('start')?.checkVisibility({ visibilityProperty: true });
      if (!isCovered && [...controls].some(isReached)) document.documentElement.dataset['usable'] = String(performance.now());
      else requestAnimationFrame(look);
    };
    look();
  });
  await page.goto(business.url);
  const shown = page.locator('html[data-usable]');
  await shown.waitFor();
  const time = Number(await shown.getAttribute('data-usable'));
  await page.context().close();
  return { bytes, time };
}
