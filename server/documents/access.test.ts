/*
 * Checks who may read, write, list and follow which documents, mostly through the clients that
 * people really use, and what they get to see. Each test calls `people` for a business of its own
 * with one client per person, and has it disposed of at the end. Clients act with the rights of
 * their person, while `business.documents` writes and reads beside them, to set a scene or to see
 * what is really stored. Refusals are recognised by their code `denied`. Where a list leaves
 * records out instead of being refused, the test compares what it holds.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { Data } from '#domain/documents';
import { secretIsSet } from '#domain/secrets';
import { createDatabase } from '../../app/platform/documents/client.ts';
import { testBusiness } from '../../tests/business.ts';

const denied = { code: 'denied' };

/** A business with two members, somebody on the staff and a manager, each with their documents, and a guest's. */
async function people() {
  const business = await testBusiness();
  // The business makes its people one after the other, in the order of the names on the left.
  // Without a role somebody is an ordinary member.
  const [anna, ben, sam, mia] = [
    await business.member(),
    await business.member(),
    await business.member('staff'),
    await business.member('manager'),
  ];
  const open = (person?: typeof anna) => business.connect(person).business;
  // Roles are given in the manager's name and with the manager's password. The answer goes back
  // unchecked, so a test sees that it worked by what the person may do afterwards.
  const makeStaff = ({ uid }: typeof anna) =>
    business.call('stripeExpressApp/users/giveRoles', { given: [{ uid, role: 'staff' }], password: mia.password }, mia);
  // Whoever calls this has to dispose of `business`, which the tests do with `await using`. That
  // also happens when an assertion fails halfway.
  return {
    business,
    anna,
    ben,
    sam,
    mia,
    makeStaff,
    asGuest: open(),
    asAnna: open(anna),
    asBen: open(ben),
    asSam: open(sam),
    asMia: open(mia),
  };
}

test('nobody becomes staff by themselves', async () => {
  const { business, anna, sam, mia, makeStaff, asAnna, asSam } = await people();
  await using _ = business;
  const role = (uid: string, id: string) => `users/${uid}/groups/${id}`;
  // Each group is tried twice: by a plain `set`, and by a `merge` in a batch with another write.
  // So neither the other method nor the company of a second write may get a role through.
  for (const group of ['staff', 'manager', 'director', 'developer', 'staff-location1']) {
    await assert.rejects(asAnna.doc(role(anna.uid, group)).set({ id: group }), denied, group);
    await assert.rejects(asAnna.batch().set('users/x', {}).merge(role(anna.uid, group), { id: group }).commit(), denied, group);
  }
  // Staff can't make themselves manager and can't take that role from the manager either. The
  // group of one location is open to them, though a member was refused the same group above.
  await assert.rejects(asSam.doc(role(sam.uid, 'manager')).set({ id: 'manager' }), denied);
  await assert.rejects(asSam.doc(role(mia.uid, 'manager')).delete(), denied);
  await asSam.doc(role(sam.uid, 'staff-location1')).set({ id: 'staff-location1' });
  // Anna's client was opened while she was a member and stays the same here. Her rights must
  // therefore be looked up anew for her writes: the page is accepted once she has the role, and
  // refused as soon as she has given it up.
  await makeStaff(anna);
  await asAnna.doc('pages/a').set({ title: 'Written as staff' });
  await asAnna.doc(role(anna.uid, 'staff')).delete();
  await assert.rejects(asAnna.doc('pages/a').set({ title: 'No longer' }), denied);
});

