/*
 * Checks which entries staff leave in trackedChanges when they take money, refund, cancel or
 * delete an account. Each test builds a business with studio(), acts as staff, member or manager,
 * and compares what told() returns. As told() remembers the entries it has returned, every
 * comparison covers just the steps since the one before, and moving a call changes what is
 * expected. An empty list shows that a step has left no trace.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newBookable, newClassItem, withItems } from '#domain/bookables';
import { newBooking } from '#domain/bookings';
import { doneTo } from '#domain/changes';
import type { Data } from '#domain/documents';
import { newOrder } from '#domain/orders';
import { posMode } from '#domain/pos';
import { notPaid } from '#domain/refunds';
import { archiveCopies, restoreCopies, setCopies, updateCopies } from '../../app/core/update-copies.ts';
import { put, testBusiness } from '../../tests/business.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

async function studio() {
  const business = await testBusiness();
  const { documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  // The class starts a day after the business's own clock, so it is still ahead when the tests
  // book and cancel it.
  const startTime = new Date(business.clock.now().getTime() + 24 * 60 * 60 * 1000);
  const item = { ...newClassItem('mon'), name: 'Monday', price: 18, startTime, endTime: startTime };
  const yoga = withItems({ ...newBookable(), id: 'yoga', name: 'Yoga', type: 'recurring' }, [item]);
  await documents.write([put('bookables/bookables/bookables/yoga', yoga)]);
  const staff = business.connect(sam).business;
  const read = new Set<string>();
  // Adds to the business itself instead of copying it, so that "await using" in the tests still
  // disposes of the real one.
  return Object.assign(business, {
    anna,
    sam,
    staff,
    // Confirmed but unpaid unless more says otherwise, as more is spread last.
    booking: (id: string, uid: string | null = anna.uid, more: Data = {}) => ({
      ...newBooking(yoga, item, { id, uid, startTime, status: 'confirmed', number: 1, price: 18, mode: posMode } as never),
      ...more,
    }),
    // Goes through the connection of Sam, because a change is noted only with a staff caller.
    async store(kind: 'orders' | 'bookings', record: Data) {
      const batch = staff.batch();
      setCopies(batch, kind, record as Data & { id: string });
      await batch.commit();
    },
    /** What the history has since the last time: where, and what became of it. */
    async told() {
      // Jobs may still be adding entries, so they have to finish before the query.
      await allDone(business);
      const all = documents.query({ collection: 'trackedChanges', where: [], order: [] });
      const fresh = all.filter(({ id, type }) => type !== 'bookables' && !read.has(id));
      for (const { id, old, staffUid } of fresh) {
        read.add(id);
        // Checked for each new entry: it names Sam, and old is null, so there is no earlier state
        // to go back to.
        assert.deepEqual([old, staffUid], [null, sam.uid]);
      }
      // Sorted by text, not by time: below, "noted as not paid" stands before "taken" although it
      // happened later.
      return fresh.map((entry) => `${entry['path']} ${doneTo(entry as never)}`).sort();
    },
  });
}

test('the history says who has taken money, given it back or cancelled, once, and nothing of it can be taken back there', async () => {
  await using business = await studio();
  const { anna, sam, staff, booking, store, told } = business;
  await store('orders', newOrder({ id: 'tea', uid: null, mode: posMode, price: 5, paid: true, paymentType: 'cash' } as never));
  await store('bookings', booking('late'));
  // The tea is new and already paid, so it is noted. The booking is stored unpaid and leaves
  // nothing.
  assert.deepEqual(await told(), ['orders/tea $5 taken']);

  const late = { id: 'late', uid: anna.uid };
  await updateCopies(staff, 'bookings', late, { paid: true, paymentMethod: 'cash', paymentAmount: 18 });
  // The $18 of this entry come from the record before the change.
  await updateCopies(staff, 'bookings', late, notPaid.bookings);
  assert.deepEqual(await told(), ['bookings/late $18 noted as not paid', 'bookings/late $18 taken']);
  // Redeeming leaves paid as it was, so no entry is expected for it.
  await updateCopies(staff, 'bookings', late, { redeemed: true });
  await updateCopies(staff, 'bookings', late, { paid: true, paymentMethod: 'cash', paymentAmount: 18 });
  // The refund is given in hundredths, 500 for $5, while paymentAmount above is 18 for $18.
  const refund = { kind: 'bookings', ...late, refunded: 0, amount: 500 };
  assert.equal((await business.call('stripeExpressApp/sales/refund', refund, sam)).status, 200);
  await updateCopies(staff, 'bookings', late, { status: 'cancelled', cancelledBy: 'staff' });
  assert.deepEqual(await told(), ['bookings/late $18 taken', 'bookings/late $5 refunded', 'bookings/late cancelled']);

  await archiveCopies(staff, 'bookings', late);
  // Coming back, the booking is new in its collection and paid, which looks like a sale. The
  // currency it already has tells them apart.
  await restoreCopies(business.connect(await business.member('manager')).business, 'bookings', late);
  assert.deepEqual(await told(), [], 'who puts it away and fetches it back takes no money');
});

test('each booking of a class that is called off says by whom, and what members do themselves is left out', async () => {
  await using business = await studio();
  const { anna, sam, booking, store, told } = business;
  // Members may cancel these bookings themselves, which Anna does with "own" before the class is
  // called off.
  for (const id of ['a', 'b', 'own'])
    await store('bookings', { ...booking(id), bookable: { ...booking(id).bookable, allowUserCancel: true } });
  await updateCopies(
    business.connect(anna).business,
    'bookings',
    { id: 'own', uid: anna.uid },
    { status: 'cancelled', cancelledBy: 'user' },
  );
  assert.deepEqual(await told(), []);
  // "own" is cancelled by now, so calling off the class gives two entries, not three.
  await business.call('stripeExpressApp/bookings/callOff', { bookableId: 'yoga', dates: ['mon'] }, sam);
  assert.deepEqual(await told(), ['bookings/a cancelled', 'bookings/b cancelled']);
});

test('of an account that staff have deleted the history keeps the id alone, and nothing of one that its owner deletes', async () => {
  await using business = await studio();
  const { anna, sam, documents, told } = business;
  const ben = await business.member();
  // Ben goes first, so the one comparison below covers both deletions and must show Anna's alone.
  await business.call('stripeExpressApp/user/delete', { uid: ben.uid, password: ben.password }, ben);
  assert.equal((await business.call('stripeExpressApp/user/delete', { uid: anna.uid }, sam)).status, 200);
  assert.deepEqual(await told(), [`users/${anna.uid} deleted`]);
  const [entry] = documents.query({ collection: 'trackedChanges', where: [], order: [] });
  // Neither side of the entry holds anything of the account; its id is left in the path.
  assert.deepEqual([entry!['old'], entry!['new']], [null, null]);
});
