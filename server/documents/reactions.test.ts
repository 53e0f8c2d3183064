/*
 * Checks how handlers registered with `react` are called for stored changes: once for each change,
 * in order, after failures, and across restarts. A handler has to be registered before `start()`,
 * and nothing runs until then, though changes are already kept in the database. `settled()` waits
 * for the work that can be done now, but not for tries that are due later, so tests with failures
 * move the clock and settle again. Restarts are played by opening the same in-memory database
 * several times.
 */
import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { test, type TestContext } from 'node:test';
import { increment, newId } from '#domain/documents';
import type { Change } from '../business.ts';
import { TestClock } from '../../tests/business.ts';
import { queue } from '../turns.ts';
import { openDocuments } from './documents.ts';

/**
 * Gives a list with one write, so that several can be spread into a single `write` call and are
 * stored together.
 */
const set = (path: string, data: object) => [{ type: 'set' as const, path, data }];

/**
 * Keeps expected failures out of the output and returns the mock, whose calls can be counted. The
 * test context puts `console.error` back when the test ends.
 */
function quiet(t: TestContext) {
  return t.mock.method(console, 'error', () => {}).mock;
}

test('each change is handled once, in order, with the value before and after', async () => {
  const { documents, start } = openDocuments(new DatabaseSync(':memory:'), new TestClock());
  const seen: unknown[] = [];
  documents.react('log', 'users/{uid}/groups/{group}', async ({ params, before, after }: Change) => {
    // Gives way to other work before noting anything, so that the order in `seen` doesn't merely
    // come from handlers that finish at once.
    await new Promise(setImmediate);
    seen.push([params, before && before['n'], after && after['n']]);
  });
  start();
  void documents.write(set('users/a/groups/g', { n: 1 }));
  // Two writes to one path in one call count as one change, from 1 to 3. The write after it stores
  // the same value again and so is no change, and `groups/g` doesn't fit the pattern. With the
  // creation and the deletion, that leaves three calls.
  void documents.write([...set('users/a/groups/g', { n: 2 }), ...set('users/a/groups/g', { n: 3 })]);
  void documents.write(set('users/a/groups/g', { n: 3 }));
  void documents.write(set('groups/g', { n: 9 }));
  void documents.write([{ type: 'delete', path: 'users/a/groups/g' }]);
  await documents.settled();
  const params = { uid: 'a', group: 'g' };
  assert.deepEqual(seen, [
    [params, null, 1],
    [params, 1, 3],
    [params, 3, null],
  ]);
});

test('what people write while a reaction is tried again is theirs, also where it has written the same before', async (t) => {
  quiet(t);
  const { documents, start } = openDocuments(new DatabaseSync(':memory:'), new TestClock());
  const again = Promise.withResolvers<void>();
  const written = Promise.withResolvers<void>();
  let tries = 0;
  documents.react('greet', 'notes/{id}', async () => {
    // The first try renames the user and then fails. The second leaves the renaming out, so
    // nothing in it corresponds to that earlier write.
    const isFirst = ++tries === 1;
    if (isFirst) await documents.write([{ type: 'update', path: 'users/anna', changes: [['name', 'nobody']] }]);
    if (isFirst) throw new Error('Once.');
    // This begins a transaction, after which it is the turn of those who wait
    void documents.write(set('greetings/a', { n: 1 }));
    again.resolve();
    // Keeps the second try open until the person's write is done, so that the two really overlap.
    await written.promise;
  });
  start();
  await documents.write([...set('users/anna', { name: '' }), ...set('notes/a', { n: 1 })]);
  await again.promise;
  // This updates the same field of the same record as the first try did. If it were taken for a
  // repetition of that write, it would be skipped and the name would stay `nobody`.
  queue('anna', () => written.resolve(documents.write([{ type: 'update', path: 'users/anna', changes: [['name', 'Anna']] }])));
  await documents.settled();
  assert.equal(documents.read('users/anna')!['name'], 'Anna');
});

