/*
 * Plays a reload by calling `passedRecord` again on the same in-memory storage, and a change of
 * account by setting the `uid` signal.
 */
import { signal } from '@angular/core';
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { passedRecord } from './passed-record.ts';

test('the page that shows a record finds it again after a reload, and nobody else does', () => {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    removeItem: (key: string) => void kept.delete(key),
    setItem(key: string, value: string) {
      // A small quota, so that the order fits and the note of 2000 characters doesn't.
      if (value.length > 1000) throw new Error('The quota is exceeded.');
      kept.set(key, value);
    },
  } as Storage;
  const uid = signal<string | null>(null);
  const opened = () => passedRecord('selectedOrder', uid, storage);

  uid.set('anna');
  const order = { id: 'o', time: new Date(5), cart: [{ price: 2 }] };
  const first = opened();
  first.set(order);
  assert.equal(first(), order);
  // The account is only known a moment after the start
  uid.set(null);
  const reloaded = opened();
  assert.equal(reloaded(), null);
  uid.set('anna');
  assert.deepEqual(reloaded(), order);
  uid.set('ben');
  // The place holds the uid, so for ben neither the record in memory nor the stored one matches.
  assert.deepEqual([first(), reloaded()], [null, null]);

  uid.set('anna');
  const large = { id: 'p', note: 'x'.repeat(2000) };
  reloaded.set(large);
  assert.equal(reloaded(), large);
  // A new instance reads only the storage, where the failed write has removed anna's earlier
  // order.
  assert.equal(opened()(), null, 'an older order would be a wrong one');
});