test('members see and change what is theirs', async () => {
  const { business, anna, ben, asGuest, asAnna, asBen, asSam } = await people();
  await using _ = business;
  // The same submission is stored at the top level and below Anna's record, so that the search
  // through the collection group further down has two places to find it in.
  const submission = { uid: anna.uid, price: 10 };
  await asAnna.doc('formSubmissions/o').set(submission);
  await asAnna.doc(`users/${anna.uid}/formSubmissions/o`).set(submission);
  await asAnna.doc(`users/${anna.uid}`).update({ phone: '123' });
  await asSam.doc(`users/${anna.uid}/staffNotes/n`).set({ content: 'Pays late' });

  // These are functions, not promises, so that an attempt starts only when the loop gets to it.
  // Started all at once, they could fail before anybody handles the rejection.
  const refused: [string, () => Promise<unknown>][] = [
    ['read a submission', () => asBen.doc('formSubmissions/o').get()],
    ['change a submission', () => asBen.doc('formSubmissions/o').update({ uid: ben.uid })],
    ['fill in as another', () => asBen.doc('formSubmissions/p').set(submission)],
    ['give a submission away', () => asAnna.doc('formSubmissions/o').update({ uid: ben.uid })],
    ['read a record', () => asBen.doc(`users/${anna.uid}`).get()],
    ['try out a record’s fields', () => asBen.doc(`users/${anna.uid}`).merge({ phone: '123' })],
    ['list people', () => asBen.collection('users').get()],
    ['search people', () => asBen.collection('users').where('phone', '==', '123').get()],
    ['read a cart', () => asBen.collection(`users/${anna.uid}/cart`).get()],
    ['read what staff note', () => asAnna.collection(`users/${anna.uid}/staffNotes`).get()],
    ['change an address that is confirmed', () => asAnna.doc(`users/${anna.uid}`).update({ email: 'owner@example.com' })],
    ['pay with another’s card', () => asAnna.doc(`users/${anna.uid}`).merge({ stripeCustomerId: 'cus_1' })],
    ['speak as staff', () => asAnna.collection(`users/${anna.uid}/support`).add({ staff: true, messageContent: 'Refunded' })],
    ['write a page', () => asAnna.doc('pages/a').set({ scripts: [] })],
    ['read what has no row', () => asSam.doc('anything/a').get()],
    ['write as a guest', () => asGuest.doc('formSubmissions/g').set({ uid: null })],
  ];
  for (const [what, attempt] of refused) await assert.rejects(attempt, denied, what);

  // A list of submissions is narrowed down to one's own instead of being refused: Anna gets one,
  // Ben an empty list, staff the one there is. The list of people above is refused outright. The
  // `id` comes from the path, as the submission was written without one.
  assert.partialDeepStrictEqual(await asAnna.collection('formSubmissions').get(), [{ ...submission, id: 'o' }]);
  assert.deepEqual(await asBen.collection('formSubmissions').get(), []);
  assert.equal((await asSam.collection('formSubmissions').get()).length, 1);
  // A collection group takes in both places, so Anna finds two.
  assert.equal((await asAnna.collectionGroup('formSubmissions').get()).length, 2);
  assert.equal((await asBen.collectionGroup('formSubmissions').get()).length, 0);
  await assert.rejects(asGuest.collectionGroup('formSubmissions').get(), denied, 'a guest owns nothing, so nothing is looked through');
  // Asked for by its path, Anna's collection of staff notes was refused. Asked for as a group, it
  // merely yields nothing, while staff find the one note.
  assert.equal((await asAnna.collectionGroup('staffNotes').get()).length, 0);
  assert.equal((await asSam.collectionGroup('staffNotes').get()).length, 1);
});

test('a waiting list has a length, and no names', async () => {
  const { business, anna, asBen } = await people();
  await using _ = business;
  // Apart from the `id`, these are just the fields of a booking that everybody may see. What is
  // written below has `uid` and `firstName` on top, which must not come back.
  const booking = { bookableId: 'yoga', bookableItemId: 'mon', status: 'request', sentAt: new Date(1) };
  await business.documents.write([{ type: 'set', path: 'bookings/b', data: { ...booking, uid: anna.uid, firstName: 'anna' } }]);
  const waiting = asBen.collection('bookings').where('bookableId', '==', 'yoga').where('status', '==', 'request');
  // With `asStored` the records come without their `id`, so the result equals `booking` exactly.
  assert.deepEqual(await waiting.asStored().get(), [booking]);
  // Filtering by a field that is hidden finds nothing, even though the name is right. A match
  // would tell Ben who is waiting, without the name ever being sent.
  assert.deepEqual(await waiting.where('firstName', '==', 'anna').get(), []);
});

