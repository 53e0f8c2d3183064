/*
 * Runs orders and bookings through a business made for the test, and checks the stamps and groups
 * that their owner ends up with. Each test calls `studio`, changes records with `set`, and
 * compares the balance, followed by the group ids, once the writes have settled. Balances carry
 * over from step to step within a test, so the order of the lines is part of what they check.
 * Where time alone makes something due, the clock is moved and `earned` waits for the job.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { bookablesPath } from '#domain/bookables';
import type { Data, Write } from '#domain/documents';
import { notPaid } from '#domain/refunds';
import { balancesPath, newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { newSegment, segmentsPath } from '#domain/segments';
import { put, testBusiness } from '../../tests/business.ts';

const day = 24 * 60 * 60 * 1000;

/** What somebody has once a job has given them so many stamps. */
async function earned({ settled }: Awaited<ReturnType<typeof studio>>, stamps: number) {
  // Moving the clock doesn't tell when the job is done, so this looks again every 5 ms, up to 400
  // times, which is 2 seconds or more. It doesn't throw when that runs out: the caller's assertion
  // then shows what was there instead.
  for (let tries = 0; tries < 400 && (await settled())[0] !== stamps; tries++) await new Promise((done) => setTimeout(done, 5));
  return settled();
}

/** A studio that sells a course and a class, each with stamps and a group. */
async function studio() {
  const business = await testBusiness();
  const { documents, clock } = business;
  const { uid } = await business.member();
  // Two stamps for each piece or place, which most of the sums below are made of. They need no
  // record of the program: `visits` has none here, and tests about rules add it.
  const gives = { rewardPrograms: ['visits'], rewardStamps: 2 };
  // The segments have to exist, since an order opens just those groups that can still be found.
  // The product and its segment share the id `course`; in the results it means the group.
  await documents.write([
    ...['course', 'guests'].map((id) => put(`${segmentsPath}/${id}`, newSegment({ name: id }))),
    put('products/course', { ...gives, addToGroup: ['course'] }),
    put(`${bookablesPath}/yoga`, { ...gives, onBookAddToGroup: 'guests', eventOptions: { bookableItems: [{ id: 'monday' }] } }),
  ]);
  // The balance comes first, 0 where there is none yet, and then the group ids. `[2, 'course']` is
  // two stamps and one group.
  const settled = async () => {
    await documents.settled();
    const groups = documents.query({ collection: `users/${uid}/groups`, where: [], order: [] }).map(({ id }) => id);
    return [documents.read(balancesPath(uid))?.['visits'] ?? 0, ...groups];
  };
  // Merges, so a second call with the same path changes the fields it names and keeps the rest of
  // the record.
  const set = async (path: string, data: Data) => {
    await documents.write([{ type: 'merge', path, data }]);
    return settled();
  };
  // The line names the product by id alone; its stamps and group come from the stored product.
  const order = { uid, price: 50, paid: false, time: clock.now(), cart: [{ product: { id: 'course' }, quantity: 1 }] };
  // Unpaid bookings earn when they begin, so the tests can reach that by moving the clock 25
  // hours.
  const startTime = new Date(clock.now().getTime() + day);
  const booking = { uid, bookableId: 'yoga', bookableItemId: 'monday', bookableItem: { price: 20 }, sentAt: clock.now(), startTime };
  return { ...business, clock, uid, set, settled, order, booking };
}

test('an order opens its groups and gives its stamps once it is paid, and takes them back with a full refund', async () => {
  await using business = await studio();
  const { set, order, uid } = business;
  assert.deepEqual(await set('orders/a', order), [0]);
  assert.deepEqual(await set('orders/a', { status: 'packed' }), [0]);
  assert.deepEqual(await set('orders/a', { paid: true }), [2, 'course']);
  assert.deepEqual(await set('orders/a', { paid: false }), [0], 'staff pressed the wrong one');
  assert.deepEqual(await set('orders/a', { paid: true }), [2, 'course']);
  assert.deepEqual(await set('orders/b', { ...order, paid: true }), [4, 'course']);
  // A price of 0 leaves nothing to pay, so this one earns while `paid` is still false.
  assert.deepEqual(await set('orders/free', { ...order, price: 0 }), [6, 'course']);
  // 20 of 50 is no full refund, and takes nothing back.
  assert.deepEqual(await set('orders/a', { refundedAmount: 20 }), [6, 'course']);
  assert.deepEqual(await set('orders/a', { refundedAmount: 50 }), [4, 'course'], 'another one gives it, too');
  // Deleting an order leaves what it gave. Of the 6 stamps, `a` and `b` take back 2 each when
  // refunded, and the 2 of the deleted one remain, with the group.
  await business.documents.write([{ type: 'delete', path: 'orders/free' }]);
  assert.deepEqual(await set('orders/b', { refundedAmount: 50 }), [2, 'course']);

  // Without this record nothing tells any more where the group came from. The order `c` then finds
  // its owner in it already, and its refund takes just its own 2 stamps.
  await business.documents.write([{ type: 'delete', path: `users/${uid}/earned/orders-free` }]);
  assert.deepEqual(await set('orders/c', { ...order, paid: true }), [4, 'course']);
  assert.deepEqual(await set('orders/c', { refundedAmount: 50 }), [2, 'course'], 'who was in the group before stays there');
  // Notes 2 stamps as given, without touching the balance. Had the order earned anew on payment,
  // the result would be 4 instead of 2.
  await business.documents.write([put(`users/${uid}/earned/orders-given`, { time: null, awards: [{ programId: 'visits', stamps: 2 }] })]);
  await set('orders/given', order);
  await set('orders/given', { status: 'packed' });
  assert.deepEqual(await set('orders/given', { paid: true }), [2, 'course'], 'what was given before it was paid stays, and comes once');
  const old = { ...order, time: new Date('2029-01-01'), paid: true };
  assert.deepEqual(await set('orders/old', old), [2, 'course'], 'what comes back from the archive has earned long ago');
});

