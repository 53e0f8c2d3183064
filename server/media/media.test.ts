/*
 * Checks against a running test business how long uploaded files stay, whose room they fill, and
 * whose they are once their uploader has left. `onDisk` starts that business on a directory and
 * hands out helpers; its `upload` stores the bytes first and then the record that makes them a
 * medium. Deleting a record sets off reactions and jobs, so the tests wait with `allDone` or
 * `settled` where they need the outcome, and they move the business's clock to let days pass. The
 * results are read over HTTP, from `isThere` or from the status of another upload.
 */
import assert from 'node:assert/strict';
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { type TestContext, test } from 'node:test';
import { newMedia } from '#domain/media';
import { type Person, put, testBusiness } from '../../tests/business.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

/** On disk, where another thread looks for what records name. */
async function onDisk(context: TestContext, memberStorage?: number, dataDir = mkdtempSync(join(tmpdir(), 'media-'))) {
  // Registered twice for one directory when a test starts a second business on it; `force` lets
  // the second removal find nothing.
  context.after(() => rmSync(dataDir, { recursive: true, force: true }));
  const business = await testBusiness({ dataDir, ...(memberStorage && { memberStorage }) });
  const write = (path: string, data: object) => business.documents.write([put(path, data)]);
  const remove = (path: string) => business.documents.write([{ type: 'delete', path }]);
  // Leaves the status to the test, because refusals such as 413 and 403 are expected results, too.
  const send = (person: Person, path: string, bytes = 10) =>
    fetch(`${business.url}/files?path=${encodeURIComponent(path)}`, {
      method: 'POST',
      body: new Uint8Array(bytes),
      headers: { authorization: `Bearer ${person.token}` },
    });
  /** Uploads a file into somebody's own media, as the app does. */
  async function upload(person: Person, name: string, bytes?: number): Promise<string> {
    const path = `users/${person.uid}/media/${name}`;
    const answer = await send(person, path, bytes);
    // The message is built even when the status is right, and a body can be read only once.
    // Without the clone, `json()` below would fail.
    assert.equal(answer.status, 200, await answer.clone().text());
    const { url } = (await answer.json()) as { url: string };
    await write(path, { name, url, type: 'image', time: new Date() });
    return url;
  }
  const isThere = async (url: string) => (await fetch(url, { method: 'HEAD' })).status === 200;
  /** Lets time pass, with the look for files that comes each day. */
  async function wait(days: number) {
    // wait(20) is a step of 1 day and one of 19, not twenty steps. Jobs are finished before and
    // after either step, so what was set off earlier is handled on the old day.
    for (const part of [1, days - 1]) {
      await allDone(business);
      business.clock.move({ days: part });
      await allDone(business);
    }
  }
  return { business, dataDir, write, remove, send, upload, isThere, wait, [Symbol.asyncDispose]: () => business[Symbol.asyncDispose]() };
}

test('a file goes a month after its medium, or else after the last record that shows it', async (context) => {
  await using its = await onDisk(context);
  const { business, write, remove, isThere } = its;
  const anna = await business.member();
  const [alone, shown, late] = [await its.upload(anna, 'alone'), await its.upload(anna, 'shown'), await its.upload(anna, 'late')];
  const { url: logo } = await business.files.save({ path: 'media/logo', type: 'image/png', bytes: new Uint8Array(1) });
  await write('media/logo', { ...newMedia(), url: logo });
  // The address stands encoded in the query of another link, so a search for its plain form would
  // miss it.
  await write('notes/a', { html: `<a href="/page?image=${encodeURIComponent(shown)}">Look</a>` });
  await write('theme/images', { images: { signinlogo: logo } });

  const { url: flyer } = await business.files.save({ path: 'media/flyer', type: 'image/png', bytes: new Uint8Array(1) });
  // The record is hers, but the file's path doesn't begin with `users/` and her uid. Deleting the
  // record must therefore not release the file.
  await write(`users/${anna.uid}/media/flyer`, { url: flyer });

  for (const path of ['media/logo', `users/${anna.uid}/media/flyer`]) await remove(path);
  for (const name of ['shown', 'alone', 'late']) await remove(`users/${anna.uid}/media/${name}`);
  await its.wait(20);
  assert.ok(await isThere(alone));
  // Day 20: the medium is gone, but the month isn't over, so a page that names the file now still
  // saves it.
  await write('pages/a', { image: late });
  await its.wait(15);
  assert.deepEqual([await isThere(alone), await isThere(shown), await isThere(late)], [false, true, true]);
  // Day 35 since the medium went. If the month ran from there, the file would go with the next
  // daily job; instead it has to last 20 more days and be gone after 35.
  await remove('notes/a');
  await its.wait(20);
  assert.ok(await isThere(shown), 'the month begins when nothing shows it any more');
  await its.wait(15);
  assert.ok(!(await isThere(shown)));
  assert.deepEqual([await isThere(logo), await isThere(flyer)], [true, true], 'shown, and not hers');
});

