/*
 * Checks the text that `extentOf` gives for missing, timed and mixed lists of intervals.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type SequenceInterval, extentOf, newInterval } from './sequences.ts';

test('a list tells how much there is in a sequence, and how long it takes if that is known', () => {
  // The `!` lets a null length past the type. It adds 0, so 1800 + 1790 gives 3590 seconds,
  // rounded to 60 min.
  const timer = (length: number | null) => ({ ...newInterval('a'), length: length! });
  const triggered: SequenceInterval = { ...newInterval('a'), type: 'triggered' };
  const cases: [string, SequenceInterval[] | undefined][] = [
    ['', undefined],
    ['1 interval, 45 seconds', [timer(45)]],
    ['3 intervals, 60 min', [timer(1800), timer(1790), timer(null)]],
    ['2 intervals', [timer(45), triggered]],
  ];
  for (const [text, intervals] of cases) assert.equal(extentOf({ intervals }), text);
});
