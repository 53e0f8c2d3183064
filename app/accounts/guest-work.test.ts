/*
 * Checks how a guest's forms and runs pass to an account, each test against a business of its own.
 * Plain signals play the part of what waits on the device: `GuestWork` marks the records with an
 * owner, then `finishForms` writes the forms of one uid and takes them out of the signal. The
 * order counts, because a form without an owner is not picked up. The cases cover a second person
 * signing in on the same device, a broken upload, a repeated delivery and a phone number that is
 * already known.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { signal } from '@angular/core';
import type { Data } from '#domain/documents';
import { firstLocation } from '../../server/seed/documents.ts';
import { testBusiness } from '../../tests/business.ts';
import { createDatabase } from '../platform/documents/client.ts';
import { GuestWork } from './guest-work.ts';
import { finishForms } from './guests-form.ts';

/**
 * The null uid marks a form that nobody owns yet. `id` and `formId` are the same, so the tests can
 * find a record by either; `more` lands in the inner form.
 */
const form = (name: string, more: Data = {}) => ({ id: name, uid: null, formId: name, submitted: true, form: { items: [], ...more } });
/**
 * The address repeats the path, so an assertion on the address also checks where the file went.
 */
const files = { upload: (path: string) => Promise.resolve(`https://files/${path}`) };

/**
 * Only the third item has the phone setting switched on and a value as well, so that is the number
 * expected on the user record.
 */
const phoneItems = [
  { value: 'by mail', configurations: [{ key: 'phone', value: false }] },
  { value: '', configurations: [{ key: 'phone', value: true }] },
  { value: '0400 111 222', configurations: [{ key: 'phone', value: true }] },
];

test('what a guest did belongs to the account, and no longer to the device', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const next = await business.member();
  const holds = {
    unauthSequenceCompletions: signal<Data[]>([{ id: 'run' }]),
    unauthFormSubmissions: signal<Data[]>([form('reviewed', { items: phoneItems }), form('private', { noReview: true })]),
  };
  const author = (uid: string) => ({ uid, email: anna.email, name: 'anna smith', profileImage: 'person.svg', location: firstLocation });
  // Each sign-up makes a new `GuestWork` on the same holds: what is waiting lives in the signals,
  // not in the instance.
  const signUp = async ({ uid, token }: typeof anna) => {
    const connection = createDatabase({ url: business.url, token: () => token });
    const guest = new GuestWork(holds);
    guest.addSequenceCompletionToSignin(uid);
    guest.addFormSubmissionToSignin(author(uid));
    await finishForms(connection.business, files, holds.unauthFormSubmissions, uid);
    connection.close();
  };
  await signUp(anna);
  // By now the forms are gone and the run carries Anna's uid, so nothing is left for the second
  // person.
  await signUp(next);

  // Sorts by `formId` downwards, which puts `reviewed` before `private`.
  const stored = (collection: string) =>
    business.documents.query({ collection, where: [], order: [{ field: 'formId', direction: 'desc' }] });
  // The run is still held, since `finishForms` deals with forms only.
  assert.deepEqual(holds.unauthSequenceCompletions(), [{ id: 'run', uid: anna.uid }]);
  const [reviewed, own] = stored(`users/${anna.uid}/forms`);
  assert.deepEqual([reviewed?.['formId'], own?.['formId']], ['reviewed', 'private']);
  // The form with `noReview` is missing from this collection and exists only under the member.
  assert.deepEqual(stored('formSubmissions'), [reviewed], 'one record under the same id in both places');
  assert.partialDeepStrictEqual(reviewed, author(anna.uid));
  assert.equal(business.documents.read(`users/${anna.uid}`)?.['phone'], '0400 111 222');
  assert.deepEqual(business.documents.below(`users/${next.uid}`), []);
});

test('nobody gets what they leave out, nor what is somebody else’s', async () => {
  await using business = await testBusiness();
  const next = await business.member();
  // Has an owner from the start, so neither `forget()` nor the sign-in of somebody else may touch
  // it.
  const taken = { ...form('taken'), uid: 'anna' };
  const holds = {
    unauthSequenceCompletions: signal<Data[]>([{ id: 'run' }, { id: 'another' }]),
    unauthFormSubmissions: signal<Data[]>([form('health', { items: phoneItems }), taken]),
  };
  const guest = new GuestWork(holds);
  guest.forget('run');
  assert.deepEqual([holds.unauthSequenceCompletions(), holds.unauthFormSubmissions().length], [[{ id: 'another' }], 2], 'one is left out');
  // Without an id, everything that has no owner goes.
  guest.forget();
  assert.deepEqual([holds.unauthSequenceCompletions(), holds.unauthFormSubmissions()], [[], [taken]], 'what is somebody’s still waits');
  await finishForms(business.connect(next).business, files, holds.unauthFormSubmissions, next.uid);
  assert.deepEqual(business.documents.below(`users/${next.uid}`), []);
});

