/*
 * Checks that a choice made on local clocks becomes a record whose runs fall at the right moments
 * in UTC, and that the choice can be read back from it. Small builders make the choices,
 * scheduleOf turns them into records, and nextTime is then asked again and again from its own last
 * answer. Moments and zones are fixed, so most expectations hold whatever the day of the run. The
 * later tests cover the UTC fields and their renewal, records without local fields, single runs,
 * and what is refused.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Picked, type Schedule, isSchedule, nextTime, pickedOf, renewed, scheduleOf, utcTime } from './schedule.ts';

/**
 * Without overrides this is a daily choice that lacks its time, which scheduleOf must refuse. The
 * overrides are spread last so that they win.
 */
const picked = (own: Partial<Picked>): Picked => ({
  type: 'recurring',
  time: null,
  recurranceMode: 'daily',
  weekday: null,
  monthday: null,
  recurranceTime: null,
  ...own,
});
/**
 * Hours and minutes carry no leading zeros: '9:0' is nine o'clock.
 */
const daily = (recurranceTime: string) => picked({ recurranceTime });
/**
 * Weekdays of a choice run from 1 for Monday to 7 for Sunday, whereas the UTC fields of a record
 * have 0 for Sunday.
 */
const weekly = (weekday: number, recurranceTime: string) => picked({ recurranceMode: 'weekly', weekday, recurranceTime });
const monthly = (monthday: number, recurranceTime: string) => picked({ recurranceMode: 'monthly', monthday, recurranceTime });

const [berlin, newYork, perth, lordHowe] = ['Europe/Berlin', 'America/New_York', 'Australia/Perth', 'Australia/Lord_Howe'];

/** The times after a moment, each counted from the one before. */
function times(record: Schedule, since: string, count: number): string[] {
  const found: string[] = [];
  for (let last = new Date(since); found.length < count;) {
    // Each answer is the next starting point, so nextTime must give a strictly later moment, or
    // the list would repeat itself.
    last = nextTime(record, last)!;
    found.push(last.toISOString().slice(0, 16));
  }
  return found;
}

test('what comes again comes at its hour on the clocks of its zone, all year', () => {
  // Expected times are in UTC. Nine in Berlin is 08:00 in winter and 07:00 from 31 March 2030. On
  // that day 2:30 does not exist, and 01:30 UTC is 3:30 on the new clocks.
  const cases: [string, Picked, string, since: string, expected: string[]][] = [
    ['nine is nine before and in summer', daily('9:0'), berlin!, '2030-03-29T12:00Z', ['2030-03-30T08:00', '2030-03-31T07:00']],
    ['and after it', daily('9:0'), newYork!, '2030-11-02T00:00Z', ['2030-11-02T13:00', '2030-11-03T14:00']],
    ['a zone without summer time', daily('9:0'), perth!, '2030-03-30T00:00Z', ['2030-03-30T01:00', '2030-03-31T01:00']],
    ['clocks that change by half an hour', daily('9:0'), lordHowe!, '2030-04-05T00:00Z', ['2030-04-05T22:00', '2030-04-06T22:30']],
    ['an hour that is left out', daily('2:30'), berlin!, '2030-03-30T12:00Z', ['2030-03-31T01:30', '2030-04-01T00:30']],
    ['an hour that comes twice', daily('2:30'), berlin!, '2030-10-26T12:00Z', ['2030-10-27T00:30', '2030-10-28T01:30']],
    ['Monday just after midnight', weekly(1, '0:5'), berlin!, '2030-01-06T20:00Z', ['2030-01-06T23:05', '2030-01-13T23:05']],
    ['Sunday', weekly(7, '10:0'), newYork!, '2030-03-04T00:00Z', ['2030-03-10T14:00', '2030-03-17T14:00']],
    ['the 1st is the day before in UTC', monthly(1, '0:30'), berlin!, '2030-02-10T00:00Z', ['2030-02-28T23:30', '2030-03-31T22:30']],
    ['and west of it the day after', monthly(31, '22:0'), newYork!, '2030-02-10T00:00Z', ['2030-03-01T03:00', '2030-04-01T02:00']],
    [
      'the 31st of shorter months',
      monthly(31, '9:0'),
      perth!,
      '2028-01-31T00:00Z',
      ['2028-01-31T01:00', '2028-02-29T01:00', '2028-03-31T01:00', '2028-04-30T01:00'],
    ],
  ];
  for (const [name, choice, zone, since, expected] of cases) {
    const record = scheduleOf(choice, zone, new Date(since))!;
    assert.deepEqual(times(record, since, expected.length), expected, name);
    // The choice must read back the same in winter, in summer and at the turn of the year, when
    // Berlin is already in January.
    for (const now of [since, '2030-07-15T12:00Z', '2030-12-31T23:30Z'])
      assert.deepEqual(pickedOf(record, zone, new Date(now)), choice, name);
  }
  // Summer time covers 31 March to 26 October at nine, which makes 210 of the 365 runs.
  const year = times(scheduleOf(daily('9:0'), berlin!, new Date('2030-01-01T00:00Z'))!, '2030-01-01T00:00Z', 365);
  assert.deepEqual([year.at(-1), year.filter((time) => time.endsWith('07:00')).length], ['2030-12-31T08:00', 210]);
});

