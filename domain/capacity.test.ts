/*
 * Checks how people are counted against capacity, and which status follows for a new booking. The
 * three counts share one rule, that a booking stands for at least one person, but differ in
 * whether they add bookings up or take the largest.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BookableItem } from './bookables.ts';
import { bookingStatus, peopleAmong, placesTaken } from './capacity.ts';

test('a party is confirmed whole or waits whole', () => {
  // Without `taken`, the places in use are `number` plus `held`, null being 0. So 9 + 1 fits into
  // 10, but 8 + 3 = 11 waits, even with `auto`. A capacity of 0 or null sets no limit and leaves
  // the choice to `auto`, as does the type "ongoing"; `full` comes before all of these.
  const cases: [type: 'recurring' | 'event' | 'ongoing', item: Partial<BookableItem>, people: number, auto: boolean, status: string][] = [
    ['recurring', { capacity: 10, number: 9 }, 1, false, 'confirmed'],
    ['recurring', { capacity: 10, number: 8 }, 3, true, 'request'],
    ['recurring', { capacity: 10, number: 10 }, 1, true, 'request'],
    ['event', { capacity: 2, number: null }, 2, false, 'confirmed'],
    ['event', { capacity: 0, number: 99 }, 1, true, 'confirmed'],
    ['recurring', { capacity: null }, 1, false, 'request'],
    ['recurring', { capacity: 10, number: 0, full: true }, 1, true, 'request'],
    ['ongoing', { capacity: 1, number: 1 }, 1, true, 'confirmed'],
  ];
  for (const [type, item, people, autoConfirm, status] of cases) {
    assert.equal(bookingStatus({ type, autoConfirm }, item, people), status, JSON.stringify([type, item, people]));
  }
});

test('places are people, counted by item and bookable', () => {
  const booking = (more = {}) => ({ bookableId: 'yoga', bookableItemId: 'mon', status: 'confirmed' as const, number: 1, ...more });
  // 3 + 1 + 1 = 5: null and 0 count as one person each, and the last four are left out for their
  // status, bookable or item.
  const bookings = [
    booking({ number: 3 }),
    booking({ number: null }),
    booking({ number: 0 }),
    booking({ status: 'request' }),
    booking({ status: 'cancelled' }),
    booking({ bookableId: 'a duplicate of yoga' }),
    booking({ bookableItemId: 'tue' }),
  ];
  assert.equal(placesTaken(bookings, 'yoga', 'mon'), 5);
});

test('who comes on several days is one person, and those whom they bring are counted once', () => {
  const party = (id: string, uid: string | null, day: number, number = 1) => {
    return { id, uid, bookableItemId: `${day}`, startTime: new Date(Date.UTC(2030, 0, day)), number };
  };
  const anna = [party('a', 'anna', 2), party('b', 'anna', 9, 3), party('c', 'anna', 16, 2)];
  // Anna counts with her largest date, 3, not the sum 6. Bookings without a `uid` are told apart
  // by their own ids, which adds 1 + 1.
  assert.equal(peopleAmong([...anna, party('d', null, 2), party('e', null, 9)]), 5);
  assert.equal(peopleAmong([party('a', 'anna', 2), party('b', 'anna', 2)]), 2, 'two places of one date are two people');
  assert.equal(peopleAmong([]), 0);
});
