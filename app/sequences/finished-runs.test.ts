/*
 * Checks against a test business how finished runs move from the device into a person's documents,
 * and what stays behind when earning fails at first.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { signal } from '@angular/core';
import type { Data } from '#domain/documents';
import { testBusiness } from '../../tests/business.ts';
import { FinishedRuns } from './finished-runs.ts';

test('a run is stored once for whoever finished it, and earns once that is done', async () => {
  await using business = await testBusiness();
  const [anna, tim] = [await business.member(), await business.member()];
  const run = (id: string, more: Data = {}) => ({ id, sequenceId: 'yoga', uid: anna.uid, ...more });
  // Three cases: a run of Anna's that earns, one of hers that doesn't, and one without a uid,
  // which has to stay held to the end.
  const held = signal<Data[]>([run('one', { earns: true }), run('guests'), { id: 'nobodys' }]);
  const earned: string[] = [];
  // Stands for the connection that earning needs: while it is false, earn reports that it has to
  // be tried again.
  let connected = false;
  const runsOf = (person: typeof anna) =>
    new FinishedRuns(business.connect(person).business, held, async (id, uid) => {
      if (connected) earned.push(`${id} ${uid === anna.uid}`);
      return connected;
    });
  const stored = ({ uid }: typeof anna) =>
    business.documents.query({ collection: `users/${uid}/sequenceCompletions`, where: [], order: [] });

  await runsOf(tim).store(tim.uid);
  assert.deepEqual([stored(tim), held().length], [[], 3], 'the next person gets none of it');

  const runs = runsOf(anna);
  // Two calls at once, the second of which has to skip the runs that the first has under way.
  await Promise.all([runs.store(anna.uid), runs.store(anna.uid)]);
  assert.partialDeepStrictEqual(stored(anna), [{ id: 'guests', sequenceId: 'yoga' }, { id: 'one', sequenceId: 'yoga' }]); // prettier-ignore
  assert.deepEqual(held(), [run('one', { earns: true, isStored: true }), { id: 'nobodys' }], 'the stamps are still to come');

  // A change made between the two attempts. The retry would wipe out the note if it stored the run
  // again instead of just earning.
  await business.documents.write([{ type: 'merge', path: `users/${anna.uid}/sequenceCompletions/one`, data: { noteId: 'knee' } }]);
  connected = true;
  await runs.store(anna.uid);
  assert.deepEqual([earned, held()], [['one true'], [{ id: 'nobodys' }]]);
  assert.equal(stored(anna)[1]?.['noteId'], 'knee', 'what she has changed meanwhile stays');
});
