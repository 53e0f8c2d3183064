import assert from 'node:assert/strict';
import { test } from 'node:test';
import { increment } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { type Person, put, testBusiness } from '../../tests/business.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';

const nobody = { email: '', emailVerified: false, phoneNumber: null, password: null, displayName: null, photoUrl: null };

test('staff add somebody, who then has an account and a record, and a mail only when they are added by themselves', async () => {
  await using business = await testBusiness();
  const sam = await business.member('staff');
  const add = (user: object, source?: string, by: Person | undefined = sam) =>
    business.call('stripeExpressApp/webhooks/endpoints/create_user', { user: { ...nobody, ...user }, source }, by);
  const mary = { email: ' Mary@Example.com', displayName: 'Mary Ann Van Dyke', phoneNumber: '+61412345678', photoUrl: 'https://a.b/c.png' };

  const { status, body } = await add(mary, 'csv');
  assert.equal(status, 200);
  const record = business.documents.read(`users/${body.uid}`);
  assert.partialDeepStrictEqual(record, {
    id: body.uid,
    uid: body.uid,
    email: 'mary@example.com',
    firstName: 'mary',
    lastName: 'ann van dyke',
    phone: '+61412345678',
    photo: 'https://a.b/c.png',
    activeLocation: firstLocation,
    source: 'csv',
    passwordUnknown: true,
    signedUp: business.clock.now(),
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
  const mails = () => business.db.prepare('SELECT message FROM outbox').all().map(({ message }) => JSON.parse(String(message))); // prettier-ignore
  assert.deepEqual(mails(), []);

  // The importer's "Single"
  const { uid: joan } = (await add({ email: 'joan@example.com' }, 'import')).body;
  await add({ email: 'joan@example.com' }, 'import');
  const [mail, ...more] = mails();
  assert.deepEqual([mail.to, more], ['joan@example.com', []]);
  assert.match(mail.text, /We have made an account for you/);
  business.clock.move({ days: 6 });
  const [link] = mail.text.match(/\/accounts\/password\?code=\w+/);
  const chosen = await fetch(business.url + link.replace(/\?.*/, ''), {
    method: 'POST',
    body: new URLSearchParams({ code: link.split('=')[1], password: 'of my own' }),
  });
  assert.equal(chosen.status, 200);
  assert.equal((await business.signIn({ email: 'joan@example.com', password: 'of my own' })).uid, joan);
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

test('a phone number stays in the country where it was typed, whatever becomes of the location', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [britain, ireland] = [
    { country: 'United Kingdom', internationalCallingPrefix: '44' },
    { country: 'Ireland', internationalCallingPrefix: '353' },
  ];
  const anna = await business.member();
  const record = business.connect(anna).business.doc(`users/${anna.uid}`);
  const number = () => documents.read(`users/${anna.uid}`)!['internationalPhone'];
  await record.update({ phone: '07400 123456', activeLocation: firstLocation });

  // The set-up says only later where the business is
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { address: ireland } }]);
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { address: britain } }]);
  await allDone(business);
  assert.equal(number(), '+447400123456');

  await documents.write([put(`${locationsPath}/dublin`, { ...newLocation('Europe/Dublin'), address: ireland })]);
  await record.update({ activeLocation: 'dublin' });
  assert.equal(number(), '+447400123456', 'on a journey');
  await documents.write([{ type: 'merge', path: `${locationsPath}/dublin`, data: { default: true } }]);
  await documents.write([{ type: 'delete', path: `${locationsPath}/${firstLocation}` }]);
  await allDone(business);
  assert.equal(number(), '+447400123456', 'where it was typed has closed');

  await record.update({ phone: '087 123 4567' });
  assert.equal(number(), '+353871234567');
});
