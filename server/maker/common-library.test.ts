/*
 * Runs whole installations against each other: one that owns a library, and studios that use it
 * with keys printed by the real scripts. Most requests go from a person to their own studio and on
 * to the library, while one test uses a key on the library's installation directly. The tests
 * cover who may change what, which odd records are put right, how files are copied, what happens
 * when an answer breaks off, and how a key ends. Installations and connections are mostly held
 * with `using`, so they close in reverse order even when an assertion fails.
 */
import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import type { Data } from '#domain/documents';
import { newMergeField } from '#domain/library/assets';
import { createDatabase } from '../../app/platform/documents/client.ts';
import { type Person, testBusiness } from '../../tests/business.ts';
import { readSettings } from '../settings.ts';

/**
 * Follows whatever testBusiness resolves to, so it needs no upkeep of its own.
 */
type Studio = Awaited<ReturnType<typeof testBusiness>>;

/**
 * Resolved from this folder, so the tests run from any working directory.
 */
const script = (name: string) => join(import.meta.dirname, '../../scripts', name);
const assets = 'users/agent00000000000000000000000/assets';
const packages = 'users/agent00000000000000000000000/packages';

/** An installation whose library others use, and what whoever runs it types. */
async function library() {
  // A folder of its own for each library, shared with the commands below and removed at the end.
  const dataDir = mkdtempSync(join(tmpdir(), 'library-'));
  const maker = await testBusiness({ dataDir });
  // The script runs as a separate process and gets the same DATA_DIR as the running installation,
  // so it acts on this one. It rejects when the script fails, which the last test relies on to
  // read the message.
  const command = async (name: string, app: string) =>
    (await promisify(execFile)(process.execPath, [script(name), app], { env: { ...process.env, DATA_DIR: dataDir } })).stdout;
  return {
    maker,
    command,
    /** A studio that is set up with what the command prints. */
    async studio(name: string) {
      const lines = (await command('library.ts', name)).split('\n').filter((line) => line.startsWith('LIBRARY_'));
      // A limit of 2 drops whatever follows a second equals sign, so the printed values must not
      // contain one.
      const env = Object.fromEntries(lines.map((line) => line.split('=', 2)));
      // The address comes after the spread, so it replaces any that the command has printed.
      const business = await testBusiness({ library: readSettings({ ...env, LIBRARY_URL: maker.url }).library });
      // The key starts with the app's id, then a dot. The tests compare that id with appOriginId.
      return Object.assign(business, { app: env['LIBRARY_KEY']!.split('.')[0]! });
    },
    // The installation closes before its folder goes, since it still works with the files in
    // there.
    async [Symbol.asyncDispose]() {
      await maker[Symbol.asyncDispose]();
      rmSync(dataDir, { recursive: true });
    },
  };
}

/** The library as somebody's app has it, by way of their own studio. */
function shelf({ url }: Studio, person?: Person) {
  // Connects to the person's own studio, which passes requests on. Without a person the token is
  // null, as for somebody who isn't signed in.
  const connection = createDatabase({ url: `${url}/library`, token: () => person?.token ?? null, patience: 3000 });
  return Object.assign(connection, { [Symbol.dispose]: () => connection.close() });
}

/**
 * Claims a false origin unless `more` says otherwise, so a test can tell that the library puts in
 * the real one.
 */
const offer = (name: string, more: Data = {}) => ({ name, assetId: 'group', asset: { name }, appOriginId: 'somebody else', ...more });

