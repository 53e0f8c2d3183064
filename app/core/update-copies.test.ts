/*
 * Tests how a record is kept in up to three places: a queue such as `bookings`, the member's own
 * copy under `users/{uid}`, and an archive. `studio()` sets up a business with one stored booking
 * and a connection for a member, a staff person and a manager. The tests act through these
 * connections, then compare the places by reading `business.documents` directly. A null there
 * means that the place holds no such record, so the order queue, own copy, archive matters in the
 * comparisons.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testBusiness } from '../../tests/business.ts';
import type { Database } from '../platform/documents/database.ts';
import { archiveCopies, followCopies, restoreCopies, setCopies, updateCopies } from './update-copies.ts';

async function studio() {
  const business = await testBusiness();
  const [anna, sam, mia] = [await business.member(), await business.member('staff'), await business.member('manager')];
  const [asAnna, asSam, asMia] = [anna, sam, mia].map((person) => business.connect(person).business) as [Database, Database, Database];
  const sold = { id: 'mat', uid: anna.uid, price: 20, status: 'new', archived: false, bookable: { allowUserCancel: true } };
  const batch = asSam.batch();
  setCopies(batch, 'bookings', sold);
  await batch.commit();
  // Read back rather than taken from `sold`, so that the comparisons start from what the store
  // holds.
  const booking = business.documents.read('bookings/mat') as typeof sold;
  /** What is stored in the three places. */
  const copies = () => ['bookings', `users/${anna.uid}/bookings`, 'bookingsArchive'].map((path) => business.documents.read(`${path}/mat`));
  return { business, anna, asAnna, asSam, asMia, booking, copies };
}

test('both copies of a record change together, and only one of them goes into the archive', async () => {
  const { business, anna, asAnna, asSam, asMia, booking, copies } = await studio();
  // Disposes of the business when the test ends, also when an assertion has thrown.
  await using _ = business;
  assert.deepEqual(copies(), [booking, booking, null]);

  const seen: unknown[] = [];
  const { promise: known, resolve } = Promise.withResolvers<void>();
  const stop = followCopies(asSam, 'bookings', booking).follow((record) => {
    seen.push([record?.['status'], record?.['archived']]);
    resolve();
  });
  // The follower has to see the booking as new before it changes, or `seen[0]` could already be
  // the cancelled state.
  await known;
  await updateCopies(asAnna, 'bookings', booking, { status: 'cancelled', cancelledBy: 'user' });
  const cancelled = { ...booking, status: 'cancelled', cancelledBy: 'user' };
  assert.deepEqual(copies(), [cancelled, cancelled, null]);

  // Two calls at once must end as one would: the queue copy gone, one record in the archive.
  await Promise.all([archiveCopies(asSam, 'bookings', booking), archiveCopies(asSam, 'bookings', booking)]);
  const archived = { ...cancelled, archived: true };
  assert.deepEqual(copies(), [null, archived, archived]);

  await updateCopies(asSam, 'bookings', booking, { refundedAmount: 20 });
  const refunded = { ...archived, refundedAmount: 20 };
  assert.deepEqual(copies(), [null, refunded, refunded], 'reports read the archive');
  // Written to the member's copy alone, which tells the two sources apart after the restore: the
  // queue copy comes back without `seen`, while the own copy keeps it.
  await asSam.doc(`users/${anna.uid}/bookings/mat`).update({ seen: true });

  await restoreCopies(asMia, 'bookings', booking);
  // A second restore finds nothing left in the archive and must change nothing.
  await restoreCopies(asMia, 'bookings', booking);
  const restored = { ...refunded, archived: false };
  assert.deepEqual(copies(), [restored, { ...restored, seen: true }, null]);
  await asSam.doc('bookings/mat').get();
  stop();
  // Only both ends are compared, since the states between them may vary in number.
  assert.deepEqual(
    [seen[0], seen.at(-1)],
    [
      ['new', false],
      ['cancelled', false],
    ],
  );
  // As text, because two arrays with equal contents aren't the same to `===`; `['cancelled',
  // true]` becomes "cancelled,true".
  assert.ok(seen.some((state) => String(state) === 'cancelled,true'));
});

test('staff follow a record of which they have the id alone, and one without a member, into an archive that only managers read', async () => {
  const { business, asSam, asMia, booking } = await studio();
  await using _ = business;
  await asSam.doc('orders/walk-in').set({ id: 'walk-in', uid: null, price: 5 });
  const follow = (database: Database, kind: 'bookings' | 'orders', id: string) => {
    const seen: unknown[] = [];
    // A refusal lands in the same list as the records, so it shows up in the comparison instead of
    // leaving `until` waiting.
    const failed = (error: Error) => seen.push(error.message);
    const stop = followCopies(database, kind, { id }).follow(
      (record) => seen.push(record && [record['price'], !!record['archived']]),
      failed,
    );
    // Answers the list itself, not its first `count` entries, so a surplus state that has arrived
    // by then fails the comparison. It has no time limit of its own.
    const until = async (count: number) => {
      while (seen.length < count) await new Promise((done) => setTimeout(done, 5));
      return seen;
    };
    return { until, stop };
  };
  const followed = [follow(asSam, 'bookings', 'mat'), follow(asSam, 'orders', 'walk-in'), follow(asMia, 'orders', 'walk-in')];
  // Each follower needs its unarchived state first, or the move could be over before it has seen
  // anything.
  await Promise.all(followed.map(({ until }) => until(1)));
  await archiveCopies(asSam, 'bookings', booking);
  await archiveCopies(asSam, 'orders', { id: 'walk-in' });
  // Two entries each, such as `[20, false]` and `[20, true]`: the move mustn't show as a null in
  // between.
  const seen = await Promise.all(followed.map(({ until }) => until(2)));
  assert.deepEqual(seen, [
    [[20, false], [20, true]],
    [[5, false], [5, true]],
    [[5, false], [5, true]],
  ]); // prettier-ignore
  for (const { stop } of followed) stop();
});

