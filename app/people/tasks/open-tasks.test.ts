/*
 * Checks how open tasks are put in order, grouped by day and worded, and how their subtasks are
 * counted. The current time and, where it matters, the zone are passed in, so the results don't
 * hang on the day of the run.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dayAlone } from '#domain/dates';
import { newStaffTask } from '#domain/staff-tasks';
import { asOpenTasks, byDay, returnSubtaskCompletion, returnTimeUntil } from './open-tasks.ts';

/**
 * Months count from 0, so 4 is May.
 */
const noon = (day: number) => new Date(2027, 4, day, 12);

test('a day is as far away as the calendar says, whatever the hour', () => {
  const cases: [Date | null, string][] = [
    [noon(10), 'today'],
    [noon(11), 'tomorrow'],
    [noon(12), 'in 2 days'],
    [noon(15), 'in 5 days'],
    [noon(9), 'a day ago'],
    [new Date(2027, 3, 10), 'a month ago'],
    [null, 'no date'],
  ];
  // The first and the last minute of 10 May have to give the same words, which shows that hours
  // are left out.
  for (const hour of [new Date(2027, 4, 10), new Date(2027, 4, 10, 23, 59)]) {
    for (const [time, text] of cases) assert.equal(returnTimeUntil(time, hour), text);
  }
});

test('today is the day where the business is', () => {
  // At this moment it is 06:00 on 11 May in Sydney but 13:00 on 10 May in Los Angeles, so a task
  // due on the 11th is due today in one and tomorrow in the other.
  const late = new Date('2027-05-10T20:00:00Z');
  assert.deepEqual(
    ['Australia/Sydney', 'America/Los_Angeles'].map((zone) => returnTimeUntil(dayAlone('2027-05-11'), late, zone)),
    ['today', 'tomorrow'],
  );
});

test('the board begins with what has no date or is overdue, and gives each day one heading', () => {
  const task = (name: string, dueTime: unknown) => ({ ...newStaffTask(), name, dueTime: dueTime as Date | null });
  // The due time of "typed" is a string and no `Date`, so it counts as none and sorts to the front
  // beside "none". "b" stays before "a" because equal times keep their order.
  const records = [task('b', noon(11)), task('late', noon(2)), task('a', noon(11)), task('typed', '2027-05-11'), task('none', null)];
  const open = asOpenTasks(records, () => 'users/x/staffTasks/y');
  assert.deepEqual(
    byDay(open, noon(10)).map(({ heading, tasks }) => [heading, tasks.map(({ name }) => name).join()]),
    [
      ['no date', 'typed,none'],
      ['8 days ago', 'late'],
      ['tomorrow', 'b,a'],
    ],
  );
});

test('a task is as complete as its subtasks', () => {
  // The cast is enough because only `complete` is read.
  const subtask = (complete: boolean) => ({ complete }) as ReturnType<typeof newStaffTask>['subtasks'][number];
  assert.equal(returnSubtaskCompletion({ subtasks: [subtask(true), subtask(false)] }), 0.5);
  assert.equal(returnSubtaskCompletion({ subtasks: [] }), 0);
  // Neither an empty nor an absent list may lead to a division by zero.
  assert.equal(returnSubtaskCompletion({ subtasks: undefined as never }), 0);
});
