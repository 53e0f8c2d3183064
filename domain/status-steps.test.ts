/*
 * Checks how a record's status name is matched to a list of steps.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { firstStatus, nextStatus, statusCounts } from './status-steps.ts';

const steps = ['new', 'seen', 'new', 'done'].map((name) => ({ name }));

test('a record goes through the steps in their order, from the first of two with one name', () => {
  // The first match counts, so `new` leads to `seen`, never to `done`. An unknown name gives index
  // -1, and the step after that is the first.
  const cases: [status: string | null, next: string | null][] = [
    ['new', 'seen'],
    ['seen', 'new'],
    ['done', null],
    ['renamed', 'new'],
    [null, 'new'],
  ];
  for (const [status, next] of cases) assert.equal(nextStatus(steps, status), next, `after ${status}`);
  assert.deepEqual([firstStatus(steps), firstStatus([]), nextStatus(null, 'new')], ['new', null, null]);
});

test('records at no step of the list are counted nowhere', () => {
  const records = ['new', 'done', 'renamed', null, 'done'].map((status) => ({ status }));
  // Without the first step, `seen`, `new` and `done` remain.
  assert.deepEqual(statusCounts(steps.slice(1), records), [0, 1, 2]);
});
