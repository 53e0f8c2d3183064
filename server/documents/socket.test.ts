/*
 * Runs the document server and its clients against each other over real connections, and compares
 * what clients are told with what the server's store holds. Each test starts a business for itself
 * and either connects clients through the platform's database or speaks raw JSON over a WebSocket,
 * where it needs broken requests or a reader that stalls. Live queries go through a small helper
 * that queues their reports, so a test has to take them in the order in which they came. Many
 * calls are deliberately not awaited, because the order and overlap of requests is what is being
 * tested.
 */
import assert from 'node:assert/strict';
import { on, once } from 'node:events';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocket as SlowSocket } from 'ws';
import { arrayUnion, increment, type Data } from '#domain/documents';
import { createDatabase } from '../../app/platform/documents/client.ts';
import type { Doc, Query } from '../../app/platform/documents/database.ts';
import type { Store } from './documents.ts';
import { testBusiness } from '../../tests/business.ts';

/** What a live query reports, so that a test can wait for the next report. */
function watch<T>(source: { follow: Query<T>['follow'] | Doc<T>['follow'] }) {
  // Reports pile up here until they are taken, so two that arrive between calls of `next` are both
  // kept, and one too many makes a later comparison fail.
  const reports: unknown[] = [];
  let arrived = () => {};
  // Errors come through here as well, as their message, so a test waits for a failure just as it
  // waits for records.
  const note = (report: unknown) => {
    reports.push(report);
    arrived();
  };
  const stop = source.follow(note, (error) => note(error.message));
  // Only one call may wait at a time: a second one would replace `arrived`, and the first would
  // never wake. No report can slip in between the check of the length and the new `arrived`,
  // because both happen without a pause.
  const next = async () => {
    while (reports.length === 0) await new Promise<void>((resolve) => (arrived = resolve));
    return reports.shift();
  };
  return { next, stop, reports };
}

test('what one client writes, another one sees', async () => {
  await using business = await testBusiness();
  const [one, two] = [business.connect(await business.owner()).business, business.connect(await business.owner()).business];
  const open = watch(two.collection('buildConfigs').where('status', '==', 'open').orderBy('date'));
  const date = new Date('2026-05-01T10:00:00Z');
  const b = { status: 'open', date, id: 'b' };
  // Waiting for the empty first report makes sure that the query is being followed before anything
  // is written.
  assert.deepEqual(await open.next(), []);
  await one.doc('buildConfigs/b').set({ status: 'open', date });
  assert.deepEqual(await open.next(), [b]);
  // A closed record must not cause a report. If it did, the next one taken would be `[b]` alone,
  // and the comparison after the next write would fail.
  await one.doc('buildConfigs/c').set({ status: 'closed', date });
  // The date 0 lies before that of b, so this record has to be inserted in front and not just
  // appended.
  await one.doc('buildConfigs/a').set({ status: 'open', date: new Date(0) });
  assert.deepEqual(await open.next(), [{ status: 'open', date: new Date(0), id: 'a' }, b]);
  await one.doc('buildConfigs/b').update({ status: 'closed' });
  assert.deepEqual(await open.next(), [{ status: 'open', date: new Date(0), id: 'a' }]);
  await one.doc('buildConfigs/a').delete();
  assert.deepEqual(await open.next(), []);
});

test('a limited live query brings in the next record when one leaves', async () => {
  await using business = await testBusiness();
  const { business: documents } = business.connect(await business.owner());
  const orders = documents.collection('orders');
  // Not awaited: the queries below are asked on the same connection, and their very first report
  // must already contain all four.
  for (const n of [1, 2, 3, 4]) void orders.doc(`o${n}`).set({ n });
  const names = async (latest: ReturnType<typeof watch>) => ((await latest.next()) as Data[]).map(({ id }) => id);
  // The last two in ascending order are o3 and o4. The other query finds the same two from the
  // opposite end, so it lists o4 first.
  const last = watch(orders.orderBy('n').limitToLast(2));
  const first = watch(orders.orderBy('n', 'desc').limit(2));
  assert.deepEqual(
    [await names(last), await names(first)],
    [
      ['o3', 'o4'],
      ['o4', 'o3'],
    ],
  );
  // This leaves one place free in both lists. It goes to o2, which was outside of them and hasn't
  // changed itself.
  await orders.doc('o4').delete();
  assert.deepEqual(
    [await names(last), await names(first)],
    [
      ['o2', 'o3'],
      ['o3', 'o2'],
    ],
  );
  // With 9 instead of 1, o1 moves from the far end to the top. It enters both lists and pushes out
  // o2, while o3 with 3 stays.
  await orders.doc('o1').update({ n: 9 });
  assert.deepEqual(
    [await names(last), await names(first)],
    [
      ['o3', 'o1'],
      ['o1', 'o3'],
    ],
  );
});

