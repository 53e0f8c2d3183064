/*
 * These tests run the file store over real HTTP: each starts a business of its own, uploads by
 * POST, and checks status, headers and bytes of what comes back. The helpers below build the
 * requests. Some tests also look into the data folder or call the store directly, where an answer
 * alone would not show what stayed on the disk. Within a test the order counts, because later
 * checks rely on the files that earlier steps left or removed.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { WriteStream, readdirSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { testBusiness, type Person } from '../../tests/business.ts';

type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

const png = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');

/**
 * The path has to be encoded, since some cases contain `&`, `?`, `#` or a null character, which
 * would otherwise end or change the query.
 */
const at = (business: TestBusiness, path: string) => `${business.url}/files?path=${encodeURIComponent(path)}`;

/**
 * An empty `type` leaves the header out. With a Buffer as body, fetch then adds none either, so
 * the server learns no type at all.
 */
const send = (business: TestBusiness, person: Person | null, path: string, body: BodyInit, type = 'text/plain') =>
  fetch(at(business, path), {
    method: 'POST',
    body,
    headers: { ...(type && { 'content-type': type }), ...(person && { authorization: `Bearer ${person.token}` }) },
  });

/**
 * For uploads that must succeed. The message is computed even when the status is 200, and a body
 * can be read only once, hence the clone: without it, `json()` would throw.
 */
async function upload(...file: Parameters<typeof send>): Promise<string> {
  const answer = await send(...file);
  assert.equal(answer.status, 200, await answer.clone().text());
  return ((await answer.json()) as { url: string }).url;
}

const remove = async (business: TestBusiness, person: Person, file: string) =>
  (await fetch(at(business, file), { method: 'DELETE', headers: { authorization: `Bearer ${person.token}` } })).status;

test('members write in their own folder, staff everywhere, and a key is never a place on the disk', async () => {
  await using business = await testBusiness();
  const [anna, ben, staff, developer] = await Promise.all([
    business.member(),
    business.member(),
    business.member('staff'),
    business.member('developer'),
  ]);
  // Who asks, for which key, and the expected status. `users/<uid>` alone and `users/<uid>x/1` are
  // refused, so the uid must be followed by a slash to count as one's own folder. Staff may use
  // keys that look like paths out of the folder, because a key is only a name.
  const cases: [Person | null, string, number][] = [
    [null, `users/${anna.uid}/1`, 401],
    [anna, `users/${anna.uid}/media/Summer & fun?#1 100%`, 200],
    [anna, `users/${ben.uid}/1`, 403],
    [anna, `users/${anna.uid}`, 403],
    [anna, `users/${anna.uid}x/1`, 403],
    [anna, `x/../users/${anna.uid}/1`, 403],
    [anna, 'media/1', 403],
    [anna, 'branding/navbarlogo', 403],
    [anna, '', 400],
    [developer, 'media/1', 403],
    [staff, `users/${anna.uid}/1`, 200],
    [staff, '../../../../tmp/escaped', 200],
    [staff, '/etc/passwd\0', 200],
  ];
  for (const [person, path, status] of cases) assert.equal((await send(business, person, path, 'hello')).status, status, path);

  // The key climbs nowhere: it is one of Anna's, and Ben's file stays as it was.
  const bens = await upload(business, ben, `users/${ben.uid}/1`, 'of Ben');
  // This key begins with Anna's own folder, so she may write it. If it were resolved like a path,
  // it would become `users/<ben>/1` and overwrite his file.
  await upload(business, anna, `users/${anna.uid}/../${ben.uid}/1`, 'of Anna');
  assert.equal(await (await fetch(bens)).text(), 'of Ben');
  // The slashes are encoded so that fetch doesn't resolve the `..` itself and the server gets to
  // see them.
  assert.equal((await fetch(`${business.url}/files/..%2F..%2Fpackage.json`)).status, 404);

  assert.equal(await remove(business, anna, bens), 403);
  assert.equal(await remove(business, ben, bens), 204);
  assert.equal((await fetch(bens)).status, 404);
});

test('a file comes back whole, in parts, and under its newest address once it was replaced', async () => {
  await using business = await testBusiness();
  const staff = await business.member('staff');
  const first = await upload(business, staff, 'branding/navbarlogo', '0123456789');
  const part = (range: string, url = first) => fetch(url, { headers: { range } });

  // Both ends of a range are included: 2-4 of ten bytes is '234'. A range of -3 means the last
  // three, and 10- starts just after the last byte, at index 9, so nothing can be sent.
  const middle = await part('bytes=2-4');
  assert.deepEqual([middle.status, middle.headers.get('content-range'), await middle.text()], [206, 'bytes 2-4/10', '234']);
  assert.equal(await (await part('bytes=-3')).text(), '789');
  assert.equal((await part('bytes=10-')).status, 416);
  const head = await fetch(first, { method: 'HEAD' });
  assert.deepEqual([head.headers.get('content-length'), head.headers.get('accept-ranges')], ['10', 'bytes']);

  const second = await upload(business, staff, 'branding/navbarlogo', 'new');
  assert.notEqual(second, first);
  assert.equal(await (await fetch(second)).text(), 'new');
  // Records may still hold the first address, so it has to lead to the new content.
  assert.equal(await (await fetch(first)).text(), 'new');

  const other = await upload(business, staff, 'branding/navbarlogo2', 'other');
  // The argument names a folder: neither the file with exactly this key nor `navbarlogo2`, which
  // merely begins with it, is deleted. Only `branding` covers both.
  await business.files.deleteUnder('branding/navbarlogo');
  assert.equal((await fetch(second)).status, 200);
  await business.files.deleteUnder('branding');
  assert.deepEqual([(await fetch(second)).status, (await fetch(other)).status], [404, 404]);
});

