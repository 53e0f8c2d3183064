/*
 * Follows bookings and an order from the first check to the sale, while staff or the clock change
 * something in between. A passed check leaves a reservation in `Paying`, which the sale takes up
 * again, so what was seen when the payment began can count instead of what is stored now. Cases
 * with and without such a reservation stand side by side, because the same record can be accepted
 * with it and refused without it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cartPath } from '#domain/cart';
import { checkoutSettingsPath } from '#domain/checkout';
import type { Owned } from '#domain/copies';
import { type DiscountCode, newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { encode } from '#domain/encoding';
import { locationsPath } from '#domain/locations';
import { productsPath } from '#domain/products';
import { setCopies } from '../../app/core/update-copies.ts';
import { put } from '../../tests/business.ts';
import { openStudio } from '../../tests/open-studio.ts';
import { later } from '../../tests/studio.ts';

const called = { bookableId: 'yoga', dates: ['mon'] };
const refused = /can't be booked any more/;

test('what is called off while somebody pays for it is refused to them, but not to staff', async () => {
  await using business = await openStudio();
  const { booking, call, change, check, documents, done, item, store } = business;
  // Nine places are more than the three people here can fill, so the refusals below come from the
  // date being called off and not from a full class.
  await change('yoga', ['recurringOptions.bookableItems', [{ ...item('yoga'), capacity: 9 }]]);
  const [anna, ben, cleo] = [await business.member(), await business.member(), await business.member()];
  await business.paidBefore(anna);
  const paid = async (person: typeof anna, record: Data) => {
    const paymentIntentId = await business.pay(person, 20);
    return { ...record, paid: true, paymentMethod: 'stripe', paymentAmount: 20, paymentIntentId };
  };
  const annas = await paid(anna, booking(anna, { startTime: later }));
  assert.equal(await check(anna, annas), null);
  const bens = await paid(ben, booking(ben, { startTime: later, status: 'request' }));
  assert.equal(await check(ben, bens), null);
  const cleos = await paid(cleo, booking(cleo, { startTime: later, status: 'request' }));

  // The date is called off after anna and ben have been checked but before anybody's booking is
  // stored. Cleo has paid without a check, so the three cover a reserved place, a reserved request
  // and no reservation.
  await call('stripeExpressApp/bookings/callOff', called, await business.member('staff'));
  await done();
  await assert.rejects(store(anna, annas), refused);
  await assert.rejects(store(anna, { ...annas, status: 'request', bookableItem: { price: 20, full: true } }), refused, 'by a link');
  await assert.rejects(store(ben, bens), refused, 'nobody waits for it either');
  await assert.rejects(store(cleo, cleos), refused, 'without a reservation');
  // This record is written directly with the mode of the till instead of through a member's
  // `store`, and the same date still gives a confirmed booking.
  await documents.write([put('bookings/sold', booking(cleo, { mode: 'pos' }))]);
  assert.equal(documents.read('bookings/sold')!['status'], 'confirmed');
});

test('who begins to pay in time gets the place, though booking closes meanwhile', async () => {
  await using business = await openStudio();
  const { booking, change, check, store, until } = business;
  // Payment has to be optional here, or an unpaid booking with a price would be refused for that
  // before the test shows anything about time.
  await change('yoga', ['inappPayment', 'optional']);
  await until(new Date(later.getTime() - 30_000));
  const [anna, ben] = [await business.member(), await business.member()];
  const annas = booking(anna, { startTime: later });
  assert.equal(await check(anna, annas), null);
  // The clock is now 30 seconds past the start. Ben has no reservation, so `judgeDate` gets the
  // current time and refuses. Anna has one from 30 seconds before the start, so it gets null and
  // skips that question.
  await until(new Date(later.getTime() + 30_000));
  await assert.rejects(store(ben, booking(ben, { startTime: later })), refused);
  assert.equal((await store(anna, annas))['status'], 'confirmed');
});

test('a class that moves to another location while somebody pays is refused to them', async () => {
  await using business = await openStudio();
  const { booking, change, check, documents, done, store } = business;
  await change('yoga', ['inappPayment', 'optional']);
  const anna = await business.member();
  const annas = booking(anna, { startTime: later });
  assert.equal(await check(anna, annas), null);
  const [here] = documents.query({ collection: locationsPath, where: [], order: [] });
  await documents.write([put(`${locationsPath}/north`, { ...here, id: 'north', default: false })]);
  await change('yoga', ['availableAt', 'north']);
  await done();
  // The sale takes the reservation out of `Paying` before it compares the two locations, so this
  // refusal uses it up. The same record then has no earlier location to differ from, and the
  // second `store` books it in the north.
  await assert.rejects(store(anna, annas), /somewhere else/);
  assert.equal((await store(anna, annas))['location'], 'north', 'who has read that may book it');
});

test('who has begun to pay pays what they saw, though staff change the price and the code meanwhile', async () => {
  await using business = await openStudio();
  const { booking, change, check, documents, item, store } = business;
  const anna = await business.member();
  const half = newDiscountCode({ code: 'half', percentage: 50 });
  const codes = (...discountCodes: DiscountCode[]) =>
    documents.write([{ type: 'merge', path: checkoutSettingsPath, data: { discountCodes } }]);
  await codes(half);
  // Half of 20 leaves a price of 10 and a discount of 10. The check below has to pass while the
  // code still stands at 50 percent, as it fixes these numbers for the sale.
  const hers = booking(anna, { startTime: later, activeDiscountCode: half, bookableItem: { price: 10 }, discountApplied: 10 });
  assert.equal(await check(anna, hers), null);

  await codes({ ...half, percentage: 20 });
  await change('yoga', ['recurringOptions.bookableItems', [{ ...item('yoga'), price: 30 }]]);
  const paid = { paid: true, paymentMethod: 'stripe', paymentAmount: 10, paymentIntentId: await business.pay(anna, 10) };
  // Worked out anew, the booking would cost 24, which is 30 less 20 percent. Anna's reservation
  // keeps it at 10, while ben sends the same numbers without one and is judged by the code as it
  // is now.
  assert.partialDeepStrictEqual(await store(anna, { ...hers, ...paid }), { discountApplied: 10, bookableItem: { price: 10 } });
  const ben = await business.member();
  await assert.rejects(store(ben, { ...hers, uid: ben.uid, id: 'late', ...paid }), /This discount code has changed or ended/);

  const mat = { id: 'mat', title: 'mat', basePrice: 20, options: [] };
  const line = { id: 'line', product: { ...mat, price: 20 }, quantity: 1, discountActive: null, rewardActive: null };
  await documents.write([put(`${productsPath}/mat`, mat)]);
  const database = business.connect(anna).business;
  await database.doc(`${cartPath(anna.uid)}/line`).set(line);
  const cart = await database.collection(cartPath(anna.uid)).get();
  const order = { uid: anna.uid, cart, discountCode: half, price: 10, paid: true, paymentType: 'stripe' };
  // The code goes back to 50 percent for the check of the order, where the mat costs 10 instead of
  // 20, or 1000 cents. It is then removed altogether, and the order still stores a discount of 10.
  await codes(half);
  const asked = { kind: 'orders', amount: 1000, records: encode([order]) };
  assert.equal((await business.call('stripeExpressApp/sales/check', asked, anna)).body.message, null);
  await codes();
  const batch = database.batch();
  setCopies(batch, 'orders', { ...order, id: 'order', paymentIntentId: await business.pay(anna, 10) } as Owned);
  await batch.commit();
  assert.partialDeepStrictEqual(documents.read('orders/order'), { price: 10, discountApplied: 10 });
});