test('what was left to do when the process ended is done after the next start', async () => {
  const db = new DatabaseSync(':memory:');
  const first = openDocuments(db, new TestClock());
  // `start()` is never called here, so the write below only leaves its reaction in the database.
  // The next opening finds it there under the same handler name, `welcome`.
  first.documents.react('welcome', 'users/{uid}', () => assert.fail('not started'));
  await first.documents.write(set('users/a', { n: 1 }));
  await first.close();

  const second = openDocuments(db, new TestClock());
  const seen: Change[] = [];
  second.documents.react('welcome', 'users/{uid}', (change) => void seen.push(change));
  second.start();
  await second.documents.settled();
  assert.deepEqual(seen[0]?.after, { n: 1, id: 'a' });
  await second.close();

  // A third opening shows that finished work is also remembered as finished: the handler would
  // fail the test if it were called.
  const third = openDocuments(db, new TestClock());
  third.documents.react('welcome', 'users/{uid}', () => assert.fail('done already'));
  third.start();
  await third.documents.settled();
});

test('a long backlog is worked off in order, and nothing of it never or twice, though the process ends in the middle', async () => {
  const db = new DatabaseSync(':memory:');
  const open = () => {
    const opened = openDocuments(db, new TestClock());
    const { documents } = opened;
    documents.react('log', 'orders/{id}', async ({ params: { id }, after }) => {
      // Reads the list and writes it back longer, so each fault leaves a trace: a change handled
      // twice repeats its number, a lost one leaves a gap, and a wrong order shows in the list.
      const log = documents.read(`logs/${id}`)?.['log'] ?? [];
      await documents.write([{ type: 'merge', path: `logs/${id}`, data: { log: [...log, after!['n']] } }]);
    });
    return { ...opened, logOf: (id: string): number[] => documents.read(`logs/${id}`)?.['log'] ?? [] };
  };
  const first = open();
  // 1200 changes to one record, two each to 300 others, and a single one at the very end: 1801 in
  // all.
  const count = { busy: 1200, ...Object.fromEntries(Array.from({ length: 300 }, (_, i) => [`other${i}`, 2])), last: 1 };
  for (const [id, times] of Object.entries(count)) {
    for (let n = 1; n <= times; n++) void first.documents.write(set(`orders/${id}`, { n }));
  }
  first.start();
  // `last` was written after everything else. In plain order of writing, its log would appear only
  // when all 1200 changes of `busy` were done. That `busy` is still unfinished shows that records
  // take turns, and it makes the close below fall in the middle of the work.
  while (first.logOf('last').length === 0) await new Promise(setImmediate);
  assert.ok(first.logOf('busy').length < count.busy, 'the busy one holds up nobody');
  await first.close();

  const second = open();
  second.start();
  await second.documents.settled();
  for (const [id, times] of Object.entries(count)) {
    assert.deepEqual(
      second.logOf(id),
      Array.from({ length: times }, (_, i) => i + 1),
    );
  }
  assert.equal(db.prepare('SELECT count(*) AS left FROM documents_reactions').get()?.['left'], 0);
});

