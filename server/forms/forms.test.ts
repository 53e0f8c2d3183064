/*
 * Runs whole test businesses and sends them submissions and records as members, staff and guests,
 * to pin down what the server stores or refuses whatever an app claims. A submission lies in two
 * places, in `formSubmissions` for staff and in its member's own `forms` folder; `setCopies`
 * writes both in one batch, and archiving moves the staff's copy to `formSubmissionArchive`.
 * Writes through `business.connect` are checked against the person's rights, while
 * `documents.write` prepares the state directly. Some effects come later, so tests wait with
 * `settled` or `runDueJobs` before they look, and they move the business's clock where dates
 * matter.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { type FormRecord, type ObjectType, formsPath, newField, newForm, newSubmission } from '#domain/forms/form';
import { objectsPath } from '#domain/forms/scopes';
import { locationsPath } from '#domain/locations';
import { archiveCopies, restoreCopies, setCopies, updateCopies } from '../../app/core/update-copies.ts';
import type { Database } from '../../app/platform/documents/database.ts';
import { TestClock, testBusiness } from '../../tests/business.ts';
import { runDueJobs } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';

const denied = { code: 'denied' };

test('members hand submissions in, staff move them on', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  // The values expected below, status `new` and location `pier`, match the first status in this
  // list and Anna's active location.
  await documents.write([
    { type: 'set', path: 'forms/formSettings', data: { formStatus: [{ name: 'new' }, { name: 'checked' }] } },
    { type: 'set', path: `${formsPath}/health`, data: newForm() },
    { type: 'set', path: `${locationsPath}/pier`, data: { name: 'Pier', index: 0 } },
    { type: 'update', path: `users/${anna.uid}`, changes: [['activeLocation', 'pier']] },
  ]);
  const places = ['formSubmissions/s', `users/${anna.uid}/forms/s`];
  const stored = () => places.map((path) => documents.read(path));
  // `id` comes after `more`, so each call writes the same two records again and `stored` can
  // always look in the same places.
  const handIn = async (database: Database, more: Data) => {
    const batch = database.batch();
    setCopies(batch, 'formSubmissions', {
      ...newSubmission(),
      uid: anna.uid,
      formId: 'health',
      submitted: true,
      form: newForm(),
      ...more,
      id: 's',
    });
    await batch.commit();
  };
  const isNew = { status: 'new', archived: false, location: 'pier' };
  // Compares only the fields named in `expected`, but in both copies, so a change that reaches
  // just one of them fails.
  const stands = (expected: Data, what: string) => {
    for (const record of stored()) assert.partialDeepStrictEqual(record, expected, what);
  };

  // A text, a date far ahead and nothing at all: each is replaced by the business's own time, just
  // as the status and the archive mark that Anna sends are replaced.
  for (const submissionTime of ['soon', new Date('2999-01-01'), null]) {
    await handIn(asAnna, { status: 'checked', archived: true, submissionTime });
    stands({ ...isNew, submissionTime: business.clock.now() }, 'whatever the app says');
  }
  // The same status that was ignored when Anna sent it is kept when staff set it.
  await updateCopies(asSam, 'formSubmissions', { id: 's', uid: anna.uid }, { status: 'checked' });
  stands({ ...isNew, status: 'checked' }, 'staff move it on');
  // Anna changes each copy by itself. Her `done` and `nowhere` aren't stored; the submission goes
  // back to `new` and `pier`, so staff see that it needs another look.
  for (const path of places) await asAnna.doc(path).update({ status: 'done', location: 'nowhere' });
  stands(isNew, 'a member who changes it hands it in again');
  // A member can remove their own copy but not the one with staff, which stays as `new`.
  await assert.rejects(asAnna.doc('formSubmissions/s').delete(), denied);
  await asAnna.doc(places[1]).delete();
  assert.deepEqual(
    stored().map((record) => record?.['status']),
    ['new', undefined],
  );

  // Without a uid there is no member whose location could be used, so the first location is
  // expected. Only the staff's copy is checked, as the record names nobody whose folder could hold
  // another.
  await handIn(asSam, { status: null, uid: null });
  assert.partialDeepStrictEqual(stored()[0], { status: 'new', location: firstLocation });
  // What staff fill in themselves isn't overwritten, unlike the same fields from a member.
  await handIn(asSam, { status: 'checked', location: 'pier' });
  stands({ status: 'checked', location: 'pier' }, 'staff begin where they want');
});

test('what was signed stays as it was signed, with staff and in the archive', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  // Writes the form as the business holds it. Submissions carry a form of their own, so the tests
  // can let the two disagree about `showSubmissionEdit`.
  const publish = (showSubmissionEdit: boolean) =>
    documents.write([{ type: 'set', path: `${formsPath}/waiver`, data: { ...newForm(), showSubmissionEdit } }]);
  const [queue, own] = ['formSubmissions/s', `users/${anna.uid}/forms/s`];
  // Builds a submission whose only answer is `answer`; `more` comes last and can override every
  // other field, including `id` and `form`.
  const filled = (answer: string, more: Data = {}) => {
    const form = { ...newForm(), showSubmissionEdit: false, items: [{ ...newField('injury'), value: answer }] };
    return { ...newSubmission(), id: 's', uid: anna.uid, name: 'Anna', formId: 'waiver', submitted: true, form, ...more };
  };
  const send = async (answer: string, more?: Data) => {
    const batch = asAnna.batch();
    setCopies(batch, 'formSubmissions', filled(answer, more));
    await batch.commit();
  };
  const said = (path: string) => documents.read(path)?.['form'].items[0].value;
  // The message is checked too, so that a refusal for some other reason doesn't pass for this one.
  const refused = { code: 'denied', message: /can’t be changed/ };

  await publish(false);
  // "only saved", says a request that brings it to staff all the same
  await asAnna.doc(queue).set(filled('none', { submitted: false }));
  // Sends the same answer again, now as submitted. It must be accepted, or a record first written
  // as only saved could never be completed.
  await send('none');
  assert.equal(documents.read(queue)?.['submitted'], true);
  await updateCopies(asSam, 'formSubmissions', { id: 's', uid: anna.uid }, { status: 'checked' });
  // Taken after staff have moved it on, so the comparisons below also notice if a member's write
  // resets the status.
  const [signed, hers] = [documents.read(queue), documents.read(own)];
  // With the clock a day further, a date that is written anew would differ from the one in
  // `signed`.
  clock.move({ days: 1 });
  // Tries the ways round the rule on both copies. Another answer is refused, also without its
  // `formId` or as only saved. The writes after that leave the answer alone and succeed, but must
  // change nothing: not the question's wording, the name, or the form's own permission to edit.
  const stays = async () => {
    for (const path of [queue, own]) {
      for (const more of [{}, { formId: null }, { submitted: false }])
        await assert.rejects(asAnna.doc(path).set(filled('knee', more)), refused);
      await asAnna.doc(path).update({ 'form.items': [{ ...newField('injury'), name: 'Fit?', value: 'none' }] });
      await asAnna.doc(path).update({ formId: null, submitted: false, name: 'Eve', 'form.name': 'Other', 'form.showSubmissionEdit': true });
    }
    await assert.rejects(send('knee'), refused);
    // Repeating the same answer isn't an error, since an app may send again when it hasn't seen
    // the reply.
    await send('none');
    assert.deepEqual([documents.read(queue), documents.read(own)], [signed, hers]);
  };
  await stays();
  // The form itself is gone now, so the protection has to come from what is stored with the
  // submission.
  await documents.write([{ type: 'delete', path: `${formsPath}/waiver` }]);
  await stays();

  await publish(false);
  await archiveCopies(asSam, 'formSubmissions', { id: 's', uid: anna.uid });
  // Archiving has emptied this place, but its id can't be used for another answer.
  await assert.rejects(asAnna.doc(queue).set(filled('knee')), refused);
  await asAnna.doc(own).delete();
  // The member's copy is deleted too, and even a merely saved record can't bring a different
  // answer under the old id.
  await assert.rejects(asAnna.doc(own).set(filled('knee', { submitted: false })), refused);
  // The same answer is accepted in both places, though under another question. It must not return
  // to the staff's queue, and the member's copy gets back the form that was signed, not the one
  // sent here.
  for (const path of [queue, own]) {
    const items = [{ ...newField('injury'), name: 'What are you afraid of?', value: 'none' }];
    await asAnna.doc(path).set(filled('none', { name: 'Eve', form: { ...newForm(), items } }));
  }
  assert.equal(documents.read(queue), null, 'what is archived doesn’t come once more');
  assert.deepEqual(documents.read(own)?.['form'], signed!['form'], 'the same answer to another question');

  // Permission given later applies to new submissions only; `s` was sent while changes were
  // forbidden.
  await publish(true);
  await assert.rejects(send('knee'), refused, 'the form is opened to changes afterwards');

  // from then on it can be changed, but not under its old date, and nothing in the archive is replaced
  const [sentAt, later] = [clock.now(), { id: 'later' }];
  await send('none', later);
  clock.move({ days: 1 });
  // The change is allowed, but it names the time of the first sending. The business's current time
  // has to be stored, or new answers would look as old as the first ones.
  await send('knee', { ...later, submissionTime: sentAt });
  await asAnna.doc('formSubmissions/later').update({ submissionTime: sentAt });
  assert.deepEqual(
    [said(`users/${anna.uid}/forms/later`), documents.read('formSubmissions/later')?.['submissionTime']],
    ['knee', clock.now()],
  );
  // Archives three times under one id. The first round stores `knee` as `later`; the second brings
  // the same answer and adds nothing; the third stores `back` as `later` and keeps the earlier
  // `knee` under another id. With `s` that makes three records.
  for (const answer of ['knee', 'knee', 'back']) {
    await send(answer, later);
    await archiveCopies(asSam, 'formSubmissions', { ...later, uid: anna.uid });
  }
  const archived = documents.query({ collection: 'formSubmissionArchive', where: [], order: [] });
  // The id under which a replaced record is kept isn't known beforehand, so every id other than
  // these two is shown as `kept`.
  const found = archived.map(({ id, form }) => `${['s', 'later'].includes(id) ? id : 'kept'}: ${form.items[0].value}`);
  assert.deepEqual(found.toSorted(), ['kept: knee', 'later: back', 's: none']);

  const diary = asAnna.doc(`users/${anna.uid}/forms/diary`);
  // Never submitted, and of a form of type `static`: such a record stays open to its member
  // although the form forbids changes to submissions.
  const day = (answer: string) => diary.set(filled(answer, { id: 'diary', formId: 'diary', submitted: false }));
  await documents.write([{ type: 'set', path: `${formsPath}/diary`, data: { ...newForm(), type: 'static', showSubmissionEdit: false } }]);
  await day('good');
  await day('bad');
  await archiveCopies(asSam, 'formSubmissions', { id: 'diary', uid: anna.uid });
  await day('better');
  assert.equal(said(`users/${anna.uid}/forms/diary`), 'better', 'what was only saved is hers, also after staff have archived it');
});

/** Two forms, of which one is signed, and somebody who knows how to send what no app would. */
async function signing() {
  // The caller has to dispose of the business, which each test does with `await using _`.
  const business = await testBusiness();
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  // The form's name equals its id, so a test can tell from the stored name which form the server
  // took.
  const publish = (id: string, more: Partial<FormRecord>) =>
    business.documents.write([{ type: 'set', path: `${formsPath}/${id}`, data: { ...newForm(), name: id, ...more } }]);
  await publish('waiver', { showSubmissionEdit: false });
  await publish('survey', {});
  // The enclosed form claims to be `waiver` whatever `formId` says. Only a server that looks the
  // form up itself stores the right name.
  const sent = (id: string, formId: string, answer: string, more: Data = {}) => {
    const form = { ...newForm(), id: 'waiver', name: 'waiver', items: [{ ...newField('injury'), value: answer }] };
    return { ...newSubmission(), id, uid: anna.uid, formId, submitted: true, submissionTime: business.clock.now(), form, ...more };
  };
  const send = async (record: ReturnType<typeof sent>, by = asAnna) => {
    const batch = by.batch();
    setCopies(batch, 'formSubmissions', record);
    await batch.commit();
  };
  // The staff's copy comes first, the member's second. A missing one is `null` in spite of the
  // `!`.
  const copies = (id: string) => [`formSubmissions/${id}`, `users/${anna.uid}/forms/${id}`].map((path) => business.documents.read(path)!);
  return { business, anna, asAnna, asSam, publish, sent, send, copies };
}
const refused = { code: 'denied', message: /can’t be (changed|deleted)/ };

