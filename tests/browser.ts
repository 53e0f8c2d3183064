import assert from 'node:assert/strict';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { Browser } from 'playwright-core';
import type { Settings } from '../server/settings.ts';
import { startBrowser } from './chromium.ts';
import { openApp, openBusiness, type OpenBusiness, type Person, type Screen, type Who } from './person.ts';

/** What a journey starts with: a new business, and people who open its app. */
export interface Start {
  business: OpenBusiness;
  /** Another business, which is open as long as the first one. */
  another(settings: Partial<Settings>): Promise<OpenBusiness>;
  /** Somebody in front of the app, signed in unless it is a guest. 360 wide is a phone, from 800 on a desktop. */
  person(who?: Who, screen?: Screen, at?: OpenBusiness): Promise<Person>;
}

/**
 * A way that somebody takes through the app, in a real browser:
 *
 *     journey('a member changes their name', async ({ person }) => {
 *       const anna = await person('member', { width: 360 });
 *       await anna.tap('Profile');
 *       await anna.fill('First name', 'Anna');
 *       await anna.tap('Save');
 *       await anna.see('Profile updated');
 *     });
 *
 * What goes wrong unseen, in the console or on the network, fails it too. A failure leaves pictures in test-results/.
 */
export function journey(name: string, take: (start: Start) => Promise<void>, settings: Partial<Settings> = {}, timeout = 120_000) {
  test(name, async () => {
    const business = await openBusiness(settings);
    const all = [business];
    const people: Person[] = [];
    const isOver = new AbortController();
    try {
      const way = take({
        business,
        async another(settings) {
          all.push(await openBusiness(settings));
          return all.at(-1)!;
        },
        async person(who = 'guest', screen = {}, at = business) {
          const person = await openApp(await browser(), at, who, screen);
          people.push(person);
          return person;
        },
      });
      // The runner's own limit would leave the business open behind it, and the whole run waiting for that
      const limit = pause(timeout, undefined, { signal: isOver.signal }).then(() =>
        assert.fail(`It takes longer than ${timeout / 1000} seconds.`),
      );
      await Promise.race([way, limit]);
      for (const person of people) assert.deepEqual(person.problems, [], 'Something failed that the person did not see.');
    } catch (error) {
      await keepPictures(name, people);
      throw error;
    } finally {
      isOver.abort();
      await Promise.all(people.map((person) => person.page.context().close()));
      for (const one of all) await one.business.close();
    }
  });
}

let running: Promise<Browser> | undefined;
const browser = () => (running ??= startBrowser());
after(async () => (await running)?.close());

async function keepPictures(journey: string, people: Person[]) {
  const folder = join(import.meta.dirname, '../test-results');
  await mkdir(folder, { recursive: true });
  const name = journey.replace(/\W+/g, '-');
  for (const [index, { page }] of people.entries()) {
    const path = join(folder, `${name}-${index + 1}.png`);
    await page.screenshot({ path }).then(
      () => console.log(`A picture of the screen is in ${path}`),
      () => undefined,
    );
  }
}
