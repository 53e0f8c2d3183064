/*
 * Checks what a location tells its visitors at fixed instants: whether it is open, what the news
 * line says and how times are written. Two tables of cases go through the same loop once per
 * device time zone, so a result that leans on the device's clock instead of the location's shows
 * up as a failing case. Hooks set the zone around each group and put the old one back. The current
 * moment is passed in, so the results don't depend on when the tests run.
 */
import assert from 'node:assert/strict';
import { after, before, describe, test } from 'node:test';
import { newLocation } from './new-location.ts';
import {
  clockText,
  isOfferedAt,
  openingNews,
  openingState,
  relativeText,
  returnFormattedMoment,
  returnLocalFormattedMoment,
  type Hours,
} from './opening-state.ts';

/**
 * Replaces only the two times and keeps whatever else a day holds, so the days of the week share
 * the same hours.
 */
const week = (open: string, close: string) => newLocation().openingHours.map((day) => ({ ...day, open, close }));
const sydney: Hours = { openingHours: newLocation().openingHours, openingHoursSplits: null, openingHoursTz: 'Australia/Sydney' };
/**
 * The index is the day of the week with Sunday as 0, so the second entry gives Monday alone a
 * break. The minutes have no leading zero here, yet the news has to read "12:00 PM".
 */
const withBreak: Hours = { ...sydney, openingHoursSplits: [null, { start: '12:0', end: '13:0' }, null, null, null, null, null] };
const fromSeven: Hours = { ...sydney, openingHours: week('07:00', '10:00') };

/**
 * Joins the names of the flags that are on. An expected "open" therefore also demands that the
 * other three are off.
 */
function flags(location: Hours, now: string) {
  const { preOpen, open, closed, withinsplit } = openingState(location, new Date(now));
  return Object.entries({ preOpen, open, closed, withinsplit })
    .filter(([, on]) => on)
    .map(([name]) => name)
    .join(' ');
}

// Monday, 7 July 2025; Sydney is ten hours ahead of UTC
const cases: [what: string, location: Hours, now: string, expected: string][] = [
  ['before opening', withBreak, '2025-07-06T22:59:59Z', 'preOpen'],
  ['from the opening minute', withBreak, '2025-07-06T23:00:00Z', 'open'],
  ['12:30, on a break', withBreak, '2025-07-07T02:30:00Z', 'withinsplit'],
  ['13:00, open again', withBreak, '2025-07-07T03:00:00Z', 'open'],
  ['the last second', withBreak, '2025-07-07T07:59:59Z', 'open'],
  ['18:00, closed', withBreak, '2025-07-07T08:00:00Z', 'closed'],
  ['another day has no break', withBreak, '2025-07-08T02:30:00Z', 'open'],
  ['a minute before midnight it is still Monday', withBreak, '2025-07-07T13:59:00Z', 'closed'],
  ['at midnight Tuesday begins', withBreak, '2025-07-07T14:00:00Z', 'preOpen'],
  ['Sunday in Sydney while it is Saturday in UTC', sydney, '2025-07-05T14:30:00Z', 'preOpen'],
  ['a closed day in the afternoon', sydney, '2025-07-06T03:00:00Z', 'closed'],
  ['always open: the first minute', { ...sydney, openingHours: week('00:01', '23:59') }, '2025-07-07T14:00:30Z', 'preOpen'],
  ['always open: at night', { ...sydney, openingHours: week('00:01', '23:59') }, '2025-07-07T14:01:00Z', 'open'],
  ['always open: the last minute', { ...sydney, openingHours: week('00:01', '23:59') }, '2025-07-07T13:59:00Z', 'closed'],
  ['hours across midnight never open', { ...sydney, openingHours: week('20:00', '02:00') }, '2025-07-07T11:00:00Z', 'closed'],
  [
    'a break that ends before it starts',
    { ...withBreak, openingHoursSplits: Array(7).fill({ start: '13:0', end: '12:0' }) },
    '2025-07-07T02:30:00Z',
    'open',
  ],
  ['no hours at all', { ...sydney, openingHours: [] }, '2025-07-07T02:30:00Z', 'closed'],
  // Sydney's clocks go from 02:00 to 03:00 on 5 October 2025, and from 03:00 back to 02:00 on 6 April 2025
  ['07:00 after clocks went forward', fromSeven, '2025-10-04T20:00:00Z', 'open'],
  ['the minute before', fromSeven, '2025-10-04T19:59:00Z', 'preOpen'],
  ['07:00 after clocks went back', fromSeven, '2025-04-05T21:00:00Z', 'open'],
  ['06:59 after clocks went back', fromSeven, '2025-04-05T20:59:00Z', 'preOpen'],
];

/**
 * The last column is now the whole sentence. On Friday at 18:00 the search starts a day ahead,
 * passes over Saturday and Sunday, and stops at (5 + 3) % 7 = 1, which is Monday.
 */
