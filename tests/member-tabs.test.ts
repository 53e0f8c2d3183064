/*
 * Goes through the tabs that staff and managers have for one member: segments and roles,
 * automations, notes and forms. Each journey lets `anna` make the member and store what the
 * business has, opens a tab by the address from `tab`, and compares the page with the stored
 * documents. Some changes reach the documents a little after the press, so those journeys poll
 * with `toggle` or `until` before they read on.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { autoprocessorsPath, newAutoprocessor, newProcessTemplate } from '#domain/automations';
import { features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { newField, newForm, newSubmission } from '#domain/forms/form';
import { newNote, newNotebook, notebooksPath, notesPath } from '#domain/notes';
import { newReminder, remindersPath } from '#domain/reminders';
import { newRoleMembership, newSegment, segmentsPath } from '#domain/segments';
import { newWebhook, webhooksPath } from '#domain/webhooks';
import { refuse } from '../server/documents/guards.ts';
import { journey, type Start } from './browser.ts';
import { type Person, until } from './person.ts';

/** Anna, whom nobody sits in front of, with what the business has by then. */
async function anna({ business }: Start, stored: (path: string, uid: string) => Record<string, Data>) {
  const { uid } = await business.member();
  const { documents } = business.business;
  // The callback gets the member's path and uid, because both are new in each journey. The keys of
  // what it returns are full document paths.
  await documents.write(Object.entries(stored(`users/${uid}`, uid)).map(([path, data]) => ({ type: 'set', path, data })));
  // The name may carry a query, as in `notes?noteId=coach`.
  return { uid, tab: (name: string) => `#/controls/users/${uid}/${name}`, documents };
}

journey('a manager puts a member into a segment and among the staff, who can look at roles only', async (start) => {
  const { uid, tab, documents } = await anna(start, () => ({
    [`${features.segments.collections.path}/level`]: { id: 'level', name: 'level' },
    [`${segmentsPath}/early`]: newSegment({ id: 'early', name: 'early birds', collection: 'level' }),
    [`${segmentsPath}/full`]: newSegment({ id: 'full', name: 'full house', collection: 'level' }),
    [`${segmentsPath}/list`]: newSegment({ id: 'list', name: 'old system' }),
    [`${segmentsPath}/lost`]: newSegment({ id: 'lost', name: 'lost', collection: 'deleted' }),
  }));
  // Makes the storing of this one membership fail, to see what the switch does then.
  documents.guard('users/{uid}/groups/full', () => refuse('Nobody else fits in.'));
  // Reads the stored memberships by id, whatever the page shows.
  const groups = (): Record<string, Data> =>
    Object.fromEntries(documents.query({ collection: `users/${uid}/groups`, where: [], order: [] }).map((one) => [one['id'], one]));

  /** While one is stored, presses on the others don't count. */
  const toggle = async (person: Person, name: string, id: string) => {
    // Taken before the press, since the loop below waits for the opposite.
    const was = id in groups();
    await person.tap(name);
    // `in` binds tighter than `===`, so this compares whether the member is in the group now with
    // whether they were before.
    while (id in groups() === was) await pause(20);
  };

  const max = await start.person('manager', { at: tab('segment') });
  await max.tap('Full House');
  await max.see('Nobody else fits in.');
  await max.tap('OK');
  await max.expectProblem(/Nobody else fits in/);
  // The switch has to go back after the refusal, as nothing was stored.
  assert.equal(await max.page.getByRole('switch', { name: 'Full House' }).isChecked(), false);
  await toggle(max, 'Early Birds', 'early');
  await max.tap('Others');
  // "Lost" names a collection that doesn't exist and still has to be found somewhere.
  await max.see('Lost');
  await toggle(max, 'Old System', 'list');
  // In and out again, so this segment is missing from the memberships checked below.
  await toggle(max, 'Old System', 'list');
  await max.tap('Admin');
  // Exact, because the plain word would also match longer names that contain it.
  const role = (person: Person) => person.page.getByRole('switch', { name: 'Staff', exact: true });
  await max.tap('Staff');
  await max.see('Your password');
  await max.tap('Cancel');
  await max.seeNoMore('Your password');
  // Leaving the question about the password must leave the role as it was.
  assert.equal(await role(max).isChecked(), false);
  await max.tap('Staff');
  await max.fill('Password', 'a guess');
  await max.tap('Continue');
  await max.see("That password isn't right");
  await max.expectProblem(/403/);
  // A wrong password keeps the question open, so the right one can be filled in at once.
  await max.fill('Password', 'secret');
  await max.tap('Continue');
  await max.page.getByRole('switch', { name: 'Staff', exact: true, checked: true }).waitFor();
  await max.tap('Studio');
  await max.see('Location staff notifications on');
  // The third membership has an id that isn't known beforehand, so it is whatever remains after
  // the two known ones.
  const { early, staff, ...others } = groups();
  assert.partialDeepStrictEqual(
    [early, staff],
    [
      { name: 'early birds', type: 'group' },
      { collection: 'team', type: 'group' },
    ],
  );
  // Its name must be its own id, which is why the key is compared with the field.
  assert.deepEqual(
    Object.values(others).map(({ name, index, type }) => [name, index, type]),
    [[Object.keys(others)[0], 100, 'notifications']],
  );

  const sam = await start.person('staff', { at: tab('segment') });
  await toggle(sam, 'Early Birds', 'early');
  await sam.tap('Admin');
  // Staff see that the role is on but can't change it. The segment above and the notifications
  // below they can.
  assert.deepEqual([await role(sam).isChecked(), await role(sam).isDisabled()], [true, true]);
  await sam.tap('Studio');
  await sam.see('Location staff notifications off');
  // The segment and the notifications are both gone again, and the role is all that is left.
  assert.deepEqual(Object.keys(groups()), ['staff']);
});