test('a read sees the writes before it, which took their copy when they were called', async () => {
  await using business = await testBusiness();
  const { business: documents } = business.connect(await business.owner());
  const doc = documents.doc('buildConfigs/a');
  // Covers values that are easily lost on the way: a date, a field that is undefined and
  // disappears, a null that stays, and keys with dots, slashes and spaces.
  const data = { list: [1], at: new Date(5), gone: undefined, nothing: null, 'a.b/c d': { __proto__x: 1 } };
  void doc.set(data);
  // Comes after the call of `set`, so the 2 must not be stored. The list ends as [1, 7] and not as
  // [1, 2, 7].
  data.list.push(2);
  // The field is given as a list of keys, so the dots in 'a.b/c d' and 'e.f' belong to the names
  // and don't lead deeper. An increment of a field that doesn't exist starts at 0, which makes the
  // count 2.
  void doc.update([
    [['a.b/c d', 'e.f'], 'typed'],
    ['count', increment(2)],
  ]);
  // Adds 3 to the 2 from before, and only the 7 to the list, since 1 is already in it.
  void doc.merge({ count: increment(3), list: arrayUnion(1, 7) });
  assert.deepEqual(await doc.get(), {
    id: 'a',
    list: [1, 7],
    at: new Date(5),
    nothing: null,
    'a.b/c d': { __proto__x: 1, 'e.f': 'typed' },
    count: 5,
  });
  const added = await documents.collection('buildConfigs').add({ title: 'x' });
  assert.match(added.id, /^[A-Za-z0-9]{20}$/);
  assert.deepEqual(business.documents.read(added.path), { title: 'x', id: added.id });
  await documents.doc('content/c').set({ title: 'y', index: 1 });
  // The id can be used in the condition although it isn't one of the stored fields: `asStored`
  // returns the record without it.
  assert.deepEqual(await documents.collection('content').where('id', '==', 'c').asStored().get(), [{ title: 'y', index: 1 }]);
});

test('a batch happens whole or not at all', async () => {
  await using business = await testBusiness();
  const { business: documents } = business.connect(await business.owner());
  // The first write would succeed by itself. It must leave nothing behind when the second fails
  // because its document doesn't exist.
  const batch = documents.batch().set('pages/a', { n: 1 }).update('pages/missing', { n: 1 });
  await assert.rejects(batch.commit(), { code: 'missing' });
  assert.equal(await documents.doc('pages/a').get(), null);
});

test('a long list of staff is written in its place, and keeps what others change at the same moment', async () => {
  await using business = await testBusiness();
  const [sam, kim] = [business.connect(await business.owner()).business, business.connect(await business.owner()).business];
  const ids = Array.from({ length: 1000 }, (_, n) => `buildConfigs/c${n}`);
  const raise = () => ids.reduce((batch, path) => batch.update(path, { count: increment(1) }), sam.batch()).commit();
  await ids.reduce((batch, path) => batch.set(path, { count: 0 }), sam.batch()).commit();
  // Once this is answered, kim's connection is up, so her changes really overlap with the long
  // batches.
  await kim.doc(ids[0]!).get();
  // None of these waits for the one before. Sam's own calls must still take effect in this order,
  // which is why `last` has to end as 'two'.
  const lists = [raise(), sam.doc(ids[0]!).update({ last: 'one' }), raise(), sam.doc(ids[0]!).update({ last: 'two' })];
  let others = 0;
  const changing = (async () => {
    // 300 changes spread over three records give each of them 100.
    for (; others < 300; others++) await kim.doc(ids[others % 3]!).update({ count: increment(1) });
  })();
  await Promise.all([...lists, changing]);
  const counts = await Promise.all(ids.slice(0, 4).map(async (path) => (await kim.doc<Data>(path).get())!));
  // The first three have 2 from the long batches and 100 from kim, together 102. The fourth was
  // only in the batches and has 2. A batch that wrote back counts it had read earlier would lose
  // some of kim's.
  assert.deepEqual(
    counts.map(({ count, last }) => [count, last]),
    [
      [102, 'two'],
      [102, undefined],
      [102, undefined],
      [2, undefined],
    ],
  );
  // Only the last of 1001 updates is impossible, so a server that applied them piece by piece
  // would have set many counts to 1 by then.
  await assert.rejects(
    ids
      .reduce((batch, path) => batch.update(path, { count: 1 }), sam.batch())
      .update('buildConfigs/gone', {})
      .commit(),
  );
  assert.equal((await sam.doc<Data>(ids[5]!).get())!['count'], 2);
});

