/*
 * Pairs each address with the range it must count under: long ones keep their first four groups,
 * and those with a dot stay whole.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addressRange } from './rate-limit.ts';

test('all addresses of one connection count as one', () => {
  const cases = [
    ['203.0.113.7', '203.0.113.7'],
    ['::ffff:203.0.113.7', '::ffff:203.0.113.7'],
    ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2'],
    ['2001:db8:1:2::6', '2001:db8:1:2'],
    ['2001:db8::3:4:5:6', '2001:db8:0:0'],
    ['::1', '0:0:0:0'],
  ];
  assert.deepEqual(
    cases.map(([address]) => addressRange(address!)),
    cases.map(([, range]) => range),
  );
});