journey('whoever takes somebody off the staff decides about each password that they may know', async (start) => {
  const { uid, tab, documents } = await anna(start, (path) => ({ [`${path}/groups/staff`]: newRoleMembership('staff') }));
  // The default takes the place of undefined but not of null, so `d` really has no password.
  const endpoint = (name: string, password: string | null = 'old') => ({ ...newWebhook(), type: 'endpoint', name, password });
  const named = { a: endpoint('Till'), b: endpoint('Old site'), c: endpoint('Door'), d: endpoint('Unused', null) };
  await documents.write(Object.entries(named).map(([id, data]) => ({ type: 'set', path: `${webhooksPath}/${id}`, data: { ...data, id } })));
  // In the order a, b, c, d. A deleted endpoint gives undefined, and one without a password gives
  // null.
  const passwords = () => Object.keys(named).map((id) => documents.read(`${webhooksPath}/${id}`)?.['password']);
  const isStaff = () => !!documents.read(`users/${uid}/groups/staff`);

  const max = await start.person('manager', { at: tab('segment') });
  await max.tap('Admin');
  await max.tap('Staff');
  await max.see(/“Till” lets in whoever knows its password/);
  await max.tap('Delete the endpoint');
  await max.see(/“Old site” lets in/);
  // The first endpoint was already marked for deletion when this stops the second question. The
  // answers may take effect only after the last one, so the check below finds the role and all the
  // passwords untouched.
  await max.tap('Cancel');
  await max.page.getByRole('switch', { name: 'Staff', exact: true, checked: true }).waitFor();
  assert.deepEqual([isStaff(), ...passwords()], [true, 'old', 'old', 'old', null]);

  await max.tap('Staff');
  // The questions begin again at the first endpoint, as the earlier answer isn't kept.
  await max.see(/“Till” lets in/);
  await max.tap('New password');
  await max.see(/New password of “Till”/);
  await max.tap('Continue');
  await max.see(/“Old site” lets in/);
  await max.tap('Delete the endpoint');
  await max.see(/“Door” lets in/);
  await max.tap('Keep it as it is');
  // "Unused" has no password that anyone could know, so the third answer is the last and the role
  // goes.
  await until(() => !isStaff());
  const [till, ...others] = passwords();
  assert.match(till, /^\w{20}$/);
  // "Old site" is deleted, "Door" keeps its password and "Unused" still has none.
  assert.deepEqual(others, [undefined, 'old', null]);
  const changes = () => documents.query({ collection: 'trackedChanges', where: [], order: [] });
  // The record of the deletion can come later than the deletion itself, so it is waited for.
  await until(() => changes().length > 0);
  // The record keeps what was deleted, but without the password.
  assert.deepEqual(
    changes().map(({ operation, old }) => [operation, old.name, old.password]),
    [['delete', 'Old site', undefined]],
  );
});