test('transactions that meet are made one after the other', async () => {
  await using business = await testBusiness();
  const owner = await business.owner();
  await business.documents.write([{ type: 'set', path: 'products/p', data: { stock: 10 } }]);
  // Each buyer has a connection of their own. The new stock is calculated from the one that was
  // read, so two buyers who both read 10 would both write 9, and more than 6 would be left at the
  // end.
  const buy = async () => {
    const { business: documents } = business.connect(owner);
    await documents.transaction(async (transaction) => {
      const { stock } = (await transaction.get('products/p')) ?? {};
      transaction.update('products/p', { stock: stock - 1 });
    });
  };
  await Promise.all([buy(), buy(), buy(), buy()]);
  assert.equal(business.documents.read('products/p')?.['stock'], 6);
});

test('those who edit one list at the same time keep what everybody wrote, the backend too', async () => {
  await using business = await testBusiness();
  const owner = await business.owner();
  const steps = (counts: Data) => ['anna', 'ben', 'own'].map((id) => ({ id, count: 0, ...counts[id] }));
  await business.documents.write([{ type: 'set', path: 'buildConfigs/s', data: { steps: steps({}), title: 'Warm up' } }]);
  const edit = async (id: string) => {
    const doc = business.connect(owner).business.doc('buildConfigs/s');
    // What this person believes the list to be. It is never read again, so it keeps the others'
    // counts at 0 throughout.
    let read = steps({});
    for (let count = 1; count <= 20; count++) {
      const now = read.map((step) => (step.id === id ? { ...step, count } : step));
      // Passes the list before and after, so that only the difference counts. In anna's third edit
      // her step goes from 2 to 3, while ben's is 0 in both and must not reset what he has written
      // meanwhile.
      await doc.edit({ steps: read }, { steps: now });
      read = now;
    }
  };
  // Plays the backend, which writes the whole record from what it has just read, without an
  // `await` between reading and calling `write`.
  const count = async () => {
    for (let count = 1; count <= 20; count++) {
      const { steps, title } = business.documents.read('buildConfigs/s')!;
      const now = steps.map((step: Data) => (step['id'] === 'own' ? { ...step, count } : step));
      await business.documents.write([{ type: 'set', path: 'buildConfigs/s', data: { steps: now, title } }]);
    }
  };
  await Promise.all([edit('anna'), edit('ben'), count()]);
  const done = { count: 20 };
  assert.deepEqual(business.documents.read('buildConfigs/s'), {
    id: 's',
    title: 'Warm up',
    steps: steps({ anna: done, ben: done, own: done }),
  });
  await assert.rejects(business.connect(owner).business.doc('buildConfigs/gone').edit({}, { title: 'x' }), { code: 'missing' });
});

