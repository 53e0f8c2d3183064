/*
 * Unassigns the open tasks and subtasks of whoever has no role any more. The loss of a last role
 * schedules a job, which looks through the tasks of everybody and checks the roles itself, so it
 * needn't be told who left. One run is also made for those who left before.
 */
import type { StaffTaskRecord } from '#domain/staff-tasks';
import { losesLastRole, roles } from '../accounts/loses-last-role.ts';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';

const kind = 'tasks of colleagues who have left';
const nobody = { assignedToUid: null, assignedToName: null, assignedToProfile: null };

/** What a colleague who has left still had to do is nobody's, so that others see it among what is unassigned. */
export async function giveBackTasks(business: Business) {
  const { accounts, clock, documents, jobs } = business;
  jobs.handle(kind, async () => {
    const open = { collection: 'staffTasks', group: true, where: [{ field: 'complete', op: '==' as const, value: false }], order: [] };
    const hasLeft = ({ assignedToUid: uid }: Pick<StaffTaskRecord, 'assignedToUid'>) => !!uid && !accounts.rolesOf(uid).length;
    for (const path of await documents.seek(open)) {
      // The task may have been deleted since the search.
      const task = documents.read(path) as StaffTaskRecord | null;
      if (!task || ![task, ...task.subtasks].some(hasLeft)) continue;
      const subtasks = task.subtasks.map((one) => (hasLeft(one) ? { ...one, ...nobody } : one));
      // Subtasks are written as a whole list, while the task's own assignee is touched only if
      // that one has left.
      await documents.write([{ type: 'merge', path, data: { ...(hasLeft(task) && nobody), subtasks } }]);
    }
  });
  const look = () => jobs.schedule({ kind, key: '', at: clock.now() });
  documents.react(kind, roles, look, (change) => losesLastRole(accounts, change));
  await changeDataOnce(business, 'people:tasks of colleagues who have left', look);
}