const news: typeof cases = [
  ['news before opening', withBreak, '2025-07-06T22:00:00Z', 'Opens at 9:00 AM'],
  ['news before the break', withBreak, '2025-07-07T01:59:00Z', 'Open until 12:00 PM'],
  ['news on the break', withBreak, '2025-07-07T02:30:00Z', 'Break until 1:00 PM'],
  ['news after the break', withBreak, '2025-07-07T03:00:00Z', 'Open until 6:00 PM'],
  ['news after closing', withBreak, '2025-07-07T08:00:00Z', 'Opens tomorrow at 9:00 AM'],
  ['news on Friday evening', withBreak, '2025-07-11T08:00:00Z', 'Opens Monday at 9:00 AM'],
  ['news on the morning of a closed day', withBreak, '2025-07-05T23:00:00Z', 'Opens tomorrow at 9:00 AM'],
  ['news of a place that never closes', { ...sydney, openingHours: week('00:01', '23:59') }, '2025-07-07T02:30:00Z', 'Open all day'],
  ['news of a place that never opens', { ...sydney, openingHours: week('12:00', '12:00') }, '2025-07-07T02:30:00Z', 'Closed'],
  ['news without any hours', { ...sydney, openingHours: [] }, '2025-07-07T02:30:00Z', 'Closed'],
];

// At 22:59:59 UTC on Sunday, 6 July, it is Monday morning in Sydney, Sunday afternoon in Los
// Angeles and already Monday afternoon on Kiritimati.
for (const device of ['Australia/Sydney', 'America/Los_Angeles', 'Pacific/Kiritimati']) {
  describe(`on a device in ${device}`, () => {
    const home = process.env['TZ'];
    // Set in a hook because the tests registered below run only after this body has returned.
    before(() => void (process.env['TZ'] = device));
    // Assigning undefined to an environment variable would store the text "undefined", so a zone
    // that wasn't set before has to be deleted.
    after(() => void (home === undefined ? delete process.env['TZ'] : (process.env['TZ'] = home)));

    for (const [what, location, now, expected] of cases) test(what, () => assert.equal(flags(location, now), expected));

    for (const [what, location, now, expected] of news) test(what, () => assert.equal(openingNews(location, new Date(now)), expected));

    test('times of today are instants, also on the day clocks change', () => {
      // It is 00:30 in Sydney, before the clocks change. 07:00 comes after the change, at UTC+11,
      // hence 20:00 UTC; seven hours added to midnight would give 21:00 UTC, an hour late.
      const { todayOpen, todayClose } = openingState(fromSeven, new Date('2025-10-04T14:30:00Z'));
      assert.deepEqual([todayOpen, todayClose], [new Date('2025-10-04T20:00:00Z'), new Date('2025-10-04T23:00:00Z')]);
    });
  });
}

test('the texts that people read', () => {
  const now = new Date('2025-07-06T23:05:03Z');
  assert.equal(clockText(now, 'Australia/Sydney'), '09 05 03 am AEST');
  assert.equal(clockText(now, 'America/New_York'), '07 05 03 pm EDT');
  assert.equal(clockText(now, 'Asia/Tokyo'), '08 05 03 am GMT+9');
  assert.equal(returnFormattedMoment('17:30', 'Australia/Sydney', now), '05 30 pm AEST');
  // Built from parts in the device's zone and written in that same zone, so the text is the same
  // on any machine. Month 6 is July.
  assert.equal(returnLocalFormattedMoment(new Date(2025, 6, 7, 17, 5)), '05 05 pm');
  const { todayOpen, todayClose, todaySplitStart } = openingState(sydney, now);
  assert.equal(relativeText(todayOpen, now), '5 minutes ago');
  // 18:00 in Sydney is 8 hours, 54 minutes and 57 seconds away, which is rounded to 9 hours.
  assert.equal(relativeText(todayClose, now), 'in 9 hours');
  assert.equal(relativeText(todaySplitStart, now), '');
});

test('a part of the shop is offered between its times, by the clock of the location', () => {
  // The 30 seconds show that only whole minutes count. Tokyo is nine hours ahead, so "00:00" here
  // is 09:00 there.
  const at = (time: string, startTime: string, endTime: string, timeRestrict = true) =>
    isOfferedAt({ timeRestrict, startTime, endTime }, new Date(`2026-07-06T${time}:30Z`), 'Asia/Tokyo');
  const offered = ['00:00', '00:01', '07:59', '08:00'].map((time) => at(time, '09:00', '17:00'));
  // Both ends are excluded: 09:00 and 17:00 are refused, 09:01 and 16:59 accepted. Opening hours
  // differ, as they include their first minute.
  assert.deepEqual(offered, [false, true, true, false]);
  // Times across midnight match nothing, and neither does a missing start. Without the restriction
  // the times aren't looked at.
  assert.deepEqual([at('14:00', '22:00', '02:00'), at('03:00', '', '17:00'), at('03:00', '', '', false)], [false, false, true]);
});