test('nonsense gets an answer and disturbs nobody', async () => {
  await using business = await testBusiness();
  const socket = new WebSocket(`${business.url.replace('http', 'ws')}/documents`);
  await new Promise((resolve) => (socket.onopen = resolve));
  // Takes the next message as the answer, so requests must be made one at a time. Strings are sent
  // as they are, which allows JSON that is cut off.
  const say = (message: unknown) => {
    socket.send(typeof message === 'string' ? message : JSON.stringify(message));
    return new Promise<Data>((resolve) => (socket.onmessage = ({ data }) => resolve(JSON.parse(data))));
  };
  const query = { collection: 'pages', where: [], order: [] };
  const get = (what: unknown) => ({ type: 'get', n: 1, db: 'business', what });
  // Some of these aim at JavaScript itself: 'constructor' is found on any plain object by a
  // careless lookup, and an object whose `toString` is a number throws when it is turned into a
  // string.
  const cases: [message: unknown, answer: RegExp][] = [
    ['{"type":', /no JSON/],
    ['null', /no request/],
    [{ type: 'dance', n: 1 }, /no known type/],
    [get('pages/../config'), /no path/],
    [get('pages'), /isn't the path of a document/],
    [get({ ...query, collection: 'pages/a' }), /isn't the path of a collection/],
    [get({ ...query, where: [{ field: 'a', op: '~', value: 1 }] }), /"~" is no comparison/],
    [get({ ...query, where: [{ field: 'a', op: 'in', value: 1 }] }), /needs a list/],
    [get({ ...query, limit: -1 }), /whole number/],
    [get({ ...query, start: { values: [{ toString: 1 }] } }), /the id of a document/],
    [{ ...get('pages/a'), db: 'constructor' }, /no database/],
    [{ type: 'write', n: 2, db: 'business', writes: 7 }, /nothing to write/],
    [{ type: 'write', n: 3, db: 'business', writes: [{ type: 'set', path: 'pages/a', data: [] }] }, /no record/],
    [{ type: 'write', n: 4, db: 'business', writes: [], read: 'all' }, /makes no sense/],
    [{ type: 'hello', client: 7, token: { a: 1 } }, /./],
  ];
  for (const [message, answer] of cases.slice(0, -1)) assert.match((await say(message))['error'].message, answer, JSON.stringify(message));
  // The same socket still gets a proper answer after all the bad requests. A document that doesn't
  // exist gives an empty list, not an error.
  assert.deepEqual((await say(get('theme/images')))['records'], []);
  socket.close();
});

test('large records work, and a client that is slow to read them costs little', async () => {
  await using business = await testBusiness();
  const { business: documents } = business.connect(await business.owner());
  // Each Ü takes two bytes in UTF-8, so the record has about 5 MB although its length is 2.5
  // million.
  const text = 'Ü'.repeat(2_500_000);
  await documents.doc('pages/large').set({ text });
  const answers: string[] = [];
  const read = async (id: string) => {
    assert.equal((await documents.doc(`pages/${id}`).get())?.['text'], id === 'large' ? text : undefined);
    answers.push(id);
  };
  await Promise.all(['large', 'small', 'large', 'small'].map(read));
  // The small answers are ready sooner, but must not overtake the large ones that were asked for
  // first.
  assert.deepEqual(answers, ['large', 'small', 'large', 'small']);
  await assert.rejects(documents.doc('pages/huge').set({ text: text.repeat(8) }), { code: 'invalid', message: /too large/ });

  const slow = new SlowSocket(`${business.url.replace('http', 'ws')}/documents`, { perMessageDeflate: false });
  await once(slow, 'open');
  slow.send(JSON.stringify({ type: 'follow', n: 1, db: 'business', what: 'pages/large' }));
  await once(slow, 'message');
  // From here on nothing is read, so whatever the server sends piles up on its side.
  slow.pause();
  const sizes: number[] = [];
  // Takes the fullest of all the server's sockets, which is the paused one as long as the others
  // keep reading.
  const measure = () => sizes.push(Math.max(...[...business.http.websocketServer.clients].map((client) => client.bufferedAmount)));
  // Sending every version would make about 20 times 5 MB wait.
  for (let n = 1; n <= 20; n++) {
    await documents.doc('pages/large').update({ n });
    measure();
  }
  slow.resume();
  // Looks for the record's field `n`, not the number of the request, which is 1. Versions in
  // between may be left out, but the last one has to arrive.
  for await (const [message] of on(slow, 'message')) if (String(message).includes('"n":20')) break;

  slow.pause();
  // The same with answers instead of reports: each of these requests has to be answered, but not
  // before the client has read the earlier ones.
  for (let n = 2; n <= 21; n++) slow.send(JSON.stringify({ type: 'get', n, db: 'business', what: 'pages/large' }));
  for (let i = 0; i < 20; i++) {
    await pause(5);
    measure();
  }
  slow.resume();
  for await (const [message] of on(slow, 'message')) if (String(message).startsWith('{"n":21')) break;
  // Leaves room for about two copies of the record, out of the 20 that were asked for in each
  // round.
  assert.ok(Math.max(...sizes) < 12_000_000, `${Math.max(...sizes)} bytes were waiting`);
  slow.terminate();
});

test('who asks for a lot at once doesn’t keep the others waiting', async () => {
  await using business = await testBusiness();
  const pages = Array.from({ length: 2000 }, (_, n) => ({ type: 'set' as const, path: `pages/p${n}`, data: { n } }));
  await business.documents.write(pages);
  const { business: documents } = business.connect();
  // Connects beforehand, so that the later read measures waiting for the server and not for a
  // connection.
  await documents.doc('pages/p1').get();

  const greedy = new SlowSocket(`${business.url.replace('http', 'ws')}/documents`);
  await once(greedy, 'open');
  const what = { collection: 'pages', where: [{ field: 'n', op: '<', value: 0 }], order: [{ field: 'other', direction: 'asc' }] };
  let answers = 0;
  greedy.on('message', () => answers++);
  for (let n = 1; n <= 200; n++) greedy.send(JSON.stringify({ type: 'get', n, db: 'business', what }));
  // The first answer shows that the server is busy with the pile. Only then does it mean something
  // that another client is served in between.
  while (answers === 0) await pause(1);
  await documents.doc('pages/p1').get();
  assert.ok(answers < 200, 'the other one had to wait for all of it');
  while (answers < 200) await pause(1);
  greedy.terminate();
});

test('a lost connection comes back, and nothing is lost or done twice', async () => {
  await using business = await testBusiness();
  const owner = await business.owner();
  const connection = business.connect(owner);
  const documents = connection.business;
  const page = watch(documents.doc('pages/a'));
  assert.equal(await page.next(), null);
  const cut = () => business.http.websocketServer.clients.forEach((client) => client.terminate());
  const writes: Promise<void>[] = [];
  for (let i = 0; i < 30; i++) {
    // Increments show both mistakes: a lost write leaves the count below 30, and one that is
    // repeated after a reconnect takes it above.
    writes.push(documents.doc('pages/a').merge({ count: increment(1) }));
    // Cuts at 5, 15 and 25. The pauses differ so that the connection breaks at different stages of
    // the writes under way.
    if (i % 10 === 5) {
      await pause(i === 15 ? 0 : 2);
      cut();
    }
  }
  await Promise.all(writes);
  assert.equal(business.documents.read('pages/a')?.['count'], 30);
  // The first answer after a cut may still say that there is nothing
  while (((await page.next()) as Data | null)?.['count'] !== 30);
});

test('what waited for the connection goes before what is written as soon as it is back', { timeout: 60_000 }, async (t) => {
  await using business = await testBusiness();
  const owner = await business.owner();
  const mayReturn = Promise.withResolvers<void>();
  let isCut = false;
  // Holds back the token after the cut, so the client can't sign in again before the test allows
  // it.
  const token = async () => {
    if (isCut) await mayReturn.promise;
    return owner.token;
  };
  const connection = createDatabase({ url: business.url, token });
  t.after(() => connection.close());
  const pages = connection.business.collection('pages');
  await pages.doc('a').set({ name: 'old' });
  // Has to be set before the sockets are terminated, or the client could come back with a token at
  // once.
  isCut = true;
  business.http.websocketServer.clients.forEach((client) => client.terminate());
  const writes: Promise<void>[] = [];
  await new Promise<void>((isBack) =>
    connection.followConnected((connected) => {
      // The first write is made while there is no connection, and only then may the client return.
      // `writes.length` tells that return from a report of being connected before the cut.
      if (!connected) {
        writes.push(pages.doc('a').update({ name: 'new' }));
        mayReturn.resolve();
      } else if (writes.length) {
        writes.push(pages.doc('b').set({}));
        isBack();
      }
    }),
  );
  await Promise.all(writes);
  assert.equal(business.documents.read('pages/a')?.['name'], 'new');
});

test('a list that failed for a passing reason goes on by itself', async (t) => {
  await using business = await testBusiness();
  const { business: documents } = business.connect(await business.owner());
  await documents.doc('buildConfigs/a').set({ n: 1 });
  t.mock.method(console, 'error', () => {});
  // Fails a single time, after which the real method is used again.
  t.mock.method(business.documents as Store, 'glance').mock.mockImplementationOnce(() => {
    throw new Error('The disk is busy.');
  });
  const list = watch(documents.collection('buildConfigs').orderBy('n'));
  assert.match(String(await list.next()), /went wrong on our side/);
  // Comes from the same `follow` as the error: the list has to recover without being asked for
  // again.
  assert.deepEqual(await list.next(), [{ n: 1, id: 'a' }]);
  await documents.doc('buildConfigs/a').update({ n: 2 });
  assert.deepEqual(await list.next(), [{ n: 2, id: 'a' }]);
});

test('what was written just before another person signed in is not written as that person', async () => {
  await using business = await testBusiness();
  const [anna, ben] = [await business.member(), await business.member()];
  let person = anna;
  const connection = createDatabase({ url: business.url, token: () => person.token });
  connection.accountChanged(anna.uid);
  const note = (text: string) => connection.business.doc(`users/${person.uid}/customerNotes/n`).merge({ text });
  await note('first');
  business.http.websocketServer.clients.forEach((client) => client.terminate());
  await pause(20);
  // The path is built at once, while `person` is still anna. The expectation is attached before
  // the account changes, so the rejection doesn't go unhandled.
  const lost = assert.rejects(note('second'), { code: 'offline', message: /Nothing was saved/ });
  // Changes before the client is told, because `token` reads this variable whenever it is asked.
  person = ben;
  connection.accountChanged(ben.uid);
  await lost;
  await note('third');
  assert.deepEqual(
    [anna, ben].map(({ uid }) => business.documents.read(`users/${uid}/customerNotes/n`)?.['text']),
    ['first', 'third'],
  );
  connection.close();
});

test('without a connection a write waits, then fails and says so, and is not made later', async () => {
  await using business = await testBusiness();
  const { port } = new URL(business.url);
  const owner = await business.owner();
  await business.http.close();
  const connection = createDatabase({ url: `http://127.0.0.1:${port}`, token: () => owner.token, patience: 100 });
  const states: boolean[] = [];
  connection.followConnected((connected) => states.push(connected));
  await assert.rejects(connection.business.doc('pages/a').set({ n: 1 }), { code: 'offline', message: /Nothing was saved/ });
  await assert.rejects(connection.business.doc('pages/a').get(), { code: 'offline' });
  // Being connected is assumed at first, although the server is already closed. Two failed calls
  // report the loss only once.
  assert.deepEqual(states, [true, false]);
  connection.close();
});

test('a business closes at once, whoever comes in that moment', { timeout: 20_000 }, async () => {
  // Without `await using`, because closing is what is tested here.
  const business = await testBusiness();
  const { clock, jobs, url } = business;
  const job = Promise.withResolvers<void>();
  // Resolves when the job has begun. The job itself stays unfinished until `job` is resolved, so
  // it is still running when the business starts to close.
  const runs = new Promise<void>((begun) =>
    jobs.handle('long', () => {
      begun();
      return job.promise;
    }),
  );
  await jobs.schedule({ kind: 'long', key: '', at: clock.now() });
  await runs;
  const closed = business.close();
  const late = new SlowSocket(`${url.replace('http', 'ws')}/documents`);
  // Waiting for 'error' itself makes `once` resolve when it comes. A newcomer left hanging would
  // run into the timeout instead.
  await once(late, 'error');
  job.resolve();
  await closed;
});

test('without a connection people come back to what they saw before, but not to what somebody else saw', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  await business.documents.write([{ type: 'set', path: `users/${anna.uid}/bookings/b`, data: { name: 'yoga' } }]);
  const connection = createDatabase({ url: business.url, token: () => anna.token, patience: 100 });
  connection.accountChanged(anna.uid);
  const bookings = connection.business.collection(`users/${anna.uid}/bookings`);
  const before = watch(bookings);
  const seen = await before.next();
  before.stop();
  await business.http.close();
  // Waits until the client has noticed the loss, so that the next query can't be answered by the
  // server.
  await new Promise<void>((gone) => connection.followConnected((connected) => !connected && gone()));

  const again = watch(bookings);
  assert.deepEqual(await again.next(), seen);
  again.stop();
  connection.accountChanged(null);
  // The same query as before, now that nobody is signed in. Silence is expected: even an empty
  // list would be a report.
  const other = watch(bookings);
  await pause(50);
  assert.deepEqual(other.reports, []);
  connection.close();
});
