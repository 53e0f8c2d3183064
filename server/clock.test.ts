import assert from 'node:assert/strict';
import { test } from 'node:test';
import { systemClock } from './clock.ts';

test('after the clock was set, work begins at its time by the new clock', (t) => {
  const { timers } = t.mock;
  timers.enable({ apis: ['setTimeout', 'Date'], now: 0 });
  const began: number[] = [];
  systemClock.at(new Date(10 * 3_600_000), () => began.push(Date.now()));
  // Forward, as after a night in which the machine slept: nobody waits for the hours that are left on the timer.
  timers.setTime(10 * 3_600_000 + 5);
  timers.tick(60_000);
  assert.equal(began.length, 1);

  const later = Date.now() + 30_000;
  systemClock.at(new Date(later), () => began.push(Date.now()));
  timers.setTime(later - 3_600_000);
  timers.tick(45_000);
  assert.equal(began.length, 1);
  timers.tick(3_600_000);
  assert.equal(began.length, 2);
});