test('the business says when it has got a form, and which one it is', async () => {
  const { business, asAnna, asSam, anna, sent, send, copies } = await signing();
  await using _ = business;
  const { clock, documents } = business;
  const [first, lastYear] = [clock.now(), new Date('2029-01-07')];
  const stands = (id: string, expected: Data, what: string) => {
    for (const copy of copies(id)) assert.partialDeepStrictEqual(copy, expected, what);
  };
  // Both dates lie in the past. A member may state the first, but the second is for the business
  // alone to set.
  const dated = { submissionTime: lastYear, receivedAt: lastYear };
  // The old `submissionTime` stays, `receivedAt` becomes the time of arrival, and the enclosed
  // form is named after `survey`, to which `formId` points.
  await send(sent('s', 'survey', 'none', dated));
  stands('s', { submissionTime: lastYear, receivedAt: first, form: { id: 'survey', name: 'survey' } }, 'an old date, and another name');
  clock.move({ days: 1 });
  // A day later the same answer arrives without `receivedAt`. It counts as a repetition, so the
  // first time of arrival stays.
  await send(sent('s', 'survey', 'none', { receivedAt: null }));
  stands('s', { receivedAt: first }, 'sent once more after a lost answer, by an app of before');
  // With another answer it is a new statement: both dates become the current time, although the
  // old ones are sent along.
  await send(sent('s', 'survey', 'knee', dated));
  stands('s', { submissionTime: clock.now(), receivedAt: clock.now(), form: { name: 'survey' } }, 'other answers');

  const own = asAnna.collection(`users/${anna.uid}/forms`);
  // `unknown` is submitted for a form that doesn't exist, `saved` is only saved for the waiver.
  // Neither may be changed afterwards, not even by a record that says it is only saved.
  for (const [id, formId] of Object.entries({ unknown: 'nowhere', saved: 'waiver' })) {
    await own.doc(id).set(sent(id, formId, 'none', { submitted: formId !== 'waiver' }));
    await assert.rejects(own.doc(id).set(sent(id, formId, 'knee', { submitted: false })), refused, id);
  }

  // Staff send for a member through the same path, and the time of arrival is noted just the same.
  await send(sent('till', 'waiver', 'none'), asSam);
  stands('till', { receivedAt: clock.now() }, 'staff send it for her');
  // Written directly, as a record without a time of arrival can't come about through `send`.
  // Restoring it must leave that time empty and not put in the day of the restoring.
  await documents.write([
    { type: 'set', path: 'formSubmissionArchive/old', data: { ...sent('old', 'waiver', 'none', dated), receivedAt: null } },
  ]);
  await restoreCopies(asSam, 'formSubmissions', { id: 'old', uid: anna.uid });
  assert.partialDeepStrictEqual(copies('old')[0], { submissionTime: lastYear, receivedAt: null }, 'from before that was noted');
});

