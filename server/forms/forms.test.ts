import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { formsPath, newField, newForm, newSubmission, type ObjectType } from '#domain/forms/form';
import { objectsPath } from '#domain/forms/scopes';
import { locationsPath } from '#domain/locations';
import { archiveCopies, setCopies, updateCopies } from '../../app/core/update-copies.ts';
import type { Database } from '../../app/platform/documents/database.ts';
import { TestClock, testBusiness } from '../../tests/business.ts';
import { firstLocation } from '../seed/documents.ts';

const denied = { code: 'denied' };

test('members hand submissions in, staff move them on', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  await documents.write([
    { type: 'set', path: 'forms/formSettings', data: { formStatus: [{ name: 'new' }, { name: 'checked' }] } },
    { type: 'set', path: `${locationsPath}/pier`, data: { name: 'Pier', index: 0 } },
    { type: 'update', path: `users/${anna.uid}`, changes: [['activeLocation', 'pier']] },
  ]);
  const places = ['formSubmissions/s', `users/${anna.uid}/forms/s`];
  const stored = () => places.map((path) => documents.read(path));
  const handIn = async (database: Database, more: Data) => {
    const batch = database.batch();
    setCopies(batch, 'formSubmissions', { ...newSubmission(), uid: anna.uid, submitted: true, form: newForm(), ...more, id: 's' });
    await batch.commit();
  };
  const isNew = { status: 'new', archived: false, location: 'pier' };
  const stands = (expected: Data, what: string) => {
    for (const record of stored()) assert.partialDeepStrictEqual(record, expected, what);
  };

  for (const submissionTime of ['soon', new Date('2999-01-01'), null]) {
    await handIn(asAnna, { status: 'checked', archived: true, submissionTime });
    stands({ ...isNew, submissionTime: business.clock.now() }, 'whatever the app says');
  }
  await updateCopies(asSam, 'formSubmissions', { id: 's', uid: anna.uid }, { status: 'checked' });
  stands({ ...isNew, status: 'checked' }, 'staff move it on');
  for (const path of places) await asAnna.doc(path).update({ status: 'done', location: 'nowhere' });
  stands(isNew, 'a member who changes it hands it in again');
  await assert.rejects(asAnna.doc('formSubmissions/s').delete(), denied);
  await asAnna.doc(places[1]).delete();
  assert.deepEqual(
    stored().map((record) => record?.['status']),
    ['new', undefined],
  );

  await handIn(asSam, { status: null, uid: null });
  assert.partialDeepStrictEqual(stored()[0], { status: 'new', location: firstLocation });
  await handIn(asSam, { status: 'checked', location: 'pier' });
  stands({ status: 'checked', location: 'pier' }, 'staff begin where they want');
});