test('two studios share a library, and neither changes what the other has offered', { timeout: 60_000 }, async () => {
  await using shared = await library();
  const { maker } = shared;
  await using north = await shared.studio('Studio North');
  await using south = await shared.studio('Studio South');
  using asNorth = shelf(north, await north.member('staff'));
  using asSouth = shelf(south, await south.member('staff'));

  // North offers an asset and a package first, since the attempts by South below need something
  // that belongs to another app.
  await asNorth.maker.doc(`${assets}/group`).set(offer('Group classes'));
  await asNorth.maker.doc(`${packages}/all`).set({ name: 'All', ids: ['group'] });
  const found = (await asSouth.maker.doc(`${assets}/group`).get())!;
  assert.deepEqual([found['name'], found['appOriginId']], ['Group classes', north.app]);
  // South may read these but not replace, claim, delete or reorder them.
  for (const change of [
    asSouth.maker.doc(`${assets}/group`).set(offer('Ours')),
    asSouth.maker.doc(`${assets}/group`).update({ appOriginId: south.app }),
    asSouth.maker.doc(`${assets}/group`).delete(),
    asSouth.maker.doc(`${packages}/all`).update({ index: 1 }),
  ])
    await assert.rejects(change, { code: 'denied' });
  // A new record gets South as its origin although it names North. The second write then tries to
  // wipe the origin, and the one already stored stays.
  await asSouth.maker.doc(`${assets}/ours`).set(offer('Group classes', { appOriginId: north.app }));
  await asSouth.maker.doc(`${assets}/ours`).set(offer('Group classes', { appOriginId: null }));
  assert.equal(maker.maker.read(`${assets}/ours`)!['appOriginId'], south.app);
  await asSouth.maker.doc(`${assets}/ours`).delete();

  // Nor does it take the place of what has gone from another one's package
  await asNorth.maker.doc(`${packages}/all`).update({ ids: ['group', 'gone'] });
  // The first id is refused because North's package lists it, though no such asset exists. The
  // second is refused because its ending names North. Both messages contain the words, one with a
  // capital, hence the i flag.
  for (const id of ['gone', `group-${north.app}`])
    await assert.rejects(asSouth.maker.doc(`${assets}/${id}`).set(offer('Ours')), /this ID/i);
  // An ending with South's own id is the way out when an id is taken, and North itself may still
  // bring back the bare one.
  await asSouth.maker.doc(`${assets}/gone-${south.app}`).set(offer('Ours'));
  await asNorth.maker.doc(`${assets}/gone`).set(offer('Back'));

  // What only one app could read would close the library's pages in all of them
  const question = { key: 'url', type: 'string', value: 'https://south.example.com' };
  // Nearly every field has a wrong type, and `newer` is one that the library doesn't know.
  const odd = { name: { a: 1 }, type: 5, mergeFields: [null, question], mutualAssetSkipIds: null, installed: true, asset: [1], newer: 1 };
  await asSouth.maker.doc(`${assets}/odd`).set(odd);
  await asSouth.maker.doc(`${packages}/odd`).set({ name: 'Odd', ids: ['group', 7], industry: 7 });
  const { name, type, mergeFields, mutualAssetSkipIds, installed, asset, newer } = maker.maker.read(`${assets}/odd`)!;
  // Wrong values turn into null, an empty list or false, while the unknown field passes through
  // untouched.
  assert.deepEqual([name, type, mutualAssetSkipIds, installed, asset, newer], [null, null, [], false, [1], 1]);
  // The null entry is dropped. The other keeps its key and type, loses its value and is filled up
  // with the defaults of a new merge field.
  assert.deepEqual(mergeFields, [{ ...newMergeField(), ...question, value: null }]);
  const { ids, industry, index } = maker.maker.read(`${packages}/odd`)!;
  // The number 7 is dropped from the ids, and the missing index becomes 0.
  assert.deepEqual([ids, industry, index], [['group'], null, 0]);

  // Of the other installation they see nothing else, and members see nothing at all
  await assert.rejects(asNorth.business.doc('theme/theme').get(), { code: 'invalid' });
  await assert.rejects(asNorth.maker.collection('links').get(), { code: 'denied' });
  // First nobody signed in, then a member who isn't staff.
  for (const person of [undefined, await north.member()]) {
    using other = shelf(north, person);
    await assert.rejects(other.maker.collection(assets).get(), { code: 'denied' });
  }
  // The library's own members are kept out too, without any studio in between.
  await assert.rejects(
    maker
      .connect(await maker.member())
      .maker.collection(assets)
      .get(),
    { code: 'denied' },
  );
});