test('what was sent before a form was closed to changes stays closed when staff open it again, or merge it', async () => {
  const { business, asSam, anna, publish, sent, send, copies } = await signing();
  await using _ = business;
  const { documents } = business;
  // Both are sent while the form allows changes; one then goes to the archive, so the closing has
  // to reach records there too.
  for (const id of ['s', 'archived']) await send(sent(id, 'survey', 'none'));
  await archiveCopies(asSam, 'formSubmissions', { id: 'archived', uid: anna.uid });
  await publish('survey', { showSubmissionEdit: false });
  await documents.settled();
  // Closing the form takes effect on earlier submissions through jobs. They have to run before the
  // form is opened again, or there would be nothing left for them to notice.
  await runDueJobs(business);
  await publish('survey', {});
  // What is sent after the reopening can be changed as usual, so the lock lies on the earlier
  // submissions and not on the form.
  await send(sent('new', 'survey', 'none'));
  await send(sent('new', 'survey', 'knee'));
  const stays = async () => {
    for (const id of ['s', 'archived']) await assert.rejects(send(sent(id, 'survey', 'knee')), refused);
  };
  await stays();
  await publish('other', {});
  // Merging is deleting one form and naming it in the other's `mergedFrom`. The jobs then move its
  // submissions to `other`, and the lock has to move with them.
  await documents.write([
    { type: 'delete', path: `${formsPath}/survey` },
    { type: 'merge', path: `${formsPath}/other`, data: { mergedFrom: 'survey' } },
  ]);
  await runDueJobs(business);
  assert.equal(copies('s')[0]!['formId'], 'other');
  await stays();
  // The refused attempts have neither added to the archive nor replaced anything there.
  assert.equal(documents.query({ collection: 'formSubmissionArchive', where: [], order: [] }).length, 1);
});