test('staff read a form as they have received it, whatever its member makes of the own copy', async () => {
  const { business, anna, asSam } = await studio();
  await using _ = business;
  const [queue, archive, own] = ['formSubmissions/f', 'formSubmissionArchive/f', `users/${anna.uid}/forms/f`] as const;
  // Writes one place at a time, which `updateCopies` wouldn't do; null deletes it.
  const put = (path: string, says: string | null) =>
    business.documents.write([says === null ? { type: 'delete', path } : { type: 'set', path, data: { uid: anna.uid, name: says } }]);
  // Follows afresh on each call and stops after the first record, so the answer shows which place
  // is preferred at that moment.
  const first = async (archived = false) => {
    const { promise, resolve } = Promise.withResolvers<unknown>();
    const stop = followCopies(asSam, 'formSubmissions', { id: 'f', uid: anna.uid, archived }).follow((record) => resolve(record?.['name']));
    return promise.finally(stop);
  };
  await put(own, 'hers');
  assert.deepEqual([await first(), await first(true)], ['hers', 'hers']);
  await put(archive, 'signed');
  assert.deepEqual([await first(), await first(true)], ['signed', 'signed']);
  await put(queue, 'corrected');
  assert.deepEqual([await first(), await first(true)], ['corrected', 'signed'], 'who comes from the archive reads that one');
  for (const path of [queue, own]) await put(path, null);
  assert.equal(await first(), 'signed', 'also when she has left');
});

test('staff finish what somebody has left who is gone', async () => {
  const { business, anna, asSam, asMia, booking, copies } = await studio();
  await using _ = business;
  await business.accounts.delete(anna.uid);
  await business.documents.settled();
  // Taken after the account's deletion has settled, as that may have changed the queue copy too.
  const [left] = copies();
  await updateCopies(asSam, 'bookings', booking, { status: 'sent' });
  await archiveCopies(asSam, 'bookings', booking);
  assert.deepEqual(copies(), [null, null, { ...left, status: 'sent', archived: true }]);
  await asMia.doc('bookingsArchive/mat').delete();
  // With the last of the three copies deleted, an update has nothing to write to and must fail
  // rather than pass silently.
  await assert.rejects(updateCopies(asMia, 'bookings', booking, { status: 'sent' }), { code: 'missing' });
});

test('what only its member holds goes into the archive once, too', async () => {
  const { business, anna, asSam, booking, copies } = await studio();
  await using _ = business;
  const signedOut = business.connect().business;
  await assert.rejects(archiveCopies(signedOut, 'bookings', booking), { code: 'denied' }, 'nothing was archived');
  await asSam.doc('bookings/mat').delete();
  await archiveCopies(asSam, 'bookings', booking);
  const archived = { ...booking, archived: true };
  assert.deepEqual(copies(), [null, archived, archived]);

  await asSam.doc('bookingsArchive/mat').update({ note: 'kept' });
  // Puts the own copy back to unarchived while the archive already holds the record with a note.
  // Archiving again must mark the own copy and leave the note in place.
  await business.documents.write([{ type: 'update', path: `users/${anna.uid}/bookings/mat`, changes: [['archived', false]] }]);
  await archiveCopies(asSam, 'bookings', booking);
  assert.deepEqual(copies(), [null, archived, { ...archived, note: 'kept' }]);
});

test('what goes into the archive and comes back is as it was stored', async () => {
  const { business, anna, asSam, asMia } = await studio();
  await using _ = business;
  const old = { id: 'old', uid: anna.uid, number: '2', archived: false };
  await business.documents.write([{ type: 'set', path: 'bookings/old', data: old }]);
  const stored = (path: string) => asMia.collection(path).where('id', '==', 'old').asStored().get();
  const [before] = await stored('bookings');
  // Makes sure that the read gives the raw record, with the number still the text "2" and no
  // `bookable` filled in. If both sides were converted, the comparisons below would prove nothing.
  assert.ok(before?.['number'] === '2' && !('bookable' in before));
  await archiveCopies(asSam, 'bookings', old);
  assert.deepEqual(await stored('bookingsArchive'), [{ ...before, archived: true }]);
  await restoreCopies(asMia, 'bookings', old);
  assert.deepEqual(await stored('bookings'), [before]);
});