test('in the other installation, whoever has a key finds the library and nothing else', { timeout: 60_000 }, async () => {
  await using shared = await library();
  const { maker } = shared;
  // Made without the command, to use the key directly. Email and password only complete the shape
  // of a person.
  const north = { uid: 'app-north', token: await maker.accounts.letAppIn('app-north', 'Studio North'), email: '', password: '' };
  const asNorth = maker.connect(north);
  await asNorth.maker.doc(`${assets}/group`).set(offer('Group classes'));
  await maker.member();
  // Functions rather than promises, so that an attempt starts only when the one before it has been
  // refused.
  for (const use of [
    () => asNorth.business.doc('theme/theme').get(),
    () => asNorth.business.doc(`users/${north.uid}/notes/1`).set({ text: 'x' }),
    () => asNorth.business.doc('interactions/1').set({ senderUid: north.uid, interactorId: 'everybody', text: 'Buy here' }),
    () => asNorth.business.collection('interactions').get(),
    () => asNorth.maker.collection('users/app000000000000000000000000a/messages').get(),
    () => asNorth.maker.collection('releases').get(),
    () => asNorth.maker.doc('users/app000000000000000000000000a').update({ name: 'North' }),
  ])
    await assert.rejects(use, { code: 'denied' });
  for (const path of ['stripeExpressApp/users/exchangeuids', 'relators/members/add', 'stripe/intents/create', 'library/files/take'])
    assert.equal((await maker.call(path, { uids: [] }, north)).status, 403, path);
  const asked = { method: 'POST', headers: { authorization: `Bearer ${north.token}`, 'content-type': 'application/json' }, body: '{}' };
  // At this address the key doesn't even count as signing in, hence 401 where the calls above get
  // 403.
  assert.equal((await fetch(`${maker.url}/accounts/send-address`, asked)).status, 401);
});

test('pictures go along with what is offered, and stay when the other studio has closed', { timeout: 60_000 }, async () => {
  await using shared = await library();
  // Not held with `using`, because this studio has to close in the middle of the test.
  const north = await shared.studio('Studio North');
  await using south = await shared.studio('Studio South');
  // Asks as a new staff member and returns the results in the order of the addresses given.
  const copies = async (studio: Studio, way: string, ...addresses: string[]) => {
    const { status, body } = await studio.call(`library/files/${way}`, { addresses }, await studio.member('staff'));
    assert.equal(status, 200, body.message);
    return addresses.map((address) => body.copied[address] as string);
  };
  const bytes = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>');
  const { url: picture } = await north.files.save({ path: 'media/logo.svg', type: 'image/svg+xml', bytes });
  // The second address names no file, so it comes back unchanged instead of failing the whole
  // request.
  const [offered, gone] = await copies(north, 'offer', picture, `${north.url}/files/none`);
  assert.deepEqual([offered!.startsWith(`${shared.maker.url}/files/`), gone], [true, `${north.url}/files/none`]);
  // Offering the same picture again gives the same address, as the first copy was noted. Taking it
  // back gives North its original, not a second file.
  assert.deepEqual(await copies(north, 'offer', picture), [offered]);
  assert.deepEqual(await copies(north, 'take', offered!), [picture]);
  // From here on the picture can only come from the library's copy.
  await north[Symbol.asyncDispose]();

  const [taken] = await copies(south, 'take', offered!);
  assert.ok(taken!.startsWith(`${south.url}/files/`));
  const answer = await fetch(taken!);
  assert.deepEqual([answer.headers.get('content-type'), await answer.text()], ['image/svg+xml', String(bytes)]);
  // A second take finds the copy made before, and an address that is already South's own stays as
  // it is.
  assert.deepEqual(await copies(south, 'take', offered!, taken!), [taken, taken]);
});

