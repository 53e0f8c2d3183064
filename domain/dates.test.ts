import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dateText, dayAlone } from './dates.ts';

test('a date names the month, on the clocks of the place, and the year when it is another one there', () => {
  const now = new Date('2026-12-31T14:00:00Z');
  const cases: [date: string, zone: string, only: 'day' | 'time' | undefined, text: string][] = [
    ['2027-01-04T07:00:00Z', 'Australia/Sydney', undefined, 'Mon 4 Jan, 6:00 PM'],
    ['2027-01-04T07:00:00Z', 'Europe/London', undefined, 'Mon 4 Jan 2027, 7:00 AM'],
    ['2026-12-31T12:59:00Z', 'Australia/Sydney', 'day', 'Thu 31 Dec 2026'],
    ['2026-07-01T21:43:00Z', 'UTC', 'time', '9:43 PM'],
  ];
  for (const [date, zone, only, text] of cases) assert.equal(dateText(new Date(date), zone, only, now), text);
  assert.equal(dateText(dayAlone('2030-05-01'), 'Pacific/Auckland'), 'Wed 1 May 2030');
  assert.equal(dateText(null, 'UTC') + dateText(new Date(NaN), 'UTC'), '');
});