test('a secret key stays inside, also when its settings are saved again', async () => {
  const { business, asGuest, asAnna, asSam } = await people();
  await using _ = business;
  const path = 'config/email/sender/sender';
  // Reads beside the clients, where the key isn't replaced by the marker `secretIsSet`.
  const stored = () => business.documents.read(path)?.['apiKey'];
  await asSam.doc(path).set({ apiKey: 'SG.1', senderName: 'Studio' });
  // What staff get in place of the key, whichever way they read: as one document, in a group, or
  // by following it.
  const shown = { apiKey: secretIsSet, senderName: 'Studio', id: 'sender' };
  assert.deepEqual(await asSam.doc(path).get(), shown);
  assert.deepEqual(await asSam.collectionGroup('sender').get(), [shown]);
  assert.deepEqual(await asSam.collectionGroup('sender').without('senderName').get(), [{ apiKey: secretIsSet, id: 'sender' }]);
  await asSam.doc('products/mat').set({ title: 'Mat', index: 1, options: { items: [{ id: 'a', times: [1] }, { id: 'b' }, null] } });
  // A path in `without` goes through lists: `times` disappears from item "a", item "b" has none,
  // and the `null` stays in its place. That `options.none` doesn't exist does no harm. The filter
  // on `id` works although `asStored` leaves the `id` out of the result.
  const lean = asSam.collection('products').where('id', '==', 'mat').without('title', 'index', 'options.items.times', 'options.none.times');
  assert.deepEqual(await lean.asStored().get(), [{ options: { items: [{ id: 'a' }, { id: 'b' }, null] } }]);
  // Only the first report counts here, since a promise keeps the value that it was resolved with
  // first.
  const followed = await new Promise<Data | null>((resolve) => void asSam.doc(path).follow(resolve));
  assert.deepEqual(followed, shown);
  // A member learns that a key is set, but not the name of the sender, which the row shows to
  // staff only.
  assert.deepEqual(await asAnna.doc(path).get(), { apiKey: secretIsSet, id: 'sender' });
  // Even staff may not compare with a key. Otherwise they could find it out bit by bit, by asking
  // for what is greater than "SG", then "SG.1" and so on.
  await assert.rejects(asSam.collectionGroup('sender').where('apiKey', '>', 'SG').get(), denied);
  await assert.rejects(asGuest.doc(path).get(), denied);

  // Settings come back from a form with the marker where the key was. All four ways of writing
  // must take it as "leave the key alone", also `edit` when it claims that there was none before.
  // If one of them stored the marker, the key would be lost.
  await asSam.doc(path).set({ ...shown, senderName: 'Gym' });
  await asSam.doc(path).merge({ apiKey: secretIsSet });
  await asSam.doc(path).update({ apiKey: secretIsSet });
  await asSam.doc(path).edit({ apiKey: null }, { apiKey: secretIsSet });
  assert.equal(stored(), 'SG.1');
  await asSam.doc(path).merge({ apiKey: 'SG.2' });
  assert.equal(stored(), 'SG.2');
  // What was read is the marker, what is stored is "SG.2". The new key has to replace that as a
  // whole, line break included.
  await asSam.doc(path).edit({ apiKey: secretIsSet }, { apiKey: 'SG.3\n' });
  assert.equal(stored(), 'SG.3\n', 'a new key is not joined with the old one');
  // In contrast to the marker, `null` as the new value does remove the key.
  await asSam.doc(path).edit({ apiKey: secretIsSet }, { apiKey: null });
  assert.equal(stored(), null);

  // Staff may create this document, but nobody may change it, so the second `set` is refused to
  // the very person who made the first.
  await asSam.doc('config/openai/apikey/apikey').set({ apiKey: 'sk-1' });
  await assert.rejects(asSam.doc('config/openai/apikey/apikey').set({ apiKey: '' }), denied);
});

