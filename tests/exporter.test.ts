/*
 * Exports a list of three seeded subscriptions through the browser and checks the downloaded CSV.
 * The wizard keeps the rows whose subscribable equals "yoga", which drops cleo, and loses the uid
 * column. The file is then read from disk and compared by line.
 */
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { isoText } from '#domain/time-zones';
import { journey } from './browser.ts';

journey('staff take a list away as a file, with the rows and columns that they want', async ({ business, person }) => {
  const created = new Date();
  await business.documents.write(
    [
      { uid: 'a', firstName: 'zoë', lastName: 'o"hara, jr', email: 'zoe@b.c', subscribableTitle: 'yoga' },
      { uid: 'b', firstName: 'ben', lastName: 'lee', email: 'ben@b.c', subscribableTitle: 'yoga' },
      { uid: 'c', firstName: 'cleo', lastName: 'ray', email: 'cleo@b.c', subscribableTitle: 'pilates' },
    ].map((who) => ({ type: 'set' as const, path: `subscriptions/${who.uid}`, data: { ...who, id: who.uid, created, status: 'active' } })),
  );
  const sam = await person('staff', { at: '#/subscriptions/manager', width: 1280 });
  await sam.tap('Active');
  await sam.tap('Export');
  await sam.see('Financial year');
  await sam.tap('Next');
  await sam.tap('Export');
  await sam.see('3 pieces of source data available');
  await sam.tap('STEP 4');
  await sam.fill('Must equal value', 'yoga');
  await sam.tap('subscribable');
  await sam.tap('STEP 6');
  await sam.tap('Delete uid');
  await sam.tap('STEP 8');
  await sam.see('2 rows in table');
  // Listening starts before the tap, because a download event that fires with no listener would be
  // missed.
  const waiting = sam.page.waitForEvent('download');
  await sam.tap('Download');
  const file = await waiting;
  assert.equal(file.suggestedFilename(), 'subscriptions_active.csv');
  const lines = (await readFile(await file.path(), 'utf8')).split('\r\n');
  const line = (name: string) => lines.find((text) => text.startsWith(name));
  // One header and two yoga rows; a line break at the end would make a fourth, empty entry.
  assert.equal(lines.length, 3);
  assert.equal(lines[0], 'first_name,last_name,email,subscribable,created');
  // A value with a quote or comma is wrapped in quotes and its own quotes are doubled.
  assert.equal(line('zoë'), `zoë,"o""hara, jr",zoe@b.c,yoga,${isoText(created, 'Australia/Sydney')}`);
});
