/*
 * Compares answers that may come from an index with answers worked out by filtering and sorting in
 * memory, for random records and queries. Each case fills a database, then asks one random query
 * three times per round, with writes after each ask, so that an index can be built and has to
 * follow changes in between. The rolls come from one seeded source, so a failing query turns up
 * again in the next run.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { Condition, Data, Operator, QuerySpec, Write } from '#domain/documents';
import { limited, queryRules } from '#domain/queries';
import { systemClock } from '../clock.ts';
import { openDatabase } from '../database.ts';
import { openDocuments } from './documents.ts';

/** Numbers that look random and are the same in every run. */
function dice(seed: number) {
  // Each call moves the seed on, so one roll more or less changes all that follow. From 7 the
  // first step gives 7 * 48271 = 337897, and `roll(3)` then returns 1. A seed of 0 would stay 0.
  return (sides: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % sides;
  };
}

const values = [
  ...[null, true, false, 0, -1, 1.5, 1e21, -0.001, 7],
  ...['', 'a', 'ab', 'a\u0001', 'b', 'é', '🧘', '\uff01', 'x'.repeat(200), `${'x'.repeat(200)}y`],
  ...[new Date(0), new Date(-5), new Date(1e12), ['a'], ['a', 7, 7], [], { k: 1 }, { k: 2 }],
];
const operators: Operator[] = ['==', '==', '==', '<', '<=', '>', '>=', '!=', 'in', 'not-in', 'array-contains', 'array-contains-any'];

/**
 * In memory an index is there at once; from a file, another thread lists its entries while records go on changing. Where there are many
 * records, that thread leaves most of them to SQLite.
 */
const cases = [
  ['in memory', null, 120, 900],
  ['in a file', mkdtempSync(`${tmpdir()}/indexes-`), 30, 900],
  ['among many', mkdtempSync(`${tmpdir()}/indexes-`), 30, 12_000],
] as const;

for (const [where, folder, rounds, most] of cases) {
  test(`an answer is the same with and without an index, also after changes, ${where}`, async () => {
    const database = openDatabase(folder);
    const { documents, close } = openDocuments(database.db, systemClock);
    const roll = dice(7);
    const value = () => values[roll(values.length)];
    const field = () => ['p', 'q', 'r'][roll(3)]!;
    const record = (): Data => Object.fromEntries(['p', 'q', 'r'].filter(() => roll(9) > 0).map((name) => [name, value()]));
    const path = () => `${roll(4) === 0 ? 'users/u/things' : 'things'}/${roll(most)}`;
    const change = (): Write => (roll(5) === 0 ? { type: 'delete', path: path() } : { type: 'set', path: path(), data: record() });

    const condition = (): Condition => {
      const op = operators[roll(operators.length)]!;
      const several = op === 'in' || op === 'not-in' || op === 'array-contains-any';
      return { field: field(), op, value: several ? [value(), value(), value()] : value() };
    };
    const query = (): QuerySpec => {
      const order = Array.from({ length: roll(3) }, () => ({ field: field(), direction: roll(2) ? ('asc' as const) : ('desc' as const) }));
      // One value for each ordered field, and half of the time an id as well, which can tell
      // records with equal values apart.
      const cursor = () => ({ values: [...order.map(value), ...(roll(2) ? [String(roll(most))] : [])], inclusive: roll(2) === 0 });
      return {
        ...(roll(4) === 0 ? { collection: 'things', group: true } : { collection: 'things' }),
        where: Array.from({ length: roll(3) }, condition),
        order,
        ...(roll(3) > 0 && { limit: 1 + roll(20), fromEnd: roll(3) === 0 }),
        ...(roll(4) === 0 && { start: cursor() }),
        ...(roll(4) === 0 && { end: cursor() }),
      };
    };

    const expected = (spec: QuerySpec) => {
      const rules = queryRules(spec);
      const all = [...documents.search({ collection: 'things', group: true, where: [], order: [] })];
      // Paths under "users/u/things" belong to the group only, so a plain query must not return
      // them.
      const within = all.filter((entry) => (spec.group || entry.path.startsWith('things/')) && rules.matches(entry));
      return limited(within.sort(rules.compare), spec).map((entry) => entry.path);
    };

    await documents.write(Array.from({ length: 1.6 * most }, change));
    for (let round = 0; round < rounds; round++) {
      const spec = query();
      for (let ask = 0; ask < 3; ask++) {
        assert.deepEqual(
          most > 5000 ? await documents.seek(spec) : documents.search(spec).map((entry) => entry.path),
          expected(spec),
          JSON.stringify(spec),
        );
        // Gives an index time to be built while records change, so the next ask may meet it
        // absent, unfinished or ready.
        for (let turn = 0; turn < 4; turn++) {
          await documents.write([change(), change()]);
          await pause(folder ? 3 : 0);
        }
      }
    }
    // Without this, the comparisons would also pass if no index had ever been made. 120 rounds
    // need more than 20 of them, 30 rounds more than 5.
    const indexed = Number(database.db.prepare('SELECT count(*) AS count FROM documents_indexes').get()?.['count']);
    assert.ok(indexed > rounds / 6, `${indexed} indexes were made`);
    await close();
    database.close();
    if (folder) rmSync(folder, { recursive: true });
  });
}
