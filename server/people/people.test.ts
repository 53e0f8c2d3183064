/*
 * Tries out how people get accounts and records, who may change them, and how their phone numbers
 * are read. Most tests go through the same doors as an app, by calls and by documents as a
 * signed-in person, and then look at the stored records, accounts and mails. Those about updates
 * start a business twice on one data directory and delete the mark of a finished data change in
 * between, so that the second start makes that change again.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { type Data, increment } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { type Person, put, testBusiness } from '../../tests/business.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';

const nobody = { email: '', emailVerified: false, phoneNumber: null, password: null, displayName: null, photoUrl: null };

test('staff add somebody, who then has an account and a record, and a mail only when they are added by themselves', async () => {
  await using business = await testBusiness();
  const sam = await business.member('staff');
  // Without a third argument Sam asks; without a source the record says `manual`.
  const add = (user: object, source?: string, by: Person | undefined = sam) =>
    business.call('stripeExpressApp/webhooks/endpoints/create_user', { user: { ...nobody, ...user }, source }, by);
  const mary = { email: ' Mary@Example.com', displayName: 'Mary Ann Van Dyke', phoneNumber: '+61412345678', photoUrl: 'https://a.b/c.png' };

  // The address comes with a space and capitals, to be stored trimmed and in lower case. Of the
  // four names the first becomes the first name and the other three the last name, also in lower
  // case.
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

  // Somebody known is answered with the bare uid as text, so there is no JSON body. The name and
  // password sent along are ignored: the account still has no password.
  const again = await add({ email: 'mary@example.com', displayName: 'Somebody Else', password: 'a new one' });
  assert.deepEqual([again.status, again.text, again.body], [200, body.uid, null]);
  assert.equal(business.accounts.byId(body.uid)?.hasPassword, false);
  // Two requests at once must not make two accounts or fail: both get 200, but only one gets JSON,
  // which is the one that created Ben.
  const twice = await Promise.all([add({ email: 'ben@example.com' }), add({ email: 'ben@example.com' })]);
  assert.deepEqual(
    twice.map(({ status }) => status),
    [200, 200],
  );
  assert.equal(twice.filter(({ body }) => body).length, 1);

  const { uid } = (await add({ email: 'eve@example.com', password: 'chosen by staff' })).body;
  assert.equal((await business.signIn({ email: 'eve@example.com', password: 'chosen by staff' })).uid, uid);
  assert.partialDeepStrictEqual(business.documents.read(`users/${uid}`), { passwordUnknown: false, source: 'manual', firstName: null });

  // An address that isn't one, none at all, and a member instead of staff as the caller.
  assert.deepEqual(
    [await add({ email: 'no address' }), await add({}), await add(mary, 'csv', await business.member())].map(({ status }) => status),
    [400, 400, 403],
  );
  // Neither the list nor adding by hand has sent anything so far.
  await business.documents.settled();
  const mails = () => business.db.prepare('SELECT message FROM outbox').all().map(({ message }) => JSON.parse(String(message))); // prettier-ignore
  assert.deepEqual(mails(), []);

  // The importer's "Single"
  const { uid: joan } = (await add({ email: 'joan@example.com' }, 'import')).body;
  // The second time Joan is known already and the answer is given before the invitation, so there
  // is still one mail.
  await add({ email: 'joan@example.com' }, 'import');
  const [mail, ...more] = mails();
  assert.deepEqual([mail.to, more], ['joan@example.com', []]);
  assert.match(mail.text, /We have made an account for you/);
  // The link in the invitation has to work for days, as people don't read their mail at once.
  business.clock.move({ days: 6 });
  const [link] = mail.text.match(/\/accounts\/password\?code=\w+/);
  // The form is posted to the path alone, with the code in the body instead of the query.
  const chosen = await fetch(business.url + link.replace(/\?.*/, ''), {
    method: 'POST',
    body: new URLSearchParams({ code: link.split('=')[1], password: 'of my own' }),
  });
  assert.equal(chosen.status, 200);
  assert.equal((await business.signIn({ email: 'joan@example.com', password: 'of my own' })).uid, joan);
  // Mary's customer at the card service is made in the background. This waits for it in real time,
  // as the business's own clock moves only when told.
  const customer = () => business.documents.read(`users/${body.uid}`)?.['stripeCustomerId'];
  while (!customer()) await new Promise((resolve) => setTimeout(resolve, 5));
});