test('pictures show, and nothing that was uploaded runs as part of the app', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const script = '<script>alert(1)</script>';
  const svg = `<svg xmlns="http://www.w3.org/2000/svg">${script}</svg>`;
  // Body, type sent, type served, and how it is shown. The PNG is recognised even when sent as
  // text/html or without a type, whereas markup sent as HTML or XHTML becomes a plain download.
  const cases: [BodyInit, string, string, 'inline' | 'attachment'][] = [
    [png, 'image/png', 'image/png', 'inline'],
    [png, '', 'image/png', 'inline'],
    [png, 'text/html', 'image/png', 'inline'],
    [script, 'text/html; charset=utf-8', 'application/octet-stream', 'attachment'],
    [script, 'image/png', 'image/png', 'inline'],
    [`<?xml version="1.0"?>${svg}`, 'image/svg+xml', 'image/svg+xml', 'inline'],
    [`<?xml version="1.0"?>${svg}`, 'application/xhtml+xml', 'application/octet-stream', 'attachment'],
    ['alert(1)', 'text/javascript', 'application/octet-stream', 'attachment'],
    ['{}', 'application/json', 'application/octet-stream', 'attachment'],
  ];
  for (const [body, sent, type, shown] of cases) {
    const url = await upload(business, anna, `users/${anna.uid}/1`, body, sent);
    const { headers } = await fetch(url);
    assert.equal(headers.get('content-type'), type, sent);
    assert.equal(headers.get('content-disposition')?.split(';')[0], shown, sent);
    assert.equal(headers.get('x-content-type-options'), 'nosniff');
    // An SVG can carry scripts and is still shown inline, so it needs a policy that keeps them
    // from running.
    if (type === 'image/svg+xml') assert.match(headers.get('content-security-policy')!, /default-src 'none'.*sandbox/);
  }
});

test('50,000,000 bytes pass and one more does not; neither that nor an upload that breaks off leaves anything behind', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'files-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  await using business = await testBusiness({ dataDir });
  const anna = await business.member();
  const path = `users/${anna.uid}/film`;
  // Counts unfinished files too, which is how the checks below notice leftovers.
  const stored = () => readdirSync(join(dataDir, 'files')).length;

  const full = new Uint8Array(50_000_000);
  await upload(business, anna, path, full);
  assert.equal((await send(business, anna, path, new Uint8Array(50_000_001))).status, 413);
  // Without a length that could be looked at beforehand
  const stream = new Blob([full, full]).stream();
  const unannounced = await fetch(at(business, path), {
    method: 'POST',
    body: stream,
    duplex: 'half',
    headers: { authorization: `Bearer ${anna.token}` },
  } as RequestInit);
  assert.equal(unannounced.status, 413);
  assert.match(await unannounced.text(), /too large/);
  // The one file is the full upload from the start; both refused ones left nothing.
  assert.equal(stored(), 1);

  const broken = request(at(business, path), {
    method: 'POST',
    headers: { authorization: `Bearer ${anna.token}`, 'content-length': 1000, 'content-type': 'text/plain' },
  });
  // Destroying the request emits an error, which would end the test run if nobody listened.
  broken.on('error', () => {});
  broken.write('the beginning');
  // Break off only once the partial file exists, or the check for its removal would prove nothing.
  while (stored() === 1) await pause(5);
  broken.destroy();
  for (let tries = 0; stored() > 1 && tries < 200; tries++) await pause(5);
  assert.equal(stored(), 1);
});

test('after a restart at another address the files are there for every record that shows them; what a crash cut off is not', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'files-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  // Not `await using`, because this business must close before the second one opens the same
  // folder.
  const first = await testBusiness({ dataDir });
  const { url } = await first.files.save({ path: 'media/1', type: 'image/png', bytes: png });
  await first.documents.write([{ type: 'set', path: 'pages/1', data: { html: `<img src="${url}">` } }]);
  await first.close();
  await writeFile(join(dataDir, 'files', 'cut-off.part'), 'half');

  await using second = await testBusiness({ dataDir });
  // If both had the same address, the next lines would pass even if records kept the old one.
  assert.notEqual(second.url, first.url);
  const [, moved] = /src="(.*)"/.exec(second.documents.read('pages/1')!['html'])!;
  assert.deepEqual(Buffer.from(await (await fetch(moved)).arrayBuffer()), png);
  assert.deepEqual(readdirSync(join(dataDir, 'files')), [moved.split('/').at(-1)]);
});

test('an upload gets its answer when the disk is full, however much of it is still on its way', { timeout: 20_000 }, async (context) => {
  await using business = await testBusiness();
  const anna = await business.member();
  // Every write to a file stream now fails as on a full disk.
  context.mock.method(WriteStream.prototype, '_write', (_data: Buffer, _encoding: string, done: (error: Error) => void) =>
    done(Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })),
  );
  const asked = request(`${business.url}/files?path=users/${anna.uid}/film`, {
    method: 'POST',
    headers: { authorization: `Bearer ${anna.token}` },
  });
  asked.end(Buffer.alloc(30_000_000));
  // Both are awaited together, as the answer may come before the request is sent; waiting for one
  // after the other could miss an event. `finish` shows that the rest of the 30,000,000 bytes
  // still got sent.
  const [[answer]] = await Promise.all([once(asked, 'response'), once(asked, 'finish')]);
  assert.equal(answer.statusCode, 507);
  answer.resume();
});
