/*
 * Pins down the wording of the change history. The first test turns a path and two versions of a
 * record into a title, the second turns two versions into rows of label, old text and new text,
 * compared in order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { changedParts, changedThing } from './changes.ts';

test('a change is called by the kind and the name of what it is about', () => {
  // Path, old record, new record, title. A new name wins over the old one, "theme/theme" ignores
  // the record's name, and the sender's path falls back to its first two segments, "config/email".
  const cases: [string, object | null, object | null, string][] = [
    ['products/mat', { title: 'Yoga mat' }, null, 'Product: Yoga mat'],
    ['/sequences/x', { name: 'Old' }, { name: 'Warm-up' }, 'Sequence: Warm-up'],
    ['formCollections/x', null, { name: 'Forms' }, 'Form collection: Forms'],
    ['theme/theme', { name: 'x' }, {}, 'Theme and menus'],
    ['config/email/sender/sender', null, null, 'Email'],
    ['elsewhere/x', null, null, 'Their type'],
  ];
  for (const [path, old, now, name] of cases) assert.equal(changedThing({ path, type: 'theirType', old, new: now }), name);
});

test('what a change has made different is told field by field, in words', () => {
  const gold = { id: 'g', name: 'Gold', lowerNumber: 10 };
  const old = {
    id: 'x',
    fullPrice: 45,
    shown: true,
    address: { city: 'Ulm', street: 'A 1' },
    levels: [gold, { id: 's', name: 'Silver' }],
    tags: ['a'],
  };
  // Gold moves from first to second place but is matched by its id, so just its number counts as
  // different.
  const now = {
    ...old,
    fullPrice: 39,
    shown: false,
    address: { city: 'Bonn', street: 'A 1' },
    levels: [
      { id: 'b', name: 'Bronze' },
      { ...gold, lowerNumber: 12 },
    ],
  };
  const told = (from: object | null, to: object | null) => changedParts(from, to).map((part) => [part.label, part.old, part.new]);
  assert.deepEqual(told(old, now), [
    ['Full price', '45', '39'],
    ['Shown', 'Yes', 'No'],
    ['Address, city', 'Ulm', 'Bonn'],
    ['Levels', 'Silver', null],
    ['Levels', null, 'Bronze'],
    ['Levels: Gold, lower number', '10', '12'],
  ]);
  // For a record that is gone, empty fields and the 0 are left out.
  assert.deepEqual(told({ name: 'Mat', stock: 0, note: '' }, null), [['Name', 'Mat', null]]);
  assert.deepEqual(told({ levels: [gold, { id: 's', name: 'Silver' }] }, { levels: [{ id: 's', name: 'Silver' }, gold] }), [
    ['Levels', 'Gold, Silver', 'Silver, Gold'],
  ]);
});
