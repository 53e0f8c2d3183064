import assert from 'node:assert/strict';
import { test } from 'node:test';
import { increment } from '#domain/documents';
import { type Person, testBusiness } from '../../tests/business.ts';
import { firstLocation } from '../seed/documents.ts';

const nobody = { email: '', emailVerified: false, phoneNumber: null, password: null, displayName: null, photoUrl: null };

test('staff add somebody, who then has an account, a record and no mail', async () => {
  await using business = await testBusiness();
  const sam = await business.member('staff');
  const add = (user: object, source?: string, by: Person | undefined = sam) =>
    business.call('stripeExpressApp/webhooks/endpoints/create_user', { user: { ...nobody, ...user }, source }, by);
  const mary = { email: ' Mary@Example.com', displayName: 'Mary Ann Van Dyke', phoneNumber: '+61412345678', photoUrl: 'https://a.b/c.png' };

  const { status, body } = await add(mary, 'csv');
  assert.equal(status, 200);
  const record = business.documents.read(`users/${body.uid}`);
  assert.partialDeepStrictEqual(record, {
    ...{ id: body.uid, uid: body.uid, email: 'mary@example.com', firstName: 'mary', lastName: 'ann van dyke', phone: '+61412345678' },
    ...{ photo: 'https://a.b/c.png', activeLocation: firstLocation, source: 'csv', passwordUnknown: true, signedUp: business.clock.now() },
  });

  const again = await add({ email: 'mary@example.com', displayName: 'Somebody Else', password: 'a new one' });
  assert.deepEqual([again.status, again.text, again.body], [200, body.uid, null]);
  assert.equal(business.accounts.byId(body.uid)?.hasPassword, false);
  const twice = await Promise.all([add({ email: 'ben@example.com' }), add({ email: 'ben@example.com' })]);
  assert.deepEqual(
    twice.map(({ status }) => status),
    [200, 200],
  );
  assert.equal(twice.filter(({ body }) => body).length, 1);

  const { uid } = (await add({ email: 'eve@example.com', password: 'chosen by staff' })).body;
  assert.equal((await business.signIn({ email: 'eve@example.com', password: 'chosen by staff' })).uid, uid);
  assert.partialDeepStrictEqual(business.documents.read(`users/${uid}`), { passwordUnknown: false, source: 'manual', firstName: null });

  assert.deepEqual(
    [await add({ email: 'no address' }), await add({}), await add(mary, 'csv', await business.member())].map(({ status }) => status),
    [400, 400, 403],
  );
  await business.documents.settled();
  assert.deepEqual(business.db.prepare('SELECT * FROM outbox').all(), []);
  const customer = () => business.documents.read(`users/${body.uid}`)?.['stripeCustomerId'];
  while (!customer()) await new Promise((resolve) => setTimeout(resolve, 5));
});

test('what staff may not do to managers, and members not read about themselves', async () => {
  await using business = await testBusiness();
  const [anna, sam, mia] = [await business.member(), await business.member('staff'), await business.member('manager')];
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  const kept = ['staffNotes', 'staffTasks', 'rewardlogs'].map((name) => `users/${anna.uid}/${name}`);
  for (const path of kept) await asSam.doc(`${path}/a`).set({ note: 'Came late' });
  const call = (path: string, body: object) => async () => {
    const answer = await business.call(`stripeExpressApp/${path}`, body, sam);
    if (answer.status !== 200)
      throw Object.assign(new Error(answer.body.message), { code: answer.status === 403 ? 'denied' : answer.status });
  };

  const refused: [string, () => Promise<unknown>][] = [
    ...['staff', 'manager', 'director', 'developer'].map((role): [string, () => Promise<unknown>] => [
      `staff give themselves the role "${role}"`,
      () => asSam.doc(`users/${sam.uid}/groups/${role}`).set({ id: role, name: role }),
    ]),
    ['staff move a manager’s account', call('users/changeEmail', { uid: mia.uid, newEmail: 'sam2@example.com' })],
    ['staff change the address in a manager’s record', () => asSam.doc(`users/${mia.uid}`).update({ email: 'sam2@example.com' })],
    ['staff delete a manager’s account', call('user/delete', { uid: mia.uid })],
    ['staff delete a manager’s record', () => asSam.doc(`users/${mia.uid}`).delete()],
    ...kept.flatMap((path): [string, () => Promise<unknown>][] => [
      [`a member reads one of ${path}`, () => asAnna.doc(`${path}/a`).get()],
      [`a member lists ${path}`, () => asAnna.collection(path).get()],
      [`a member writes to ${path}`, () => asAnna.doc(`${path}/a`).merge({ amount: increment(1) })],
    ]),
  ];
  for (const [what, attempt] of refused) await assert.rejects(attempt, { code: 'denied' }, what);
  for (const path of kept) assert.equal((await asAnna.collectionGroup(path.split('/')[2]!).get()).length, 0);

  await asSam.doc(`users/${mia.uid}`).update({ phone: '123' });
  await call('users/changeEmail', { uid: anna.uid, newEmail: 'anna2@example.com' })();
});
