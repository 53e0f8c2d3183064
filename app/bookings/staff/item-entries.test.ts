/*
 * Checks the functions behind the staff's cards: which cards there are and in what order, which
 * name and time they show, where the list opens, how places are counted, who waits first and when
 * cash is still to be given back. Small helpers build the bookables and bookings, all on one fixed
 * day in UTC, so the input is the same on every machine. Each test makes its own data and can run
 * alone.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableItem, type BookableRecord, newBookable, withItems } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import { calculateDisplay, dateThatIsOn, isToRefund, placesText, returnBookingArrayByStatus } from './item-entries.ts';

const at = (hour: number, second = 0) => new Date(Date.UTC(2030, 0, 9, hour, 0, second));
const item = (id: string, hour: number, capacity?: number): BookableItem => ({ id, name: id, price: 20, startTime: at(hour), capacity });
/**
 * What a test passes as more comes last and so overrides the defaults. The item is held inside the
 * booking, apart from the one in the bookable, which lets the tests make the two differ.
 */
const booking = (id: string, of: BookableItem, more: Partial<BookingRecord> = {}) =>
  ({
    id,
    bookableId: 'yoga',
    bookableItemId: of.id,
    bookableItem: of,
    status: 'confirmed',
    number: 1,
    sentAt: at(0),
    ...more,
  }) as BookingRecord;
const yoga = (type: 'recurring' | 'event', ...items: BookableItem[]) =>
  withItems({ ...newBookable(), id: 'yoga', type } as BookableRecord, items);

test('a class has a card for each date, also for one that is gone, and what is hidden stays hidden', () => {
  const [early, noon, evening] = [item('early', 6), item('noon', 12), item('evening', 18)];
  // Noon is missing here and known only from its two bookings, and evening stands before early.
  // The expected list thus shows that a booked date gets one card, not two, and that dates are
  // sorted by their start.
  const bookable = yoga('recurring', evening, early);
  const cards = (since: Date | null, of = bookable) =>
    calculateDisplay(of, [booking('a', noon), booking('b', noon)], since).map(({ id }) => id);
  assert.deepEqual(cards(null), ['early', 'noon', 'evening']);
  // At 8:00 the class of 6:00 drops out.
  assert.deepEqual(cards(at(8)), ['noon', 'evening']);
  assert.deepEqual(cards(null, yoga('event', evening, early)), ['noon', 'evening', 'early'], 'tickets stay in their order');
});

test('staff read when a class is and what it is called by now', () => {
  // Both have the same id, so the second is the first after it was moved from 12:00 to 18:00 and
  // renamed, while the bookings still hold the old one.
  const [old, now] = [item('noon', 12), { ...item('noon', 18), name: 'With Ben' }];
  const cancelled = booking('c', old, { status: 'cancelled', startTime: at(12) });
  // The cancelled booking comes first and still says 12:00. Once the item is gone, the expected
  // 18:00 can only come from the confirmed one.
  const bookings = [cancelled, booking('a', old, { startTime: at(18), endTime: at(19) })];
  const shown = (...items: BookableItem[]) =>
    calculateDisplay(yoga('recurring', ...items), bookings, null).map(({ item: { name, startTime } }) => [name, startTime]);
  assert.deepEqual(shown(now), [['With Ben', at(18)]]);
  assert.deepEqual(shown(), [['noon', at(18)]], 'moved, then deleted');
});

test('the list opens at the date for which people stand there, a quarter of an hour before it begins', () => {
  const date = (hour: number) => ({ ...item(`${hour}`, hour), endTime: at(hour + 1) });
  // Classes of one hour each. At 17:40 the one from 17:00 is still on; at 17:46 the next is less
  // than 15 minutes away and takes over. At 22:00 all are over, and no entry is found.
  const entries = [7, 17, 18, 20].map((hour) => ({ id: `${hour}`, item: date(hour), bookings: [] }));
  const opensAt = (hour: number, minutes: number) => entries[dateThatIsOn(entries, new Date(+at(hour) + minutes * 60_000))]?.id;
  assert.deepEqual(
    [opensAt(5, 0), opensAt(12, 0), opensAt(17, 40), opensAt(17, 46), opensAt(18, 30), opensAt(19, 10), opensAt(22, 0)],
    ['7', '17', '17', '18', '18', '20', undefined],
  );
});

test('people are counted, not bookings, against what the class holds by now', () => {
  const small = item('noon', 12, 2);
  // The confirmed bookings hold 3 + 1 = 4 people; the request does not count.
  const bookings = [booking('a', small, { number: 3 }), booking('b', small), booking('c', small, { status: 'request' })];
  const entry = { id: 'noon', item: small, bookings };
  for (const [capacity, text, isOver] of [
    [4, '4 /4', false],
    [3, '4 /3', true],
    [0, '4', false],
  ] as const) {
    // The record's capacity differs from the 2 in the booked item, and the record's is the one
    // that counts. A capacity of 0 means no limit, so no second number is shown. Only without the
    // date in the record does the 2 apply.
    assert.deepEqual(placesText(yoga('recurring', item('noon', 12, capacity)), entry), { text, isOver });
  }
  assert.deepEqual(placesText(yoga('recurring'), entry), { text: '4 /2', isOver: true }, 'a date that was deleted');
});

test('the waiting list goes by when it was sent', () => {
  const noon = item('noon', 12);
  // Sent in the seconds 9, 1 and 5, so the order given is not the order expected. The confirmed
  // booking among them has to drop out.
  const sent = (id: string, second: number) => booking(id, noon, { status: 'request', sentAt: at(9, second) });
  const waiting = returnBookingArrayByStatus('request', [sent('late', 9), sent('first', 1), booking('in', noon), sent('then', 5)]);
  assert.deepEqual(
    waiting.map(({ id }) => id),
    ['first', 'then', 'late'],
  );
});

test('what was paid in cash is to be refunded until staff have done so, or say that there is nothing to give back', () => {
  const cash: Partial<BookingRecord> = { paid: true, paymentMethod: 'cash', paymentAmount: 20, status: 'cancelled' };
  // A refundDue of 0 settles the matter, and so does a refund of the full 20. Where the field is
  // missing altogether, a booking that was called off is still due, so missing and 0 must not be
  // treated alike.
  const cases: [Partial<BookingRecord>, boolean][] = [
    [{ refundDue: 20 }, true],
    [{ refundDue: 20, calledOff: true }, true],
    [{ refundDue: 20, refundedAmount: 20, calledOff: true }, false],
    [{ refundDue: 0, calledOff: true }, false],
    [{ refundDue: 0, inVain: true }, false],
    // called off before version 6.2
    [{ calledOff: true }, true],
  ];
  for (const [more, isDue] of cases)
    assert.equal(isToRefund(booking('a', item('noon', 12), { ...cash, ...more })), isDue, JSON.stringify(more));
});