test('an order opens and gives what was ordered, whatever staff make of the product until it is paid', async () => {
  await using business = await studio();
  const { documents, set, order } = business;
  const product = documents.read('products/course')!;
  const refunded = { refundedAmount: 50 };
  // What staff do between order and payment, and what the payment should then bring. The round
  // that deletes the segment has to be last: the loop puts back the product, but not the segment.
  const changes: [what: string, writes: Write[], earned: (string | number)[]][] = [
    ['deleted', [{ type: 'delete', path: 'products/course' }], [2, 'course']],
    ['another one', [put('products/course', { addToGroup: ['guests'], rewardPrograms: ['visits'], rewardStamps: 7 })], [2, 'course']],
    [
      'merged',
      [{ type: 'delete', path: 'products/course' }, put('products/other', { addToGroup: ['guests'], mergedFrom: 'course' })],
      [2, 'course'],
    ],
    [
      'for another segment, as the one of last year is gone',
      [{ type: 'delete', path: `${segmentsPath}/course` }, put('products/course', { addToGroup: ['guests'] })],
      [2, 'guests'],
    ],
  ];
  for (const [id, writes, earned] of changes) {
    // The product is whole again before the order is made, so each round starts from the same
    // offer. The refund at the end brings the balance back to 0 for the next one.
    await documents.write([put('products/course', product)]);
    await set(`orders/${id}`, order);
    await documents.write(writes);
    assert.deepEqual(await set(`orders/${id}`, { paid: true }), earned, id);
    assert.deepEqual(await set(`orders/${id}`, refunded), [0], id);
  }

  // The product gives nothing when it is ordered. Stamps added later don't count, hence 0, but the
  // group does: where the order itself opens none, `groups` looks at the product as it is now.
  await documents.write([put('products/course', {})]);
  await set('orders/early', order);
  await documents.write([put('products/course', { ...product, addToGroup: ['guests'] })]);
  assert.deepEqual(await set('orders/early', { paid: true }), [0, 'guests'], 'staff have added the segment later');
  // Takes `guests` away again, as the groups are compared as a whole below.
  await set('orders/early', refunded);

  const [line] = order.cart;
  // This line carries its own `addToGroup`, while the stored product now names `guests`. Just the
  // groups are compared, without the stamps.
  const archived = { ...order, stockTaken: true, cart: [{ ...line, product: { id: 'course', addToGroup: ['runners'] } }] };
  await documents.write([put(`${segmentsPath}/runners`, newSegment({ name: 'runners' })), put('orders/archived', archived)]);
  assert.deepEqual((await set('orders/archived', { paid: true })).slice(1), ['runners'], 'what comes back from the archive is as it was');
});