test('what was signed stays as it was signed, with staff and in the archive', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  const publish = (showSubmissionEdit: boolean) =>
    documents.write([{ type: 'set', path: `${formsPath}/waiver`, data: { ...newForm(), showSubmissionEdit } }]);
  const [queue, own, archive] = ['formSubmissions/s', `users/${anna.uid}/forms/s`, 'formSubmissionArchive/s'];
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
  const refused = { code: 'denied', message: /can’t be changed/ };

  await publish(false);
  // "only saved", says a request that brings it to staff all the same
  await asAnna.doc(queue).set(filled('none', { submitted: false }));
  await send('none');
  assert.equal(documents.read(queue)?.['submitted'], true);
  await updateCopies(asSam, 'formSubmissions', { id: 's', uid: anna.uid }, { status: 'checked' });
  const [signed, hers] = [documents.read(queue), documents.read(own)];
  clock.move({ days: 1 });
  const stays = async () => {
    for (const path of [queue, own]) {
      for (const more of [{}, { formId: null }, { submitted: false }])
        await assert.rejects(asAnna.doc(path).set(filled('knee', more)), refused);
      await asAnna.doc(path).update({ 'form.items': [{ ...newField('injury'), name: 'Fit?', value: 'none' }] });
      await asAnna.doc(path).update({ formId: null, submitted: false, name: 'Eve', 'form.name': 'Other', 'form.showSubmissionEdit': true });
    }
    await assert.rejects(send('knee'), refused);
    await send('none');
    assert.deepEqual([documents.read(queue), documents.read(own)], [signed, hers]);
  };
  await stays();
  await documents.write([{ type: 'delete', path: `${formsPath}/waiver` }]);
  await stays();

  await publish(false);
  await archiveCopies(asSam, 'formSubmissions', { id: 's', uid: anna.uid });
  await assert.rejects(asAnna.doc(queue).set(filled('knee')), refused);
  await asAnna.doc(own).delete();
  await assert.rejects(asAnna.doc(own).set(filled('knee', { submitted: false })), refused);
  for (const path of [queue, own]) {
    const items = [{ ...newField('injury'), name: 'What are you afraid of?', value: 'none' }];
    await asAnna.doc(path).set(filled('none', { name: 'Eve', form: { ...newForm(), items } }));
  }
  assert.equal(documents.read(queue), null, 'what is archived doesn’t come once more');
  assert.deepEqual(documents.read(own)?.['form'], signed!['form'], 'the same answer to another question');

  await publish(true);
  await send('knee', { submissionTime: signed!['submissionTime'] });
  assert.partialDeepStrictEqual(documents.read(queue), { submissionTime: clock.now() }, 'not under its old date');
  await asAnna.doc(queue).update({ submissionTime: signed!['submissionTime'] });
  assert.deepEqual([said(own), documents.read(queue)?.['submissionTime']], ['knee', clock.now()]);
  for (const _ of ['archived again', 'and once more']) {
    await archiveCopies(asSam, 'formSubmissions', { id: 's', uid: anna.uid });
    await send('knee');
  }
  const archived = documents.query({
    collection: 'formSubmissionArchive',
    where: [],
    order: [{ field: 'submissionTime', direction: 'asc' }],
  });
  assert.deepEqual(
    archived.map(({ id, form, submissionTime }) => [id === 's', form.items[0].value, submissionTime]),
    [
      [false, 'none', signed!['submissionTime']],
      [true, 'knee', clock.now()],
    ],
  );
  assert.equal(said(archive), 'knee');

  const diary = asAnna.doc(`users/${anna.uid}/forms/diary`);
  await publish(false);
  await diary.set(filled('good', { id: 'diary', submitted: false }));
  await diary.set(filled('bad', { id: 'diary', submitted: false }));
  await archiveCopies(asSam, 'formSubmissions', { id: 'diary', uid: anna.uid });
  await diary.set(filled('better', { id: 'diary', submitted: false }));
  assert.equal(said(`users/${anna.uid}/forms/diary`), 'better', 'what was only saved is hers, also after staff have archived it');
});

test('a daily form opens on the next day of its location', async () => {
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
  const form = { ...newForm(), items: [{ ...newField('children'), value: [{ Waiver: signed }] }] };
  const batch = business.connect(anna).business.batch();
  setCopies(batch, 'formSubmissions', { ...newSubmission(), uid: anna.uid, submitted: true, form, id: 's' });
  await batch.commit();
  await business.documents.settled();
  assert.equal(await upload('swapped', signed), 403);
  await upload('swapped');
  assert.equal(await read(signed), 'signed');
  await business.accounts.delete(anna.uid);
  await business.documents.settled();
  assert.deepEqual([await read(signed), await read(other)], ['signed', 404]);
});

test('who adds, sees, changes and deletes the records of entity forms depends on their scope', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  const people = { member: anna, other: ben, staff: sam, guest: undefined };
  type Who = keyof typeof people;
  const everybody: Who[] = ['member', 'other', 'staff', 'guest'];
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
      await business.documents.write([{ type: 'set', path: stored, data: { mood: 'good', index: 1 } }]);
      const attempts: [keyof typeof rights, () => Promise<unknown>][] = [
        ['add', () => database.collection(path).add({ mood: 'fine', index: 2 })],
        ['see', () => database.doc(stored).get()],
        ['see', () => database.collection(path).orderBy('index', 'desc').get()],
        ['change', () => database.doc(stored).set({ mood: 'low', index: 1 })],
        ['change', () => database.doc(stored).delete()],
      ];
      for (const [what, attempt] of attempts) {
        const may = rights[what].includes(who);
        const outcome = await attempt().then(
          () => true,
          ({ code }) => code !== 'denied' && code,
        );
        assert.equal(outcome, may, `${type}: ${who}, ${what}`);
      }
    }
  }
});