test('a change is stored once for all whom it concerns, and not at all for others', async () => {
  const db = new DatabaseSync(':memory:');
  // Counts the rows that wait for handlers and adds up the values held in those rows themselves.
  // `total` gives 0 where `sum` would give null.
  const stored = () => Object.values(db.prepare('SELECT count(*), total(length(before) + length(after)) FROM documents_reactions').get()!);
  const shared = () => Object.values(db.prepare('SELECT count(*) FROM documents_reactions_shared').get()!)[0];
  const seen: string[] = [];
  const open = () => {
    const opened = openDocuments(db, new TestClock());
    const on = (name: string, concerns?: (change: Change) => boolean) =>
      opened.documents.react(
        name,
        'orders/{id}',
        ({ before, after }) => void seen.push(`${name}: ${before?.['n']} to ${after?.['n']}`),
        concerns,
      );
    on('all');
    on('new ones', ({ before }) => !before);
    on('large ones', ({ after }) => after!['n'] > 1);
    return opened;
  };
  const first = open();
  await first.documents.write(set('orders/a', { n: 1 }));
  // The creation concerns `all` and `new ones`, but not `large ones`, as 1 is not above 1: two
  // rows, with one shared entry between them.
  assert.deepEqual([stored(), shared()], [[2, 0], 1]);
  await first.documents.write(set('orders/a', { n: 2 }));
  await first.documents.write([{ type: 'update', path: 'orders/a', changes: [['n', 1]] }]);
  // The change to 2 concerns `all` and `large ones`, and adds two rows and a shared entry. The
  // change back to 1 concerns `all` alone and adds one row but no shared entry. That makes 2 + 2 +
  // 1 = 5 rows and 2 shared entries.
  assert.deepEqual([stored()[0], shared()], [5, 2]);
  // as earlier versions stored it: a copy for each handler, concerned or not
  const add = db.prepare("INSERT INTO documents_reactions (handler, path, before, after, time) VALUES (?, 'orders/b', ?, ?, 0)");
  // Of these three rows only the one for `all` leads to a call. `new ones` isn't concerned, since
  // there is a value before, and `gone` has no handler. Both rows still have to disappear, as the
  // last check expects empty tables.
  for (const name of ['all', 'new ones', 'gone']) add.run(name, '{"n":5}', '{"n":6}');
  await first.close();

  const second = open();
  second.start();
  await second.documents.settled();
  // Sorted, because the order between different handlers doesn't matter here. A creation shows as
  // `undefined`, since there is no record before it to read `n` from.
  assert.deepEqual(seen.sort(), [
    'all: 1 to 2',
    'all: 2 to 1',
    'all: 5 to 6',
    'all: undefined to 1',
    'large ones: 1 to 2',
    'new ones: undefined to 1',
  ]);
  assert.deepEqual([stored()[0], shared()], [0, 0]);
});

test('what was taken back is not reacted to', async () => {
  const { documents, start } = openDocuments(new DatabaseSync(':memory:'), new TestClock());
  const seen: string[] = [];
  documents.react('log', 'orders/{id}', ({ path }) => void seen.push(path));
  start();
  const refuse = () => {
    throw new Error('No');
  };
  // An error thrown by the second argument makes the whole write fail with it: neither the record
  // nor a reaction to it may remain.
  await assert.rejects(documents.write(set('orders/a', { n: 1 }), refuse), /No/);
  await documents.write(set('orders/b', { n: 1 }));
  await documents.settled();
  assert.deepEqual([seen, documents.read('orders/a')], [['orders/b'], null]);
});

test('a handler that fails is tried again without writing twice, and holds up nobody else', async (t) => {
  const errors = quiet(t);
  const clock = new TestClock();
  const { documents, start } = openDocuments(new DatabaseSync(':memory:'), clock);
  let fail = true;
  documents.react('count', 'orders/{id}', async ({ params }) => {
    // The increment comes before the failure, so each further try reaches it again. Carried out
    // every time, it would count `bad` once for each try.
    await documents.write([{ type: 'merge', path: 'counts/orders', data: { [params['id']!]: increment(1) } }]);
    if (params['id'] === 'bad' && fail) throw new Error('The mail server is away');
  });
  start();
  await documents.write([...set('orders/bad', { n: 1 }), ...set('orders/good', { n: 1 })]);
  await documents.settled();
  assert.deepEqual(documents.read('counts/orders'), { bad: 1, good: 1, id: 'orders' });
  // Two errors before the clock has moved: the first failure is followed by another try at once,
  // and the one after that waits. `good` has been counted meanwhile.
  assert.equal(errors.callCount(), 2);
  fail = false;
  clock.move({ seconds: 1 });
  await documents.settled();
  assert.deepEqual(documents.read('counts/orders'), { bad: 1, good: 1, id: 'orders' });
});

test('a handler that always fails is given up, and later changes still reach it', async (t) => {
  quiet(t);
  const clock = new TestClock();
  const { documents, start } = openDocuments(new DatabaseSync(':memory:'), clock);
  const seen: number[] = [];
  documents.react('odd', 'orders/{id}', ({ after }) => {
    // Fails for this value however often it is tried, so the change to 2 on the same record gets
    // through only if the first change doesn't block it for good.
    if (after?.['n'] === 1) throw new Error('No');
    seen.push(after?.['n']);
  });
  start();
  await documents.write(set('orders/a', { n: 1 }));
  await documents.write(set('orders/a', { n: 2 }));
  for (let i = 0; i < 5; i++) {
    await documents.settled();
    clock.move({ minutes: 1 });
  }
  await documents.settled();
  assert.deepEqual(seen, [2]);
});

