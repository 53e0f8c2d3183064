/*
 * Follows submitted forms from their arrival through the steps that staff define and on into the
 * archive. Submissions are written straight into the documents, once into the queue of the
 * business and once under the member, while staff work on them in the browser. The asserts then
 * read the documents to see that queue, member's copy and archive tell the same story. Steps
 * within a journey build on one another, so later totals include what was archived earlier.
 */
import assert from 'node:assert/strict';
import { copiesOf } from '#domain/copies';
import { newField, newForm, newSubmission } from '#domain/forms/form';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { journey, type Start } from './browser.ts';
import { until } from './person.ts';
import { runDueJobs } from './wait-for-jobs.ts';

/**
 * Covers the answers that are easily mistaken for none: `smokes` is false and `drinks` is 0, while
 * `news` has no value at all. The first journey looks for exactly this difference.
 */
const answered = (value: string) => ({
  ...newForm(),
  id: 'waiver',
  name: 'waiver',
  items: [
    { ...newField('injury'), name: 'Any injury?', type: 'text_area' as const, value },
    { ...newField('smokes'), name: 'Do you smoke?', type: 'toggle' as const, value: false },
    { ...newField('news'), name: 'News by mail?', type: 'toggle' as const },
    { ...newField('drinks'), name: 'Drinks a day', type: 'input_number' as const, value: 0 },
  ],
});

/** A member whose forms arrive at the business's first location, or elsewhere. */
async function memberOf({ business }: Start) {
  const { uid } = await business.member();
  return {
    uid,
    submits(id: string, name: string, answer = 'No', location: string | null = null) {
      const form = answered(answer);
      const data = { ...newSubmission(), id, uid, name, location, form, formId: form.id, submissionTime: new Date(), submitted: true };
      // `business` is renamed because the outer function already uses that name. Both paths get
      // the same data in one write.
      const { business: inQueue, member } = copiesOf('formSubmissions', data);
      return business.documents.write([inQueue, member!].map((path) => ({ type: 'set', path, data })));
    },
  };
}

/**
 * Queries anew on each call, so it can be used before and after a step.
 */
const archived = ({ business }: Start) => business.documents.query({ collection: 'formSubmissionArchive', where: [], order: [] });

journey('staff name the steps, and take a form that arrives through them into the archive', async (start) => {
  const { documents } = start.business;
  await documents.write([
    { type: 'set', path: `${locationsPath}/zoo`, data: { ...newLocation('Australia/Perth'), id: 'zoo', name: 'Zoo' } },
  ]);
  const { uid, submits } = await memberOf(start);
  const sam = await start.person('staff', { at: '#/form-manager/settings' });
  await sam.tap('Add Status');
  await sam.fill('Name', 'Checked');
  // Names match by part unless `exact` is set, and "Add" is also a part of "Add Status".
  await sam.page.getByRole('button', { name: 'Add', exact: true }).click();
  await sam.see('2 - checked');
  await sam.tap('Save');
  await sam.see('Saved');
  const names = documents.read('forms/formSettings')!['formStatus'].map(({ name }: { name: string }) => name);
  // Typed as "Checked" but kept in lower case, like the label seen above.
  assert.deepEqual(names, ['received', 'checked']);

  await sam.open('#/form-review');
  await sam.see('None');
  // Written before the form of anna, so once hers is listed, the absence of this one is not a
  // matter of waiting longer.
  await submits('elsewhere', 'tim', 'No', 'zoo');
  await submits('a', 'anna bell', 'My left knee');
  await sam.tap('received - anna bell');
  await sam.see('My left knee');
  for (const answer of [/^False$/i, /^0$/]) await sam.see(answer);
  // A row of dots stands for a missing answer. One is expected, for `news`; a second would mean
  // that false or 0 was taken for empty.
  assert.equal(await sam.page.getByText(/^\s*\.+\s*$/).count(), 1, 'only what nobody has touched has no answer');
  assert.equal(await sam.page.getByText('tim').count(), 0);

  await sam.tap('Mark submission "checked"');
  await sam.seeNoMore('Mark Submission');
  const member = `users/${uid}/forms/a`;
  // Moving a form on has to change the copy in the queue and the one of the member alike.
  assert.deepEqual([documents.read('formSubmissions/a')!['status'], documents.read(member)!['status']], ['checked', 'checked']);
  await sam.tap('Archive');
  await sam.see('Successfully archived');
  await sam.tap('OK');
  await sam.seeNoMore('Archive');
  // Archiving takes the form out of the queue, while the member's copy stays and is marked.
  assert.deepEqual([documents.read('formSubmissions/a'), documents.read(member)!['archived']], [null, true]);
  assert.deepEqual(
    archived(start).map(({ id, status }) => [id, status]),
    [['a', 'checked']],
  );
  await sam.tap('Back');
  await sam.see('None');

  // With the member's copy gone and the queue empty, the report can find the form just in the
  // archive.
  await documents.write([{ type: 'delete', path: member }]);
  await sam.open('#/reports/forms');
  await sam.tap('Search');
  await sam.tap('anna bell');
  await sam.see('My left knee');
});