test('what staff may not do to managers, and members not read about themselves', async () => {
  await using business = await testBusiness();
  const [anna, sam, mia] = [await business.member(), await business.member('staff'), await business.member('manager')];
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  // What staff note about a member lies below the member's own record, so owning that record must
  // not open these collections.
  const kept = ['staffNotes', 'staffTasks', 'rewardlogs'].map((name) => `users/${anna.uid}/${name}`);
  for (const path of kept) await asSam.doc(`${path}/a`).set({ note: 'Came late' });
  // Gives a refused call the same code as a refused document, so that one loop can check both
  // kinds. Other failures keep their status and therefore don't count as a refusal.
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
  // The description is the message on failure and tells which attempt went through.
  for (const [what, attempt] of refused) await assert.rejects(attempt, { code: 'denied' }, what);
  // A search across all collections of a name isn't refused; it just finds nothing for the member.
  // The name is the third part of the path, such as `staffNotes`.
  for (const path of kept) assert.equal((await asAnna.collectionGroup(path.split('/')[2]!).get()).length, 0);

  // The limits are narrow: staff may still change a manager's phone number, and the address of an
  // ordinary member.
  await asSam.doc(`users/${mia.uid}`).update({ phone: '123' });
  await call('users/changeEmail', { uid: anna.uid, newEmail: 'anna2@example.com' })();
});

test('who came without an address has an account once staff know one, and gets at what was theirs', async () => {
  await using business = await testBusiness();
  const { accounts, documents } = business;
  const [sam, mia] = [await business.member('staff'), await business.member('manager')];
  // A person with a record but no account, marked by `noAuth`.
  const came = (id: string, more: Data = {}) => put(`users/${id}`, { id, uid: id, firstName: id, email: null, noAuth: true, ...more });
  await documents.write([came('ben'), came('kim'), came('lea'), put('users/lea/groups/staff', { id: 'staff' }), came('tom')]);
  const asSam = business.connect(sam).business;
  const known = async (email: string) => (await business.call('stripeExpressApp/users/checkPasswordUnknown', { email })).body;

  // From a list, or an app that was open before the update
  await asSam.doc('users/ben').update({ email: ' Ben@Example.com' });
  // True means that there is an account for which nobody has chosen a password yet.
  assert.equal(await known('ben@example.com'), true);
  // The account takes the id of the record, so that what was stored under it belongs to whoever
  // signs in.
  assert.equal(accounts.find('ben@example.com')?.uid, 'ben');
  assert.partialDeepStrictEqual(documents.read('users/ben'), { email: 'ben@example.com', noAuth: false, passwordUnknown: true });

  // Sends the password of whoever asks, which is needed for somebody with a role.
  const change = (uid: string, newEmail: string, by = sam) =>
    business.call('stripeExpressApp/users/changeEmail', { uid, newEmail, password: by.password }, by);
  // The call must leave the same record as the direct change of Ben's did.
  assert.equal((await change('kim', 'kim@example.com')).status, 200);
  assert.partialDeepStrictEqual(documents.read('users/kim'), { email: 'kim@example.com', noAuth: false, passwordUnknown: true });

  const isBens = 'There is already an account with the address ben@example.com, that of Ben.';
  // A taken address is refused both ways with the same sentence, which names its owner so that
  // staff can sort it out.
  await assert.rejects(asSam.doc('users/tom').update({ email: 'ben@example.com' }), { message: isBens });
  assert.partialDeepStrictEqual(await change('tom', 'ben@example.com'), { status: 409, body: { message: isBens } });
  await assert.rejects(asSam.doc('users/tom').update({ email: 'none' }), /look like an email/);
  // Lea has a role, and a change of the record carries no password, so it has to be made by the
  // call.
  await assert.rejects(asSam.doc('users/lea').update({ email: 'thief@example.com' }), /needs your password/);
  assert.equal((await change('lea', 'lea@example.com', mia)).status, 200);
  assert.equal((await change('nobody', 'nobody@example.com')).status, 404);
  await documents.settled();
  // None of these people asked for an account, so none of them is written to.
  assert.deepEqual(business.db.prepare('SELECT * FROM outbox').all(), []);
});

