/*
 * Checks on a simulated disk when staff are warned of scarce room and when the warning ends. The
 * mocked `statfs` reports what `megabytes` holds, moving the clock sets off the next look, and the
 * stored matters show the result.
 */
import assert from 'node:assert/strict';
import fs, { mkdtemp, rm } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { mattersPath } from '#domain/matters';
import { testBusiness } from '../tests/business.ts';

test('staff read that the disk is nearly full as long as it is, from before it is full', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'disk-room-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  context.mock.method(console, 'error', () => {});
  let [megabytes, blocks] = [2000, 9_000_000];
  const statfs = context.mock.method(fs, 'statfs', async () => ({ bavail: megabytes * 1000, blocks, bsize: 1000 }));
  // Named imports of a built-in module, as in `disk-room.ts`, see the mock only after this.
  syncBuiltinESMExports();
  context.after(() => {
    statfs.mock.restore();
    syncBuiltinESMExports();
  });
  await using business = await testBusiness({ dataDir });
  const stands = async (left: number) => {
    megabytes = left;
    business.clock.move({ minutes: 10 });
    await pause(50);
    return business.documents.query({ collection: mattersPath, where: [], order: [] }).map(({ heading }) => heading as string);
  };
  const told = ['The disk is nearly full'];
  // The warning begins below 500 and ends only above 600, so 550 leaves it standing and 900
  // settles it.
  assert.deepEqual([await stands(1000), await stands(400), await stands(550), await stands(900)], [[], told, told, []]);
  // As a disk in a network may say it
  blocks = 0;
  assert.deepEqual(await stands(0), []);
});
