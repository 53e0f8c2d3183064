/*
 * Checks how bookable items and free times are put into words and grouped by day, with a fixed
 * `now` and explicit time zones, so that neither the clock nor the zone of the machine matters.
 * Results are flattened into short strings, which keeps each expectation on one line.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type BookableItem, type BookableRecord, type BookableType, newBookable, withItems } from '#domain/bookables';
import { freeDays, timeText } from './free-days.ts';
import { choicesOf, eventTime, underDays } from './item-choices.ts';

// a Monday evening in Berlin
const now = new Date('2027-03-22T17:00Z');
/**
 * Minutes from `now`, negative for the past: `at(5)` is 18:05 in Berlin.
 */
const at = (minutes: number) => new Date(now.getTime() + minutes * 60_000);
const bookable = (type: BookableType, items: Partial<BookableItem>[], more: Partial<BookableRecord> = {}) =>
  withItems(
    { ...newBookable(), type, ...more },
    items.map((item, i) => ({ id: `${i}`, name: '', price: 0, ...item })),
  );

// Expected are the places, the price and 'disabled', in that order, with empty ones left out.
// `number` counts the places taken: 10 less 4 leaves 6, while 5 of 4 gives 0 and not -1. A held
// place counts as well, so 10 less 9 less 1 is full. A capacity of 0 means no limit.
test('what can be chosen says how long it takes, what is left and what it costs', () => {
  const party = { eventOptions: { ...newBookable().eventOptions, startTime: at(5), endTime: at(125) } };
  const cases: [what: string, type: BookableType, item: Partial<BookableItem>, more: Partial<BookableRecord>, ...string[]][] = [
    ['an appointment', 'ongoing', { price: 45, bookingLength: 2 }, {}, '$45 · 30 mins'],
    ['a free one in two parts', 'ongoing', { bookingLength: 2, splitBookingGap: 1, splitBookingLength: 1 }, {}, '60 mins'],
    ['a ticket', 'event', { price: 12.5, capacity: 10, number: 4 }, party, '6 places left', '$12.5'],
    ['a free one without a limit', 'event', { capacity: 0, number: 4 }, party, '$0'],
    ['the last one is sold', 'event', { price: 9, capacity: 4, number: 5 }, party, '0 places left', 'disabled'],
    ['the party goes on', 'event', { price: 9 }, { ...party, prohibitBookingXMinsPrior: 10 }, 'disabled'],
    ['a class', 'recurring', { price: 20, capacity: 10, number: 9, startTime: at(60) }, {}, '1 place left', '$20'],
    ['a full one', 'recurring', { price: 20, capacity: 10, number: 12, startTime: at(60) }, {}, 'Full, join the waitlist', '$20'],
    [
      'a full one whose places are a secret',
      'recurring',
      { capacity: 1, number: 1, startTime: at(60) },
      { hideCapacities: true },
      'Full, join the waitlist',
    ],
    [
      'somebody waits for its last place',
      'recurring',
      { capacity: 10, number: 9, held: 1, startTime: at(60) },
      {},
      'Full, join the waitlist',
    ],
    ['a class without a limit', 'recurring', { capacity: 0, number: 12, startTime: at(60) }, {}],
    ['its places are a secret', 'recurring', { capacity: 10, startTime: at(60) }, { hideCapacities: true }],
    ['staff have closed it', 'recurring', { capacity: 10, full: true, startTime: at(60) }, {}, 'not available', 'disabled'],
  ];
  for (const [what, type, item, more, ...shown] of cases) {
    const [choice] = choicesOf(bookable(type, [item], more), 'Europe/Berlin', now, (price) => `$${price ?? 0}`);
    assert.deepEqual([choice!.places, choice!.price, choice!.disabled && 'disabled'].filter(Boolean), shown, what);
  }
  assert.equal(eventTime(bookable('event', [], party), 'Europe/Berlin', now), 'Mon 22 Mar, 18:05 - 20:05');
  // The same party, seen nine hours ahead of UTC: 17:05 UTC is 02:05 on the next day, so the
  // weekday and date have to move too.
  assert.equal(eventTime(bookable('event', [], party), 'Asia/Tokyo', now), 'Tue 23 Mar, 02:05 - 04:05');
});

// The starts are given out of order on purpose, and each class is named after its minutes from
// `now`, so the result shows both the grouping and the sorting.
test('classes stand under their days, from now on or as staff say', () => {
  const classes = [60, 24 * 60, -10, 90].map((minutes) => ({ name: `${minutes}`, startTime: at(minutes) }));
  const days = (more: Partial<BookableRecord> = {}, zone = 'Europe/Berlin') =>
    underDays(choicesOf(bookable('recurring', classes, more), zone, now, String)).map(({ day, choices }) =>
      [day, ...choices.map(({ item }) => item.name)].join(' '),
    );
  assert.deepEqual(days(), ['Mon 22 Mar 60 90', 'Tue 23 Mar 1440']);
  assert.deepEqual(days({ allowBookingXMinsAfter: 15 }), ['Mon 22 Mar -10 60 90', 'Tue 23 Mar 1440']);
  // A class exactly 60 minutes away is still offered under a limit of 60. In Tokyo it is already
  // Tuesday, so the headings shift by a day.
  assert.deepEqual(days({ prohibitBookingXMinsPrior: 60 }, 'Asia/Tokyo'), ['Tue 23 Mar 60 90', 'Wed 24 Mar 1440']);
  // Without dividers there is one group with an empty day, hence the leading space.
  assert.deepEqual(days({ hideDayDividers: true }), [' 60 90 1440']);
});

// Berlin's clocks go forward at 01:00 UTC on 28 March. So 00:30 UTC is 01:30 there, one hour
// ahead, but 07:00 UTC is 09:00, two ahead. In New York the former still belongs to the 27th, at
// 8:30PM.
test('free times stand under their own day in the zone shown, also when clocks change', () => {
  const times = ['2027-03-28T22:30Z', '2027-03-27T22:30Z', '2027-03-28T00:30Z', '2027-03-28T07:00Z'].map((time) => new Date(time));
  // The day is read with `getUTCDate`, so `date` has to name the local day in UTC terms. Taking
  // the space out of '6:30 PM' leaves spaces only between entries.
  const shown = (zone: string) =>
    freeDays(times, zone).map(({ date, times }) =>
      [new Date(date).getUTCDate(), ...times.map((time) => timeText(time, zone).replace(' ', ''))].join(' '),
    );
  assert.deepEqual(shown('Europe/Berlin'), ['27 23:30', '28 01:30 09:00', '29 00:30']);
  assert.deepEqual(shown('America/New_York'), ['27 6:30PM 8:30PM', '28 3:00AM 6:30PM']);
});
