import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, BrowserContextOptions, ElementHandle, Locator, Page } from 'playwright-core';
import { createAccounts } from '../app/platform/accounts/client.ts';
import type { HomepageRule } from '../domain/home-route.ts';
import { wizardRoute } from '../domain/wizard.ts';
import type { Clock } from '../server/business.ts';
import { systemClock } from '../server/clock.ts';
import { readSettings, type Settings } from '../server/settings.ts';
import { testBusiness } from './business.ts';

/** How long a person waits for something to appear. */
const patience = 30_000;

export type Who = 'guest' | 'member' | 'staff' | 'manager' | 'owner';

export interface Screen {
  width?: number;
  height?: number;
  /** Where the app is opened, as "#/profile". */
  at?: string;
  /** The time zone of the device; without one, this machine's. */
  zone?: string;
}

/** Time that goes on, as the browser's does, until a test moves it ahead. */
class RunningClock implements Clock {
  private ahead = 0;
  private readonly waiting = new Set<() => void>();

  now = () => new Date(Date.now() + this.ahead);

  at(time: Date, run: () => void) {
    let stop = () => {};
    const wait = () => {
      stop();
      stop = systemClock.at(new Date(time.getTime() - this.ahead), () => {
        this.waiting.delete(wait);
        run();
      });
    };
    this.waiting.add(wait);
    wait();
    return () => {
      this.waiting.delete(wait);
      stop();
    };
  }

  moveTo(time: Date) {
    this.ahead = time.getTime() - Date.now();
    for (const wait of this.waiting) wait();
  }
}

/** A business in front of a browser. The setting APP_DIR names another build of the app. */
export async function openBusiness({ appDir = readSettings().appDir, ...settings }: Partial<Settings> = {}) {
  const business = await testBusiness({ ...settings, appDir }, new RunningClock());
  // Whoever runs it has been through the set-up
  const { documents } = business;
  const homepages = documents.read('theme/theme')!['homepages'].filter(({ route }: HomepageRule) => route !== wizardRoute);
  await documents.write([{ type: 'merge', path: 'theme/theme', data: { homepages } }]);
  return business;
}

export type OpenBusiness = Awaited<ReturnType<typeof openBusiness>>;

/** Waits for what the backend does, or what the app stores without a word. */
export async function until(isSo: () => boolean) {
  for (const end = Date.now() + patience; !isSo(); await pause(50)) {
    if (Date.now() > end) assert.fail(`It never came to ${isSo}`);
  }
}

/** Opens the app as this person sees it, in a browser profile of their own. */
export async function openApp(
  browser: Browser,
  business: OpenBusiness,
  who: Who,
  screen: Screen = {},
  options: BrowserContextOptions = {},
): Promise<Person> {
  const { width = 360, at = '', zone } = screen;
  const { height = width < 800 ? 740 : 900 } = screen;
  const context = await browser.newContext({
    viewport: { width, height },
    timezoneId: zone,
    ...(width < 800 && { hasTouch: true, isMobile: true }),
    serviceWorkers: 'block',
    storageState: { cookies: [], origins: [{ origin: business.url, localStorage: await session(business, who) }] },
    ...options,
  });
  // Pages change at once instead of sliding, so that nothing is pressed on its way out.
  await context.addInitScript('window.Ionic = { config: { animated: false } }');
  await context.addInitScript(listen);
  const page = await context.newPage();
  page.setDefaultTimeout(patience);
  const person = new Person(page);
  await page.goto(`${business.url}/${at}`);
  return person;
}

/** Notes in the page what the app says in passing, until the person does something else. */
function listen() {
  const said: string[] = [];
  addEventListener('ionToastWillPresent', ({ target }) => said.push(String((target as HTMLIonToastElement).message)));
  for (const deed of ['pointerdown', 'keydown']) addEventListener(deed, () => void (said.length = 0), true);
  Object.assign(window, { said });
}

/** Waits until push messages reach the first person who came, or a later one, and gives their id. */
export async function withDevice({ accounts, documents }: OpenBusiness, place = 1): Promise<string> {
  const { uid } = accounts.find(`member${place}@example.com`)!;
  const devices = { collection: `users/${uid}/pushTokens`, where: [], order: [] };
  for (const end = Date.now() + patience; !documents.query(devices).length; await pause(50)) {
    if (Date.now() > end) assert.fail('The app has registered no device.');
  }
  return uid;
}

const roles = { member: [], staff: ['staff'], manager: ['staff', 'manager'] } as const;

