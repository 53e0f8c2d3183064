/*
 * Walks one booking through add, two edits and a delete, and checks at each end which times count
 * as old. It then checks the payloads made from it: whose values win, that the password comes
 * last, and how times are written.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { afterTest, newTestBooking, testPayload } from './test-payloads.ts';

const now = new Date('2027-03-07T14:05:09Z');
const sender = { uid: 'u', name: 'Ann Lee', email: 'ann@example.com', location_id: 'main' };

test('the tests of a hook send the keys that receivers are built with', () => {
  const made = newTestBooking(now);
  const moved = afterTest(afterTest(afterTest(made, 'add'), 'edit'), 'edit');
  const cancelled = afterTest(moved, 'delete');
  // The booking starts an hour after now, on 7 March. The edits move it to the 8th and then the
  // 9th, so the old start is the 8th.
  assert.deepEqual([moved.status_old, moved.old_start_time], ['confirmed', '2027-03-08T15:05:09.000Z']);
  assert.deepEqual([cancelled.status_new, cancelled.old_start_time], ['cancelled', '2027-03-09T15:05:09.000Z']);
  assert.equal(afterTest(cancelled, 'add').old_start_time, cancelled.old_start_time);

  const sent = testPayload('booking_written', 'key', sender, now, cancelled);
  assert.deepEqual([sent['uid'], sent['status_new'], sent['bookable_name'], sent['password']], ['u', 'cancelled', 'Bookable 1', 'key']);
  assert.equal(Object.keys(sent).at(-1), 'password');
  assert.deepEqual(testPayload('order_received', null, sender, now, made), {
    uid: 'test',
    name: 'test test',
    email: 'test@example.com',
    location_id: 'test',
    order_id: 'test',
    products: [],
    price: 15,
    payment_method: 'test',
    password: null,
  });
  // The hour is left open, as it depends on the time zone of the machine.
  assert.match(testPayload('booking_cancelled', 'key', sender, now, made)['start_time'] as string, /^\d\d-Mar-2027 \d\d:05:09$/);
});
