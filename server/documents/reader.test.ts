/*
 * Runs searches without an index over a hundred large records and checks three things: the
 * characters held at once stay bounded, the search yields often, and it throws once the records it
 * must keep exceed the room.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testBusiness } from '../../tests/business.ts';
import { Reader, tables } from './reader.ts';

test('a search keeps little more in memory than it gives, and less than it may', async () => {
  await using business = await testBusiness();
  const text = 'x'.repeat(200_000);
  // Each comes before all that have been found
  const writes = Array.from({ length: 100 }, (_, n) => ({ type: 'set' as const, path: `things/c${n + 100}`, data: { n: -n, text } }));
  await business.documents.write(writes);
  const reader = new Reader(business.db, tables.business);
  const search = (most: number, limit: number) => {
    let largest = 0;
    // `largest` never falls, so once it passes a million, at the sixth record, each further row
    // makes the search yield.
    const room = { most, isTight: (found: number) => (largest = Math.max(largest, found)) > 1_000_000 };
    const spec = { collection: 'things', where: [], order: [{ field: 'n', direction: 'asc' as const }], limit };
    const run = reader.search(spec, null, undefined, false, room);
    let pauses = 0;
    let next = run.next();
    for (; !next.done; next = run.next()) pauses++;
    return { records: next.value.records.map(({ id }) => id), largest, pauses };
  };
  const { records, largest, pauses } = search(Infinity, 3);
  assert.deepEqual(records, ['c199', 'c198', 'c197']);
  assert.ok(largest < 3_000_000, `${largest} characters`);
  assert.ok(pauses > 10, 'others go on while it has much');
  // Up to 50 records nothing can be sorted out, so about 25 of 200,000 characters exceed the room.
  assert.throws(() => search(5_000_000, 50), /too much to be read at once/);
});