/** What the app would have kept on this device after a sign-in. */
async function session(business: OpenBusiness, who: Who) {
  if (who === 'guest') return [];
  const { email, password } = await (who === 'owner' ? business.owner() : business.member(...roles[who]));
  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
  await createAccounts({ baseUrl: business.url, storage }).signIn(email, password);
  return [...kept].map(([name, value]) => ({ name, value }));
}

const controls = ['button', 'link', 'tab', 'menuitem', 'option', 'radio', 'checkbox', 'switch', 'combobox'] as const;

/** Quotes too: the browser's driver trips over them. */
const escape = (text: string) =>
  text.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&').replace(/['"]/g, (quote) => `\\x${quote.charCodeAt(0).toString(16)}`);

/** "Day" is a part of "Day, Choose", not of "Monday". */
const asWords = (name: string) => new RegExp(`(?<![\\p{L}\\p{N}])${escape(name)}(?![\\p{L}\\p{N}])`, 'iu');

/** Whether a press that failed had begun on what was meant: nothing lay above it then. */
const wasPressed = (error: unknown) => /performing click action(?![^]*intercepts pointer events)/.test(String(error));

/** The browser can lose what a page is fetching while the last of its routes ends. So there is always one more, from the first one on. */
function keepRoutes(page: Page) {
  const route = page.route.bind(page);
  page.route = async (...its) => {
    await route('**/nothing', () => {});
    return route(...its);
  };
}

/** Somebody who reads the screen and uses what is on it. Whole names go before parts of them. */
export class Person {
  readonly page: Page;
  /** What failed in the page. A journey that makes something fail on purpose takes it out with `expectProblem`. */
  readonly problems: string[] = [];

  constructor(page: Page) {
    this.page = page;
    keepRoutes(page);
    page.on('pageerror', (error) => this.problems.push(String(error.stack || error)));
    page.on('console', (message) => {
      if (message.type() === 'error') this.problems.push(`${message.text()} ${message.location().url}`.trim());
    });
    page.on('requestfailed', (request) => {
      const reason = request.failure()?.errorText ?? '';
      if (reason !== 'net::ERR_ABORTED') this.problems.push(`${request.method()} ${request.url()}: ${reason}`);
    });
  }

  /** What was pressed last, until the person does something else. */
  private pressed: { name: string; control: ElementHandle } | null = null;

  /**
   * Presses a button, a link, a row or whatever else has this name. Twice in a row it is rather another one, which may take a moment:
   * the "Delete" in the question that the first "Delete" asks, or the "Refund" that "Refund points" leads to.
   */
  async tap(name: string) {
    const last = this.pressed;
    const lookOut = Date.now() + 6000;
    const named = (name: string | RegExp) =>
      controls.map((role) => this.page.getByRole(role, { name, exact: true })).reduce((all, one) => all.or(one));
    // A select's own button lies under what is seen of it, and says "Day, Monday".
    const select = this.page
      .locator('ion-select')
      .filter({ has: this.page.getByRole('button', { name: new RegExp(`^${escape(name)}(,|$)`) }) });
    // So does a tab's.
    const tabNamed = (name: string | RegExp) =>
      this.page.locator('ion-segment-button').filter({ has: this.page.getByRole('tab', { name, exact: true }), visible: true });
    const tab = tabNamed(name);
    // While a page appears, a tab may be found by what is in it.
    // A button has its text before it is one.
    const early = this.page.locator('ion-button').filter({ hasText: new RegExp(`^\\s*${escape(name)}\\s*$`) });
    // A heading often says the same as the button below it, which may be drawn a moment later
    const text = this.page
      .getByText(name, { exact: true })
      .and(this.page.locator(':not(ion-segment-button *, ion-title, ion-title *, h1, h2, h3, h4, h5, h6)'));
    const whole = [tab, named(name), select, early];
    // "Add" may be drawn a moment after "Add card"
    await Promise.any(whole.map((one) => one.filter({ visible: true }).first().waitFor({ timeout: 250 }))).catch(() => null);
    // The page before may have an "Archive all" where the next one has "Archive"
    await this.arrives();
    let tabsFrom = 0;
    for (const end = Date.now() + patience; ;) {
      const found = await this.find(name, ...whole, tabNamed(asWords(name)), named(asWords(name)), text);
      // The page's own button may be drawn a moment after the one in the tab bar
      if (await found.and(this.page.locator('app-tabbar *')).count()) {
        tabsFrom ||= Date.now() + 1000;
        if (Date.now() < tabsFrom) {
          await pause(50);
          continue;
        }
      }
      try {
        const control = (await ((await tab.count()) ? tab.first() : found).elementHandle({ timeout: 2000 }))!;
        // None from before a reload can be compared
        const isLast = last && (await control.evaluate((one, last) => one === last, last.control).catch(() => false));
        // A toggle has another name by now
        const isWhole = async () => (await Promise.all(whole.map((one) => one.and(found).count()))).some(Boolean);
        if (isLast && (last.name === name ? Date.now() < lookOut : !(await isWhole()))) throw new Error(`There is no other "${name}".`);
        // A sheet that was just opening covers what was found, and may have what was meant
        await control.click({ trial: true, timeout: 2000 });
        this.pressed = { name, control };
      } catch (error) {
        if (Date.now() > end) throw error;
        await pause(50);
        continue;
      }
      try {
        return await this.pressed.control.click({ timeout: 10_000 });
      } catch (error) {
        // The sheet may also have come just now. What was pressed isn't pressed again, however slow the answer is
        if (Date.now() > end || wasPressed(error)) throw error;
      }
    }
  }