test('what somebody has signed stays with the business, whoever deletes it', async () => {
  const { business, asAnna, asSam, anna, publish, sent } = await signing();
  await using _ = business;
  const { accounts, documents, files } = business;
  const own = asAnna.collection(`users/${anna.uid}/forms`);
  const kept = (id: string) => documents.read(`formSubmissionArchive/${id}`);
  // Both forms go without review, so the records below are written to the member's folder alone
  // and reach the archive only when something deletes them.
  await publish('waiver', { noReview: true, showSubmissionEdit: false });
  await publish('locked', { noReview: true, showSubmissionDelete: false });

  const folder = `users/${anna.uid}/media`;
  const signature = await files.save({ path: `${folder}/signature.png`, type: 'image/png', bytes: new Uint8Array([1]) });
  // One id for each way a record can end: `waiver` deleted by its member, `lastly` along with the
  // account, `staffs` by staff, `survey` from a form open to changes, and `locked` from a form
  // that forbids deleting.
  const ids = { waiver: 'waiver', lastly: 'waiver', staffs: 'waiver', survey: 'survey', locked: 'locked' };
  for (const [id, formId] of Object.entries(ids)) await own.doc(id).set(sent(id, formId, id === 'waiver' ? signature.url : 'none'));
  await documents.settled();
  // Waiting comes first: the signature has to leave the member's folder before that folder is
  // emptied, or its file would be gone.
  await files.deleteUnder(folder);

  await assert.rejects(own.doc('locked').delete(), refused);
  for (const id of ['waiver', 'survey']) await own.doc(id).delete();
  await asSam.doc(`users/${anna.uid}/forms/staffs`).delete();
  assert.partialDeepStrictEqual(kept('waiver'), { formId: 'waiver', archived: true, form: { items: [{ value: signature.url }] } });
  // The archived record still names the address, so the file behind it must still be served.
  assert.equal((await business.http.inject(new URL(signature.url).pathname)).statusCode, 200, 'her signature');
  await assert.rejects(own.doc('waiver').set(sent('waiver', 'waiver', 'knee')), refused, 'sent anew under its name');

  // Deleting the account overrides the ban on deleting: `locked` goes although its member couldn't
  // remove it.
  await accounts.delete(anna.uid);
  await documents.settled();
  assert.equal(documents.read(`users/${anna.uid}/forms/locked`), null);
  // Two are kept. `staffs` was signed too but deleted by staff, and the forms of `survey` and
  // `locked` allow changes, so none of these three is archived.
  assert.deepEqual(Object.keys(ids).filter(kept), ['waiver', 'lastly']);
});

