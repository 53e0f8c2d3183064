/*
 * Checks that sending a form and pressing elements on a page bring members their groups and
 * points, against a whole test business and not single functions. `studio` stores the groups, the
 * program and the forms, and returns two helpers: `store` writes a form as a given person, and
 * `has` waits for the reactions and reads what somebody owns. The first test follows one form
 * through sending, telling and correcting, then the cases that earn nothing. The second presses
 * many elements at once, then one element too often.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { newForm } from '#domain/forms/form';
import { balancesPath, newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { newSegment, segmentsPath } from '#domain/segments';
import { type Person, put, testBusiness } from '../../tests/business.ts';

/** A studio whose survey takes people into "writers", once for each, and gives a point. */
async function studio() {
  const business = await testBusiness();
  const { documents } = business;
  // The rule names only "survey", so the form "closed" could bring a group but no point.
  const rule = { ...newRule('earner'), earnerAssetType: 'form', selectedAssetId: 'survey', earns: 1, ui: 'toast', uiMessage: 'One more!' };
  await documents.write([
    ...['writers', 'guests'].map((id) => put(`${segmentsPath}/${id}`, newSegment({ name: id }))),
    put(`${programsPath}/visits`, { ...newRewardProgram(), rewardProgramAssetConfigs: [rule] }),
    put('forms/forms/forms/survey', { ...newForm(), addToGroupOnComplete: 'writers', restrictedGroups: ['writers'] }),
    put('forms/forms/forms/closed', { ...newForm(), addToGroupOnComplete: 'guests', requiredGroups: ['guests'] }),
  ]);
  // Reactions run after the write, so reading before they settle would miss what they give. The
  // result is the points, then the group ids: [1, 'writers'].
  const has = async ({ uid }: Person) => {
    await documents.settled();
    const groups = documents.query({ collection: `users/${uid}/groups`, where: [], order: [] }).map(({ id }) => id);
    return [documents.read(balancesPath(uid))?.['visits'] ?? 0, ...groups];
  };
  // Writes through the person's own connection, because the guard needs a caller. `of` is whose
  // form it is, and `data` comes last so that it can replace the time or the form.
  const store = (by: Person, id: string, data: Data, of = by) =>
    business
      .connect(by)
      .business.doc(`users/${of.uid}/forms/${id}`)
      .set({ submissionTime: business.clock.now(), formId: 'survey', ...data });
  return { ...business, business, has, store };
}

test('who has sent a form is in, and has the points, also if the app is gone right after', async () => {
  await using studios = await studio();
  const { business, clock, documents, has, store } = studios;
  const [anna, tim, sam] = [await business.member(), await business.member(), await business.member('staff')];
  await store(anna, 'a', {});
  assert.deepEqual(await has(anna), [1, 'writers']);
  // The point is there before the app asks. The call still returns the toast the first time, and
  // adds no second point.
  const told = async () => (await business.call('stripeExpressApp/rewards/stored', { kind: 'forms', id: 'a' }, anna)).body.messages;
  assert.deepEqual([await told(), await told()], [[{ ui: 'toast', uiMessage: 'One more!' }], []], 'it is said once');
  assert.deepEqual(await has(anna), [1, 'writers']);

  // "survey" is closed to those in "writers", so she has to be out of the group before her
  // correction can count.
  await documents.write([{ type: 'delete', path: `users/${anna.uid}/groups/writers` }]);
  await documents.write([{ type: 'merge', path: `users/${anna.uid}/forms/a`, data: { status: 'checked' } }]);
  assert.deepEqual(await has(anna), [1], 'staff move it on');
  // The guard compares submission times. Without moving the clock, the second sending could look
  // like the first.
  clock.move({ minutes: 1 });
  await store(anna, 'a', {});
  assert.deepEqual(await has(anna), [1, 'writers'], 'she corrects it');

  await store(tim, 'closed', { formId: 'closed' });
  await store(tim, 'till', { formId: 'closed', mode: 'pos' });
  // The writer isn't the owner of the form, so the guard ignores it, whatever the form says.
  await store(sam, 'back', {}, tim);
  await store(sam, 'old', { submissionTime: new Date('2029-01-01') });
  assert.deepEqual([await has(tim), await has(sam)], [[0], [0, 'staff']], 'closed to him, or brought back by staff');
  await store(sam, 'own', {});
  assert.deepEqual((await has(sam)).slice(0, 1), [1]);
});

test('quick presses on many elements all take people in', async () => {
  await using studios = await studio();
  const { business, documents } = studios;
  const anna = await business.member();
  const interests = Array.from({ length: 14 }, (_, at) => `interest-${at}`);
  await documents.write([
    ...interests.map((id) => put(`${segmentsPath}/${id}`, newSegment({ name: id }))),
    put('content/home', { ctas: interests.map((addToGroup) => ({ id: addToGroup, addToGroup })) }),
  ]);
  const press = async (id: string) =>
    (await business.call('stripeExpressApp/rewards/pressed', { page: 'home', element: id, segment: id }, anna)).status;
  assert.deepEqual(new Set(await Promise.all(interests.map(press))), new Set([200]));
  // The statuses alone wouldn't show a group lost between parallel writes, so the groups are
  // counted too.
  assert.equal(documents.paths({ collection: `users/${anna.uid}/groups`, where: [], order: [] }).length, 14);
  const again = await Promise.all(Array.from({ length: 12 }, () => press(interests[0]!)));
  // One of the ten presses for this element was used above, so nine of these twelve pass.
  assert.equal(again.filter((status) => status === 200).length, 9, 'a script is slowed down');
});
