import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { stripTypeScriptTypes } from 'node:module';
import { join } from 'node:path';
import { test } from 'node:test';
import type { PageScripts } from '../app/core/page-scripts.ts';
import { startBrowser } from './chromium.ts';

test('scripts of pages run in their order and leave with their page', async () => {
  const browser = await startBrowser();
  try {
    const page = await browser.newPage();
    let asked = 0;
    // The empty name is the page itself. `asked` counts only requests for library.js, because `&&`
    // stops before it for other names: the first gets a 404, later ones the script. slow.js is
    // held back 200 ms, so a script after it would overtake it if order weren't kept.
    await page.route('https://studio.example/**', async (route) => {
      const name = new URL(route.request().url()).pathname.slice(1);
      if (name === 'missing.js' || (name === 'library.js' && !asked++)) return route.fulfill({ status: 404 });
      if (name === 'slow.js') await new Promise((resolve) => setTimeout(resolve, 200));
      return route.fulfill(name ? { contentType: 'text/javascript', body: `ran.push('${name}')` } : { contentType: 'text/html', body: '' });
    });
    await page.goto('https://studio.example/');
    const source = stripTypeScriptTypes(await readFile(join(import.meta.dirname, '../app/core/page-scripts.ts'), 'utf8'));
    await page.addScriptTag({ type: 'module', content: `${source}; globalThis.ran = []; globalThis.scripts = new PageScripts(document)` });

    // This function runs in the page, not in the test's process, so it sees none of the variables
    // outside and gets everything from `globalThis`.
    const steps = await page.evaluate(async () => {
      const { scripts, ran } = globalThis as unknown as { scripts: PageScripts; ran: string[] };
      const script = (inline: string, attributes: Record<string, string> = {}) => ({
        inline: inline && `ran.push('${inline}')`,
        attributes: Object.entries(attributes).map(([attribute, value]) => ({ attribute, value })),
      });
      // Longer than the 200 ms of slow.js, so that scripts put off until later have had their
      // turn.
      const later = () => new Promise((resolve) => setTimeout(resolve, 700));
      // Empty objects that stand for three pages; only their identity tells them apart.
      const [first, second, third] = [{}, {}, {}];
      const steps: Record<string, unknown> = {};
      // `splice(0)` empties `ran` in place, so each step lists only what ran since the step
      // before.
      const take = (name: string) => (steps[name] = ran.splice(0).join(' '));

      // Neither a missing source nor an inline script, which never says that it has loaded, holds up the others
      const waits = { preload: '', async: 'false' };
      // "rest" comes first in the list but has no `preload`, so it is expected only after the
      // wait. `setAttribute` would throw for "not a name" because of its spaces, and "after" has
      // to run all the same.
      await scripts.run(
        [
          script('rest'),
          script('', { src: 'missing.js', ...waits }),
          script('inline', waits),
          script('', { src: 'slow.js', ...waits }),
          script('after', { preload: '', 'not a name': '' }),
        ],
        first,
      );
      take('before the page shows');
      await later();
      take('a little later');

      const chat = script('chat', { id: 'my-persistent-chat', persistent: '' });
      await scripts.inject([chat, script('mine', { id: 'not-persistent' })], first);
      await scripts.inject([chat, script('next')], second);
      take('the one that stays runs once');
      scripts.remove(first);
      // Numbers are cut from the ids, so the comparison doesn't hang on a counter. "next", which
      // was given no id, shows up as "sc".
      steps['left in the document'] = [...document.head.querySelectorAll('script[id]')].map(({ id }) => id.replace(/\d+/, '')).join(' ');

      const library = script('', { id: 'library', persistent: '', src: 'library.js', async: 'false' });
      // The first round gets the 404, the second loads the library, and the third must not run it
      // again: one "library.js" in all.
      for (let opening = 0; opening < 3; opening++) await scripts.inject([library], second);
      take('a library that failed to load is fetched again, once');

      // Not awaited, so that the page is left before its delayed script has had a turn.
      void scripts.run([script('too late')], third);
      scripts.remove(third);
      await later();
      take('after a page was left at once');
      return steps;
    });

    assert.deepEqual(steps, {
      'before the page shows': 'inline slow.js after',
      'a little later': 'rest',
      'the one that stays runs once': 'chat mine next',
      'left in the document': 'my-persistent-chat sc',
      'a library that failed to load is fetched again, once': 'library.js',
      'after a page was left at once': '',
    });
  } finally {
    await browser.close();
  }
});

test('markup that can run something counts as a script, and all else doesn’t', async () => {
  const browser = await startBrowser();
  try {
    const page = await browser.newPage();
    const scriptOf = async (path: string) => stripTypeScriptTypes(await readFile(join(import.meta.dirname, '..', path), 'utf8'));
    // A browser can't resolve `#domain/outside` without an import map, so the import points to a
    // path that the route below answers.
    const source = (await scriptOf('app/core/staff-scripts.ts')).replace('#domain/outside', '/outside.js');
    const outside = await scriptOf('domain/outside.ts');
    await page.route('https://studio.example/**', (route) => {
      const isScript = route.request().url().endsWith('/outside.js');
      return route.fulfill(isScript ? { contentType: 'text/javascript', body: outside } : { contentType: 'text/html', body: '' });
    });
    // Loading the page anew for each markup keeps the result of one from carrying over to the
    // next.
    const acts = async (markup: string) => {
      await page.goto('https://studio.example/');
      await page.addScriptTag({ type: 'module', content: `${source}; Object.assign(window, { markupShown, haveScriptsRun })` });
      // The module first has to fetch its import, so its functions may not be there yet when the
      // tag has been added.
      await page.waitForFunction(() => 'markupShown' in window);
      return page.evaluate((markup) => {
        const its = window as unknown as typeof import('../app/core/staff-scripts.ts');
        its.markupShown(markup);
        return its.haveScriptsRun();
      }, markup);
    };
    // Browsers drop the line break inside "java\nscript:" and read `&#106;` as "j", so both links
    // are `javascript:` addresses. The last two frames load from the page's own host.
    for (const markup of [
      '<img src="x" onerror = "spy()">',
      '<a href="java\nscript:spy()">Prices</a>',
      '<a href="&#106;avascript:spy()">Prices</a>',
      '<iframe srcdoc="<p>"></iframe>',
      '<iframe src="/#/pages/spy"></iframe>',
      '<object data="//studio.example/files/spy"></object>',
    ])
      assert.equal(await acts(markup), true, markup);
    // "Season =" contains "on =" and "description" contains "script", yet both are plain text. A
    // script element set through `innerHTML` isn't executed by browsers.
    for (const markup of [
      '<h2>Salt &amp; water</h2><p>Season = summer. Read the description.</p>',
      '<iframe src="https://films.example/embed/1" allowfullscreen></iframe>',
      '<script>spy()</script>',
    ])
      assert.equal(await acts(markup), false, markup);
  } finally {
    await browser.close();
  }
});