test('a form for once is sent once, also after its member has deleted their copy', async () => {
  const { business, asAnna, asSam, anna, publish, sent, send } = await signing();
  await using _ = business;
  await publish('once', { restrictSubmissionNo: 2 });
  await publish('private', { restrictSubmissionNo: 1, noReview: true });
  const own = asAnna.collection(`users/${anna.uid}/forms`);
  // Always tries a third id, so that it can't pass for a change to one of the first two.
  const again = () => assert.rejects(send(sent('third', 'once', 'none')), /submission limit for this form of 2 times/);
  // Counts to the limit of 2: `first` still counts after its member has deleted their copy, after
  // archiving, and once only in spite of the archived correction. `second` is therefore accepted
  // and `third` isn't, even when the member's copy of `second` is gone as well.
  await send(sent('first', 'once', 'none'));
  await own.doc('first').delete();
  const archive = () => archiveCopies(asSam, 'formSubmissions', { id: 'first', uid: anna.uid });
  await archive();
  // A correction that is archived, too, is no other one
  await asSam.doc('formSubmissions/first').set(sent('first', 'once', 'knee'));
  await archive();
  await send(sent('second', 'once', 'none'));
  await again();
  await own.doc('second').delete();
  await again();

  // This form goes without review, so staff hold no copy. Deleting the only record makes room
  // again, and `two` is accepted despite the limit of 1.
  for (const id of ['one', 'two']) {
    await own.doc(id).set(sent(id, 'private', 'none'));
    await own.doc(id).delete();
  }
});

