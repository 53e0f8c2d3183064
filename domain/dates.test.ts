/*
 * Checks how dates and times are written for people: in the zone that is given, in the style of
 * the business's own place, and on the device's clocks. Moments and `now` are fixed, so the day on
 * which the tests run doesn't matter. The zone set with writeTimesAsIn and the TZ variable outlast
 * a test, so each test that sets them puts them back at its end.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dateText, dayAlone } from './dates.ts';
import { writtenDate } from './forms/presentation.ts';
import { formatHourPin } from './opening-hours.ts';
import { writeTimesAsIn } from './home-zone.ts';

test('a date names the month, on the clocks of the place, and the year when it is another one there', () => {
  // In Sydney this is already 1 January 2027, 1:00 AM, and in London still 2026. So the same
  // moment in January lacks its year in the first case and has it in the second.
  const now = new Date('2026-12-31T14:00:00Z');
  const cases: [date: string, zone: string, only: 'day' | 'time' | undefined, text: string][] = [
    ['2027-01-04T07:00:00Z', 'Australia/Sydney', undefined, 'Mon 4 Jan, 6:00 PM'],
    ['2027-01-04T07:00:00Z', 'Europe/London', undefined, 'Mon 4 Jan 2027, 07:00'],
    ['2026-12-31T12:59:00Z', 'Australia/Sydney', 'day', 'Thu 31 Dec 2026'],
    ['2026-07-01T21:43:00Z', 'UTC', 'time', '9:43 PM'],
  ];
  for (const [date, zone, only, text] of cases) assert.equal(dateText(new Date(date), zone, only, now), text);
  assert.equal(dateText(dayAlone('2030-05-01'), 'Pacific/Auckland', undefined, now), 'Wed 1 May 2030');
  assert.equal(dateText(null, 'UTC') + dateText(new Date(NaN), 'UTC'), '');
});

test('times are written as people do where the clocks are, and in the app all as its own place does', () => {
  const written = (...zones: string[]) => zones.map((zone) => dateText(new Date('2030-05-01T00:05Z'), zone, 'time'));
  const usual = ['America/Denver', 'America/Indiana/Knox', 'Australia/Perth', 'Asia/Kolkata', 'UTC'];
  assert.deepEqual(written(...usual), ['6:05 PM', '7:05 PM', '8:05 AM', '5:35 AM', '12:05 AM']);
  const others = ['Europe/Dublin', 'Europe/Berlin', 'Africa/Johannesburg', 'America/Sao_Paulo', 'Asia/Tokyo'];
  assert.deepEqual(written(...others), ['01:05', '02:05', '02:05', '21:05', '09:05']);

  writeTimesAsIn(() => 'Europe/Dublin');
  // The clock is still Denver's, but written as Dublin does: 18:05, not 6:05 PM. A pin counts
  // hours, so 17.5 is half past five.
  assert.deepEqual([...written('America/Denver'), formatHourPin(17.5)], ['18:05', '17:30']);
  assert.equal(
    writtenDate({ value: '2030-05-01T15:30', configurations: [{ key: 'presentation', value: 'time-date' }] }),
    '15:30, 1 May 2030',
  );
  writeTimesAsIn(() => 'America/Denver');
  assert.deepEqual([...written('Europe/Dublin'), formatHourPin(17.5)], ['1:05 AM', '5:30 pm']);
  writeTimesAsIn(() => null);
});

test('a time on this device’s clocks says so where the business’s show something else', () => {
  const before = process.env['TZ'];
  process.env['TZ'] = 'Europe/Dublin';
  const summer = new Date('2030-07-01T10:00Z');
  const written = (date: Date, only?: 'day' | 'time') => dateText(date, null, only, summer);
  writeTimesAsIn(() => 'Australia/Sydney');
  // Ten o'clock UTC is 11:00 in Dublin and 20:00 in Sydney, so the zone is named. AM comes from
  // Sydney's style.
  assert.deepEqual([written(summer), written(summer, 'time')], ['Mon 1 Jul, 11:00 AM GMT+1', '11:00 AM GMT+1']);
  assert.deepEqual([written(summer, 'day'), written(dayAlone('2030-07-01'))], ['Mon 1 Jul', 'Mon 1 Jul']);
  assert.equal(dateText(summer, 'Europe/Dublin', undefined, summer), 'Mon 1 Jul, 11:00 AM');
  // Other names, the same clocks
  writeTimesAsIn(() => 'Europe/London');
  assert.equal(written(summer), 'Mon 1 Jul, 11:00');
  // Old phones lack the newest names, and some businesses have written theirs by hand
  for (const unknown of ['Europe/Nowhere', '']) {
    writeTimesAsIn(() => unknown);
    assert.match(written(summer), /^Mon 1 Jul, 11:00( AM)?$/);
  }
  writeTimesAsIn(() => null);
  // Variables of the environment hold text: assigning undefined would leave the word "undefined"
  // there, so one that wasn't set is deleted.
  if (before === undefined) delete process.env['TZ'];
  else process.env['TZ'] = before;
});