journey('staff give a member an automation, take a step out of it and then the rest', async (start) => {
  // Steps are timed in minutes from the trigger, so 24 hours become 1440.
  const later = (title: string, hours: number) => newProcessTemplate({ type: 'push', title, minsFromTrigger: hours * 60 });
  // In "Stretch", `weekly` is 0, which still counts as set: the page has to say "weekly" and not
  // pass over it as it does `false` and `null`.
  const { uid, tab, documents } = await anna(start, (path, uid) => ({
    [`${autoprocessorsPath}/back`]: newAutoprocessor({
      name: 'Come back',
      triggerTypes: ['manual'],
      processTemplates: [later('We miss you', 24), later('Are you well?', 48)],
    }),
    [`${path}/reminders/stretch`]: newReminder({
      uid,
      title: 'Stretch',
      type: 'recurring',
      recurrance: { daily: false, weekly: 0, monthly: null, time: '9:0' },
    }),
    [`${path}/reminders/diary`]: newReminder({ uid, title: 'Unseen', type: 'single', time: new Date(), noteTemplate: newNote() }),
  }));
  const sam = await start.person('staff', { at: tab('automations') });
  // "Unseen" is a single reminder, but it carries a template for a note and isn't listed here.
  await sam.see('No single ones');
  await sam.tap('Recurring');
  await sam.see('weekly');
  await sam.see('"Stretch"');
  await sam.tap('Single');
  await sam.tap('Automations');
  await sam.tap('"Come back"');
  await sam.tap('Add');
  await sam.see('"We miss you"');
  await sam.tap('Delete');
  await sam.see('Delete automation manually?');
  // Looked up within the dialog, because the list behind it has a button of the same name.
  await sam.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await sam.seeNoMore('"Are you well?"');
  // One step is gone and the other stays, so a deletion takes out a step and not the whole
  // automation.
  await sam.see('"We miss you"');
  await sam.tap('Automations');
  await sam.tap('"Come back"');
  // Takes away what is left of the automation in one go.
  await sam.tap('Remove');
  await sam.see('No single ones');
  const left = documents.query({ collection: remindersPath(uid), where: [], order: [] }).map(({ title }) => title);
  // Sorted, because the query asks for no order. Both reminders from the start are still stored,
  // the unlisted one too.
  assert.deepEqual(left.sort(), ['Stretch', 'Unseen']);
});

journey('staff read what was written about a member, and come back to the same notebook', async (start) => {
  const { tab, documents, uid } = await anna(start, (path) => {
    // The id is also the title, unless `own` brings another.
    const note = (id: string, own: Partial<ReturnType<typeof newNote>>) => ({
      [`${path}/customerNotes/${id}`]: newNote({ id, title: id, ...own }),
    });
    return {
      [`${notebooksPath}/coach`]: { ...newNotebook(), id: 'coach', name: 'Coach', staff: true },
      ...note('Strong start', { addedBy: 'staff', collection: 'coach', note: 'BENCH 40 kg' }),
      ...note('Loose sheet', { addedBy: 'staff' }),
      ...note('Put away', { addedBy: 'staff', collection: 'coach', archived: true }),
      ...note('Sleep well', { collection: 'gone' }),
    };
  });
  const sam = await start.person('staff', { at: tab('notes?noteId=coach') });
  const listed = async (...titles: string[]) => {
    for (const title of titles) await sam.see(title);
    // Every title is waited for first. Then the whole list is compared, so a note too many or in
    // the wrong place fails as well.
    assert.deepEqual(await sam.page.locator('app-list-row h3').allTextContents(), titles);
  };
  await sam.see('bench 40 kg');
  await sam.see('Collection: not found');
  // The loose sheet and the archived note are left out. "Sleep well" is listed although no
  // notebook has the id `gone`.
  await listed('Strong start', 'Sleep well');
  await sam.tap('Add');
  // The new note is already set to the notebook that was open.
  await sam.see('Coach');
  await sam.fill('Title', 'Slower now');
  await sam.tap('Add');
  await listed('Slower now', 'Strong start', 'Sleep well');
  await sam.tap('Strong start');
  await sam.tap('Actions');
  await sam.see('Delete');
  // The first step back closes the actions and the second leaves the note. The reload then shows
  // whether the address still names the notebook.
  await sam.page.goBack();
  await sam.seeNoMore('Delete');
  await sam.page.goBack();
  await sam.page.reload();
  await listed('Slower now', 'Strong start', 'Sleep well');
  // Four from the start and the new one, as the notes that aren't listed are still stored.
  assert.equal(documents.query({ collection: notesPath(uid), where: [], order: [] }).length, 5);
});

