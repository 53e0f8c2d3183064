/*
 * Both tests run a whole test business and check what background work makes of its records. One
 * takes a colleague's roles away one by one and looks at whose the tasks are after each step; the
 * other sends more logs than are kept and looks at which are left. They wait before they look, as
 * this work follows the writes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newStaffTask } from '#domain/staff-tasks';
import { put, testBusiness } from '../../tests/business.ts';

test('open tasks of a colleague who has left are nobody’s, and what was done stays theirs', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [anna, sam, mia] = [await business.member(), await business.member('staff', 'manager'), await business.member('staff')];
  const of = ({ uid }: typeof sam) => ({ assignedToUid: uid, assignedToName: uid, assignedToProfile: uid });
  const task = (id: string, own: object) => put(`users/${anna.uid}/staffTasks/${id}`, { ...newStaffTask(), ...own });
  const subtask = { description: 'call', date: null, complete: false, trackedTime: [] };
  await documents.write([
    task('sams', { ...of(sam), name: 'call her' }),
    task('mias', { ...of(mia), subtasks: [{ ...subtask, ...of(sam) }] }),
    task('done', { ...of(sam), complete: true }),
  ]);
  // Lists each task and then its subtasks: `done`, `mias` with its one subtask, `sams`. That makes
  // Sam, Mia, Sam, Sam at first.
  const assigned = () =>
    documents
      .query({ collection: `users/${anna.uid}/staffTasks`, where: [], order: [] })
      .flatMap(({ assignedToUid, subtasks }) => [
        assignedToUid,
        ...subtasks.map((one: typeof subtask & ReturnType<typeof of>) => one.assignedToUid),
      ]);
  const before = [sam.uid, mia.uid, sam.uid, sam.uid];
  // The job is scheduled in reaction to a write, so some turns of the event loop have to pass
  // after the documents have settled.
  const settled = async () => {
    await documents.settled();
    for (let turn = 0; turn < 20; turn++) await new Promise(setImmediate);
  };
  const dismiss = (role: string) => documents.write([{ type: 'delete', path: `users/${sam.uid}/groups/${role}` }]);
  // Sam is still in the group `staff`, so no task may change yet.
  await dismiss('manager');
  await settled();
  assert.deepEqual(assigned(), before);
  await dismiss('staff');
  await settled();
  assert.deepEqual(assigned(), [sam.uid, mia.uid, null, null]);
});

test('of the logs that an app sends, the newest stay', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const anna = await business.member();
  const logs = business.connect(anna).business.collection(`users/${anna.uid}/logs`);
  // Day 32 of January is 1 February. Two of the 32 are too many, so the oldest left is that of 3
  // January.
  for (let day = 1; day <= 32; day++) await logs.add({ logs: [], time: new Date(2029, 0, day) });
  await documents.settled();
  const left = documents.query({ collection: `users/${anna.uid}/logs`, where: [], order: [{ field: 'time', direction: 'asc' }] });
  assert.deepEqual([left.length, left[0]!['time']], [30, new Date(2029, 0, 3)]);
});