test('a room between two people is theirs', async () => {
  const { business, anna, ben, mia, asAnna, asBen } = await people();
  await using _ = business;
  // The id of a private room is made of the ids of its people with a comma between them. Ben's
  // isn't among them.
  const room = `${anna.uid},${mia.uid}`;
  const rooms = (documents: typeof asAnna, id: string) => documents.collection('interactions').where('interactorId', '==', id);
  await asAnna.doc('interactions/secret').set({ interactorId: room, senderUid: anna.uid });
  await asAnna.doc('interactions/open').set({ interactorId: 'everybody', senderUid: anna.uid });
  await assert.rejects(asBen.doc('interactions/secret').get(), denied);
  // Here Ben gives himself as the sender, but the room isn't his. In the next line the room is
  // open to him, but he writes in Anna's name. Each condition is thus tested without the other.
  await assert.rejects(asBen.doc('interactions/in').set({ interactorId: room, senderUid: ben.uid }), denied);
  await assert.rejects(asBen.doc('interactions/as').set({ interactorId: 'everybody', senderUid: anna.uid }), denied);
  // Asking for the messages of a room that isn't his gives Ben an empty list, while reading one by
  // its path is refused.
  assert.deepEqual([(await rooms(asBen, room).get()).length, (await rooms(asBen, 'everybody').get()).length], [0, 1]);
  assert.equal((await rooms(asAnna, room).get()).length, 1);
});

test('what is followed begins, changes and ends with the person’s rights', async () => {
  const { business, anna, makeStaff, asMia } = await people();
  await using _ = business;
  const reports: unknown[] = [];
  // Waits for `count` reports and takes out everything there is, so that the next call sees only
  // what came afterwards. A report too many shows up as a difference in the comparison.
  const until = async (count: number) => {
    while (reports.length < count) await pause(1);
    return reports.splice(0);
  };
  // The connection asks for the token through a function, so this variable can change under it.
  // That is why the test makes its own connection instead of using one from `people`.
  let token: string | null = null;
  const connection = createDatabase({ url: business.url, token: () => token });
  connection.business.doc(`users/${anna.uid}/badges/badges`).follow(
    (record) => reports.push(record),
    (error) => reports.push(error.message.replace(anna.uid, 'anna')),
  );
  assert.deepEqual(await until(1), ['Only the person it belongs to or staff may read "users/anna/badges/badges". Sign in first.']);
  // The token has to be there before the connection hears of the change. What was refused to the
  // guest then starts by itself, without another `follow`, and reports `null` because there is no
  // such document.
  token = anna.token;
  connection.accountChanged(anna.uid);
  assert.deepEqual(await until(1), [null]);

  connection.business.collection('orders').follow((records) => reports.push(records.length));
  await asMia.doc('users/x').set({});
  assert.deepEqual(await until(1), [0]);
  // The order belongs to somebody else, so Anna's list stays empty and she must not hear of it.
  // The next report has to be the 1 that comes with her role; a second 0 in between would fail the
  // comparison.
  await business.documents.write([{ type: 'set', path: 'orders/o', data: { uid: 'x' } }]);
  await makeStaff(anna);
  assert.deepEqual(await until(1), [1]);
  // Losing the role takes the order away again, although the order itself hasn't changed.
  await asMia.doc(`users/${anna.uid}/groups/staff`).delete();
  assert.deepEqual(await until(1), [0]);
  connection.close();
});

test('what came in is for those who run the business, though all staff put away what is done', async () => {
  const { business, sam, mia, asAnna, asSam, asMia } = await people();
  await using _ = business;
  for (const archive of ['bookingsArchive', 'ordersArchive']) {
    await asSam.doc(`${archive}/a`).set({ startTime: new Date(), time: new Date(), price: 20 });
    // Each attempt takes the client as a parameter, so that member, staff and manager do exactly
    // the same. Deleting comes last, because the manager's succeeds and the reads before it should
    // still have a record to find.
    const reads: [string, (of: typeof asSam) => Promise<unknown>][] = [
      ['one', (of) => of.doc(`${archive}/a`).get()],
      ['all', (of) => of.collection(archive).get()],
      ['by price', (of) => of.collection(archive).where('price', '>', 10).get()],
      ['taken back', (of) => of.doc(`${archive}/a`).delete()],
    ];
    for (const [what, read] of reads) {
      await assert.rejects(read(asAnna), denied, `member: ${what}`);
      await assert.rejects(read(asSam), denied, `staff: ${what}`);
      await read(asMia);
    }
  }
  // Charges show revenue as the archives do, so calls for them make the same distinction: 403 for
  // staff, 200 for the manager.
  for (const charges of ['charges/getAll', 'charges/getAllBetween']) {
    assert.equal((await business.call(`stripeExpressApp/${charges}`, {}, sam)).status, 403);
    assert.equal((await business.call(`stripeExpressApp/${charges}`, {}, mia)).status, 200);
  }
});
