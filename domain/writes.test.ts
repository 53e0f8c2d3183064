/*
 * Applies a set, a merge and an update full of awkward values to one record, and compares each
 * result with its own `copy`, so that nothing is left in it that storing would alter.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { arrayUnion, increment, type Data, type Write } from './documents.ts';
import { copy } from './encoding.ts';
import { applyWrite } from './writes.ts';

test('what a write makes of a record is what is read once it is stored', () => {
  const time = new Date(0);
  // The order counts: the valid date is at index 4, so the set write puts it in `f4`, which the
  // last check reads.
  const odd = [undefined, NaN, Infinity, new Date(NaN), time, [undefined, NaN], { a: undefined, b: { c: NaN } }, 'x'];
  const before: Data = { a: 1, map: { kept: 1, b: 1 }, list: [1] };
  // The update skips the leading undefined, since `updated` has no step that deletes a key for it,
  // as `merged` has.
  const writes: Write[] = [
    { type: 'set', path: 'notes/a', data: Object.fromEntries(odd.map((value, n) => [`f${n}`, value])) },
    { type: 'merge', path: 'notes/a', data: { a: undefined, map: { b: undefined, c: odd }, n: increment(Infinity) } },
    {
      type: 'update',
      path: 'notes/a',
      changes: [...odd.slice(1).map((value, n): [string, unknown] => [`map.f${n}`, value]), ['list', arrayUnion(...odd)]],
    },
  ];
  for (const write of writes) {
    const after = applyWrite(before, write);
    assert.deepEqual(after, copy(after));
    assert.notEqual(after!['f4'], time, 'who changes the date later would change the record');
  }
});
