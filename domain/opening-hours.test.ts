/*
 * Checks how stored hours are read, shown and edited. The helpers `day` and `hours` turn
 * "09:00-18:00" into a record and back, so that cases fit on a line.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { writeTimesAsIn } from './home-zone.ts';
import {
  changeHour,
  changeSplit,
  formatHourPin,
  knobsOf,
  openingHoursLine,
  returnDayHoursDisplay,
  splitTime,
  toggleAlwaysOpenHours,
  toggleDay,
} from './opening-hours.ts';

const day = (hours: string) => {
  const [open, close] = hours.split('-') as [string, string];
  return { day: 'monday', open, close };
};
const hours = ({ open, close }: { open: string; close: string }) => `${open}-${close}`;

test('what staff and members read for a day', () => {
  // Staff see "closed" only for 12:00 to 12:00, but members see it for any two equal times. 00:00
  // to 23:00 isn't always open, as neither end is 00:01 or 23:59.
  for (const [stored, staff, members] of [
    ['12:00-12:00', 'closed', 'monday: closed'],
    ['00:01-23:59', 'always open', 'monday: Always open'],
    ['00:00-23:00', '00:00 - 23:00', 'monday: 12:00 AM - 11:00 PM'],
    ['09:00-09:00', '09:00 - 09:00', 'monday: closed'],
  ] as const) {
    assert.deepEqual([returnDayHoursDisplay(day(stored)), openingHoursLine(day(stored))], [staff, members]);
  }
});

test('knobs and times say the same', (context) => {
  // `formatHourPin` names no zone, so the expected "am" and "pm" depend on this setting. The hook
  // sets it to null afterwards, even if an assertion fails.
  writeTimesAsIn(() => 'Australia/Sydney');
  context.after(() => writeTimesAsIn(() => null));
  assert.deepEqual(knobsOf(day('09:30-17:45')), { lower: 9.5, upper: 17.75 });
  assert.equal(hours(changeHour(day('09:00-18:00'), { lower: 8.5, upper: 23.5 })), '08:30-23:30');
  assert.equal(returnDayHoursDisplay(changeHour(day('09:00-18:00'), { lower: 12, upper: 12 })), 'closed');
  assert.deepEqual([8.5, 12, 17, 0.5].map(formatHourPin), ['8:30 am', '12:00 pm', '5:00 pm', '12:30 am']);
});

test('buttons of the week', () => {
  assert.equal(hours(toggleDay(day('12:00-12:00'))), '08:00-17:00');
  assert.equal(hours(toggleDay(day('09:00-09:00'))), '12:00-12:00');
  const mixed = ['12:00-12:00', '00:01-23:59', '09:00-18:00'].map(day);
  // Only the opening time decides: 00:01 turns into 08:00 to 18:00, and other days become always
  // open.
  assert.deepEqual(toggleAlwaysOpenHours(mixed).map(hours), ['00:01-23:59', '08:00-18:00', '00:01-23:59']);
});

test('a break changes its own weekday only', () => {
  const split = { start: splitTime(9, 0), end: splitTime(9, 45) };
  const week = changeSplit(null, 1, split);
  assert.deepEqual(week, [null, { start: '9:0', end: '9:45' }, null, null, null, null, null]);
  assert.deepEqual(changeSplit(week, 2, split)?.filter(Boolean).length, 2);
  // Once a list exists, removing its last break leaves seven nulls, not null.
  assert.deepEqual(changeSplit(week, 1, null), Array(7).fill(null));
  assert.equal(changeSplit(null, 1, null), null);
});
