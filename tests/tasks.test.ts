/*
 * Follows staff tasks from a member's page to the shared board and back, in pages of several staff
 * at once. Most of what is checked is that an open page keeps up with what others do, and that a
 * late answer or an older form does not undo it. Days are reckoned in the zone of the business,
 * while one device is set to another zone on purpose. Members, teams and prepared tasks are
 * written straight to the documents before the pages that need them open.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { dayjs } from '#domain/dates';
import { newSegment, segmentsPath } from '#domain/segments';
import { newStaffTask } from '#domain/staff-tasks';
import { journey } from './browser.ts';

/**
 * The id is the last part of the path and comes after the data, so it wins over an id in there:
 * users/anna/staffTasks/renew gives renew.
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;
const anna = put('users/anna', { uid: 'anna', firstName: 'anna', lastName: 'bell', email: 'anna@example.com', phone: '+61412345678' });

/** On the clock of the business, where it may be tomorrow already. */
const today = () => dayjs().tz('Australia/Sydney');

journey('staff call a member back, and a colleague sees on an open board that it is to be tried again', async ({ business, person }) => {
  const { documents } = business.business;
  await documents.write([anna]);
  const pat = await person('staff', { at: '#/controls/crm', width: 1280 });
  // The board is opened and seen to be empty before there is a task, so what appears later has
  // come to an open page.
  await pat.tap('Unassigned');
  await pat.see('None');

  const sam = await person('staff', { at: '#/controls/users/anna/detail' });
  await sam.tap('Use Mobile phone');
  await sam.tap('Call');
  await sam.tap('NoAnswer');
  await sam.tap('Add task');
  // Without a due date the task can't be added.
  await sam.seeDisabled('Add');
  await sam.fill('Due date', today().add(1, 'day').format('YYYY-MM-DD'));
  await sam.tap('Add');
  await pat.see('Followup');
  await pat.see('tomorrow');
  await pat.see('Anna Bell');

  const [note] = documents.query({ collection: 'users/anna/staffNotes', where: [], order: [] });
  const [task] = documents.query({ collection: 'users/anna/staffTasks', where: [], order: [] });
  // Compared in part, since the records hold more than is named here. Both texts come from the way
  // of calling and its outcome, which sam tapped above.
  assert.partialDeepStrictEqual(note, { content: 'Called on phone. No answer.', source: null });
  assert.partialDeepStrictEqual(task, {
    name: 'Followup',
    description: 'Called on phone. No answer.',
    userName: 'Anna Bell',
    complete: false,
    archived: false,
    priority: 4,
    assignedToUid: null,
    teamId: null,
  });
});

journey('two people work on one task, and neither undoes what the other has done', async ({ business, person }) => {
  const { documents } = business.business;
  const subtask = { date: null, complete: false, assignedToUid: null, assignedToName: null, assignedToProfile: null, trackedTime: [] };
  const path = 'users/anna/staffTasks/renew';
  // Noon in Sydney is still the evening before in Los Angeles, where sam's device is. A day taken
  // from the device would therefore be one off.
  const due = today().add(5, 'day').hour(12).toDate();
  const subtasks = ['Find the invoice', 'Ask for her new card'].map((description) => ({ ...subtask, description }));
  await documents.write([anna, put(path, { ...newStaffTask(), name: 'Renew', dueTime: due, subtasks })]);

  const sam = await person('staff', { at: '#/controls/crm', width: 1280, zone: 'America/Los_Angeles' });
  const pat = await person('staff', { at: '#/controls/crm' });
  await pat.tap('None');
  await pat.see('in 5 days');
  await pat.tap('Renew');
  await pat.isAt('#/controls/users/anna/tasks?taskId=renew');
  // Pat changes the name and ticks a subtask but does not save yet, so this form is older than
  // what sam stores below.
  await pat.fill('Name', 'Renew her plan');
  await pat.tap('Subtasks');
  await pat.tap('Complete');

  await sam.tap('All');
  await sam.tap('Renew');
  // Wherever the device is, it is due on the day that was picked
  const day = today().add(3, 'day').format('YYYY-MM-DD');
  await sam.fill('Due date', day);
  // Here it is the task itself that is completed, whereas pat ticked its first subtask.
  await sam.tap('Complete');
  await sam.tap('Save');
  await sam.seeNoMore('Basic');
  // The older form is saved last. It has to bring the name and the subtask without putting back
  // the due date or the open state it was loaded with.
  await pat.tap('Save');
  await pat.seeNoMore('Basic');
  await pat.see('Renew her plan');

  const task = documents.read(path)!;
  // The name is from pat and the completion from sam. The prepared record was given no member's
  // name, so that has been filled in since.
  assert.deepEqual([task['name'], task['complete'], task['userName']], ['Renew her plan', true, 'Anna Bell']);
  // Read in the zone of the device on which the day was picked, as the same moment can be the next
  // day in Sydney.
  assert.equal(dayjs(task['dueTime']).tz('America/Los_Angeles').format('YYYY-MM-DD'), day);
  assert.deepEqual(
    task['subtasks'].map((one: typeof subtask & { description: string }) => [one.description, one.complete]),
    [
      ['Find the invoice', true],
      ['Ask for her new card', false],
    ],
  );
  await sam.open('#/controls/crm');
  await sam.tap('All');
  await sam.see('None');
});

