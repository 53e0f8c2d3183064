import assert from 'node:assert/strict';
import { test } from 'node:test';
import { changedFields, complete, takeOver } from './edits.ts';

const day = (n: number) => new Date(Date.UTC(2030, 0, n));

test('a save holds the fields that differ, and no others', () => {
  const cases: [edited: object, stored: object, changes: object][] = [
    [{ name: 'b', tax: 10 }, { name: 'a', tax: 10 }, { name: 'b' }],
    [{ name: null, tags: [] }, { tags: [] }, {}],
    [{ name: '' }, { name: null }, { name: '' }],
    [{}, { phone: '1' }, { phone: null }],
    [{ from: day(1) }, { from: day(1) }, {}],
    [{ from: day(1) }, { from: day(2) }, { from: day(1) }],
    [{ address: { zip: 1, city: 'Perth' } }, { address: { city: 'Perth', zip: 1 } }, {}],
    [{ photos: ['b', 'a'] }, { photos: ['a', 'b'] }, { photos: ['b', 'a'] }],
  ];
  for (const [edited, stored, changes] of cases) assert.deepEqual(Object.fromEntries(changedFields(edited, stored)), changes);
});

test("others' changes arrive where this person has changed nothing", () => {
  const stored = { name: 'Main', tax: 10, city: 'Perth' };
  const edited = { ...stored, name: 'Main Street' };
  assert.deepEqual(takeOver(edited, stored, { name: 'Centre', tax: 12, city: 'Perth' }), { name: 'Main Street', tax: 12, city: 'Perth' });
  // a field that was typed back to what it was counts as untouched
  assert.deepEqual(takeOver(stored, stored, { ...stored, name: 'Centre' }).name, 'Centre');
});

test('a record has every field that its form shows, and loses none', () => {
  const fresh = { name: null, tags: [] as string[], address: { city: null, geo: { lat: 0 } } };
  const cases: [stored: object, whole: object][] = [
    [{}, fresh],
    [{ tags: null, address: null }, fresh],
    [
      { name: 'a', old: 1, address: { city: 'Perth', zip: 6000 } },
      { name: 'a', old: 1, tags: [], address: { city: 'Perth', zip: 6000, geo: { lat: 0 } } },
    ],
    [
      { tags: 'one', address: 'Perth' },
      { name: null, tags: 'one', address: 'Perth' },
    ],
  ];
  for (const [stored, whole] of cases) assert.deepEqual(complete(stored, fresh), whole);
});