test('a form that breaks off goes on waiting for whoever has taken it over', async () => {
  await using business = await testBusiness();
  const [anna, next] = [await business.member(), await business.member()];
  const drawn = 'data:image/png;base64,AAAA';
  // The image and the photo nested in the array are to be uploaded. The signature has to stay as
  // drawn, and the text only looks like data because of how it begins.
  const items = [
    { id: 'photo', type: 'image', value: drawn },
    { id: 'pets', type: 'array', value: [{ name: 'Rex', photo: drawn }] },
    { id: 'sign', type: 'signature', value: drawn },
    { id: 'says', type: 'text_area', value: 'data: none, ask my doctor' },
  ];
  const waiting = { ...form('waiver', { items }), submissionTime: new Date(1) };
  const holds = { unauthSequenceCompletions: signal<Data[]>([]), unauthFormSubmissions: signal<Data[]>([waiting]) };
  const author = ({ uid, email }: typeof anna) => ({ uid, email, name: '', profileImage: '', location: null });
  const finish = (person: typeof anna, upload = files.upload) =>
    finishForms(business.connect(person).business, { upload }, holds.unauthFormSubmissions, person.uid);
  const signUp = (person: typeof anna, upload?: typeof files.upload) => {
    new GuestWork(holds).addFormSubmissionToSignin(author(person));
    return finish(person, upload);
  };

  // The upload fails before the batch is committed, so nothing is stored and the form keeps
  // waiting, by now with Anna's uid.
  const offline = () => Promise.reject(new Error('There is no connection.'));
  assert.match(String((await signUp(anna, offline)).failed[0]?.error), /no connection/);
  // The form already has an owner: the sign-up doesn't overwrite it, and `finishForms` passes it
  // over for this uid.
  await signUp(next);
  assert.deepEqual(business.documents.below(`users/${next.uid}`), []);
  // The first call notes the id as under way before it waits for anything, so the second one skips
  // the form.
  await Promise.all([finish(anna), finish(anna)]);
  assert.deepEqual(holds.unauthFormSubmissions(), []);

  const [photo, pets, sign, says] = business.documents.read('formSubmissions/waiver')?.['form'].items.map(({ value }: Data) => value);
  const folder = `users/${anna.uid}/media`;
  // File names join the form's id, the item's id and a number. The nested photo goes by the id of
  // the array, `pets`, not by its own key.
  assert.deepEqual(
    [photo, pets[0]],
    [`https://files/${folder}/waiver-photo-0`, { name: 'Rex', photo: `https://files/${folder}/waiver-pets-0` }],
  );
  assert.deepEqual([sign, says], [drawn, 'data: none, ask my doctor']);
  assert.equal(business.documents.read(`${folder}/waiver-photo-0`)?.['url'], photo, 'it is among their pictures, too');

  const sent = business.documents.read('formSubmissions/waiver');
  // Puts the delivered form back, as if the answer had been lost. Other upload addresses would
  // show up in the record if it were written again.
  holds.unauthFormSubmissions.set([{ ...waiting, ...author(anna) }]);
  await finish(anna, (path) => Promise.resolve(`https://files/again/${path}`));
  assert.deepEqual([holds.unauthFormSubmissions(), business.documents.read('formSubmissions/waiver')], [[], sent], 'it had arrived');
});

test('who had an account before keeps the phone number that they have told there', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const database = business.connect(anna).business;
  const phone = () => business.documents.read(`users/${anna.uid}`)?.['phone'];
  // The first form fills an empty phone number; the second brings another one, which must not
  // replace it.
  for (const [id, told] of [
    ['first', '0400 111 222'],
    ['second', '0400 333 444'],
  ] as const) {
    const items = [{ value: told, configurations: [{ key: 'phone', value: true }] }];
    const holds = { unauthSequenceCompletions: signal<Data[]>([]), unauthFormSubmissions: signal<Data[]>([form(id, { items })]) };
    const author = { uid: anna.uid, email: anna.email, name: '', profileImage: null, location: null, keepsPhone: true as const };
    new GuestWork(holds).addFormSubmissionToSignin(author);
    await finishForms(database, files, holds.unauthFormSubmissions, anna.uid);
    assert.equal(phone(), '0400 111 222');
    // The flag only steers the delivery and is not to be stored with the submission.
    assert.equal(business.documents.read(`formSubmissions/${id}`)?.['keepsPhone'], undefined);
  }
});