test('a daily form opens on the next day of its location', async () => {
  // In January, Sydney is 11 hours ahead of UTC, so the test begins there at 21:00 on the 7th.
  await using business = await testBusiness({}, new TestClock('2030-01-07T10:00:00Z'));
  const anna = await business.member();
  await business.documents.write([
    { type: 'set', path: `${locationsPath}/pier`, data: { name: 'Pier', index: 0, openingHoursTz: 'Australia/Sydney' } },
    { type: 'update', path: `users/${anna.uid}`, changes: [['activeLocation', 'pier']] },
    { type: 'set', path: `${formsPath}/mood`, data: { ...newForm(), restrictOnePerDays: 1 } },
  ]);
  const database = business.connect(anna).business;
  const send = (id: string) => database.doc(`users/${anna.uid}/forms/${id}`).set({ ...newSubmission(), formId: 'mood', form: newForm() });
  await send('at 9 in the evening');
  // Now it is 23:59 in Sydney, still the same day. One minute later it is the 8th there, though
  // only 13:00 on the 7th in UTC and three hours after the first sending: the location's calendar
  // day counts, not 24 hours.
  business.clock.move({ hours: 2, minutes: 59 });
  await assert.rejects(send('before midnight'), /every 1 days/);
  business.clock.move({ minutes: 1 });
  await send('at midnight');
  await assert.rejects(send('again'), /every 1 days/);
});

test('nobody can swap the files of a form that staff have received, and they stay when its sender leaves', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const path = `users/${anna.uid}/media/waiver`;
  // Goes through real HTTP with Anna's token, so the checks of the upload route apply. Gives the
  // new address, or the status if it was refused.
  const upload = async (body: string, to = path) => {
    const headers = { authorization: `Bearer ${anna.token}`, 'content-type': 'text/plain' };
    const answer = await fetch(`${business.url}/files?path=${encodeURIComponent(to)}`, { method: 'POST', body, headers });
    return answer.ok ? ((await answer.json()) as { url: string }).url : answer.status;
  };
  const [signed, other] = [(await upload('signed')) as string, (await upload('hers', `users/${anna.uid}/media/other`)) as string];
  const read = async (url: string) => {
    const answer = await fetch(url);
    return answer.ok ? answer.text() : answer.status;
  };
  // The address lies inside an object in a list, so files have to be found at any such depth, not
  // just as plain answers.
  const form = { ...newForm(), items: [{ ...newField('children'), value: [{ Waiver: signed }] }] };
  const batch = business.connect(anna).business.batch();
  setCopies(batch, 'formSubmissions', { ...newSubmission(), uid: anna.uid, submitted: true, form, id: 's' });
  await batch.commit();
  // By now the signed file has to have moved out of Anna's folder; the two attempts after this
  // rely on it.
  await business.documents.settled();
  // Naming the file by its address leads to the path where it lies now, which is no longer Anna's,
  // hence 403.
  assert.equal(await upload('swapped', signed), 403);
  // The old path is still hers, so this upload succeeds, but it creates a separate file and leaves
  // the signed one as it was.
  await upload('swapped');
  assert.equal(await read(signed), 'signed');
  await business.accounts.delete(anna.uid);
  await business.documents.settled();
  // The file that no submission names goes with the account; the signed one stays.
  assert.deepEqual([await read(signed), await read(other)], ['signed', 404]);
});