test('a confirmed booking opens its group and gives its stamps when it is paid or begins', async () => {
  await using business = await studio();
  const { clock, set, booking } = business;
  assert.deepEqual(await set('bookings/a', { ...booking, status: 'request', paid: true }), [0]);
  assert.deepEqual(await set('bookings/a', { status: 'confirmed' }), [2, 'guests']);
  assert.deepEqual(await set('bookings/a', { status: 'cancelled' }), [0]);
  assert.deepEqual(await set('bookings/a', { status: 'confirmed' }), [2, 'guests'], 'staff take it up again');
  // Unpaid at a price of 20, it falls back to waiting for its start, which is still a day away.
  assert.deepEqual(await set('bookings/a', { paid: false }), [0], 'staff pressed the wrong one');

  assert.deepEqual(await set('bookings/b', { ...booking, status: 'confirmed' }), [0]);
  const later = new Date(booking.startTime.getTime() + day);
  await set('bookings/b', { startTime: later });
  // `a` began after 24 hours and `b` was moved to 48, so 25 hours bring 2 stamps. Another 24 make
  // it 49, and `b` adds its own; paying for it afterwards adds nothing.
  clock.move({ hours: 25 });
  assert.deepEqual(await earned(business, 2), [2, 'guests'], 'the other one has been moved');
  clock.move({ hours: 24 });
  assert.deepEqual(await earned(business, 4), [4, 'guests']);
  assert.deepEqual(await set('bookings/b', { paid: true }), [4, 'guests']);

  // The booking takes a copy of the class with it, from which it earns once the class is deleted.
  // Without a start and unpaid, it has no time at which it would earn by itself.
  const bookable = business.documents.read(`${bookablesPath}/yoga`);
  assert.deepEqual(await set('bookings/c', { ...booking, bookable, startTime: null, status: 'confirmed' }), [4, 'guests']);
  await business.documents.write([{ type: 'delete', path: `${bookablesPath}/yoga` }]);
  assert.deepEqual(await set('bookings/c', { paid: true }), [6, 'guests'], 'staff have deleted the class meanwhile');
});

test('the points of a class wait until cancelling it costs something', async () => {
  await using business = await studio();
  const { clock, documents, set, settled, uid } = business;
  const booking = { ...business.booking, startTime: new Date(clock.now().getTime() + 3 * day), status: 'confirmed', paid: true };
  // Cancelling is free until 2 days before a class that is 3 days away, so from 24 hours on it
  // costs something, and the stamps are due.
  const terms = { allowUserCancel: true, autoRefundOnUserCancelPercentage: 100, userCantCancelWithinXDaysPrior: 2 };
  assert.deepEqual(await set('bookings/card', { ...booking, bookable: terms }), [0, 'guests'], 'who has paid is in at once');
  assert.deepEqual(await set('bookings/free', { ...booking, bookable: terms, bookableItem: { price: 0 } }), [0, 'guests']);
  // With half of the price kept, cancelling costs something from the start, so the stamps come at
  // once.
  assert.deepEqual(await set('bookings/half', { ...booking, bookable: { ...terms, autoRefundOnUserCancelPercentage: 50 } }), [2, 'guests']);
  const onTheirWord = { ...booking, mode: 'user', paymentMethod: 'cash', paidAt: booking.sentAt, bookable: {} };
  assert.deepEqual(await set('bookings/word', onTheirWord), [2, 'guests'], 'nobody has seen the money yet');
  // It would begin after 72 hours and add its stamps to the sums below.
  await documents.write([{ type: 'delete', path: 'bookings/word' }]);
  await set('bookings/gone', { ...booking, bookable: terms });
  assert.deepEqual(await set('bookings/gone', { status: 'cancelled' }), [2, 'guests']);

  // Again noted without touching the balance, which holds the 2 stamps of `half`. Cancelling takes
  // back what is noted, and so leaves 0.
  const given = { time: null, awards: [{ programId: 'visits', stamps: 2 }], opened: null, groups: ['guests'] };
  await documents.write([put(`users/${uid}/earned/bookings-before`, given)]);
  await set('bookings/before', { ...booking, bookable: terms });
  assert.deepEqual(await set('bookings/before', { redeemed: true }), [2, 'guests'], 'what an earlier version has given comes once');
  assert.deepEqual(await set('bookings/before', { status: 'cancelled' }), [0, 'guests']);

  // 23 hours are one short of the limit, and 25 are past it: `card` gives its 2. After 73 the
  // class has begun, and the free one, which never cost anything to cancel, gives 2 more.
  clock.move({ hours: 23 });
  assert.deepEqual(await settled(), [0, 'guests']);
  clock.move({ hours: 2 });
  assert.deepEqual(await earned(business, 2), [2, 'guests']);
  clock.move({ hours: 48 });
  assert.deepEqual(await earned(business, 4), [4, 'guests'], 'the free one begins');
});

test('who is put on the waiting list at the till earns with the place, by the rules for what was booked', async () => {
  await using business = await studio();
  const { set, booking } = business;
  const rule = (selectedSubAssetId: string | null, earns: number) =>
    ({ ...newRule('earner'), earnerAssetType: 'bookable', selectedAssetId: 'yoga', selectedSubAssetId, earns }) as const;
  // The rule for any date and the one for `monday` add up to 1 + 2 = 3, and `week` doesn't match.
  // The 2 stamps of the class itself don't come on top, since sales at the till earn by rules
  // alone.
  const program = { ...newRewardProgram(), rewardProgramAssetConfigs: [rule(null, 1), rule('monday', 2), rule('week', 10)] };
  await business.documents.write([put(`${programsPath}/visits`, program)]);
  assert.deepEqual(await set('bookings/a', { ...booking, mode: 'pos', status: 'request', paid: true }), [0]);
  assert.deepEqual(await set('bookings/a', { status: 'confirmed' }), [3, 'guests']);
});