  /** Types into the field with this label. */
  async fill(label: string, text: string) {
    for (const end = Date.now() + patience; ;) {
      const field = await this.field(label);
      try {
        return await field.fill(text, { timeout: 2000 });
      } catch (error) {
        // It was in a sheet that has gone meanwhile
        if (Date.now() > end) throw error;
      }
    }
  }

  /** Waits until the field with this label has this in it. */
  async shows(label: string, text: string) {
    // Fields get their names while the page is made
    const typed = async () => (await this.field(label)).inputValue({ timeout: 2000 }).catch(() => null);
    for (const end = Date.now() + patience; (await typed()) !== text; await pause(20)) {
      if (Date.now() > end) assert.fail(`"${label}" has "${await typed()}" in it, not "${text}".`);
    }
  }

  field(label: string): Promise<Locator> {
    this.pressed = null;
    const typedInto = this.page.locator('input, textarea, [contenteditable]');
    return this.find(
      label,
      this.page.getByLabel(label, { exact: true }).and(typedInto),
      this.page.getByLabel(asWords(label)).and(typedInto),
      // Ionic's fields have it, too, before there is anything to type into
      this.page.getByPlaceholder(label).and(typedInto),
    );
  }

  /** Waits until this text can be read. What the app says in passing counts once, and also when it has gone again by now. */
  async see(text: string | RegExp) {
    this.pressed = null;
    const stays = this.page.getByText(text).and(this.page.locator(':not(ion-toast *)')).filter({ visible: true });
    const isThere = async () => !(await this.isBetweenPages()) && ((await stays.count()) > 0 || (await this.hears(text)));
    for (const end = Date.now() + patience; !(await isThere()); await pause(50)) {
      if (Date.now() > end) await this.misses(String(text));
    }
  }

  private hears(text: string | RegExp): Promise<boolean> {
    const words = text instanceof RegExp ? text : new RegExp(escape(text), 'i');
    const hears = (words: RegExp) => {
      const { said = [] } = window as { said?: string[] };
      const place = said.findIndex((message) => words.test(message.replace(/\s+/g, ' ')));
      said.splice(0, place + 1);
      return place >= 0;
    };
    // A page that is just being opened says nothing yet
    return this.page.evaluate(hears, words).catch(() => false);
  }

  /** Waits until this control is there and can't be used. */
  async seeDisabled(name: string, role: 'button' | 'checkbox' = 'button') {
    await this.find(`${name} (disabled)`, this.page.getByRole(role, { name, disabled: true }));
  }

  /** Waits until this text can't be read any more. */
  async seeNoMore(text: string | RegExp) {
    this.pressed = null;
    const shown = this.page.getByText(text).filter({ visible: true });
    for (const end = Date.now() + patience; await shown.count(); await pause(50)) {
      if (Date.now() > end) assert.fail(`"${text}" is still on the screen.`);
    }
  }

  /** From now on what the app says in passing stays until something else ends it, however slowly it is read. */
  async readsSlowly() {
    const stays = () => addEventListener('ionToastWillPresent', ({ target }) => void ((target as HTMLIonToastElement).duration = 0));
    await this.page.addInitScript(stays);
    await this.page.evaluate(stays);
  }

  /** From now on what holds this text arrives, and the page hears nothing more until it is loaded again. Gives what ends that. */
  async losesAnswersTo(text: string): Promise<() => void> {
    let isOn = true;
    let line = { isLost: false };
    this.page.on('request', (request) => {
      if (request.isNavigationRequest() && request.frame() === this.page.mainFrame()) line = { isLost: false };
    });
    await this.page.routeWebSocket(/documents$/, (app) => {
      // An app that hears nothing for long connects again
      const its = line;
      const backend = app.connectToServer();
      app.onMessage((message) => {
        its.isLost ||= isOn && String(message).includes(text);
        backend.send(message);
      });
      backend.onMessage((message) => void (its.isLost || app.send(message)));
    });
    await this.page.reload();
    return () => void (isOn = false);
  }

