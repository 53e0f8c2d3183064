import assert from 'node:assert/strict';
import { test } from 'node:test';
import { changedFields, complete, withChanges } from './edits.ts';

const day = (n: number) => new Date(Date.UTC(2030, 0, n));

test('a save holds what differs, and nothing else', () => {
  const perth = { city: 'Perth', zip: 1 };
  const cases: [edited: object, stored: object, changes: Record<string, unknown>][] = [
    [{ name: 'b', tax: 10 }, { name: 'a', tax: 10 }, { name: 'b' }],
    [{ name: null, tags: [] }, { tags: [] }, {}],
    [{ name: '' }, { name: null }, { name: '' }],
    [{}, { phone: '1' }, { phone: null }],
    [{ from: day(1) }, { from: day(1) }, {}],
    [{ from: day(1) }, { from: day(2) }, { from: day(1) }],
    [{ photos: ['b', 'a'] }, { photos: ['a', 'b'] }, { photos: ['b', 'a'] }],
    [{ address: { zip: 1, city: 'Perth' } }, { address: perth }, {}],
    [{ address: { ...perth, zip: 2, street: 'High' } }, { address: perth }, { 'address.zip': 2, 'address.street': 'High' }],
    [{ address: { zip: 2 } }, { address: perth }, { address: { zip: 2 } }],
    [{ address: perth }, {}, { address: perth }],
  ];
  for (const [edited, stored, changes] of cases) {
    const found = changedFields(edited, stored);
    assert.deepEqual(Object.fromEntries(found.map(([field, value]) => [field.join('.'), value])), changes);
    assert.deepEqual(changedFields(withChanges(stored, found), edited), [], 'the record is then as it was edited');
  }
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
