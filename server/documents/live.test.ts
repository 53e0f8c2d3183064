/*
 * Checks live queries from the follower's side: the first answer plus all later messages must add
 * up to what a fresh search finds. One test does this with random queries and overlapping writes,
 * in memory and on disk. The others cover queries that can match nothing, and how little work a
 * change may cause. They share one helper, which rebuilds the answer from the messages and must be
 * stopped or abandoned before the database closes.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { Data, QuerySpec, Write } from '#domain/documents';
import type { SentRecord } from '#domain/socket-protocol';
import { decode } from '#domain/encoding';
import { systemClock } from '../clock.ts';
import { openDatabase } from '../database.ts';
import { openDocuments, type Store } from './documents.ts';
import { Live } from './live.ts';
import { QueryStream } from './query-stream.ts';

const random = (sides: number) => Math.floor(Math.random() * sides);

/** Somebody who follows a query, and puts together what they are told. */
function follow(documents: Store, live: Live, what: QuerySpec) {
  // Keyed by path, so a record that is told again replaces its older data.
  const shown = new Map<string, Data>();
  const hear = (message: Buffer) => {
    const told = decode(message.toString()) as { records: SentRecord[] } | { put: SentRecord[]; drop: string[] };
    // A message with `records` is a whole answer and replaces everything. Otherwise it is a
    // difference, with paths to drop and records to put.
    if ('records' in told) shown.clear();
    else for (const path of told.drop) shown.delete(path);
    for (const [path, data] of 'records' in told ? told.records : told.put) shown.set(path, data);
  };
  // Everybody has the same empty key here, so followers of an equal query can share one stream.
  const { answer, stop } = live.follow(
    { key: '', caller: null, who: '', asked: what, what },
    { who: () => 'a', tell: hear, fail: assert.fail },
  );
  // Without an answer here, the first one arrives through `tell` like any later message.
  if (answer) hear(answer);
  const check = async () => {
    // Computed once, so nothing may be written while this waits. Maps are compared without regard
    // to order: only the records and their data count, not their sequence.
    const expected = new Map(documents.search(what).map(({ path, data }) => [path, data]));
    // What is looked for in the other thread arrives later.
    for (let tries = 0; tries < 4000 && !isDeepStrictEqual(shown, expected); tries++) await pause(5);
    assert.deepEqual(shown, expected, JSON.stringify(what));
  };
  return { check, stop };
}

for (const [where, records, rounds] of [
  ['memory', 30, 60],
  ['a file, with searches that take longer', 3000, 15],
] as const) {
  test(`what is told about changes adds up to the answer, in ${where}`, async () => {
    const folder = records > 100 ? mkdtempSync(`${tmpdir()}/live-`) : null;
    const database = openDatabase(folder);
    const { documents, close } = openDocuments(database.db, systemClock);
    const live = new Live(documents);
    const change = (): Write => {
      const path = `content/c${random(records)}`;
      if (random(5) === 0) return { type: 'delete', path };
      // Only five values of `a` make many ties in the order. The long text is there to slow down
      // searches in the file.
      return { type: 'set', path, data: { a: random(5), b: random(1000), c: [random(2), 2], text: 'x'.repeat(folder ? 3000 : 0) } };
    };
    await documents.write(Array.from({ length: records }, change));
    for (let round = 0; round < rounds; round++) {
      const order = [[], [{ field: 'b', direction: 'asc' as const }], [{ field: 'a', direction: 'desc' as const }]][random(3)]!;
      const where = [
        [],
        [{ field: 'a', op: '<', value: 4 }],
        [{ field: 'a', op: 'in', value: [0, 2, 3] }],
        [{ field: 'c', op: 'array-contains', value: 1 }],
      ];
      const what: QuerySpec = {
        collection: 'content',
        where: where[random(4)] as QuerySpec['where'],
        order,
        ...(random(4) > 0 && { limit: random(records / 3), fromEnd: random(2) === 0 }),
      };
      const followers = [];
      for (let step = 0; step < 12; step++) {
        if (step % 4 === 0) followers.push(follow(documents, live, what));
        // Each write is a batch of its own. They are awaited only in every third step, so later
        // changes overtake unfinished ones.
        const writes = Array.from({ length: 1 + random(4) }, () => documents.write([change()]));
        if (step % 3 === 0) await Promise.all(writes);
        // With a file, the check waits until the last step, so that changes can arrive while a
        // search is still running.
        if (!folder || step === 11) for (const { check } of followers) await check();
      }
      for (const { stop } of followers) stop();
    }
    await close();
    database.close();
    if (folder) rmSync(folder, { recursive: true });
  });
}

test('one person’s empty questions stop nobody else’s list', async () => {
  const database = openDatabase(null);
  const { documents, close } = openDocuments(database.db, systemClock);
  const live = new Live(documents);
  const ask = (value: number[], limit?: number): QuerySpec => ({
    collection: 'content',
    where: [{ field: 'a', op: 'in', value }],
    order: [],
    ...(limit && { limit }),
  });
  // An empty `in` matches no record. The limit makes the second query different, so each has its
  // own stream: one ends before the other follower joins, one after.
  const empty = [follow(documents, live, ask([])), follow(documents, live, ask([], 5))];
  empty[0]!.stop();
  const other = follow(documents, live, ask([1]));
  empty[1]!.stop();
  await documents.write([{ type: 'set', path: 'content/c', data: { a: 1 } }]);
  await other.check();
  other.stop();
  await close();
  database.close();
});

test('a change costs what it changes: it looks for no more, and disturbs nobody else', async (t) => {
  const database = openDatabase(null);
  const { documents, close } = openDocuments(database.db, systemClock);
  const live = new Live(documents);
  const note = (n: number): Write => ({ type: 'set', path: `content/${n}`, data: { uid: `u${n % 50}`, status: 'open', n } });
  await documents.write(Array.from({ length: 500 }, (_, n) => note(n)));
  // Shows 499 down to 100 at first. Note 1001 pushes out 100, and deleting 499 and 498 leaves 398
  // records, so 100 and 99 have to be found to fill the two places.
  const latest = { collection: 'content', where: [], order: [{ field: 'n', direction: 'desc' as const }], limit: 400 };
  const limited = follow(documents, live, latest);
  const same = (field: string, value: string) => ({ field, op: '==' as const, value });
  const own = Array.from({ length: 50 }, (_, n) =>
    follow(documents, live, { collection: 'content', where: [same('status', 'open'), same('uid', `u${n}`)], order: [] }),
  );

  // Counting starts once all followers have joined, so their first searches are left out. The real
  // methods still run.
  const searches = t.mock.method(documents, 'glance').mock;
  const visits = t.mock.method(QueryStream.prototype, 'catchUp').mock;
  await documents.write([note(1001)]);
  await documents.write([
    { type: 'delete', path: 'content/499' },
    { type: 'delete', path: 'content/498' },
  ]);
  // On a busy machine the followers get their turn a moment later
  for (let tries = 0; tries < 4000 && searches.callCount() < 2; tries++) await pause(5);
  assert.deepEqual(
    searches.calls.map(({ arguments: [{ limit }] }) => limit),
    [2, 2],
  );
  const visited = visits.callCount();
  // Of the 51 queries the changes concern only four: the limited one and those of u1, u49 and u48.
  assert.ok(visited < 10, `${visited} queries were visited`);
  for (const { check } of [limited, ...own]) await check();
  await close();
  database.close();
});
