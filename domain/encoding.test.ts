/*
 * Checks that values survive encoding to text and back, that what has no value is dropped or
 * becomes null, and that what cannot be stored is refused. The last test runs writes through
 * applyWrite against one shared old record, in a table of write, record before and record after.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { arrayRemove, arrayUnion, increment, type Data, type Write } from './documents.ts';
import { copy, decode, encode } from './encoding.ts';
import { applyWrite } from './writes.ts';

test('everything that people type comes back as it was', () => {
  const typed = JSON.parse(
    '{"__proto__": {"x": 1}, "": 0, "a.b/c d": "\\u007f2024-01-01", "constructor": "\\u007f\\u007f", "emoji 🧘": "\\ud800"}',
  );
  // Dates on a whole minute take the fast path, also before 1970: -60_000 falls on day -1, minute
  // 1439, so 23:59. The seconds in `deep` need the slow path, and the five-digit year in `far` is
  // stored with ":" for "+".
  const dates = {
    list: [new Date(0), new Date(-60_000), [{ deep: new Date('2024-02-29T01:02:03.004Z') }]],
    far: new Date('+012024-01-01T00:00:00Z'),
    old: new Date(-1e14),
  };
  assert.deepEqual(decode(encode({ typed, dates })), { typed, dates });
  // deepEqual overlooks the order of keys, while comparing the texts does not.
  assert.equal(encode(decode(encode(typed))), encode(typed));
});

test('what has no value is dropped, or null where it has a place', () => {
  assert.deepEqual(copy({ a: undefined, b: null, c: [undefined, 1], d: NaN, e: [Infinity], f: new Date(NaN) }), {
    b: null,
    c: [null, 1],
    d: null,
    e: [null],
    f: null,
  });
});

test('what cannot be kept is refused by name', () => {
  const circle: Data = {};
  // Nothing remembers which objects were visited: the circle is noticed once the nesting goes
  // deeper than 100.
  circle['self'] = circle;
  const cases: [value: unknown, message: RegExp][] = [
    [{ a: { onTap: () => 1 } }, /"a.onTap" is a function/],
    [{ people: new Map([[1, 2]]) }, /"people" is a Map/],
    [{ photo: new Blob([]) }, /"photo" is a Blob/],
    [circle, /holds itself/],
  ];
  for (const [value, message] of cases) assert.throws(() => encode(value), { code: 'invalid', message });
});

test('what writes make of a record', () => {
  // The key 'x.y' stands beside real nesting, so a path that is split shows up against a key taken
  // literally.
  const old = { n: 1, map: { a: 1, b: { c: 1 } }, list: [1, 2], 'x.y': 1 };
  const set = (data: Data): Omit<Write, 'path'> => ({ type: 'set', data }) as never;
  const merge = (data: Data): Omit<Write, 'path'> => ({ type: 'merge', data }) as never;
  const update = (...changes: [string | string[], unknown][]): Omit<Write, 'path'> => ({ type: 'update', changes }) as never;
  const cases: [what: string, write: Omit<Write, 'path'>, before: Data | null, after: Data | null][] = [
    ['set replaces everything', set({ a: 1 }), old, { a: 1 }],
    [
      'merge goes deep into maps and replaces lists',
      merge({ map: { b: { d: 2 } }, list: [3] }),
      old,
      { ...old, map: { a: 1, b: { c: 1, d: 2 } }, list: [3] },
    ],
    ['merge takes keys literally', merge({ 'map.a': 5 }), old, { ...old, 'map.a': 5 }],
    ['merge with an empty map empties it', merge({ map: {} }), old, { ...old, map: {} }],
    ['merge creates', merge({ a: { b: increment(2) } }), null, { a: { b: 2 } }],
    ['update replaces the map that it names', update(['map', { z: 1 }]), old, { ...old, map: { z: 1 } }],
    ['update reaches into maps', update(['map.b.c', 2], ['new.deep', 1]), old, { ...old, map: { a: 1, b: { c: 2 } }, new: { deep: 1 } }],
    ['update takes a list of keys literally', update([['x.y'], 2]), old, { ...old, 'x.y': 2 }],
    [
      'numbers are raised, and anything else starts at nothing',
      update(['n', increment(-2)], ['list', increment(1)]),
      old,
      { ...old, n: -1, list: 1 },
    ],
    ['items are added once and taken out everywhere', merge({ list: arrayUnion(2, 3, 3) }), old, { ...old, list: [1, 2, 3] }],
    ['items are taken out', merge({ list: arrayRemove(2), none: arrayRemove(1) }), old, { ...old, list: [1], none: [] }],
    ['delete', { type: 'delete' }, old, null],
    ['delete what is not there', { type: 'delete' }, null, null],
  ];
  // All cases share `old`, so a write that changed it in place would also spoil the cases after
  // it.
  const kept = structuredClone(old);
  for (const [what, write, before, after] of cases) assert.deepEqual(applyWrite(before, { ...write, path: 'x/y' } as Write), after, what);
  assert.deepEqual(old, kept, 'the old record stays as it was');
  // Unlike merge, which creates the record, update needs one to be there.
  assert.throws(() => applyWrite(null, { type: 'update', path: 'x/y', changes: [['a', 1]] }), { code: 'missing' });
});