journey('staff archive what they have filtered, also what its member has deleted', async (start) => {
  const { documents } = start.business;
  const steps = ['received', 'checked'].map((name) => ({ name }));
  await documents.write([{ type: 'merge', path: 'forms/formSettings', data: { formStatus: steps } }]);
  const { uid, submits } = await memberOf(start);
  for (const id of ['a', 'b', 'c']) await submits(id, `anna ${id}`);
  await documents.write([{ type: 'update', path: 'formSubmissions/c', changes: [['status', 'checked']] }]);
  // Leaves `a` in the queue without a copy at its member, so archiving has to cope with one that
  // is missing.
  await documents.write([{ type: 'delete', path: `users/${uid}/forms/a` }]);

  const sam = await start.person('staff', { at: '#/form-review', width: 1280 });
  await sam.see('checked - anna c');
  const [location] = documents.query({ collection: locationsPath, where: [], order: [] });
  const counts = () => documents.read(`staffDisplay/${location!['id']}`)!['formStatus'];
  // The counts are stored by the app some time after the list opens; comparing them later needs
  // them to be there first.
  await until(() => counts().length > 0);
  await sam.tap('Received');
  await sam.seeNoMore('checked - anna c');
  await sam.tap('Archive all');
  await sam.see(/archive all 2 form submissions/);
  await sam.tap('Archive');
  await sam.see('None');
  // A second tap lifts the filter, and the form it had hidden was left alone by "Archive all".
  await sam.tap('Received');
  await sam.see('checked - anna c');
  const ids = archived(start).map(({ id }) => id);
  assert.deepEqual([ids, documents.read(`users/${uid}/forms/b`)!['archived']], [['a', 'b'], true]);

  // Two received and one checked, although the two are archived by now.
  assert.deepEqual(counts(), [2, 1], 'as they were when the list was opened');

  // A list of any length opens, and all of it is put away at once
  await documents.write([{ type: 'delete', path: 'formSubmissions/c' }]);
  for (let n = 0; n < 120; n++) await submits(`many${n}`, `person ${n}`);
  await sam.see('Show more');
  // The list grows by 30: after "Show more", the item with index 59 is the 60th.
  assert.equal(await sam.page.getByText(/person \d+/i).count(), 30);
  await sam.tap('Show more');
  await sam.page
    .getByText(/person \d+/i)
    .nth(59)
    .waitFor();
  await sam.tap('Archive all');
  await sam.see(/archive all 120 form submissions/);
  await sam.tap('Archive');
  // One after the other
  await sam.page.getByText('None', { exact: true }).filter({ visible: true }).waitFor({ timeout: 90_000 });
  // The 120 from here and the two archived before.
  assert.equal(archived(start).length, 122);

  // What is called something else takes all of it along
  await sam.open('#/form-manager/settings');
  await sam.tap('1 - received');
  await sam.fill('Name', 'Arrived');
  await sam.tap('Done');
  await sam.see('1 - arrived');
  await sam.tap('Save');
  await sam.see('Saved');
  // The new name reaches what is already stored through a job, so the job has to run before the
  // statuses are read.
  await runDueJobs(start.business);
  // Takes the whole archive and one copy of a member. The set leaves a single name if none kept
  // the old one.
  const found = [...archived(start), documents.read(`users/${uid}/forms/many1`)!].map(({ status }) => status);
  assert.deepEqual([...new Set(found)], ['arrived']);
});
