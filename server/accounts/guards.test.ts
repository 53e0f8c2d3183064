/*
 * Exercises the guards on people's records and roles, the deletion of accounts and the giving of
 * roles, with a fresh business for each test that is closed when the test ends. What goes through
 * `business.connect(person).business` is written as that person and meets the guards as theirs,
 * while `business.documents` and `db` set up or read the state behind their back. `business.call`
 * takes the way of the app's functions, so a refusal shows there as status and body, but as a
 * rejected promise on a batch or record.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type PersonSought, whoIs } from '#domain/people-search';
import { nameOf } from '#domain/user-records';
import { type Person, put, testBusiness } from '../../tests/business.ts';

test('the last account that runs the business stays, and hears why', async () => {
  await using business = await testBusiness();
  const owner = await business.owner();
  const asOwner = business.connect(owner).business;
  const roles = `users/${owner.uid}/groups`;
  // Read once at the start, so `quit` gives up just these roles, whatever is added later.
  const held = business.documents.query({ collection: roles, where: [], order: [] }).map(({ id }) => id);
  const message = 'This is the last account that runs the business. Make somebody else a manager or director first.';
  // A new batch for each attempt, since the last one adds another write before its commit.
  const quit = () => {
    const batch = asOwner.batch();
    for (const id of held) batch.delete(`${roles}/${id}`);
    return batch;
  };

  // Removing the manager role makes `mustBeRun` look for an account with a password that is still
  // manager or director. There is none, so the whole batch fails.
  await assert.rejects(quit().commit(), { code: 'denied', message });
  const answer = await business.call('stripeExpressApp/user/delete', { uid: owner.uid, password: owner.password }, owner);
  assert.deepEqual([answer.status, answer.body], [403, { message }]);
  assert.ok(await business.owner());
  // Without an account nobody can run anything.
  await business.documents.write([{ type: 'set', path: 'users/somebody/groups/manager', data: {} }]);
  // `mustBeRun` starts from the accounts table, so the role document of `somebody` alone finds no
  // row.
  await assert.rejects(quit().commit(), { message });

  // Swapping roles within one batch is fine, although the deletions come first: a director counts
  // as much as a manager.
  await quit().set(`${roles}/director`, { id: 'director' }).commit();
  const next = await business.member();
  const given = [{ uid: next.uid, role: 'manager' }];
  // With a second manager in place, the deletion that was answered with 403 above goes through.
  assert.equal((await business.call('stripeExpressApp/users/giveRoles', { given, password: owner.password }, owner)).status, 200);
  assert.equal((await business.call('stripeExpressApp/user/delete', { uid: owner.uid, password: owner.password }, owner)).status, 200);
});

test('the last one who runs the business stays whole, however much they have, and whoever has never been in', async () => {
  await using business = await testBusiness();
  const owner = await business.owner();
  const { accounts, documents } = business;
  // Enough documents that a deletion which is refused only halfway would show in the count below.
  const things = Array.from({ length: 450 }, (_, n) => put(`users/${owner.uid}/cart/${n}`, { n }));
  await documents.write(things);
  // Holds the manager role but has no password, so this account doesn't keep the business run and
  // the owner still can't leave.
  await accounts.create({ email: 'mistyped@example.com', roles: ['manager'] });
  const ended: string[] = [];
  accounts.beforeDelete((uid) => Promise.resolve(void ended.push(uid)));
  const leave = async (by: Person) =>
    (await business.call('stripeExpressApp/user/delete', { uid: by.uid, password: by.password }, by)).status;
  assert.equal(await leave(owner), 403);
  // The refusal has to come before anything is touched: no `beforeDelete` hook has run and all 450
  // documents are there.
  assert.deepEqual([ended, documents.paths({ collection: `users/${owner.uid}/cart`, where: [], order: [] }).length], [[], 450]);

  const both = [owner, await business.member('manager')];
  // Either may win, hence the sorting. Had both passed the check before one was gone, nobody would
  // be left to run the business.
  assert.deepEqual((await Promise.all(both.map(leave))).sort(), [200, 403], 'they leave at the same moment');
  await documents.settled();
  const [gone, ...more] = both.filter(({ uid }) => !accounts.byId(uid));
  // Nothing remains below the record of the one who left, and `more` is empty because the other
  // account still exists.
  assert.deepEqual([documents.below(`users/${gone!.uid}`), more], [[], []]);
});

test('who has no account yet is kept with an address in small letters, as accounts are', async () => {
  await using business = await testBusiness();
  const staff = business.connect(await business.member('staff')).business;
  await staff.doc('users/kim').set({ noAuth: true, email: ' Kim@Example.com' });
  assert.equal(business.documents.read('users/kim')!['email'], 'kim@example.com');
});

test('whoever picks a person in a list gets this one, whatever other staff have written into the record', async () => {
  await using business = await testBusiness();
  const [sam, ben, mia] = [await business.member('staff'), await business.member(), await business.member('manager')];
  // The write isn't refused as a whole: the guard puts the `uid` of the path back and lets the
  // phone number through.
  await business.connect(sam).business.doc(`users/${ben.uid}`).update({ uid: sam.uid, phone: '123' });
  // A manager gets whole records. Other members would get no `phone`, as `asOthersSeeThem` leaves
  // it out.
  const { body } = await business.call('stripeExpressApp/users/exchangeuids', { uids: [ben.uid] }, mia);
  assert.deepEqual([body[0].uid, body[0].phone], [ben.uid, '123']);
});

test('names are kept as they are searched, and shown as they were typed', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const record = business.connect(anna).business.doc(`users/${anna.uid}`);
  await record.merge({ firstName: ' Ann ', lastName: 'McLee' });
  await assert.rejects(record.update({ firstName: 'Eve', stripeCustomerId: 'cus_1' }), {
    message: 'Only staff may change "stripeCustomerId" in your record.',
  });
  const stored = () => business.documents.read(`users/${anna.uid}`)!;
  // Still "ann": the refused update has not written its permitted field `firstName` either.
  assert.deepEqual([stored()['firstName'], stored()['lastName'], nameOf(stored())], ['ann', 'mclee', 'Ann McLee']);
  // Names already in stored form leave `typedNames` alone, so "Ann" is still in there. `nameOf`
  // must not show it for "eve", but still takes "McLee" for the surname.
  await record.merge({ firstName: 'eve', lastName: 'mclee' });
  assert.equal(nameOf(stored()), 'Eve McLee');
  // The last guard works out `searchTexts` from the record itself and overwrites what people send,
  // so "Anna" finds nobody below.
  await record.merge({ lastName: 'Núñez', searchTexts: ['first anna'] });
  const found = (sought: PersonSought) => business.documents.paths({ collection: 'users', where: whoIs(sought), order: [] });
  assert.deepEqual([found({ firstName: 'Eve Nunez' }), found({ firstName: 'Anna' })], [[`users/${anna.uid}`], []]);
});

test('a list of new staff gives no role to who has signed up as one of them', async () => {
  await using business = await testBusiness();
  const { accounts, db } = business;
  const mia = await business.member('manager');
  const [thief, proven, other, before] = [
    await business.member(),
    await business.member(),
    await business.member(),
    await business.member('staff'),
  ];
  // Has no password, so nobody has taken this account yet and the list may give it a role.
  const made = await accounts.create({ email: 'new@example.com' });
  // `thief` stays unconfirmed, which is enough to be unsure of them even though their address
  // matches the list.
  for (const { uid } of [proven, other]) db.prepare('UPDATE accounts SET email_verified = 1 WHERE uid = ?').run(uid);
  const given = [
    { uid: thief.uid, role: 'staff', email: thief.email },
    { uid: proven.uid, role: 'staff', email: proven.email.toUpperCase() },
    // The list has only a name and a number, which anybody can give as theirs
    { uid: other.uid, role: 'staff', email: null },
    { uid: before.uid, role: 'staff', email: before.email },
    { uid: made, role: 'staff', email: 'new@example.com' },
  ];
  const give = async (body: object) =>
    (await business.call('stripeExpressApp/users/giveRoles', { password: mia.password, ...body }, mia)).body;
  const { unsure } = await give({ given, fromList: true });
  assert.deepEqual(
    unsure,
    [thief, other].map(({ uid, email }) => ({ uid, name: '', email })),
  );
  const staff = () => given.filter(({ uid }) => accounts.rolesOf(uid).length).length;
  // `proven`, `before` and `made`. The second call leaves out `fromList`, so `mayBeStranger` isn't
  // asked and `thief` becomes the fourth.
  assert.equal(staff(), 3);
  assert.deepEqual(await give({ given: given.slice(0, 1) }), { unsure: [] }, 'the manager knows them');
  assert.equal(staff(), 4);
});