test('pages read it in UTC, which the last run renews', () => {
  const cases: [Picked, string, now: string, weekly: number | null, monthly: number | null, time: string][] = [
    [daily('9:0'), 'Asia/Kolkata', '2030-01-07T00:00Z', null, null, '3:30'],
    [daily('0:0'), 'UTC', '2030-01-07T00:00Z', null, null, '0:0'],
    [weekly(1, '0:5'), berlin!, '2030-01-09T00:00Z', 0, null, '23:5'],
    [weekly(7, '10:0'), 'Africa/Cairo', '2030-01-09T00:00Z', 0, null, '8:0'],
    [monthly(1, '0:30'), 'Africa/Cairo', '2030-12-15T00:00Z', null, 30, '22:30'],
  ];
  for (const [choice, zone, now, weekday, monthday, time] of cases) {
    const { recurrance, hhmmutc } = scheduleOf(choice, zone, new Date(now))!;
    assert.deepEqual(recurrance, { daily: choice.recurranceMode === 'daily', weekly: weekday, monthly: monthday, time });
    assert.equal(hhmmutc, time);
  }
  const record = scheduleOf(monthly(1, '0:30'), berlin!, new Date('2030-02-10T00:00Z'))!;
  // The local 1st at 0:30 is the last day of the month before in UTC, so the stored day changes
  // from 31 to 30 between runs.
  const renewals = ['2030-02-28T23:30Z', '2030-03-31T22:30Z'].map((run) => renewed(record, new Date(run)));
  assert.deepEqual(
    renewals.map(({ recurrance, hhmmutc }) => [recurrance?.monthly, hhmmutc]),
    [
      [31, '22:30'],
      [30, '22:30'],
    ],
  );
});

test('a record without local fields goes by UTC', () => {
  const at = (recurrance: Partial<Schedule['recurrance']>): Schedule => ({
    type: 'recurring',
    time: null,
    recurrance: { daily: false, weekly: null, monthly: null, time: '23:5', ...recurrance },
    hhmmutc: '23:5',
  });
  assert.deepEqual(times(at({ monthly: 31 }), '2030-03-30T00:00Z', 2), ['2030-03-31T23:05', '2030-04-30T23:05']);
  // Sunday 23:05 in UTC is Monday 0:05 in Berlin, so the weekday moves along with the hour.
  const sunday = pickedOf(at({ weekly: 0 }), berlin!, new Date('2030-01-09T00:00Z'));
  assert.deepEqual([sunday.recurranceMode, sunday.weekday, sunday.recurranceTime], ['weekly', 1, '0:5']);
});

test('a single one has its moment, and nothing is scheduled while something is missing', () => {
  const time = new Date('2030-01-06T23:05Z');
  const record = scheduleOf(picked({ type: 'single', time }), 'Australia/Brisbane')!;
  assert.deepEqual([record.time, record.hhmmutc, record.recurrance.time], [time, '23:5', null]);
  assert.deepEqual(nextTime(record, new Date('2031-01-01')), time, 'it comes late, but it comes');
  assert.equal(utcTime(new Date('2030-01-06T14:45Z')), '14:45');
  // Missing in turn are the time of day, the moment, the weekday and the day of the month.
  for (const choice of [picked({}), picked({ type: 'single' }), weekly(null!, '9:0'), monthly(null!, '9:0')]) {
    assert.equal(scheduleOf(choice, perth!), null);
  }
  const fine = scheduleOf(monthly(31, '9:0'), perth!)!;
  // The unchanged records must pass first, otherwise the refusals below would prove nothing.
  assert.ok(isSchedule(fine) && isSchedule(record));
  // Each record breaks one thing only: no moment, a 32nd day, two rhythms at once, an unknown
  // zone, an unreadable time.
  const wrong = [
    { ...record, time: null },
    { ...fine, recurrance: { ...fine.recurrance, monthly: 32 } },
    { ...fine, recurrance: { ...fine.recurrance, daily: true } },
    { ...fine, local: { ...fine.local!, zone: 'Nowhere/Here' } },
    { ...fine, local: { ...fine.local!, time: 'noon' } },
  ];
  for (const one of wrong) assert.equal(isSchedule(one), false);
});