test('who adds, sees, changes and deletes the records of entity forms depends on their scope', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  const people = { member: anna, other: ben, staff: sam, guest: undefined };
  type Who = keyof typeof people;
  const everybody: Who[] = ['member', 'other', 'staff', 'guest'];
  // For each scope, who may do what in Anna's folder or the shared one. The rows aren't nested: in
  // `user`, staff may add a record but can't see or change it afterwards.
  const cases: [ObjectType, { add: Who[]; see: Who[]; change: Who[] }][] = [
    ['staff', { add: ['staff'], see: ['staff'], change: ['staff'] }],
    ['staff_display', { add: ['staff'], see: everybody, change: ['staff'] }],
    ['staff_user', { add: ['staff'], see: ['member', 'staff'], change: ['staff'] }],
    ['user_display', { add: ['member', 'staff'], see: ['member', 'staff'], change: ['member', 'staff'] }],
    ['user', { add: ['member', 'staff'], see: ['member'], change: ['member'] }],
  ];
  for (const [type, rights] of cases) {
    const path = objectsPath({ id: 'diary', object_type: type, object_relevant_relator_id: null }, { uid: anna.uid })!;
    for (const who of everybody) {
      const database = business.connect(people[who]).business;
      const stored = `${path}/of-${who}`;
      // Everybody gets a record of their own, written directly, so that one person's change or
      // deletion can't affect the next one's attempts.
      await business.documents.write([{ type: 'set', path: stored, data: { mood: 'good', index: 1 } }]);
      // Reading is tried on one record and as a sorted query, since the two could be decided
      // differently. Deleting comes last because the attempts before it need the record.
      const attempts: [keyof typeof rights, () => Promise<unknown>][] = [
        ['add', () => database.collection(path).add({ mood: 'fine', index: 2 })],
        ['see', () => database.doc(stored).get()],
        ['see', () => database.collection(path).orderBy('index', 'desc').get()],
        ['change', () => database.doc(stored).set({ mood: 'low', index: 1 })],
        ['change', () => database.doc(stored).delete()],
      ];
      for (const [what, attempt] of attempts) {
        const may = rights[what].includes(who);
        // Gives `true` for success and `false` for a denial. Any other error gives its code, which
        // equals neither, so a crash can't pass for a refusal.
        const outcome = await attempt().then(
          () => true,
          ({ code }) => code !== 'denied' && code,
        );
        assert.equal(outcome, may, `${type}: ${who}, ${what}`);
      }
    }
  }
});

test('nobody begins a record of a form that is closed to them, or a second one of a form with one each, and theirs go on', async () => {
  await using business = await testBusiness();
  const [anna, sam] = [await business.member(), await business.member('staff')];
  // Open only to members of the group `gold`, to which Anna doesn't belong at first.
  const diary = { ...newForm(), object: true, requiredGroups: ['gold'] };
  await business.documents.write([
    { type: 'set', path: `${formsPath}/diary`, data: diary },
    { type: 'set', path: `${formsPath}/motto`, data: { ...newForm(), object: true, object_limit: 1 } },
  ]);
  const denied = (message: RegExp) => ({ code: 'denied', message });
  for (const scope of ['user', 'display']) {
    const write = (by: typeof anna, form: string, id: string) =>
      business.connect(by).business.doc(`users/${anna.uid}/custom/${scope}/${form}/${id}`).set({ mood: 'good', index: 1 });
    // Staff may begin a record for Anna although the form is closed to her. She can't begin
    // `second`, but she can go on with `first`.
    await write(sam, 'diary', 'first');
    await assert.rejects(write(anna, 'diary', 'second'), denied(/closed to you/));
    await write(anna, 'diary', 'first');
    await business.documents.write([{ type: 'set', path: `users/${anna.uid}/groups/gold`, data: { id: 'gold' } }]);
    await write(anna, 'diary', 'second');
    // Leaves the group again, so that the next scope also starts with the form closed.
    await business.documents.write([{ type: 'delete', path: `users/${anna.uid}/groups/gold` }]);

    // The second write goes to an existing record, so it is a change and doesn't count against the
    // limit of one.
    for (const _ of ['once', 'again']) await write(anna, 'motto', 'first');
    await assert.rejects(write(anna, 'motto', 'second'), denied(/already/));
  }
});
