/*
 * Runs `Paying` on a clock that reads the variable `minute`, so turns can be begun, ended and
 * looked at without waiting. What ben gets from `others` shows what is kept from him while anna
 * pays.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { Paying } from './paying.ts';

const order = (...products: string[]) => [{ cart: products.map((id) => ({ id, product: { id } })) }];
const booking = (id: string, bookableId: string, type = 'recurring'): Data => ({ id, bookableId, bookable: { type } });

test('somebody keeps a thing for ten minutes a day, however often they press Pay or close the sheet', () => {
  let minute = 0;
  const paying = new Paying({ now: () => new Date(minute * 60_000), at: () => () => {} });
  const kept = (kind: 'orders' | 'bookings' = 'orders') =>
    paying.others('ben', kind).flatMap(({ id, cart }) => id ?? cart.map((line: Data) => line['id']));

  const keptAt = [];
  for (; minute < 24 * 60 + 5; minute++) {
    if (minute % 9 === 0) paying.begin('anna', 'orders', order('shirt'));
    if (minute % 9 === 7) paying.end('anna');
    // a batch that is refused takes it, too
    if (minute % 9 === 8) paying.begin('anna', 'orders', order('shirt'));
    if (minute % 9 === 8) paying.take('anna', 'orders', () => true);
    if (kept().length) keptAt.push(minute);
  }
  // Minutes 0 to 6 are seven, and the turn ends at 7. The one begun at 9 has three minutes left,
  // so 9, 10 and 11 make ten.
  assert.equal(keptAt.filter((at) => at < 24 * 60).length, 10, keptAt.join());
  assert.ok(keptAt.some((at) => at >= 24 * 60), 'the next day begins anew'); // prettier-ignore

  minute = 10_000;
  paying.begin('anna', 'orders', order('shirt'));
  minute += 9;
  paying.begin('anna', 'orders', order('shirt', 'mat'));
  minute += 2;
  // The second `begin` books nine minutes on the shirt. Two minutes later its last one is over,
  // while the mat has used two of ten.
  assert.deepEqual(kept(), ['mat'], 'each thing has its own time');

  paying.begin('anna', 'bookings', [
    booking('mon', 'yoga'),
    booking('tue', 'yoga'),
    ...['9', '10'].map((id) => booking(id, 'advice', 'ongoing')),
  ]);
  // Both hours of "advice" are one thing, of which the first record is kept.
  assert.deepEqual([kept(), kept('bookings')], [[], ['mon', 'tue', '9']], 'of a calendar one time');
  assert.equal(paying.take('anna', 'bookings', ({ id }) => id === 'tue')?.['id'], 'tue');
  assert.deepEqual(kept('bookings'), ['mon', '9']);
});