test('files are found wherever their addresses stand, also in what is stored meanwhile', async (context) => {
  await using its = await onDisk(context);
  const { documents, maker } = its.business;
  // 24 bytes give 32 characters without padding, all of which may stand in a URL.
  const token = () => randomBytes(24).toString('base64url');
  const address = (name: string) => `https://earlier.example/files/${name}`;
  const twice = (text: string) => encodeURIComponent(encodeURIComponent(text));
  // Text may hold an address plain, encoded once or twice, or with its slashes escaped for JSON or
  // HTML. In the last way it is the key of a nested object, so looking through values alone isn't
  // enough.
  const ways: ((name: string) => unknown)[] = [
    address,
    (name) => `${address(name)}?size=small#top`,
    (name) => encodeURIComponent(address(name)),
    (name) => twice(address(name)),
    (name) => JSON.stringify({ image: address(name) }),
    (name) => JSON.stringify({ image: address(name) }).replaceAll('/', '\\/'),
    (name) => JSON.stringify({ image: address(name) }).replaceAll('/', '\\u002f'),
    (name) => `<img src="${address(name).replaceAll('/', '&#x2F;')}">`,
    (name) => [{ images: { [address(name)]: 'a cut' } }],
  ];
  const names = ways.map(token);
  for (const [at, way] of ways.entries()) await its.write(`pages/p${at}`, { content: way(names[at]!) });
  // 180 notes that contain the word "files" but no file's name give the search more to read, so
  // that writes can fall into it.
  const filler = 'files '.repeat(2000);
  for (let part = 0; part < 20; part++) await documents.write(names.map((_, at) => put(`notes/${part}-${at}`, { filler })));

  const later = Array.from({ length: 2000 }, token);
  let isFound = false;
  // Not awaited, so that the loop below stores records while the search is running.
  const search = documents.findFileNames(new Map([...names, ...later].map((name) => [name, 'users/anna']))).finally(() => (isFound = true));
  const stored: string[] = [];
  for (const name of later) {
    // Writes alternate between the two, beginning with `maker`, so that records stored through
    // either one are noticed.
    const into = stored.length % 2 ? documents : maker;
    await into.write([put(`notes/${name}`, { image: address(name) })]);
    // The search may have ended before this record was stored, so its name isn't expected among
    // the results.
    if (isFound) break;
    stored.push(name);
  }
  const { others } = await search;
  // Comparing the missed names with an empty list makes a failure show which ones they are.
  assert.deepEqual(
    [...names, ...stored].filter((name) => !others.has(name)),
    [],
  );
});

test('who has filled their room can go on booking, deletes something, or has paid for what was sent to the business', async (context) => {
  await using its = await onDisk(context, 100_000);
  const { business, write, remove } = its;
  const anna = await business.member();
  const sent = await its.upload(anna, 'sent', 60_000);
  await its.upload(anna, 'film', 30_000);
  const more = async (bytes: number) => (await its.send(anna, `users/${anna.uid}/media/more${bytes}`, bytes)).status;
  // 60,000 and 30,000 bytes are stored; 40,000 more would make 130,000 of the 100,000 allowed.
  assert.equal(await more(40_000), 413);
  // Goes through her own connection, and must be accepted although an upload has just been
  // refused.
  await business
    .connect(anna)
    .business.doc(`users/${anna.uid}/drafts/a`)
    .set({ uid: anna.uid, text: 'x'.repeat(50_000) });

  await remove(`users/${anna.uid}/media/film`);
  await business.documents.settled();
  // 60,000 + 30,000 fits again. The draft's 50,000 characters can't count here, or the sum would
  // be 140,000.
  assert.equal(await more(30_000), 200);

  const form = await its.upload(anna, 'form', 9_000);
  await write('formSubmissions/b', { uid: anna.uid, form: { photo: form } });
  await remove(`users/${anna.uid}/media/form`);
  await business.documents.settled();
  // The submission still names the form, so its 9,000 bytes count although the medium is gone:
  // 99,000 + 8,000 is too much. Once the submission is deleted, 90,000 + 8,000 fits.
  assert.equal(await more(8_000), 413, 'staff have it');
  await remove('formSubmissions/b');
  assert.equal(await more(8_000), 200);
  assert.ok(await its.isThere(form), 'and can bring it back');

  await write('formSubmissions/a', { uid: anna.uid, picture: sent });
  // Sending a picture to the business doesn't free its room by itself: 98,000 + 50,000 is too
  // much.
  assert.equal(await more(50_000), 413);
  await write('orders/a', { uid: anna.uid, price: 10, paid: false });
  await business.documents.settled();
  assert.equal(await more(50_000), 413, 'an order is no payment');
  await business.documents.write([{ type: 'merge', path: 'orders/a', data: { paid: true } }]);
  // With a paid order, the 60,000 bytes of `sent` no longer count as hers: 38,000 + 50,000 fits.
  assert.equal(await more(50_000), 200);
});

