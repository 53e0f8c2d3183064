/*
 * Runs returnCutOffDates over a table of moments, periods and timeframes, and compares both limits
 * to the millisecond. Each row passes its own current time, so results don't depend on the day of
 * the run. Expected dates are read as local time, like the computed ones. The last test covers the
 * heading and message that headingAndMessage takes from an address.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import dayjs from 'dayjs';
import { headingAndMessage } from './analyses.ts';
import { returnCutOffDates } from './periods.ts';

const midnight = ' 00:00:00.000';
const lastMoment = ' 23:59:59.999';

// now, period, timeframe, first day, last day or instant
const cases: [string, string, number | string | null, string, string][] = [
  ['2026-02-10 15:00', 'month', -1, '2026-01-01', '2026-01-31'],
  ['2026-04-10 15:00', 'month', -1, '2026-03-01', '2026-03-31'],
  ['2028-03-31 15:00', 'month', '-1', '2028-02-01', '2028-02-29'],
  ['2026-04-10 15:00', 'month', null, '2026-04-01', '2026-04-30'],
  ['2026-05-20 15:00', 'quarter', -1, '2026-01-01', '2026-03-31'],
  ['2026-02-10 15:00', 'quarter', -1, '2025-10-01', '2025-12-31'],
  ['2026-03-01 15:00', 'week', 0, '2026-03-01', '2026-03-07'],
  ['2026-03-07 15:00', 'week', -1, '2026-02-22', '2026-02-28'],
  ['2026-01-01 00:00', 'day', -1, '2025-12-31', '2025-12-31'],
  ['2026-08-01 15:00', 'calendar-year', -2, '2024-01-01', '2024-12-31'],
  ['2026-06-30 15:00', 'financial-year', 0, '2025-07-01', '2026-06-30'],
  ['2026-07-02 15:00', 'financial-year', 0, '2026-07-01', '2027-06-30'],
  ['2026-07-02 15:00', 'financial-year', -1, '2025-07-01', '2026-06-30'],
  ['2026-07-01 00:00', 'financial-year', '0', '2025-07-01', '2026-06-30'],
  ['2026-07-01 00:00:00.001', 'financial-year', '', '2026-07-01', '2027-06-30'],
  ['2026-02-10 15:00', 'month-to-date', -1, '2026-01-01', '2026-01-10 15:00'],
  ['2026-03-31 15:00', 'month-to-date', -1, '2026-02-01', '2026-02-28 15:00'],
  ['2026-03-04 15:00', 'week-to-date', -2, '2026-02-15', '2026-02-18 15:00'],
  ['2026-02-10 15:00', 'financial-year-to-date', 0, '2025-07-01', '2026-02-10 15:00'],
];

// A timeframe of null or '' isn't a number and counts as 0, the current period.
for (const [now, period, timeframe, start, end] of cases) {
  test(`${period} ${timeframe} on ${now}`, () => {
    // For a quarter at -1 on 20 May, the start goes back to 1 April, then three months to 1
    // January; the end is 1 April less a millisecond.
    const { rangeStart, rangeEnd } = returnCutOffDates(period, timeframe, dayjs(now).toDate());
    assert.deepEqual(rangeStart, dayjs(start + midnight).toDate());
    // An end with a time in it belongs to a "-to-date" row, where the current moment itself is
    // shifted: 31 March 15:00 less a month gives 28 February 15:00. Other ends are whole days and
    // get their last millisecond.
    assert.deepEqual(rangeEnd, dayjs(end.includes(':') ? end : end + lastMoment).toDate());
  });
}

test('no period, no limits', () => {
  // "year" is no known name, unlike "calendar-year", so the timeframe of -1 has no effect.
  for (const period of [null, '', 'all', 'year']) assert.deepEqual(returnCutOffDates(period, -1), { rangeStart: null, rangeEnd: null });
});

test('an analysis is named by its address', () => {
  // The second argument limits the message: "Hours a night" keeps 5 characters before the dots,
  // while the heading stays whole.
  assert.deepEqual(headingAndMessage('/chart?back=true&heading=Sleep%20log&message=Hours%20a%20night', 5), {
    heading: 'Sleep log',
    message: 'Hours...',
  });
  assert.deepEqual(headingAndMessage('/chart?heading=Sleep', 200), { heading: 'Sleep', message: 'Sleep' });
  assert.deepEqual(headingAndMessage('/chart', 200), { heading: 'Analytics', message: 'Analytics' });
});
