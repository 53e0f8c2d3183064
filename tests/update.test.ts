/*
 * Plays the release of a new version against a running business and follows how open apps come to
 * it. It serves a private copy of the built app, waits until the service workers hold the old
 * version, and then lets `update` rewrite that copy. One person accepts the offer and the other
 * puts it off, each at a moment when the question may or may not appear. The order matters: a
 * change of files before the workers are ready would leave no old version to start from.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { newHomepageRule } from '../domain/home-route.ts';
import { readSettings } from '../server/settings.ts';
import { startBrowser } from './chromium.ts';
import { openApp, openBusiness, Person } from './person.ts';

/** Opens a new version in this folder, as a build does. */
function update(appDir: string) {
  // The packed copies beside a file still hold its old text, so they go whenever the file is
  // rewritten. `force` lets this pass where there is none.
  const write = (name: string, text: string) => {
    for (const packed of ['br', 'gz']) rmSync(join(appDir, `${name}.${packed}`), { force: true });
    writeFileSync(join(appDir, name), text);
  };
  // Angular's service worker compares files with the hashes in this list, so each changed file
  // needs its new SHA-1 here.
  const list = JSON.parse(readFileSync(join(appDir, 'ngsw.json'), 'utf8')) as { hashTable: Record<string, string> };
  for (const name of ['index.html', 'first-page.js']) {
    // The meta tag is what the test later looks for in the page. The added newline changes the
    // hash even of a file without a `<head>`.
    const text = readFileSync(join(appDir, name), 'utf8').replace('<head>', '<head><meta name="new">') + '\n';
    list.hashTable[`/${name}`] = createHash('sha1').update(text).digest('hex');
    write(name, text);
  }
  // Written last, so that the list doesn't name hashes of files that aren't there yet.
  write('ngsw.json', JSON.stringify(list));
}

test(
  'a new version is offered once a day, at home, to whoever isn’t writing there, and opens at a press, also in other tabs',
  { timeout: 120_000 },
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'update-'));
    const appDir = join(folder, 'app');
    // `update` changes files in place, so it gets a copy and the built app stays as it was.
    cpSync(readSettings().appDir, appDir, { recursive: true });
    const business = await openBusiness({ appDir });
    const browser = await startBrowser();
    try {
      const homepages = [{ ...newHomepageRule(), mode: 'authenticated', group: 'staff', route: '/controls' }];
      await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { homepage: '/support', homepages } }]);
      const anna = await openApp(browser, business, 'member', {}, { serviceWorkers: 'allow' });
      const olga = await openApp(browser, business, 'owner', {}, { serviceWorkers: 'allow' });
      const { page } = anna;
      const question = page.getByRole('alertdialog');
      for (const { page } of [anna, olga]) await page.waitForFunction(() => caches.match('/index.html').then(Boolean));
      await page.getByRole('textbox').pressSequentially('Hello');
      // Her app stays open for days
      await olga.page.locator('#start').waitFor({ state: 'detached' });
      await olga.page.evaluate(() => fetch('index.html'));

      update(appDir);
      await olga.page.evaluate(() => navigator.serviceWorker.controller!.postMessage({ action: 'CHECK_FOR_UPDATES', nonce: 0 }));
      const link = new Person(await page.context().newPage());
      await link.page.goto(`${business.url}/#/location`);
      await link.see('Studio');
      // Angular's worker describes itself at this address, with a heading for each version it
      // holds. One version splits the text into two parts and two versions into three, which is
      // what ends the loop below.
      const state = () => page.evaluate(async () => (await fetch('/ngsw/state')).text());
      assert.match(await state(), /NORMAL/, 'the app from before still has all its files');
      // The worker looks for it some seconds after a page was opened
      while ((await state()).split('=== Version').length < 3) await pause(100);
      assert.equal(await question.count(), 0, 'she is writing');

      await anna.tap('Profile');
      await anna.see('Account Created');
      assert.equal(await question.count(), 0, 'she is not at home');
      await page.goBack();
      await question.waitFor();
      await link.page.goto(`${business.url}/#/support`);
      await link.page.getByRole('textbox').waitFor();
      // One press has to renew both tabs: the new meta tag is awaited here and also in `link`,
      // where nobody pressed anything.
      await anna.tap('Update');
      await page.locator('meta[name=new]').waitFor({ state: 'attached' });
      await page.getByRole('textbox').waitFor();
      await link.page.locator('meta[name=new]').waitFor({ state: 'attached' });
      await link.page.getByRole('textbox').waitFor();
      assert.deepEqual([await question.count(), await link.page.getByRole('alertdialog').count()], [0, 0], 'one question is enough');

      const comesHome = async () => {
        await olga.open('#/profile');
        await olga.see('Account Created');
        await olga.open('#/controls');
        await olga.see('Marketing');
      };
      await olga.tap('Later');
      await comesHome();
      await pause(500);
      assert.equal(await olga.page.getByRole('alertdialog').count(), 0, 'she has said when');
      // The entry holds a version and a time in milliseconds with a blank between them. Setting
      // the time back by 86,400,000 ms, which is one day, saves the test from waiting until
      // tomorrow.
      await olga.page.evaluate((yesterday) => {
        const [version] = localStorage.getItem('offeredUpdate')!.split(' ');
        localStorage.setItem('offeredUpdate', `${version} ${yesterday}`);
      }, Date.now() - 86_400_000);
      await comesHome();
      await olga.see('A new version of this app is available.');
      assert.deepEqual([...anna.problems, ...link.problems, ...olga.problems], []);
    } finally {
      await browser.close();
      await business.business.close();
      rmSync(folder, { recursive: true });
    }
  },
);