test('what staff sell at the till is there at once, until they say that it is not paid after all', async () => {
  await using business = await studio();
  const { documents, clock, set, order, booking, uid } = business;
  const rule = (earnerAssetType: 'product' | 'bookable', selectedAssetId: string) =>
    ({ ...newRule('earner'), earnerAssetType, selectedAssetId, earns: 2 }) as const;
  const program = { ...newRewardProgram(), rewardProgramAssetConfigs: [rule('product', 'course'), rule('bookable', 'yoga')] };
  await documents.write([put(`${programsPath}/visits`, program), put(`${programsPath}/cups`, newRewardProgram())]);
  // The mug is bought with 3 points of `cups`, and a line bought with points earns nothing.
  // `claimsTaken` says that they were taken, though no balance was lowered here, so giving them
  // back shows as 3.
  const cart = [...order.cart, { product: { id: 'mug', rewardCost: 3 }, quantity: 1, rewardActive: 'cups' }];
  const sold = { ...order, cart, mode: 'pos', paid: true, paymentType: 'cash', claimsTaken: true };
  assert.deepEqual(await set('orders/a', sold), [2, 'course']);
  assert.deepEqual(await set('orders/a', notPaid.orders), [0]);
  assert.deepEqual(await set('orders/a', { paid: true, paymentType: 'cash' }), [2, 'course']);
  assert.equal(documents.read(balancesPath(uid))!['cups'], undefined, 'the points that it cost stay taken');
  assert.deepEqual(await set('orders/a', { refundedAmount: 50 }), [0]);
  assert.equal(documents.read(balancesPath(uid))!['cups'], 3);
  assert.deepEqual(await set('orders/later', { ...sold, paid: false, paymentType: null }), [2, 'course'], 'never noted as paid');

  const came = { ...booking, mode: 'pos', status: 'confirmed', paid: true };
  assert.deepEqual(await set('bookings/a', came), [4, 'course', 'guests']);
  // Once noted as not paid, it waits for its start like other unpaid ones. That comes within the
  // 25 hours, and the later payment finds it earned already.
  assert.deepEqual(await set('bookings/a', notPaid.bookings), [2, 'course']);
  clock.move({ hours: 25 });
  await earned(business, 4);
  assert.deepEqual(await set('bookings/a', { paid: true }), [4, 'course', 'guests'], 'once');
});

test('a refund leaves out what staff have taken from everybody since, once, and takes back all else', async () => {
  await using business = await studio();
  const { set, order, uid, settled } = business;
  await business.documents.write([put(`${programsPath}/visits`, newRewardProgram())]);
  const database = business.connect(await business.owner()).business;
  // Sets the balance outright over the owner's connection, which is how staff take stamps away or
  // add them here.
  const setAll = async (visits: number) => {
    await database.doc(balancesPath(uid)).merge({ visits });
    return (await settled())[0];
  };
  const buy = async (id: string) => (await set(`orders/${id}`, { ...order, paid: true }))[0];
  const refund = async (id: string) => (await set(`orders/${id}`, { refundedAmount: 50 }))[0];
  assert.deepEqual([await buy('a'), await buy('b'), await buy('c')], [2, 4, 6]);
  assert.equal(await setAll(3), 3);
  assert.equal(await buy('new'), 5);
  assert.equal(await refund('new'), 3, 'given since');
  // Staff took 3 of the 6 stamps. The refund of `a` puts its 2 against those and takes nothing,
  // `b` puts 1 and takes 1, and `c` takes its full 2: 3, 2, 0.
  assert.deepEqual([await refund('a'), await refund('b'), await refund('c')], [3, 2, 0]);

  assert.deepEqual([await buy('d'), await setAll(0)], [2, 0]);
  const paid = async (paid: boolean) => (await set('orders/d', { paid }))[0];
  // Staff had taken both stamps of `d`. Unpaying it doesn't take them again, and paying once more
  // doesn't bring them back.
  assert.deepEqual([await paid(false), await paid(true), await refund('d')], [0, 0, 0], 'staff pressed the wrong one');
  assert.deepEqual([await buy('e'), await setAll(9), await refund('e')], [2, 9, 7], 'nobody has taken anything');
  // Starts over from 0 before `f` is bought, so this change has no part in its refund.
  await business.documents.write([{ type: 'merge', path: balancesPath(uid), data: { visits: 0 } }]);
  assert.equal(await buy('f'), 2);
  // An adjustment by -2 isn't counted as stamps that staff took by setting the balance. The refund
  // still takes its full 2, from 0 to -2.
  await business.call('stripeExpressApp/rewards/add', { uid, programs: ['visits'], stamps: -2 }, await business.owner());
  assert.equal(await refund('f'), -2, 'what was adjusted or spent');
});