test('half an answer from the library is none, and nothing is kept of it', async () => {
  const there = createServer((request, response) => {
    // Drains whatever is sent, so that an upload doesn't hang on a body nobody reads.
    request.resume();
    const isFile = request.url!.startsWith('/files/');
    // Once known, the question for the library's address gets a whole answer, and only the file
    // itself breaks off.
    if (!isFile && isKnown) return void response.end('{"url":"https://library.example.com"}');
    // Promises 100 bytes, sends 19 and cuts the connection shortly after, so the reader has to
    // notice that the rest is missing.
    response.writeHead(200, { 'content-length': 100 }).write('{"url":"https://lib');
    setTimeout(() => response.destroy(), 20);
  });
  let isKnown = false;
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await once(there.listen(0, 'localhost'), 'listening');
  const url = `http://localhost:${(there.address() as AddressInfo).port}`;
  await using studio = await testBusiness({ library: { url, app: 'app-north', token: 'a.b.c' } });
  const sam = await studio.member('staff');
  const { url: picture } = await studio.files.save({ path: 'media/a.txt', type: 'text/plain', bytes: Buffer.from('Hello') });
  const theirs = `${url}/files/theirs`;
  for (const [way, address, known] of [
    ['offer', picture, false],
    ['take', theirs, false],
    ['take', theirs, true],
  ] as const) {
    // Set before the call, as the server looks at it for each request. The first two rounds fail
    // at the question for the address, the third while the file arrives.
    isKnown = known;
    const { status, body } = await studio.call(`library/files/${way}`, { addresses: [address] }, sam);
    assert.deepEqual([status, body.message], [503, 'The library can’t be reached. Please try again later.'], way);
  }
  // A noted copy would be handed out later as if it were whole, so there must be none.
  assert.equal(studio.db.prepare('SELECT count(*) AS copies FROM library_copies').get()!['copies'], 0);
  there.close();
});

test('a key that is taken back closes what is open, and a new one has what was offered before', { timeout: 60_000 }, async () => {
  await using shared = await library();
  await using north = await shared.studio('Studio North');
  const sam = await north.member('staff');
  using asSam = shelf(north, sam);
  await asSam.maker.doc(`${assets}/group`).set(offer('Group classes'));
  const heard: string[] = [];
  // Looks only at the latest thing heard. If it never comes, the test's own timeout ends the wait.
  const until = async (text: RegExp) => {
    while (!text.test(heard.at(-1) ?? '')) await pause(20);
  };
  asSam.maker.doc(`${assets}/group`).follow(
    (record) => heard.push(String(record?.['name'])),
    (error) => heard.push(error.message),
  );
  await until(/Group/);
  // Ids come from the name in lower case, so another spelling is still the same app.
  await assert.rejects(shared.command('library.ts', 'studio north'), /has a key already/);
  await shared.command('library-end.ts', 'Studio North');
  // The open follow must end with this message by itself, without a new request from the person.
  await until(/key for the library doesn’t work any more/);
  await assert.rejects(asSam.maker.doc(`${assets}/group`).delete(), /key for the library/);
  await assert.rejects(shared.command('library-end.ts', 'Studio North'), /has no key/);

  await using again = await shared.studio('Studio North');
  const ann = await again.member('staff');
  using asAnn = shelf(again, ann);
  // The new key has the same id as the old one, so the asset still counts as North's own and may
  // be changed.
  await asAnn.maker.doc(`${assets}/group`).update({ name: 'Classes' });
  assert.equal(shared.maker.maker.read(`${assets}/group`)!['name'], 'Classes');

  // Who leaves the staff is out at once
  asAnn.maker.doc(`${assets}/group`).follow(
    (record) => heard.push(String(record?.['name'])),
    (error) => heard.push(error.message),
  );
  await until(/Classes/);
  // Ann's membership goes while her follow is open. The last wait shows that it ends without her
  // doing anything.
  await again.documents.write([{ type: 'delete', path: `users/${ann.uid}/groups/staff` }]);
  await until(/Only staff/);
});
