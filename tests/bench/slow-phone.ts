import type { Page } from 'playwright-core';

const slowness = 4;
const line = { offline: false, latency: 150, downloadThroughput: 1_600_000 / 8, uploadThroughput: 750_000 / 8 };

/** Makes this a slow phone that was never here: a processor four times slower than this machine's, and a weak line. Gives how many bytes had come by then. */
export async function slowPhone(page: Page): Promise<(milliseconds: number) => number> {
  const device = await page.context().newCDPSession(page);
  await device.send('Network.enable');
  await device.send('Network.clearBrowserCache');
  await device.send('Network.emulateNetworkConditions', line);
  await device.send('Emulation.setCPUThrottlingRate', { rate: slowness });
  let began = 0;
  const files: { time: number; bytes: number }[] = [];
  device.on('Network.requestWillBeSent', ({ timestamp }) => (began ||= timestamp));
  device.on('Network.loadingFinished', ({ timestamp, encodedDataLength: bytes }) =>
    files.push({ time: (timestamp - began) * 1000, bytes }),
  );
  await page.addInitScript(watch);
  return (milliseconds) => files.reduce((sum, { time, bytes }) => (time <= milliseconds ? sum + bytes : sum), 0);
}

/** When the first screen could be used, in milliseconds. */
export async function firstScreen(page: Page): Promise<number> {
  const shown = page.locator('html[data-usable]');
  await shown.waitFor();
  return Number(await shown.getAttribute('data-usable'));
}

/** Presses what `press` names, or goes to that address of the app, and waits until a control that fits `sign` can be used. */
export const opened = (page: Page, { press = '', to = '', sign = '' }) =>
  page.evaluate(
    ([press, to, sign]) =>
      new Promise<number>((resolve) => {
        const began = performance.now();
        const { isReached, isOpen } = window as unknown as Watch;
        document.querySelector('[data-left]')?.removeAttribute('data-left');
        if (to) {
          document.querySelector('ion-router-outlet > .ion-page:not(.ion-page-hidden, .ion-page-invisible)')?.setAttribute('data-left', '');
          location.hash = to;
        } else
          [...document.querySelectorAll<HTMLElement>('ion-button')]
            .find((one) => one.textContent.trim() === press && isReached(one))!
            .click();
        const look = () => {
          if (to ? isOpen() : [...document.querySelectorAll(sign)].some(isReached)) resolve(performance.now() - began);
          else requestAnimationFrame(look);
        };
        look();
      }),
    [press, to, sign] as const,
  );

interface Watch {
  isReached(control: Element): boolean;
  isOpen(): boolean;
}

/** Runs in the page. */
function watch() {
  const isSeen = (element: Element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  /** Whether it can be seen, and a press on its middle reaches it. */
  const isReached = (control: Element) => {
    if (!isSeen(control)) return false;
    const { x, y, width, height } = control.getBoundingClientRect();
    const pressed = width && document.elementFromPoint(x + width / 2, y + height / 2);
    return !!pressed && control.contains(pressed);
  };
  /** Whether the page that was asked for says something, and waits for nothing more. */
  const isOpen = () => {
    const shown = document.querySelector('ion-router-outlet > .ion-page:not(.ion-page-hidden, .ion-page-invisible, [data-left])');
    const waits =
      shown &&
      [...shown.querySelectorAll('ion-spinner, ion-skeleton-text')].some(
        (one) => isSeen(one) && one.getBoundingClientRect().top < innerHeight,
      );
    return !!shown?.querySelector('ion-content')?.textContent.trim() && !waits;
  };
  Object.assign(window, { isReached, isOpen });
  const look = () => {
    const controls = document.querySelectorAll('ion-router-outlet ion-content :is(ion-button, ion-input, ion-item, a, button)');
    const isCovered = document.getElementById('start')?.checkVisibility({ visibilityProperty: true });
    if (!isCovered && [...controls].some(isReached)) document.documentElement.dataset['usable'] = String(performance.now());
    else requestAnimationFrame(look);
  };
  look();
}
