/*
 * Checks that uploads followed side by side share one percentage, and that one of them failing
 * doesn't end the display for the other.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { uploadProgress } from './upload-progress.ts';

test('the progress of several uploads stays up until the last one has ended', async () => {
  const progress = uploadProgress();
  const uploads = [0, 1].map(() => {
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    let report: (fraction: number) => void = () => undefined;
    // `follow` calls this before its first wait, so `report` is already the real one when
    // `first.report` runs.
    const result = progress.follow((tell) => ((report = tell), promise));
    return { result, resolve, reject, report: (fraction: number) => report(fraction) };
  });
  const [first, second] = uploads as [(typeof uploads)[0], (typeof uploads)[0]];
  const shown = () => [progress.underway(), progress.percentage()];

  assert.deepEqual(shown(), [true, 0]);
  first.report(0.5);
  assert.deepEqual(shown(), [true, 25]);
  second.report(0.2);
  first.reject(new Error('The line broke.'));
  await assert.rejects(first.result, /The line broke/);
  // The failed upload counts as whole: (1 + 0.2) / 2 is 60 %.
  assert.deepEqual(shown(), [true, 60]);
  second.resolve('address');
  assert.equal(await second.result, 'address');
  assert.deepEqual(shown(), [false, 0]);
});