journey('a task goes to a team, then to one of its people, and comes off the board once it is done', async ({ business, person }) => {
  const { documents } = business.business;
  // Both kim and nobody belong to the front desk, but nobody has no name. The coaches have no
  // people at all.
  await documents.write([
    anna,
    put(`${segmentsPath}/front`, newSegment({ name: 'front desk', appTeam: true })),
    put(`${segmentsPath}/coaches`, newSegment({ name: 'coaches', appTeam: true })),
    put('users/kim', { uid: 'kim', firstName: 'kim', lastName: 'lee', email: 'kim@example.com' }),
    put('users/nobody', { uid: 'nobody', email: 'nobody@example.com' }),
    put('users/kim/groups/front', { name: 'front desk', type: 'group' }),
    put('users/nobody/groups/front', { name: 'front desk', type: 'group' }),
  ]);
  const sam = await person('staff', { at: '#/controls/users/anna/tasks', width: 1280 });
  await sam.see('None');
  await sam.tap('Add');
  await sam.see('Must select a time');
  await sam.seeDisabled('Add');
  await sam.fill('Name', 'Show her around');
  await sam.fill('Due date', today().format('YYYY-MM-DD'));
  // Until the teams have arrived, only "Assign to team member" is there
  await sam.see(/^Assign to team$/);
  await sam.tap('Assign to team');
  await sam.tap('front desk');
  await sam.tap('Assign to team member');
  await sam.see('Kim Lee');
  // Counted after Kim Lee is there, because a list that has not loaded would have no such entry
  // either.
  assert.equal(await sam.page.getByText('nobody@example.com').count(), 0, 'who has no name yet is not offered');
  await sam.tap('Kim Lee');
  await sam.see('Assigned to team member: “Kim Lee”');
  await sam.tap('Add');
  await sam.see('Show her around');

  const pat = await person('staff', { at: '#/controls/crm', width: 1280 });
  // What is found of a team counts only as long as it is the chosen one
  let late = Promise.resolve();
  await pat.page.route('**/users/get', async (call) => {
    // Only the request about the coaches is held back, for 1.5 seconds, so that its answer comes
    // after that of the front desk, which is chosen next. The pause is kept in a variable for the
    // wait below.
    if (call.request().postData()?.includes('coaches')) await (late = pause(1500));
    await call.continue();
  });
  await pat.tap('Teams');
  await pat.tap('coaches');
  await pat.tap('front desk');
  // The task belongs to Kim Lee, so it stands beneath her name and not among the unassigned ones.
  await pat.see('No unassigned "front desk" team tasks');
  await pat.see('Kim Lee');
  await pat.see('Show her around');
  await late;
  // The awaited pause ends when the request is let go, not when it is answered. Half a second more
  // gives the late answer time to arrive, and the front desk has to be still there.
  await pause(500);
  await pat.see('Kim Lee');
  await pat.tap('coaches');
  await pat.see('No staff on this team');
  await pat.tap('All');
  await pat.see('today');
  await pat.tap('Complete');
  await pat.see('None');
  // Off the board does not mean deleted: the record stays, marked as complete.
  assert.equal(documents.query({ collection: 'users/anna/staffTasks', where: [], order: [] })[0]!['complete'], true);
});

journey('a task on the board opens each time, also when its member’s tasks lie beneath', async ({ business, person }) => {
  const task = (name: string) => put(`users/anna/staffTasks/${name}`, { ...newStaffTask(), name, dueTime: new Date() });
  await business.business.documents.write([anna, task('Renew'), task('Call')]);
  const sam = await person('staff', { at: '#/controls/users/anna/tasks', width: 1280 });
  // Call comes twice in a row, so opening the same task again is covered as well as changing to
  // another one.
  for (const name of ['Renew', 'Call', 'Call']) {
    await sam.see('Renew');
    await sam.tap('Controls');
    await sam.tap('Tasks');
    await sam.tap('All');
    await sam.tap(name);
    await sam.see('Basic');
    assert.equal(await (await sam.field('Name')).inputValue(), name);
    await sam.tap('Close');
    // The form has to be gone before the next round, or its "Basic" would pass for that of the
    // next task.
    await sam.seeNoMore('Basic');
  }
});
