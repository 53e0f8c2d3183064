/*
 * Checks that dates survive the way from data to JSON text and back, also when staff edit one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dataOfText, textOfData } from './asset-data.ts';

test('dates in the data of an asset stay dates, and texts stay texts', () => {
  const opens = new Date('2030-01-07T09:00:00Z');
  // Both note and odd look like dates, but dataOfText finds them as texts in the data before and
  // leaves them alone.
  const data = { name: 'Yoga', items: [{ opens, note: '2030-02-01T10:00:00.000Z' }], none: null, odd: '2030-99-99T10:00:00.000Z' };
  const text = textOfData(data);
  assert.deepEqual(dataOfText(text, data), data);
  const later = '2030-03-01T10:00:00.000Z';
  const edited = dataOfText(text.replace(opens.toISOString(), later), data) as typeof data;
  assert.deepEqual(edited.items[0]!.opens, new Date(later));
  assert.throws(() => dataOfText(text.slice(1), data), /JSON/);
});
