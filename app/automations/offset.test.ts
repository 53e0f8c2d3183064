/*
 * Checks how offsets in minutes are worded, as whole sentences and in short, mainly at the limits
 * between units.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { offsetSentence, shortOffset } from './offset.ts';

test('a step says when it runs', () => {
  // With several triggers the first one decides the ending. 1440 minutes still count as hours,
  // while 1445 are days: 1445 / 1440 rounds to 1.00.
  const cases: [number, Parameters<typeof offsetSentence>[1], string][] = [
    [0, [], 'asap after the trigger.'],
    [0, ['order'], 'asap after the order is received.'],
    [0, ['booking', 'order'], 'asap after the booking,order start time.'],
    [-60, ['booking'], '60 mins before the booking start time.'],
    [65, ['support'], '1.08 hours after the support trigger.'],
    [-165, ['booking'], '2.75 hours before the booking start time.'],
    [1440, ['form'], '24.00 hours after the form submission is sent.'],
    [1445, ['new_user'], '1.00 days after the new_user is created.'],
  ];
  for (const [minutes, triggers, sentence] of cases) assert.equal(offsetSentence(minutes, triggers), sentence);
  // 25 is the last value given in minutes, and negative ones stay in minutes.
  assert.deepEqual([25, 90, 125, 0, -60].map(shortOffset), ['25mins', '1.5hrs', '2.08hrs', '0mins', '-60mins']);
});