test('who had an address before gets an account with the update, if it is free', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'people-'));
  // One free address, one shared by two people, one that is taken, and none at all.
  const addresses = { ben: 'ben@example.com', one: 'twin@example.com', other: 'twin@example.com', eve: 'owner@example.com', tom: null };
  try {
    // Leaving the loop's body closes the business, also by `continue`, so the second start finds
    // the directory free.
    for (const start of ['first', 'second']) {
      await using business = await testBusiness({ dataDir });
      const { accounts, db, documents } = business;
      if (start === 'first') {
        await documents.write(
          Object.entries(addresses).map(([id, email]) => put(`users/${id}`, { id, uid: id, email, noAuth: true, source: null })),
        );
        // The first start has made this change while there was nobody yet. Without its mark the
        // second start makes it for the records just written.
        db.exec("DELETE FROM seeded WHERE name = 'people:accounts of prospects'");
        continue;
      }
      const isIn = (id: string) => !documents.read(`users/${id}`)!['noAuth'] && !!accounts.byId(id);
      assert.deepEqual(['ben', 'eve', 'tom'].map(isIn), [true, false, false]);
      // An address can have one account only. Which of the two gets it is left open.
      assert.equal(['one', 'other'].filter(isIn).length, 1);
    }
  } finally {
    rmSync(dataDir, { recursive: true, force: true });
  }
});

test('the numbers of a list are read as they are dialled at the location', async () => {
  await using business = await testBusiness();
  await business.documents.write([
    put(`${locationsPath}/basel`, {
      ...newLocation('Europe/Zurich'),
      address: { country: 'Switzerland', internationalCallingPrefix: '41' },
    }),
  ]);
  // In turn: as dialled within Switzerland, as dialled from abroad, with the code of another
  // country, no number, and digits that don't fit. The 300 at the end make the list longer than
  // what is read in one turn.
  const phones = [
    '079 123 45 67',
    '0041 79 123 45 67',
    '+49 170 1234567',
    'none',
    '64 21 123 456',
    ...Array<string>(300).fill('061 261 12 34'),
  ];
  const sam = await business.member('staff');
  const { body } = await business.call('stripeExpressApp/users/internationalPhones', { phones, location: 'basel' }, sam);
  // The zero in front is dropped for +41, while +49 stays as it is. What can't be read is null at
  // its own place, so that answers still match the list.
  assert.deepEqual(body.slice(0, 5), ['+41791234567', '+41791234567', '+491701234567', null, null]);
  // A set of one shows that all the others were read alike; a gap between turns would add another
  // value.
  assert.deepEqual(new Set(body.slice(5)), new Set(['+41612611234']));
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
  // Typed while the location doesn't have its final address, so the number can be read properly
  // only later.
  await record.update({ phone: '07400 123456', activeLocation: firstLocation });

  // The set-up says only later where the business is
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { address: ireland } }]);
  // Two changes in a row: the jobs run after both and have to read the number by the British
  // address, not the Irish one in between.
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { address: britain } }]);
  await allDone(business);
  assert.equal(number(), '+447400123456');

  await documents.write([put(`${locationsPath}/dublin`, { ...newLocation('Europe/Dublin'), address: ireland })]);
  // Only the location changes here, not the phone, so the number isn't read anew.
  await record.update({ activeLocation: 'dublin' });
  assert.equal(number(), '+447400123456', 'on a journey');
  // Dublin becomes the default before the first location is deleted, and even then the British
  // number has to stay.
  await documents.write([{ type: 'merge', path: `${locationsPath}/dublin`, data: { default: true } }]);
  await documents.write([{ type: 'delete', path: `${locationsPath}/${firstLocation}` }]);
  await allDone(business);
  assert.equal(number(), '+447400123456', 'where it was typed has closed');

  // A number typed now is read as at Dublin: 087 123 4567 loses its zero and gets +353.
  await record.update({ phone: '087 123 4567' });
  assert.equal(number(), '+353871234567');
});

test('who has gone abroad keeps the number from home when an update writes anew by what staff find people', async (context) => {
  const dataDir = mkdtempSync(join(tmpdir(), 'people-'));
  // Runs when the test is over and the second business has closed, so nothing uses the directory
  // any more.
  context.after(() => rmSync(dataDir, { recursive: true, force: true }));
  const path = 'users/anna';
  const [phone, internationalPhone] = ['07400 123456', '+447400123456'];
  {
    await using before = await testBusiness({ dataDir });
    await before.documents.write([put(path, { firstName: 'राम', phone, activeLocation: firstLocation })]);
    // Written by itself, as a number that was read elsewhere and that the record's location
    // needn't lead to.
    await before.documents.write([{ type: 'merge', path, data: { internationalPhone } }]);
    assert.equal(before.documents.read(path)!['internationalPhone'], internationalPhone);
    // Only this change is made again. The one for `people:internationalPhone2` keeps its mark, as
    // it would work the number out anew.
    before.db.exec("DELETE FROM seeded WHERE name = 'people:searchTexts with halves of names'");
  }
  await using after = await testBusiness({ dataDir });
  assert.equal(after.documents.read(path)!['internationalPhone'], internationalPhone);
});
