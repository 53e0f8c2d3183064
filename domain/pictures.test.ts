/*
 * Checks the size of pictures under a height limit of 300: 1000 by 700 gives 428.57, cut to 428,
 * and narrow pictures keep their width of 1.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { scaledSize } from './pictures.ts';

test('pictures are scaled down by their height alone', () => {
  const cases: [number, number, number, number][] = [
    [800, 1200, 200, 300],
    [1000, 700, 428, 300],
    [3000, 300, 3000, 300],
    [1, 2000, 1, 300],
  ];
  for (const [width, height, ...scaled] of cases) assert.deepEqual(Object.values(scaledSize({ width, height }, 300)), scaled);
});
