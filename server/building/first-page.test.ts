/*
 * Sends a tiny built app through `joinFiles` and then `writeFirstPage`, in a temporary folder, to
 * show that unrecognised imports leave gaps in the lists but break nothing.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { writeFirstPage } from './first-page.ts';
import { joinFiles } from './join-files.ts';

test('where the bundler writes in another way and no page is found, the app is built all the same', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'built-'));
  try {
    // The `await` and the comment inside `import(` keep the patterns for pages and opened scripts
    // from matching, so `pages` is empty and `scripts.records` is undefined.
    const files = {
      'index.html': '<title></title><script src="main-AAAAAAAA.js" type="module"></script>',
      'main-AAAAAAAA.js': 'export const pages={SigninPageModule:async()=>await import(/* new */"./records-BBBBBBBB.js")};',
      'records-BBBBBBBB.js': 'export const records=1;',
    };
    for (const [name, text] of Object.entries(files)) await writeFile(join(folder, name), text);
    const { scripts, pages } = await joinFiles(folder, ['records']);
    const first = [...(await writeFirstPage(folder, { pages, records: scripts.records, login: [] }))];
    const there = await readdir(folder);
    // Each name given as needed by every device must be a file that exists after the joining.
    assert.deepEqual(
      first.filter((name) => !there.includes(name)),
      [],
    );
    // `JSON.stringify` turns an undefined entry of an array into `null`, so this would reveal a
    // missing script that slipped into a list.
    for (const name of there.filter((one) => /^(first-page|member-pages|staff-pages)/.test(one)))
      assert.doesNotMatch(await readFile(join(folder, name), 'utf8'), /null[,\]]/, name);
  } finally {
    await rm(folder, { recursive: true });
  }
});