journey('staff see what a member has filled in, and add to what only the member reads', async (start) => {
  // `object_heading_property` names the field whose value heads a row, so the entry below is found
  // as "71 kg". The type says whether the entries belong to the staff or to the member.
  const entity = (id: string, object_type: 'staff_user' | 'user') => ({
    [`forms/forms/forms/${id}`]: {
      ...newForm(),
      id,
      name: id,
      object: true,
      object_type,
      object_property: 'name',
      object_heading_property: 'Weight',
      items: [{ ...newField('w'), name: 'Weight', type: 'input_text' }],
    },
  });
  const waiver = { ...newForm(), id: 'waiver', name: 'Waiver' };
  const { uid, tab, documents } = await anna(start, (path, uid) => {
    // One submission stored in two places, under the member and among all submissions, so that the
    // deletion below can be checked in both.
    const sent = { ...newSubmission(), id: 'sent', uid, form: waiver, formId: 'waiver', submissionTime: new Date(), status: 'received' };
    return {
      'forms/forms/forms/waiver': waiver,
      ...entity('measures', 'staff_user'),
      ...entity('diary', 'user'),
      [`${path}/forms/sent`]: sent,
      'formSubmissions/sent': sent,
      [`${path}/forms/other`]: { ...sent, id: 'other', formId: 'other', form: { ...waiver, name: 'Other' } },
      [`${path}/custom/staff/measures/m1`]: { id: 'm1', index: 1, Weight: '71 kg' },
    };
  });
  const sam = await start.person('staff', { at: tab('forms?type=form&formId=waiver'), width: 1280 });
  await sam.see('received');
  // The submission of the other form must not show, as the address asks for the waiver. Counted
  // after the wait above, when the list has come.
  assert.equal(await sam.page.getByText('other').count(), 0);
  await sam.tap('Export');
  await sam.tap('Next');
  await sam.page.locator('ion-popover').getByRole('button', { name: 'Export' }).click();
  // No range was chosen, so both of its fields are empty, and the file is named after the form's
  // id.
  await sam.isAt('#/csv-data-exporter?timeRange=&timeRangeModifier=&dataType=forms&exportFileName=forms_waiver');
  await sam.page.goBack();
  await sam.tap('Delete');
  await sam.tap('Delete');
  await sam.see('None');
  // Deleting here takes the member's copy away and leaves the one among all submissions.
  assert.deepEqual([documents.read(`users/${uid}/forms/sent`), documents.read('formSubmissions/sent')?.['id']], [null, 'sent']);

  await sam.open(tab('forms?type=staff_user&formId=measures'));
  await sam.tap('71 kg');
  // The address needs the uid besides the id, because the entry is stored under the member.
  await sam.isAt(`#/objects/measures/m1?uid=${uid}`);

  await sam.open(tab('forms?type=user&formId=diary'));
  await sam.see(/Only the member sees/);
  await sam.tap('Add');
  await sam.fill('Weight', '70 kg');
  await sam.tap('Add');
  // The page says the same after adding as before: staff can put something in but don't get to
  // read it. That it was stored shows in the documents alone.
  await sam.see(/Only the member sees/);
  assert.partialDeepStrictEqual(documents.query({ collection: `users/${uid}/custom/user/diary`, where: [], order: [] }), [
    { Weight: '70 kg' },
  ]);
});
