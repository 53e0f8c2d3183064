/*
 * Checks the pure functions behind an editor's working copy: what a save sends, how a stored
 * record is filled up for a form, and how text typed during a save survives the answer. The first
 * two tests run tables of cases; the last follows one edit through successive arrivals.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { arrive, complete, edits } from './edits.ts';

/**
 * Counts from 1 within January. Each call makes a new Date, so the equal dates below pass only if
 * they are compared by value.
 */
const day = (n: number) => new Date(Date.UTC(2030, 0, n));

test('a save holds the fields that were changed, and nothing else', () => {
  // Null in the third place means that there is nothing to save. A field that has gone is sent as
  // null, and an empty string counts as different from null.
  const cases: [read: object, now: object, changes: object | null][] = [
    [{ name: 'a', tax: 10 }, { name: 'b', tax: 10 }, { name: 'b' }],
    [{ tags: [] }, { name: null, tags: [] }, null],
    [{ name: null }, { name: '' }, { name: '' }],
    [{ phone: '1' }, {}, { phone: null }],
    [{ from: day(1) }, { from: day(1) }, null],
    [{ from: day(2) }, { from: day(1) }, { from: day(1) }],
    [{ photos: ['a', 'b'] }, { photos: ['b', 'a'] }, { photos: ['b', 'a'] }],
  ];
  for (const [read, now, changes] of cases) assert.deepEqual(edits(read, now)?.now ?? null, changes);
});

test('a record has every field that its form shows: what an old one lacks is empty', () => {
  // No value here is empty, so a default that slipped into an old record would show up in the
  // result.
  const fresh = { name: 'New', sold: true, tags: ['new'], address: { country: 'Australia', geo: { lat: 0 } } };
  const empty = { name: null, sold: null, tags: [], address: { country: null, geo: { lat: null } } };
  // The last case holds text where the form expects a list and a map: it stays as it is.
  const cases: [stored: object, whole: object][] = [
    [{}, empty],
    [{ tags: null, address: null }, empty],
    [
      { name: 'a', old: 1, address: { zip: 6000 } },
      { ...empty, name: 'a', old: 1, address: { ...empty.address, zip: 6000 } },
    ],
    [
      { ...empty, tags: 'one', address: 'Perth' },
      { ...empty, tags: 'one', address: 'Perth' },
    ],
  ];
  for (const [stored, whole] of cases) assert.deepEqual(complete(stored, fresh), whole);
});

test('who goes on typing while a save is on its way has everything once', () => {
  const menu = (...titles: string[]) => ({ pages: titles.map((title) => ({ title })) });
  const typing = { read: menu('a', 'b'), now: menu('ayz', 'b'), sent: menu('ay', 'b') };
  // The answer equals what was sent, so "ay" becomes the base and just the "z" counts as typed
  // since. Measured from "a", both sides would have added the "y".
  const back = arrive(typing, menu('ay', 'b'));
  assert.deepEqual(back, { read: menu('ay', 'b'), now: menu('ayz', 'b'), sent: null });

  // Somebody else's change arrives first, or the answer was lost and only the record tells that it is there
  const others = arrive(typing, menu('a', 'c'));
  // The stored "a" isn't the sent "ay", so the save still counts as on its way, now with the other
  // person's "c" merged in.
  assert.deepEqual([others.now, others.sent], [menu('ayz', 'c'), menu('ay', 'c')]);
  assert.deepEqual(arrive(others, menu('ay', 'c')).now, menu('ayz', 'c'));
});