  /** Waits until the device keeps this, as the app has it do without a word: a text in a record of a `deviceStore`. */
  async keeps(kind: string, text: string) {
    const records = () =>
      this.page.evaluate(async (kind) => {
        const wait = <T>(request: IDBRequest<T>) =>
          new Promise<T>((resolve, reject) => Object.assign(request, { onsuccess: () => resolve(request.result), onerror: reject }));
        // Whoever opens one that isn't there makes it
        if (!(await indexedDB.databases()).some(({ name }) => name === kind)) return [];
        const store = await wait(indexedDB.open(kind));
        const all = await wait(store.transaction('records').objectStore('records').getAll());
        store.close();
        return all.map((record) => JSON.stringify(record));
      }, kind);
    for (const end = Date.now() + patience; !(await records()).some((record) => record.includes(text)); await pause(50)) {
      if (Date.now() > end) assert.fail(`The device doesn't keep "${text}" in its ${kind}.`);
    }
  }

  /** Opens an address of the app, as "#/profile". Resolves when its page comes, or when something is asked before. */
  async open(hash: string) {
    await this.page.evaluate((to) => void (location.hash = to), hash);
    // The app hears of it a moment later
    await this.arrives(3);
  }

  /** Waits for the page that the app is fetching, or until something is asked before. */
  private async arrives(looks = 1) {
    const isWaiting = () => !!document.querySelector('.turning') && !document.querySelector('ion-alert');
    for (let [calm, end] = [0, Date.now() + 10_000]; calm < looks && Date.now() < end; await pause(20)) {
      calm = (await this.page.evaluate(isWaiting).catch(() => false)) ? 0 : calm + 1;
    }
  }

  /** Waits until the app shows this address, as "#/profile". */
  async isAt(hash: string) {
    this.pressed = null;
    for (const end = Date.now() + patience; new URL(this.page.url()).hash !== hash; await pause(50)) {
      if (Date.now() > end) assert.fail(`The app is at ${new URL(this.page.url()).hash}, not at ${hash}.`);
    }
  }

  /** Presses the button in the newest mail that the business has sent, and gives the page that it opens. */
  async followMail({ url }: OpenBusiness): Promise<Page> {
    const browser = this.page.context();
    const outbox = await browser.newPage();
    await outbox.goto(`${url}/outbox`);
    await outbox.getByRole('navigation').getByRole('button').first().click();
    const [page] = await Promise.all([browser.waitForEvent('page'), outbox.frameLocator('iframe').getByRole('link').click()]);
    await outbox.close();
    return page;
  }

  /** Waits for a failure that belongs to the journey. */
  async expectProblem(what: RegExp) {
    for (const end = Date.now() + patience; ; await pause(50)) {
      const found = this.problems.findIndex((problem) => what.test(problem));
      if (found >= 0) return void this.problems.splice(found, 1);
      if (Date.now() > end) assert.fail(`Nothing failed with ${what}.`);
    }
  }

  /** The first of these that is on the screen, as soon as there is one. What lies on top goes before what it covers. */
  private async find(name: string, ...places: Locator[]): Promise<Locator> {
    // What is already going can't be used any more
    const goes = '[style*="pointer-events: none"]';
    const top = this.page
      .locator('ion-modal.show-modal, ion-popover:not(.overlay-hidden), ion-action-sheet, ion-alert')
      .and(this.page.locator(`:not(${goes})`))
      .last();
    for (const end = Date.now() + patience; ; await pause(50)) {
      const isOpen = !(await this.isBetweenPages());
      for (const place of isOpen ? places.flatMap((place) => [top.locator(place), place]) : []) {
        const visible = place.filter({ visible: true });
        if (await visible.count()) return visible.first();
      }
      if (Date.now() > end) await this.misses(name);
    }
  }

  /** While a page comes, nobody sees it yet. The one before is still there, too, and each may have a "Save". */
  private isBetweenPages(): Promise<boolean> {
    const isComing = () =>
      [...document.querySelectorAll('ion-router-outlet')].some((outlet) => {
        const open = [...outlet.querySelectorAll(':scope > .ion-page:not(.ion-page-hidden)')];
        return open.length > 1 || open.some((page) => page.classList.contains('ion-page-invisible'));
      });
    // Nothing can be asked while the app starts again
    return this.page.evaluate(isComing).catch(() => true);
  }

  private async misses(name: string) {
    assert.fail(`"${name}" is not on the screen. There is:\n${await this.page.locator('body').ariaSnapshot()}`);
  }
}
