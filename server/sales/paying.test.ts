import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Paying } from './paying.ts';

test('who presses Pay again and again keeps the last one for ten minutes, and then leaves others as long to buy it', () => {
  let minute = 0;
  const paying = new Paying({ now: () => new Date(minute * 60_000), at: () => () => {} });
  const keptAt = [];
  for (; minute < 40; minute++) {
    paying.begin('anna', 'orders', [{ id: 'shirt' }]);
    if (paying.others('ben', 'orders').length) keptAt.push(minute);
  }
  const minutes = (from: number) => Array.from({ length: 10 }, (_, more) => from + more);
  assert.deepEqual(keptAt, [...minutes(0), ...minutes(20)]);

  // looking at the sheet for a moment costs no more than that
  minute = 60;
  paying.begin('anna', 'orders', [{ id: 'shirt' }]);
  minute = 61;
  paying.end('anna');
  assert.deepEqual(paying.others('ben', 'orders'), []);
  minute = 69;
  paying.begin('anna', 'orders', [{ id: 'mat' }]);
  minute = 77;
  assert.deepEqual(paying.others('ben', 'orders'), [{ id: 'mat' }]);
  assert.deepEqual(paying.others('ben', 'bookings'), []);
});
