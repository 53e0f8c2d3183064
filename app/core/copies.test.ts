/*
 * Runs a test business in which a member and staff act on one order, and checks after each step
 * what is stored in three places: `orders`, the member's own `orders` and `ordersArchive`. An open
 * order is in the first two, an archived one in the last two. Every test starts from `studio()`,
 * and its assertions build on the state that earlier steps left, so the order of the steps
 * matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testBusiness } from '../../tests/business.ts';
import { archiveCopies, followCopies, restoreCopies, setCopies, updateCopies } from './copies.ts';

async function studio() {
  const business = await testBusiness();
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const [asAnna, asSam] = [business.connect(anna).business, business.connect(sam).business];
  const order = { id: 'mat', uid: anna.uid, price: 20, status: 'new', archived: false };
  const batch = asAnna.batch();
  setCopies(batch, 'orders', order);
  await batch.commit();
  /** What is stored in the three places. */
  const copies = () => ['orders', `users/${anna.uid}/orders`, 'ordersArchive'].map((path) => business.documents.read(`${path}/mat`));
  return { business, anna, asAnna, asSam, order, copies };
}

test('both copies of a record change together, and only one of them goes into the archive', async () => {
  const { business, asAnna, asSam, order, copies } = await studio();
  await using _ = business;
  assert.deepEqual(copies(), [order, order, null]);

  const seen: unknown[] = [];
  // Holds the update back until the follower has its first answer. Otherwise the first state seen
  // could already be "cancelled" instead of "new".
  const { promise: known, resolve } = Promise.withResolvers<void>();
  const stop = followCopies(asSam, 'orders', order).follow((record) => {
    seen.push([record?.['status'], record?.['archived']]);
    resolve();
  });
  await known;
  await updateCopies(asAnna, 'orders', order, { status: 'cancelled' });
  const cancelled = { ...order, status: 'cancelled' };
  assert.deepEqual(copies(), [cancelled, cancelled, null]);

  // Two calls at the same moment must both succeed and leave what one would.
  await Promise.all([archiveCopies(asSam, 'orders', order), archiveCopies(asSam, 'orders', order)]);
  const archived = { ...cancelled, archived: true };
  assert.deepEqual(copies(), [null, archived, archived]);

  await updateCopies(asSam, 'orders', order, { refundedAmount: 20 });
  const refunded = { ...archived, refundedAmount: 20 };
  assert.deepEqual(copies(), [null, refunded, refunded], 'reports read the archive');
  // Anna's change to an archived order ends up in her own copy alone: after the restore, `seen` is
  // missing from the one in `orders`.
  await updateCopies(asAnna, 'orders', order, { seen: true });

  await restoreCopies(asSam, 'orders', order);
  await restoreCopies(asSam, 'orders', order);
  const restored = { ...refunded, archived: false };
  assert.deepEqual(copies(), [restored, { ...restored, seen: true }, null]);
  await asSam.doc('orders/mat').get();
  stop();
  assert.deepEqual(
    [seen[0], seen.at(-1)],
    [
      ['new', false],
      ['cancelled', false],
    ],
  );
  // An array turns into text joined by commas, so this looks for the pair "cancelled" and true.
  // The follower has to keep up with the order while `orders` no longer holds it.
  assert.ok(seen.some((state) => String(state) === 'cancelled,true'));
});

test('staff finish what somebody has left who is gone', async () => {
  const { business, anna, asSam, order, copies } = await studio();
  await using _ = business;
  await business.accounts.delete(anna.uid);
  await updateCopies(asSam, 'orders', order, { status: 'sent' });
  await archiveCopies(asSam, 'orders', order);
  // Neither the update nor the archiving may bring back a copy for the deleted account.
  assert.deepEqual(copies(), [null, null, { ...order, status: 'sent', archived: true }]);
  await asSam.doc('ordersArchive/mat').delete();
  // With the last copy gone there is nothing to update, and the call has to fail rather than
  // create a record.
  await assert.rejects(updateCopies(asSam, 'orders', order, { status: 'sent' }), { code: 'missing' });
});

test('what only its member holds goes into the archive once, too', async () => {
  const { business, anna, asSam, order, copies } = await studio();
  await using _ = business;
  await asSam.doc('orders/mat').delete();
  await archiveCopies(asSam, 'orders', order);
  const archived = { ...order, archived: true };
  assert.deepEqual(copies(), [null, archived, archived]);

  await asSam.doc('ordersArchive/mat').update({ note: 'kept' });
  // Clears the flag on the member's copy alone, so that the order is archived again while the
  // archive already has it. The note must survive: the existing archive record isn't overwritten.
  await business.documents.write([{ type: 'update', path: `users/${anna.uid}/orders/mat`, changes: [['archived', false]] }]);
  await archiveCopies(asSam, 'orders', order);
  assert.deepEqual(copies(), [null, archived, { ...archived, note: 'kept' }]);
});