test('what can’t be done on a full disk is done as soon as there is room', async (t) => {
  quiet(t);
  const clock = new TestClock();
  const db = new DatabaseSync(':memory:');
  const { documents, start } = openDocuments(db, clock);
  documents.react('receipt', 'orders/{id}', () => documents.write(set('receipts/a', { text: 'x'.repeat(500_000) })));
  start();
  const { page_count: pages } = db.prepare('PRAGMA page_count').get() as { page_count: number };
  // Leaves room for 20 more pages. The small order fits into them, but the receipt of 500,000
  // characters doesn't, so the handler's write fails while the order itself is stored.
  db.exec(`PRAGMA max_page_count = ${pages + 20}`);
  await documents.write(set('orders/a', {}));
  const minutes = async (count: number) => {
    for (let i = 0; i < count; i++) {
      await documents.settled();
      clock.move({ minutes: 1 });
    }
  };
  // Far longer than the five minutes after which the test above expects a failing handler to be
  // given up. A full disk must not count as such a failure, or the receipt would be lost.
  await minutes(30);
  assert.equal(documents.read('receipts/a'), null);
  db.exec('PRAGMA max_page_count = 100000');
  // Two minutes have to be enough, so the wait between tries may not keep growing during the half
  // hour before.
  await minutes(2);
  assert.ok(documents.read('receipts/a'));
});

test('another try knows again what the first one has written, though values, ids and times differ', async (t) => {
  quiet(t);
  const clock = new TestClock();
  const { documents, start } = openDocuments(new DatabaseSync(':memory:'), clock);
  const read = (path: string) => documents.read(path) ?? {};
  const all = (collection: string) => documents.query({ collection, where: [], order: [] });
  let tries = 0;
  documents.react('sale', 'orders/{id}', async () => {
    tries++;
    // Worked out from what is stored, which the first try has changed.
    await documents.write([{ type: 'update', path: 'counts/a', changes: [['sold', read('counts/a')['sold'] + 1]] }]);
    // The new id gives this note a different path on the second try, so comparing paths alone
    // wouldn't recognize it. There must still be only one note at the end.
    await documents.write(set(`notes/${newId()}`, { text: 'Sold', time: clock.now() }));
    const receipt = newId();
    await documents.write([{ type: 'merge', path: `receipts/${receipt}`, data: { total: 12 } }]);
    await documents.write(set(`links/${newId()}`, { receipt }));
    // Only what is still missing.
    for (const day of ['mon', 'tue', 'wed'].filter((day) => all('days').every((other) => other['day'] !== day))) {
      // The first try stores `mon` and `tue` and stops here. The second finds both and goes
      // through the loop for `wed` alone, so its first write here stands where `mon` stood before,
      // yet has to be carried out.
      if (tries === 1 && day === 'wed') throw new Error('The power is gone');
      await documents.write(set(`days/${newId()}`, { day }));
    }
    // The first try never gets this far, so this write is new on the second and stores 2.
    if (!read('counts/a')['told']) await documents.write([{ type: 'update', path: 'counts/a', changes: [['told', tries]] }]);
  });
  await documents.write(set('counts/a', { sold: 0 }));
  start();
  await documents.write(set('orders/a', {}));
  await documents.settled();
  assert.equal(tries, 2);
  // The second try reads `sold` as 1 and asks for 2, but that update repeats one already made, so
  // 1 remains.
  assert.deepEqual(read('counts/a'), { sold: 1, told: 2, id: 'a' });
  assert.deepEqual(
    [
      ['notes', 'receipts', 'links'].map((collection) => all(collection).length),
      all('days')
        .map(({ day }) => day)
        .sort(),
    ],
    [
      [1, 1, 1],
      ['mon', 'tue', 'wed'],
    ],
  );
});
