/** The app's first load: an empty cache, and a backend on this machine. */
import { startBrowser } from '../chromium.ts';
import { openBusiness } from '../person.ts';
import { figure, median } from './figure.ts';

const [browser, business] = await Promise.all([startBrowser(), openBusiness()]);
const loads = [];
for (let i = 0; i < 5; i++) loads.push(await firstLoad());
await browser.close();
await business.business.close();

figure('First load, compressed', median(loads.map(({ bytes }) => bytes)) / 1000, 'kB');
figure('First screen can be used after', median(loads.map(({ time }) => time)), 'ms');

async function firstLoad() {
  const context = await browser.newContext({ viewport: { width: 360, height: 740 }, serviceWorkers: 'block' });
  const page = await context.newPage();
  const network = await context.newCDPSession(page);
  await network.send('Network.enable');
  let bytes = 0;
  network.on('Network.loadingFinished', ({ encodedDataLength }) => (bytes += encodedDataLength));
  await page.addInitScript(() => {
    const usable = () => {
      const control = document.querySelector(
        'ion-router-outlet .ion-page:not(.ion-page-invisible) :is(ion-button, ion-input, ion-item, a, button)',
      );
      if (control?.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
        document.documentElement.dataset['usable'] = String(performance.now());
      else requestAnimationFrame(usable);
    };
    usable();
  });
  await page.goto(business.url);
  const shown = page.locator('html[data-usable]');
  await shown.waitFor();
  const time = Number(await shown.getAttribute('data-usable'));
  await context.close();
  return { bytes, time };
}