test('what staff have put into records of others stays when they are dismissed or their account is deleted', async (context) => {
  await using its = await onDisk(context);
  const { business, write, remove, isThere } = its;
  const [sam, mia, manager] = [await business.member('staff'), await business.member('staff'), await business.member('manager')];
  // Sam loses his role before his account is deleted, Mia still has hers at that moment. Both ways
  // must end alike.
  for (const person of [sam, mia]) {
    const [shown, own] = [await its.upload(person, 'trainer'), await its.upload(person, 'own')];
    await write(`bookableCollections/${person.uid}`, { image: shown });
    const isDismissed = person === sam;
    if (isDismissed) {
      await remove(`users/${sam.uid}/groups/staff`);
      await allDone(business);
      // Sends to the address of the existing file, which would replace it. It is the business's by
      // now, while `own` is still his to change.
      assert.equal((await its.send(sam, shown)).status, 403, 'nobody swaps it from home');
      assert.equal((await its.send(sam, own)).status, 200);
    }
    await business.accounts.delete(person.uid, manager.uid);
    await business.documents.settled();
    // No day has passed: the file that no other record shows goes with the account, not a month
    // later.
    assert.deepEqual([await isThere(shown), await isThere(own)], [true, false]);
  }
});

test('what a dismissed colleague has put into records stays, though a restart came before it was the business’s', async (context) => {
  await using its = await onDisk(context);
  const { accounts, clock, jobs } = its.business;
  const sam = await its.business.member();
  const shown = await its.upload(sam, 'trainer');
  await its.write('bookableCollections/a', { image: shown });
  const at = new Date(clock.now().getTime() + 60_000);
  // Stands in for the restart: Sam has no role and nothing in memory says that he is leaving, so
  // this waiting job is the sole trace. It is due in a minute, so it can't run before the
  // deletion.
  await jobs.schedule({ kind: 'files of a colleague who has left', key: sam.uid, at, data: { uid: sam.uid } });
  await accounts.delete(sam.uid);
  await its.business.documents.settled();
  assert.ok(await its.isThere(shown));
});

test('a business from before gets the same after its update', async (context) => {
  // Without `await using`, because this business has to be closed by hand before its database is
  // opened directly.
  const before = await onDisk(context);
  const [anna, sam] = [await before.business.member(), await before.business.member()];
  const [kept, shown] = [await before.upload(anna, 'kept', 60_000), await before.upload(sam, 'trainer')];
  // Its medium was deleted long ago
  const { url: left } = await (await before.send(anna, `users/${anna.uid}/media/left`, 30_000)).json();
  await before.write('bookableCollections/a', { image: shown });
  // Sam has no role here; this entry in the history is what tells that he was on the staff.
  await before.write('trackedChanges/a', { staffUid: sam.uid, path: 'bookableCollections/a' });
  await before.business.close();
  const db = new DatabaseSync(join(before.dataDir, 'business.db'));
  // Takes the tables back to their layout before the update and forgets the one-time changes named
  // "media:", so that they run at the next start. SQLite needs the `WHERE true`, or it would read
  // ON CONFLICT as part of a join.
  db.exec(`
    DROP TRIGGER files_removed;
    DROP TRIGGER files_changed;
    INSERT INTO storage SELECT * FROM file_storage WHERE true ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes;
    DELETE FROM file_storage;
    CREATE TRIGGER files_removed AFTER DELETE ON files WHEN old.payer IS NOT NULL BEGIN
      UPDATE storage SET bytes = bytes - (old.size + octet_length(old.path) + 200) WHERE uid = old.payer; END;
    ALTER TABLE files DROP COLUMN released;
    ALTER TABLE files DROP COLUMN unnamed;
    DELETE FROM documents_reactions;
    DELETE FROM jobs;
    DELETE FROM seeded WHERE name LIKE 'media:%'`);
  db.close();

  await using after = await onDisk(context, 100_000, before.dataDir);
  const { business } = after;
  // The addresses were made by the first server, and the second one has its own.
  const here = (url: string) => url.replace(before.business.url, business.url);
  await business
    .connect(anna)
    .business.doc(`users/${anna.uid}/drafts/a`)
    .set({ uid: anna.uid, text: 'x'.repeat(50_000) });
  // 60,000 + 30,000 + 30,000 is too much, as long as the file without a medium still counts.
  assert.equal((await after.send(anna, `users/${anna.uid}/media/more`, 30_000)).status, 413);
  // The job for such files is due an hour after the start, since a file that was uploaded just
  // then may still get its record.
  business.clock.move({ hours: 1 });
  await allDone(business);
  assert.ok(await after.isThere(here(left)));
  assert.equal((await after.send(anna, `users/${anna.uid}/media/more`, 30_000)).status, 200);
  // It was there before the upload that went through and is gone after it, though the clock hasn't
  // moved.
  assert.ok(!(await after.isThere(here(left))));
  assert.ok(await after.isThere(here(kept)));
  assert.equal((await after.send(sam, here(shown))).status, 403);
});
