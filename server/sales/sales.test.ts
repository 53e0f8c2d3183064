/*
 * Buys, books, claims, refunds and archives through the writes and calls of members and staff,
 * then reads what the records, the cart, the stock and the card charges hold. A member's
 * `database` sends what is to be judged, while `documents.write` puts the shop into the state that
 * a case needs. Work that follows a write is awaited with `settled` or run with `runDueJobs`
 * before its result is read, and time passes only when a test moves the clock. Prices are in
 * dollars, but amounts sent to the payment calls are in cents.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { checkoutSettingsPath } from '#domain/checkout';
import { type Owned, copiesOf } from '#domain/copies';
import type { BookingRecord } from '#domain/bookings';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { bookingInvoice, orderInvoice } from '#domain/invoice';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { toCents, typedCents } from '#domain/money';
import type { OrderRecord } from '#domain/orders';
import { newTracker } from '#domain/products';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { encode } from '#domain/encoding';
import { newShippingMethod, shippingMethodsPath } from '#domain/shipping';
import { archiveCopies, restoreCopies, setCopies, updateCopies } from '../../app/core/update-copies.ts';
import { type Person, testBusiness } from '../../tests/business.ts';
import { runDueJobs } from '../../tests/wait-for-jobs.ts';
import { set, settings, shop, store } from '../../tests/selling.ts';
import { refuse } from '../documents/guards.ts';
import { firstLocation } from '../seed/documents.ts';
import type { Sold } from './guard-copies.ts';

const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };

test('what is in a cart costs what staff have set', async () => {
  await using context = await shop();
  const { documents, cart, put } = context;
  // The price in a product that a member sends is a mere claim. The stored mat costs 20 and its
  // option xl costs 5 more, which the sums below start from.
  const mat = { id: 'mat', title: 'mat', price: 20, options: [] };
  const xl = { ...mat, options: [{ id: 'xl', name: 'xl', price: 5, active: true }] };

  // Everything that could make the line cheaper is sent along: a product price of 1, a line price
  // of 2, a discount and a group that the product would add its buyer to.
  const cheap = await put(
    { ...xl, price: 1, addToGroup: ['vip'] },
    { quantity: 2, price: 2, discountActive: newDiscountCode(), discount: 1 },
  );
  // Two mats with xl cost 2 × (20 + 5) = 50. The discount and the group are dropped, as neither
  // comes from the stored product.
  assert.partialDeepStrictEqual(cheap, { price: 50, discount: 0, discountActive: null, product: { price: 25, addToGroup: [] } });
  await documents.write([set('products/mat', { basePrice: 90 })]);
  // The update sends a price as well as a quantity, and the price is again replaced: 3 × (90 + 5)
  // = 285.
  await cart.doc(cheap['id']).update({ quantity: 3, price: 3 });
  await documents.settled();
  assert.partialDeepStrictEqual(await cart.doc(cheap['id']).get(), { quantity: 3, price: 285, product: { price: 95 } });
  // Here nobody touches the cart. A new option price alone has to reach the lines that hold it,
  // giving 3 × (90 + 10) = 300 once the follow-up work has settled.
  await documents.write([set('productOptions/productOptions/productOptions/xl', { price: 10 })]);
  await documents.settled();
  assert.equal((await cart.doc(cheap['id']).get())?.['price'], 300);
  // With xl taken off the product, the line can't be priced as it was chosen. It keeps its 300 and
  // doesn't fall to 3 × 1 = 3.
  await documents.write([set('products/mat', { basePrice: 1, options: [] })]);
  await documents.settled();
  assert.equal((await cart.doc(cheap['id']).get())?.['price'], 300, 'nobody has chosen it without its option');
  await documents.write([set('products/mat', { basePrice: 90, options: ['xl'] })]);
  assert.equal((await put(mat))['price'], 90);

  // The lines above would otherwise be part of the orders below, whose prices are for one line
  // alone.
  for (const { id } of await cart.get()) await cart.doc(id).delete();
  const vip = newDiscountCode({ percentage: 50, onlyProduct: 'mat', onlyUid: context.anna.uid, autoApply: true });
  // Ordering unpaid is open to all groups here, so an order below can only be refused for its
  // price or its discount and not for lack of payment.
  await settings(context.business, { discountCodes: [vip], allowedUnpaidOrderingGroups: ['all'] });
  const half = await put(mat, { discountActive: vip });
  assert.equal(half['price'], 45);
  await settings(context.business, { discountCodes: [] });
  // The line in the cart still says 45, half of 90, because removing the code didn't rewrite it.
  // The order is where the ended discount has to be noticed.
  await assert.rejects(store(context.database, 'orders', await context.order({ price: 45 })), /discount on "mat" has ended/);
  // Changing the quantity prices the line afresh. The ended discount drops out and two mats cost 2
  // × 90 = 180, which the order then passes with.
  await cart.doc(half['id']).update({ quantity: 2 });
  await store(context.database, 'orders', await context.order({ price: 180 }));

  for (const product of [{ id: 'gone' }, { id: 'gold' }]) await assert.rejects(put(product), /not for sale/);
  await assert.rejects(put(mat, { quantity: -1 }), /How many/);
});

test('members choose by the rules of a product, and nothing costs nothing because there is little of it', async () => {
  await using context = await shop();
  const { documents, database, cart, put, order } = context;
  const option = (id: string, category: string, price: number) =>
    set(`productOptions/productOptions/productOptions/${id}`, { name: id, category, price });
  // The course itself costs nothing, so its price comes from its options alone. Two rebates of 30
  // together are more than the short length costs, which makes a sum below zero possible.
  await documents.write([
    ...[option('short', 'length', 50), option('long', 'length', 400), option('student', 'rebate', -30), option('senior', 'rebate', -30)],
    set('products/course', {
      title: 'course',
      basePrice: 0,
      options: ['short', 'long', 'student', 'senior'],
      mandatoryCategorySelect: true,
    }),
    set('products/tea', { title: 'tea', basePrice: 20, options: [] }),
  ]);
  await settings(context.business, { allowedUnpaidOrderingGroups: ['all'] });
  const course = (...ids: string[]) => ({ id: 'course', title: 'course', price: 0, options: ids.map((id) => ({ id })) });
  await assert.rejects(put(course('student')), /select from length/);
  // The sum is 50 - 30 - 30 = -10, and the line is held at 0. A negative line would take money off
  // whatever else is in the cart.
  assert.equal((await put(course('short', 'student', 'senior')))['price'], 0, 'rebates pay for nothing else');
  await documents.write([set('products/course', { disallowMultiInCategorySelect: true })]);
  // The line was valid when it was put in, but the rule has changed since. The order checks the
  // choice again and tells the member to put it into the cart anew.
  await assert.rejects(store(database, 'orders', await order({ price: 0 })), /only one from rebate.*into your cart again/);
  await assert.rejects(put(course('long', 'student', 'senior')), /only one from rebate/);

  for (const { id } of await cart.get()) await cart.doc(id).delete();
  const tea = await put({ id: 'tea' }, { quantity: 1.5 });
  assert.equal(tea['price'], 30);
  // A ten-thousandth of the tea costs 0.2 cents, which would round to nothing. It is refused,
  // whereas one and a half of it simply cost 30.
  await assert.rejects(cart.doc(tea['id']).update({ quantity: 0.0001 }), /such small parts/);
  // The tiny quantity is written straight into the stored cart, past the refusal above, to show
  // that an order doesn't rely on the cart having been judged before.
  await documents.write([set(`users/${context.anna.uid}/cart/${tea['id']}`, { quantity: 0.0001 })]);
  await assert.rejects(store(database, 'orders', await order({ price: 0 })), /such small parts/);
});

test('members order for what it costs, paid or not, and in both copies', async () => {
  await using context = await shop();
  const { business, documents, anna, database, cart, put, order } = context;
  const mat = { id: 'mat', title: 'mat', price: 20, options: [] };
  const [ten, half] = documents.read(checkoutSettingsPath)!['discountCodes'];
  const sam = await business.member('staff');
  // Pays in anna's name and returns the fields that an order needs to name this payment. `asked`
  // is who asks for the charge, which lets a case use one that staff have made.
  const stripe = async (paid: number, asked = anna) => ({
    paid: true,
    paymentType: 'stripe',
    paymentIntentId: await business.pay(anna, paid, asked),
  });
  // This way of sending has a price of 50 of its own, but the rows per location replace it: 7 from
  // the location that sells here, and 24 from another.
  const abroad = { ...newShippingMethod([firstLocation]), id: 'abroad', price: 50, overridePricingWithAdaptive: true };
  const rows = Object.entries({ other: 24, [firstLocation]: 7 }).map(([locationId, price]) => ({
    locationId,
    shippingMethodId: 'abroad',
    price,
  }));
  await documents.write([
    set(`${shippingMethodsPath}/abroad`, { ...abroad, restrictToCountries: ['Norway'] }),
    set('products/mat', { adaptiveShipping: rows }),
  ]);
  const line = await put(mat);

  // A price contains the card fee only when the order names a payment or a charge. That is why
  // 20.9 without either is told that the mat costs $20, while 20.9 with a charge gets as far as
  // looking for that charge. Sending for nothing is corrected to 20 + 7 = 27, and a line sent
  // twice counts as a changed cart.
  const refused: [name: string, record: Data, sentence: RegExp][] = [
    ['unpaid', {}, /has to be paid/],
    ['sent where that way does not go', { shippingMethod: abroad, shippingAddress: { country: 'Peru' } }, /can't be sent to Peru/],
    ['for 1', { price: 1 }, /costs \$20 now/],
    ['paid without a payment', { price: 20.9, paid: true, paymentType: 'stripe' }, /costs \$20 now/],
    ['paid with a reader', { price: 20, paid: true, paymentType: 'stripe' }, /Only staff/],
    ['paid by an invented charge', { price: 20.9, paid: true, paymentType: 'stripe', chargeId: 'ch_1' }, /no such payment/],
    ['paid in cash', { paid: true, paymentType: 'cash' }, /Only staff/],
    ['paid too little', { price: 20.9, ...(await stripe(20)) }, /more than what was paid/],
    ['paid with what staff have charged', { price: 20.9, ...(await stripe(20.9, sam)) }, /no such payment/],
    ['unpaid beside a payment', { paymentIntentId: await business.pay(anna, 20) }, /Only staff/],
    ['with an invented code', { price: 0, discountCode: newDiscountCode({ percentage: 100 }) }, /code has changed/],
    ['with a code that is none', { discountCode: true }, /code has changed/],
    ['with the code of a product', { price: 10, discountCode: half }, /for a single product/],
    ['with two codes', { price: 9, discountCode: ten, cart: [{ ...line, discountActive: half }] }, /no other discount/],
    ['sent for nothing', { price: 20, shippingMethod: { id: 'post', price: 0 } }, /costs \$27 now/],
    ['of what is in no cart', { cart: [{ ...line, id: 'other' }] }, /cart has changed/],
    ['of one line twice', { cart: [line, line], price: 40 }, /cart has changed/],
    ['of nothing', { cart: [], price: 0 }, /cart has changed/],
  ];
  for (const [name, more, sentence] of refused) {
    const record = await order(more);
    await assert.rejects(store(database, 'orders', record), sentence, name);
    // The same record goes to the member's own path alone. It has to fail with the other sentence
    // even where its content is wrong too, because the two copies may not come apart.
    await assert.rejects(
      database.doc(`users/${anna.uid}/orders/own`).set(record),
      /staff have before them/,
      `${name}, in the own copy alone`,
    );
  }

  // The card prices here fit a fee of 50 cents and 2 percent: 20 becomes 20.9, 18 becomes 18.86,
  // 10 becomes 10.7, and 27 with postage becomes 28.04. The tax of 1.9 is the eleventh part of
  // 20.9, as for a rate of 10 percent that is included.
  const accepted: [name: string, record: Data, paid: number | null, stored: Data][] = [
    ['with fees', { price: 20.9 }, 20.9, { inappFeesApplied: 0.9, taxIncluded: 1.9, status: 'new', shipped: false }],
    ['with a code', { price: 18.86, discountCode: ten }, 18.86, { discountCode: ten }],
    ['with a code for the line', { price: 10.7, cart: [half] }, 10.7, { price: 10.7 }],
    ['by post', { price: 28.04, shippingMethod: { id: 'post' } }, 28.04, { shippingPrice: 7 }],
    ['abroad', { price: 28.04, shippingMethod: abroad, shippingAddress: { country: 'Norway' } }, 28.04, { shippingPrice: 7 }],
    ['unpaid', { paymentType: 'cash' }, null, { paid: false, price: 20, paidAt: null, paymentType: null }],
  ];
  for (const [name, more, paid, stored] of accepted) {
    // The member joins the group that may order unpaid just before the last row. Earlier it would
    // have made the unpaid orders in the table of refusals acceptable.
    if (paid === null) await documents.write([set(`users/${anna.uid}/groups/vip`, {})]);
    // Each accepted order empties the cart, so the next row needs a new mat. The first row finds
    // the one from above.
    if (!(await cart.get()).length) await put(mat);
    // A row's `cart` holds a discount code and not a line. It is put on the lines here, and rows
    // without it clear the discount.
    const lines = (await cart.get()).map((one) => ({ ...one, discountActive: more['cart']?.[0] ?? null }));
    // The member also claims that the order is done and shipped. The first row expects it to be
    // stored as new and not shipped.
    const record = await order({ ...more, cart: lines, status: 'done', shipped: true });
    const asks = { kind: 'orders', amount: toCents(paid ?? 0), records: encode([record]) };
    // Like the app, a row asks before it pays, and null means that nothing speaks against the
    // sale. The unpaid row skips this, as there is nothing to charge.
    if (paid) assert.deepEqual((await business.call('stripeExpressApp/sales/check', asks, anna)).body, { message: null }, name);
    // Spreading null adds no fields, so the unpaid row goes out without a payment, and its
    // `paymentType` of cash is stored as null.
    const [id] = await store(database, 'orders', { ...record, ...(paid && (await stripe(paid))) });
    const { business: path, member } = copiesOf('orders', { id: id!, uid: anna.uid });
    for (const copy of [path, member!]) assert.partialDeepStrictEqual(documents.read(copy), stored, `${name}: ${copy}`);
    assert.deepEqual(documents.read(path), documents.read(member!));
    assert.deepEqual(await cart.get(), [], 'the cart is empty');
    // Once stored, an order is closed to its member. Changing the business copy and changing the
    // own copy fail for different reasons, so both are tried.
    await assert.rejects(database.doc(path).update({ price: 1 }), /has been sent/);
    await assert.rejects(database.doc(member!).update({ paid: true, price: 1 }), /staff have before them/);
  }

  // One payment of 20.9 is named by two orders of the same price. The amount fits both times, so
  // only the record of its use can refuse the second.
  const once = await stripe(20.9);
  await put(mat);
  await store(database, 'orders', await order({ price: 20.9, ...once }));
  await put(mat);
  await assert.rejects(store(database, 'orders', await order({ price: 20.9, ...once })), /already been used/);
  const ben = await business.member();
  // Ben's payment exists and has the right amount, but anna names it in her order. Spreading
  // `once` first and then replacing its id keeps everything else valid.
  const theirs = { price: 20.9, ...once, paymentIntentId: await business.pay(ben, 20.9) };
  await assert.rejects(store(database, 'orders', await order(theirs)), /no such payment of yours/);
  const asks = { kind: 'orders', amount: 100, records: encode([await order({ price: 1 })]) };
  // Text that is empty, not JSON, no list, an empty list or a list of something other than records
  // is answered with 400 and doesn't break the call.
  for (const records of ['', 'x', '{}', '[]', '[null]', '[5]']) {
    assert.equal((await business.call('stripeExpressApp/sales/check', { ...asks, records }, anna)).status, 400, records);
  }
  // The check comes before a card payment and so counts the fee, though this record names no
  // payment: $20.90, where storing it unpaid would say $20.
  assert.match((await business.call('stripeExpressApp/sales/check', asks, anna)).body.message, /costs \$20.90 now/);
});

test('an order that another system sends stands in the queue of staff', async () => {
  await using business = await testBusiness();
  const staff = await business.member('staff');
  // The other system sends nothing but a first name. Time, location and status have to be filled
  // in on the way.
  const data = { path: 'orders/x', dataType: 'raw', importType: 'set', data: { firstName: 'Kim' } };
  await business.call('stripeExpressApp/webhooks/endpoints/data', data, staff);
  const { time, location, status } = business.documents.read('orders/x')!;
  assert.ok(time instanceof Date && location && status, JSON.stringify({ time, location, status }));
});

test('what is sold keeps its tax and its share of the card fee, whatever comes later', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  const owner = await business.owner();
  const startTime = new Date(business.clock.now().getTime() + 3 * 24 * 60 * 60 * 1000);
  // The dates cost 0, 20 and 40, so that one payment is shared by a free booking and two unequal
  // ones.
  const dates = ['mon', 'tue', 'wed'].map((id, place) => ({ id, name: id, price: 20 * place, startTime, endTime: startTime }));
  await documents.write([
    set('bookables/bookables/bookables/yoga', {
      name: 'yoga',
      type: 'recurring',
      inappPayment: 'required',
      autoConfirm: true,
      gst: 'inclusive',
      availableAt: firstLocation,
      recurringOptions: { bookableItems: dates },
    }),
    set('bookings/old', {
      uid: null,
      location: firstLocation,
      sentAt: new Date(0),
      bookable: { gst: 'inclusive' },
      bookableItem: { price: 11 },
    }),
  ]);
  // The three bookings cost 60 together, and the fee on that is 0.50 + 1.20 = 1.70, which makes
  // 61.70. They name the same payment and are stored together.
  const paymentIntentId = await business.pay(anna, 61.7);
  const ids = await store(
    ...([database, 'bookings'] as const),
    ...dates.map(({ id, price }) => ({
      uid: anna.uid,
      bookableId: 'yoga',
      bookableItemId: id,
      bookableItem: { price },
      number: 1,
      status: 'confirmed',
      startTime,
      paid: true,
      paymentMethod: 'stripe',
      paymentIntentId,
      paymentAmount: null,
      taxRate: 1,
    })),
  );
  const classes = () => ids.map((id) => documents.read(`users/${anna.uid}/bookings/${id}`) as BookingRecord);
  const kept = { taxRate: 10, paymentAmount: null };
  // The fee is shared out by price: 1.70 × 20 / 60 = 0.57 and 1.70 × 40 / 60 = 1.13, which add up
  // to 1.70 again. Tax is the eleventh part of price and fee, so 20.57 holds 1.87 and 41.13 holds
  // 3.74. The rate of 1 that was sent has given way to 10.
  assert.partialDeepStrictEqual(classes(), [
    { ...kept, inappFeesApplied: 0, taxIncluded: 0 },
    { ...kept, inappFeesApplied: 0.57, taxIncluded: 1.87 },
    { ...kept, inappFeesApplied: 1.13, taxIncluded: 3.74 },
  ]);

  await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  const [mat] = await store(
    ...([database, 'orders'] as const),
    await order({ price: 20.9, paid: true, paymentType: 'stripe', paymentIntentId: await business.pay(anna, 20.9) }),
  );
  // The tax of the location doubles after the sales. The invoices below are given this new rate,
  // so they show whether a sale keeps its own.
  await documents.write([set(`${locationsPath}/${firstLocation}`, { taxRate: 20 })]);
  const taxes = documents.read(`${locationsPath}/${firstLocation}`) as LocationRecord;
  // Adding a note writes both records again. That must not bring in the new rate either, not even
  // for the old booking, which was stored without one.
  await documents.write(['bookings/old', `orders/${mat}`].map((path) => set(path, { notes: 'seen' })));
  const invoices = [
    ...[...classes(), documents.read('bookings/old') as BookingRecord].map((booking) => bookingInvoice(booking, taxes)),
    orderInvoice(documents.read(`orders/${mat}`) as OrderRecord, taxes),
  ];
  // At 20 percent the old booking of 11 would hold 1.83 of tax and the order 3.48. They stay at 1
  // and 1.9, the eleventh parts of 11 and 20.9.
  assert.deepEqual(
    invoices.map(({ total, tax }) => [total, tax]),
    [[0, 0], [20.57, 1.87], [41.13, 3.74], [11, 1], [20.9, 1.9]], // prettier-ignore
  );

  // The dearest booking can be refunded with its share of the fee, 40 + 1.13, or 4113 cents. One
  // cent more is refused, and that attempt leaves the full amount to be given back.
  const give = (amount: number) =>
    business.call('stripeExpressApp/sales/refund', { kind: 'bookings', id: ids[2], uid: anna.uid, amount, refunded: 0 }, owner);
  assert.equal((await give(4114)).status, 400);
  assert.equal((await give(4113)).status, 200);
});

test('codes are not found by writing them into records', async () => {
  await using context = await shop();
  const { business, database, put, order } = context;
  // The code sent is built from defaults with just its name filled in, so it can match a stored
  // code by name and still differ in what it takes off.
  const write = async (code: string) => store(database, 'orders', await order({ price: 0, discountCode: newDiscountCode({ code }) }));
  await put({ id: 'mat' });
  for (let i = 0; i < 10; i++) await assert.rejects(write(`TEN${i}`), /code has changed/);
  // Ten failed tries are allowed, and the eleventh hears of too many tries instead of an answer
  // about the code. After 16 minutes the answer is about the code again.
  await assert.rejects(write('TEN'), /too many tries/);
  business.clock.move({ minutes: 16 });
  await assert.rejects(write('TEN'), /code has changed/, 'it takes off something else');
});

test('a claim pays for an order or a booking, and takes what it costs', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  // Ten points take 100 percent off, for the mat as well as for the class. With 25 points to begin
  // with, two claims fit and a third doesn't.
  const own = { rewardPrograms: ['visits'], rewardClaimable: true, rewardCost: 10, rewardPercentageDiscount: 100 };
  const item = { id: 'mon', name: 'mon', price: 20, rewardClaimable: true };
  await documents.write([
    set(`${programsPath}/visits`, newRewardProgram({ name: 'visits' })),
    set(balancesPath(anna.uid), { visits: 25 }),
    set('products/mat', own),
    set('bookables/bookables/bookables/yoga', {
      ...own,
      name: 'yoga',
      type: 'recurring',
      autoConfirm: true,
      allowDoubleBook: true,
      recurringOptions: { bookableItems: [item] },
    }),
  ]);
  const balance = () => documents.read(balancesPath(anna.uid))?.['visits'];
  const line = await put({ id: 'mat', title: 'mat', price: 20, options: [] });

  const claimed = await order({ price: 0, cart: [{ ...line, rewardActive: 'visits' }] });
  const asks = { kind: 'orders', amount: 100, records: encode([await order({ price: 20.9 })]) };
  // The check is for the full price and without a claim, and its answer isn't read. The claim that
  // follows still has to be judged for itself and takes its points.
  await business.call('stripeExpressApp/sales/check', asks, anna);
  await assert.rejects(
    store(database, 'orders', await order({ price: 0, cart: [{ ...line, rewardActive: 'other' }] })),
    /can't pay for this/,
  );
  // The refused order named a program that can't pay for the mat, and it has left the balance as
  // it was. The claim that is accepted then takes 25 to 15.
  assert.equal(balance(), 25);
  await store(database, 'orders', claimed);
  assert.equal(balance(), 15);

  const booking = {
    uid: anna.uid,
    bookableId: 'yoga',
    bookableItemId: 'mon',
    bookableItem: { price: 0 },
    number: 1,
    paid: false,
    status: 'confirmed',
    rewardProgramActive: true,
    claimableRewardProgram: 'visits',
  };
  // The class takes the next ten points, from 15 to 5. That is too little for another claim, and
  // saying that the points were taken already doesn't help.
  await store(database, 'bookings', booking);
  assert.equal(balance(), 5);
  await assert.rejects(store(database, 'bookings', { ...booking, claimsTaken: true }), /can't pay for this/);
  assert.equal(balance(), 5);

  // This booking claims nothing and costs its 20, but says that points were paid. The stored field
  // has to be false, whatever was sent.
  await store(database, 'bookings', { ...booking, rewardProgramActive: false, claimsTaken: true, bookableItem: { price: 20 } });
  const claims = documents.query({ collection: 'bookings', where: [], order: [] }).map(({ claimsTaken }) => claimsTaken);
  // Booleans are sorted as text, so false comes before true whichever booking the query returns
  // first.
  assert.deepEqual(claims.sort(), [false, true], 'nobody says for themselves that points were paid');

  await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  const [last] = await context.cart.get();
  // Ten points are enough for the class or for the mat, but not for both.
  await documents.write([set(balancesPath(anna.uid), { visits: 10 })]);
  const both = database.batch();
  const coffee = await order({ price: 0, cart: [{ ...last, rewardActive: 'visits' }] });
  // Taken alone, the claim for the class passes the check, so the refusal below comes from the
  // order beside it.
  assert.deepEqual(
    (await business.call('stripeExpressApp/sales/check', { ...asks, kind: 'bookings', records: encode([booking]) }, anna)).body,
    {
      message: null,
    },
  );
  // Both sales go into one batch, where the second has to see what the first has taken. As a batch
  // is stored as a whole or not at all, its failure leaves neither of them behind.
  setCopies(both, 'bookings', { ...booking, id: 'class' });
  setCopies(both, 'orders', { ...coffee, id: 'coffee' });
  await assert.rejects(both.commit(), /can't pay for this/, 'the same points pay once');
  await documents.write([set(balancesPath(anna.uid), { visits: 5 })]);

  const staff = business.connect(await business.member('staff')).business;
  const product = { ...last!['product'], rewardCost: 2 };
  // Staff set what they like: a cost of 2 points and a price of 7. The points still come off
  // anna's balance, from 5 to 3, and her cart is emptied as if she had ordered.
  const [id] = await store(staff, 'orders', await order({ price: 7, cart: [{ ...last, product, rewardActive: 'visits' }] }));
  assert.deepEqual([balance(), await context.cart.get()], [3, []]);
  // Archiving and restoring stores the order again. It must neither take the points a second time
  // nor price the mat anew.
  await archiveCopies(staff, 'orders', { id: id!, uid: anna.uid });
  const owner = business.connect(await business.owner()).business;
  const [kept] = await owner.collection('ordersArchive').get();
  await restoreCopies(owner, 'orders', kept as Owned);
  assert.deepEqual([balance(), documents.read(`orders/${id}`)?.['price']], [3, 7]);
});

test('who buys has bought, and hears when it is shipped', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  const person = () => documents.read(`users/${anna.uid}`);
  assert.deepEqual([person()?.['lastPurchase'], person()?.['lastActive']], [undefined, business.clock.now()]);
  await settings(business, { allowedUnpaidOrderingGroups: ['all'], shippingNotify: true, shippingNotificationMessage: 'On its way' });
  // The clock moves before each step that matters, so that the time of a purchase can't be
  // mistaken for the time when the person was made.
  business.clock.move({ minutes: 5 });
  await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  const [id] = await store(database, 'orders', await order());
  await documents.settled();
  assert.deepEqual(person()?.['lastPurchase'], business.clock.now());

  // Counts the messages in the outbox that hold this sentence, so that a second message for the
  // same order would show.
  const sent = () => business.db.prepare("SELECT message FROM outbox WHERE message LIKE '%On its way%'").all().length;
  const staff = business.connect(await business.member('staff')).business;
  // The two changes follow one another. The first ships the order and sends the message, while the
  // second touches a shipped order and must not send it again.
  for (const change of [{ shipped: true }, { archived: true }]) await updateCopies(staff, 'orders', { id: id!, uid: anna.uid }, change);
  await documents.settled();
  assert.equal(sent(), 1);
  await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  const [late] = await store(database, 'orders', await order());
  await archiveCopies(staff, 'orders', { id: late!, uid: anna.uid });
  // This order is marked as shipped while it lies in the archive and is restored afterwards. Its
  // message brings the count from 1 to 2.
  await updateCopies(staff, 'orders', { id: late!, uid: anna.uid }, { shipped: true });
  await restoreCopies(business.connect(await business.owner()).business, 'orders', { id: late!, uid: anna.uid });
  await documents.settled();
  assert.equal(sent(), 2, 'also what was put away before');

  business.clock.move({ minutes: 5 });
  // Builds the record of a subscription payment. What was paid is in cents, and 0 stands for a
  // renewal that brought no money.
  const renewal = (id: string, amount_paid: number) =>
    set(`subscriptionPayments/${id}`, { uid: anna.uid, date: business.clock.now(), invoice: { data: { object: { amount_paid } } } });
  const renewed = business.clock.now();
  await documents.write([renewal('paid', 8900)]);
  business.clock.move({ minutes: 5 });
  await documents.write([renewal('refused', 0)]);
  await documents.settled();
  // The refused renewal came five minutes later, but it doesn't count as a purchase, so the time
  // of the paid one stays.
  assert.deepEqual(person()?.['lastPurchase'], renewed);
  // The order is older than the renewal and is now fully refunded. Working out the last purchase
  // again must not fall back to the order or forget the renewal.
  await updateCopies(staff, 'orders', { id: id!, uid: anna.uid }, { paid: true, refundedAmount: 20 });
  await documents.settled();
  assert.deepEqual(person()?.['lastPurchase'], renewed, 'also when it is worked out again');
});

test('money goes back once, whoever asks twice, and every copy tells of it', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  const [sam, kim] = [await business.member('staff'), await business.member('staff')];
  const buy = async () => {
    await put({ id: 'mat', title: 'mat', price: 20, options: [] });
    const paid = { price: 20.9, paid: true, paymentType: 'stripe', paymentIntentId: await business.pay(anna, 20.9) };
    const [id] = await store(database, 'orders', await order(paid));
    return { id: id!, uid: anna.uid };
  };
  // `refunded` is what the caller believes has gone back so far. A call whose number no longer
  // agrees with the record is turned away, which is what keeps two people from refunding the same
  // money.
  const refund = (one: Owned, amount: number, refunded = 0, person = sam) =>
    business.call('stripeExpressApp/sales/refund', { kind: 'orders', ...one, amount, refunded }, person);
  // Reads the refund in the business copy, the member's copy and the archive. Undefined means that
  // there is no such copy or that it notes no refund.
  const noted = ({ id, uid }: Owned) =>
    [`orders/${id}`, `users/${uid}/orders/${id}`, `ordersArchive/${id}`].map((path) => documents.read(path)?.['refundedAmount']);
  // Asks for the charges themselves, so a test can tell money that has moved from money that is
  // merely noted. The newest charge comes first.
  const moved = async () =>
    (await business.call('stripeExpressApp/charges/getAll', {}, await business.owner())).body.data.map(
      (charge: Data) => charge['amount_refunded'],
    );

  const first = await buy();
  // Both staff members send the same request at once, each believing that nothing has gone back.
  // The typed 14.759 is cut to 1475 cents and not rounded up to 1476.
  const both = await Promise.all([refund(first, typedCents('14.759')), refund(first, typedCents('14.759'), 0, kim)]);
  // One call wins and the other gets 409. The charge shows 1475 cents and not twice as much.
  assert.deepEqual(both.map(({ status }) => status).sort(), [200, 409]);
  assert.deepEqual([noted(first), await moved()], [[14.75, 14.75, undefined], [1475]]);
  // The first row still believes in a refund of 0. In the second, 14.75 + 6.16 = 20.91 is one cent
  // more than was paid. The third would take money back through a negative amount.
  for (const [amount, refunded, status] of [
    [100, 0, 409],
    [616, 14.75, 400],
    [-100, 14.75, 400],
  ] as const) {
    assert.equal((await refund(first, amount, refunded)).status, status);
  }
  assert.equal((await refund(first, 100, 14.75, anna)).status, 403);

  let broken = true;
  // While `broken` is set, the guard stops each write of an order that notes a refund. The money
  // has moved by then, which gives the state between the card and the record.
  documents.guard('orders/{id}', ({ after }) => {
    if (broken && after?.['refundedAmount']) refuse('The disk is full.');
  });
  const forgotten = await buy();
  // The answer is 503, although the 300 cents are on their way back. A minute later a due job
  // finishes the record, and the charge still shows 300 and not 600.
  assert.equal((await refund(forgotten, 300)).status, 503);
  broken = false;
  business.clock.move({ minutes: 1 });
  await runDueJobs(business);
  assert.deepEqual(
    [noted(forgotten), await moved()],
    [
      [3, 3, undefined],
      [300, 1475],
    ],
    'it is finished without staff',
  );

  broken = true;
  const second = await buy();
  assert.match((await refund(second, 500)).body.message, /^\$5 went back to the card, but that couldn't be recorded. The disk is full.$/);
  broken = false;
  // While a refund of $5 is unfinished, another amount is refused. Accepting it would leave open
  // which of the two the record has to note.
  assert.match((await refund(second, 600)).body.message, /refund \$5 to finish it/);
  // The order is archived and the account deleted before the refund is finished, so the two places
  // that it was in at first are gone.
  await archiveCopies(business.connect(sam).business, 'orders', second);
  await business.accounts.delete(anna.uid);
  // Repeating the same amount finishes the refund. It is noted in the archive alone, and the
  // charge shows 500, so the money hasn't moved again.
  assert.equal((await refund(second, 500)).status, 200);
  assert.deepEqual(
    [noted(second), await moved()],
    [
      [undefined, undefined, 5],
      [500, 300, 1475],
    ],
  );

  const cash = { id: 'till', uid: null, price: 3, paid: true, paymentType: 'cash' };
  // Neither order names a payment, though one says stripe. There is no charge to give money back
  // to, so a refund only notes it.
  await documents.write([set('orders/till', cash), set('orders/reader', { ...cash, id: 'reader', paymentType: 'stripe' })]);
  const answers = await Promise.all([refund(cash, 300), refund(cash, 300), refund({ id: 'reader' }, 300)]);
  // Of the two equal refunds in cash one gets 409, since the other has changed what was refunded.
  // The order paid with a reader is noted as well.
  assert.deepEqual(answers.map(({ status }) => status).sort(), [200, 200, 409]);
  for (const { id } of [cash, { id: 'reader' }])
    assert.equal(documents.read(`orders/${id}`)!['refundedAmount'], 3, `${id}: given back by hand`);
});

test('the last one is sold once, and to who pays for it first', async () => {
  await using context = await shop();
  const { business, documents, anna, database, cart, put, order } = context;
  // The first tracker counts every mat and the second only those with xl. A mat without options
  // therefore lowers the first number alone.
  const trackers = [
    { ...newTracker('all', firstLocation), number: 3 },
    { ...newTracker('large', firstLocation), type: 'option', options: ['xl'], number: 9 },
  ];
  await documents.write([set('products/mat', { inventoryTrackers: trackers })]);
  const left = () => documents.read('products/mat')!['inventoryTrackers'].map(({ number }: Data) => number);
  const ben = await business.member();
  const { business: asBen } = business.connect(ben);
  // Both have paid here before. What a newcomer reserves doesn't count against others, so without
  // this anna's check would leave all three mats to ben.
  await business.paidBefore(anna, ben);
  const mat = { id: 'mat', title: 'mat', price: 20, options: [] };
  const line = { id: 'two', product: mat, quantity: 2, price: 40, discountActive: null, rewardActive: null, discount: 0 };
  await put(mat, { quantity: 2 });
  await asBen.doc(`users/${ben.uid}/cart/two`).set(line);
  const his = { uid: ben.uid, cart: [line], location: firstLocation, price: 41.3, paymentType: 'stripe', paid: true };
  const hers = { ...(await order({ price: 41.3, paid: true, paymentType: 'stripe' })) };
  // Asks whether 4130 cents may be charged, which is two mats and the fee on 40. When the answer
  // is null, the asking person has also reserved them.
  const check = async (person: Person, record: Data) => {
    const body = { kind: 'orders', amount: 4130, records: encode([record]) };
    return (await business.call('stripeExpressApp/sales/check', body, person)).body.message;
  };
  // Gives true for a line that can be had, and otherwise how many are left.
  const inventory = async (person: Person, lines: Data[]) => {
    const { body } = await business.call('stripeExpressApp/product/inventory', { cart: lines, activeLocation: firstLocation }, person);
    return body.map(({ valid, left }: Data) => valid || left);
  };

  // The calls run in the order in which they stand. Anna reserves two of three mats first, so ben
  // finds one.
  const answers = [await check(anna, hers), await check(ben, his)];
  assert.deepEqual(answers, [null, 'Of "mat", only 1 is left. Please order fewer.']);
  // Ben can't have two mats but can have one, and of the product that isn't sold there are 0. Anna
  // gets true for her two, as her own reservation isn't held against her.
  assert.deepEqual(await inventory(ben, [line, { ...line, quantity: 1 }, { product: { id: 'gold' }, quantity: 1 }]), [1, true, 0]);
  assert.deepEqual(await inventory(anna, [line]), [true], 'her own are hers');
  assert.deepEqual(left(), [3, 9], 'nothing is sold yet');

  // Closing the sheet ends anna's reservation at once, so the three mats are free and ben can
  // reserve two.
  await business.call('stripeExpressApp/sales/left', {}, anna);
  assert.equal(await check(ben, his), null, 'she has closed the sheet');
  // Ben's ten minutes are used up exactly now, so his two mats no longer count. Anna has used none
  // of hers, as the clock stood still between her check and her leaving.
  business.clock.move({ minutes: 10 });
  assert.equal(await check(anna, hers), null, 'he has waited too long');
  const paymentIntentId = await business.pay(anna, 41.3);
  // The price rises after the check. Her cart follows to 2 × 30 = 60, but the order is stored at
  // the 41.3 that she was shown.
  await documents.write([set('products/mat', { basePrice: 30 })]);
  await documents.settled();
  assert.equal((await cart.get())[0]!['price'], 60);
  const [id] = await store(database, 'orders', { ...hers, paymentIntentId });
  assert.equal(documents.read(`orders/${id}`)!['price'], 41.3, 'she pays what she has seen');
  assert.deepEqual(left(), [1, 9]);
  // Ben has paid and has the right amount for what he saw, but his reservation is over and one mat
  // can't fill an order of two.
  await assert.rejects(store(asBen, 'orders', { ...his, paymentIntentId: await business.pay(ben, 41.3) }), /only 1 is left/);

  const { business: asStaff } = business.connect(await business.member('staff'));
  // Two mats with xl are on both trackers, so the numbers go from 1 to -1 and from 9 to 7. A sale
  // by staff isn't refused for lack of stock.
  await store(asStaff, 'orders', { cart: [{ ...line, product: { ...mat, options: [{ id: 'xl' }] } }], uid: null, location: firstLocation });
  assert.deepEqual(left(), [-1, 7], 'staff sell what they have in their hands');
  // Restoring writes the order into the same collection as a new sale, so this would lower the
  // stock again if it were counted like one.
  await archiveCopies(asStaff, 'orders', { id: id!, uid: anna.uid });
  await restoreCopies(business.connect(await business.owner()).business, 'orders', { id: id!, uid: anna.uid });
  assert.deepEqual(left(), [-1, 7], 'what comes back from the archive was sold before');
});

test('a size is counted with whatever else is chosen, and each order puts back what it took', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  // The tracker names xl alone, while the mats below also have the gift wrap. A match on the exact
  // set of options would count none of them.
  const large = { ...newTracker('large', firstLocation), type: 'option', options: ['xl'], number: 2 };
  await documents.write([
    set('productOptions/productOptions/productOptions/wrap', { name: 'gift wrap', price: 0 }),
    set('products/mat', { options: ['xl', 'wrap'], inventoryTrackers: [large] }),
  ]);
  await settings(business, { allowedUnpaidOrderingGroups: ['all'] });
  const left = () => documents.read('products/mat')!['inventoryTrackers'][0].number;
  const wrapped = { id: 'mat', title: 'mat', price: 20, options: [{ id: 'xl' }, { id: 'wrap' }] };
  const buy = async () => {
    await put(wrapped);
    // The gift wrap costs nothing, so the price is 20 + 5 = 25. The order goes out unpaid, which
    // the settings above allow.
    const [id] = await store(database, 'orders', await order({ price: 25 }));
    return id!;
  };

  const [first, second] = [await buy(), await buy()];
  assert.equal(left(), 0);
  await assert.rejects(buy(), /sold out/);
  // Clearing this field gives the second order the look of one from before sizes were counted in
  // this way.
  await documents.write([set(`orders/${second}`, { countedByPart: null })]);
  const { business: asStaff } = business.connect(await business.member('staff'));
  // With `handedOut` false the goods come back to the shelf. The first order returns the one it
  // took and the second returns none, so the count goes from 0 to 1 and not to 2.
  for (const id of [first, second]) await archiveCopies(asStaff, 'orders', { id, uid: anna.uid }, { handedOut: false });
  assert.equal(left(), 1, 'the one from before the update had taken none');
});

test('what is too large to be stored is refused before it is paid for', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  const photo = (size: number) => 'x'.repeat(size);
  const mat = { id: 'mat', title: 'mat', price: 20, options: [] };
  const paid = () => order({ price: 20.9, paid: true, paymentType: 'stripe' });
  const check = async (...records: Data[]) => {
    const body = { kind: 'orders', amount: 2090, records: encode(records) };
    return (await business.call('stripeExpressApp/sales/check', body, anna)).body.message;
  };
  const buy = async (one: Data) => store(database, 'orders', { ...one, paymentIntentId: await business.pay(anna, 20.9) });
  /** An order of so many characters, whose product has a photo in its description. */
  const sized = async (size: number) => {
    // The order is first measured with an empty description. What is missing from the wanted size
    // is then filled with letters, after which the cart has to settle so that its line holds the
    // long text.
    await documents.write([set('products/mat', { description: '' })]);
    await put(mat);
    const rest = encode(await paid()).length;
    await documents.write([set('products/mat', { description: photo(size - rest) })]);
    await documents.settled();
    return paid();
  };
  // This is 524,288 characters. An order is stored in two copies, so two of this size come to a
  // whole megabyte.
  const half = (1024 * 1024) / 2;

  // A page of one megabyte is put on the product itself. If cart lines carried it along, even the
  // smaller of the two orders would be too large.
  await documents.write([set('products/mat', { detailMarkdown: [{ title: 'post', html: photo(2 * half) }] })]);
  // Two copies of 523,288 characters leave about 2,000 to spare for what is added when the order
  // is stored, such as the payment that `buy` names.
  const fits = await sized(half - 1000);
  assert.equal(await check(fits), null);
  await buy(fits);
  // Half a megabyte in each copy leaves no room for anything more. The check says so before money
  // moves, and storing it fails as well if somebody pays regardless.
  const tooLarge = await sized(half);
  assert.equal(await check(tooLarge), 'This is too much at once. Please pay for it in parts.');
  await assert.rejects(buy(tooLarge), /more than 1 MB/);
  // Here the number of records is too high, not their size. The empty records would fail in other
  // ways, so the count has to be looked at first.
  assert.match(await check(...Array<Data>(101).fill({})), /in parts/);
});

test('carts from before no longer hold the pages of their products', async () => {
  await using context = await shop();
  const { business, documents, put } = context;
  const { id, product } = await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  const path = `users/${context.anna.uid}/cart/${id}`;
  // Puts a page into the product that the cart holds, as carts had it before. The rest of the
  // product stays, which is what the job has to leave alone.
  await documents.write([set(path, { product: { detailMarkdown: [{ title: 'post' }] } })]);
  // The job is due at once, so the next run takes it. Comparing with the product from the start
  // shows that the page is gone and nothing else has changed.
  await business.jobs.schedule({ kind: 'carts without pages of products', key: '', at: business.clock.now() });
  await runDueJobs(business);
  assert.deepEqual(documents.read(path)!['product'], product);
});

test('a size that staff have taken off is sold to nobody but who is paying for it', async () => {
  await using context = await shop();
  const { business, documents, anna, database, cart, put, order } = context;
  const large = { id: 'mat', title: 'mat', price: 20, options: [{ id: 'xl', name: 'xl' }] };
  await put(large);
  // The mat with xl costs 25, and the fee of 0.50 + 0.50 makes 26. The passed check below reserves
  // it in this form.
  const paid = await order({ price: 26, paid: true, paymentType: 'stripe' });
  const check = async () => {
    const body = { kind: 'orders', amount: 2600, records: encode([paid]) };
    return (await business.call('stripeExpressApp/sales/check', body, anna)).body.message;
  };
  assert.equal(await check(), null);
  // The option is taken off while anna pays. Her reservation lets the order through all the same,
  // and the cart is emptied even though its line can no longer be bought.
  await documents.write([set('products/mat', { options: [] })]);
  await documents.settled();
  await store(database, 'orders', { ...paid, paymentIntentId: await business.pay(anna, 26) });
  assert.deepEqual(await cart.get(), []);

  // Without a reservation the same choice is refused when it is put into the cart, so the line
  // never gets there.
  await assert.rejects(put(large), /"mat" isn't offered with "xl" any more/, 'from a cart that was filled before signing in');
  await documents.write([set('products/mat', { options: ['xl'] })]);
  await put(large);
  // The order takes over the new line with its new id. The old one is gone from the cart, and the
  // check would complain about that instead of the option.
  paid['cart'] = await cart.get();
  // This time the option itself is deleted, while the product still lists it. The check has to
  // treat this like an option that was taken off.
  await documents.write([{ type: 'delete', path: 'productOptions/productOptions/productOptions/xl' }]);
  assert.match(await check(), /"mat" isn't offered with "xl" any more/);
});

test('members book for what it costs, and change what the terms allow', async () => {
  await using context = await shop();
  const { business, documents, anna, database } = context;
  const [ten] = documents.read(checkoutSettingsPath)!['discountCodes'];
  await settings(business, { instorePaymentMethods: ['cash', 'stripe'] });
  const from = business.clock.now();
  const inDays = (days: number) => new Date(from.getTime() + days * 24 * 60 * 60 * 1000);
  const dates = (id: string) => ({ id, name: id, price: 20, startTime: inDays(3), endTime: inDays(3.1) });
  // Classes must be paid in the app and allow three places for each booking. Nothing here allows
  // members to cancel or to mark them as paid, which several refusals below depend on.
  const yoga = {
    name: 'yoga',
    type: 'recurring',
    inappPayment: 'required',
    allowUserInputNumber: true,
    reservationMaxNumber: 3,
    autoConfirm: true,
    allowDoubleBook: true,
  };
  const talk = { id: 'talk', name: 'talk', price: 30, bookingLength: 2 };
  const advice = {
    name: 'advice',
    type: 'ongoing',
    inappPayment: 'optional',
    allowUserMarkPaid: true,
    allowUserCancel: true,
    autoConfirm: true,
  };
  let booked = 0;
  // Each call returns the next half hour, beginning with 0, so that appointments made for the same
  // day don't overlap. A talk lasts two intervals of 15 minutes, which is just as long.
  const halfHour = () => 30 * 60_000 * booked++;
  await documents.write([
    set('bookables/bookables/bookables/yoga', {
      ...yoga,
      recurringOptions: { bookableItems: [dates('mon'), dates('tue'), { ...dates('free'), price: 0 }] },
    }),
    set('bookables/bookables/bookables/pilates', {
      ...yoga,
      allowUserMarkPaid: true,
      recurringOptions: { bookableItems: [dates('mon')] },
    }),
    set('bookables/bookables/bookables/advice', {
      ...advice,
      allowUserRedeem: true,
      userCantCancelWithinXDaysPrior: 2,
      ongoingOptions: { baseIntervalMins: 15, bookableItems: [talk] },
    }),
  ]);
  // Builds a booking as a member might send it. Its `bookable` says that cancelling is allowed,
  // which the stored classes don't, so a test can see which of the two is believed. For classes
  // the start comes last and overrides `more`, so a row that wants another time has to set it on
  // the result.
  const book = (bookableId: string, bookableItemId: string, price: number, more: Data = {}) => ({
    uid: anna.uid,
    bookableId,
    bookableItemId,
    bookable: { id: bookableId, allowUserCancel: true },
    bookableItem: { id: bookableItemId, price },
    number: 1,
    status: 'confirmed',
    paid: false,
    paymentMethod: null,
    paymentIntentId: '',
    paymentAmount: 0,
    sentAt: from,
    activeDiscountCode: null,
    rewardProgramActive: false,
    startTime: new Date(inDays(5).getTime() + halfHour()),
    ...more,
    ...(bookableId !== 'advice' && { startTime: inDays(3) }),
  });
  const byCard = async (paid: number, paymentAmount: number | null = paid) => ({
    paid: true,
    paymentMethod: 'stripe',
    paymentIntentId: await business.pay(anna, paid),
    paymentAmount,
  });

  const cash = { paid: true, paymentMethod: 'cash', paymentAmount: 30 };
  // Stripe without the id of a payment is what a card reader leaves behind. It rests on the
  // member's word, just like cash.
  const reader = { ...cash, paymentMethod: 'stripe' };
  // Saying that a booking is paid takes two things, a bookable that allows it and a method that
  // the settings list. Yoga lacks the first and shells the second. Pilates has both, but still
  // insists on payment in the app. An id beside cash or a reader is looked at as well, so it can't
  // slip in unnoticed.
  const refused: [name: string, record: Data, sentence: RegExp][] = [
    ['unpaid', book('yoga', 'mon', 20), /has to be paid/],
    ['at another time than it has now', { ...book('yoga', 'free', 0), startTime: inDays(4) }, /no longer available/],
    ['for 1', book('advice', 'talk', 1), /costs \$30 now/],
    ['one place paid, two taken', book('yoga', 'mon', 20, { number: 2, ...(await byCard(20.9)) }), /costs \$40 now/],
    ['too many', book('yoga', 'mon', 80, { number: 4 }), /for 3 at most/],
    ['in cash where that is not allowed', book('yoga', 'mon', 20, cash), /Only staff can say/],
    ['paid in shells', book('advice', 'talk', 30, { ...cash, paymentMethod: 'shells' }), /Only staff can say/],
    ['with a reader where that is not allowed', book('yoga', 'mon', 20, reader), /Only staff can say/],
    ['in cash where only cards are taken', book('pilates', 'mon', 20, cash), /has to be paid/],
    ['with a reader, beside a payment that is none', book('advice', 'talk', 30, { ...reader, paymentIntentId: 'pi_1' }), /no such payment/],
    ['with a reader, beside a charge that is none', book('advice', 'talk', 30, { ...reader, chargeId: 'ch_1' }), /no such payment/],
    ['in cash, beside a payment', book('advice', 'talk', 30, { ...cash, paymentIntentId: 'pi_1' }), /not been paid by card/],
    ['with a code that is none', book('advice', 'talk', 30, { activeDiscountCode: [1] }), /code has changed/],
    ['of what is not offered', book('yoga', 'sun', 0), /can't be booked/],
  ];
  for (const [name, record, sentence] of refused) {
    await assert.rejects(store(database, 'bookings', record), sentence, name);
    await assert.rejects(
      database.doc(`users/${anna.uid}/bookings/own`).set(record),
      /staff have before them/,
      `${name}, in the own copy alone`,
    );
  }

  // Two places with ten percent off cost 40 - 4 = 36, and the fee of 0.50 + 0.72 makes 37.22.
  // Fields that are for staff to fill come back empty or 0. A method without a payment is stored
  // as null, and the end of the talk follows from its length of 30 minutes.
  const accepted: [name: string, record: Data, stored: Data][] = [
    ['free', book('yoga', 'free', 0, { redeemed: true, refundedAmount: 9 }), { redeemed: false, refundedAmount: 0, startTime: inDays(3) }],
    [
      'with words that are for staff to say',
      book('yoga', 'free', 0, {
        invoiceNote: 'Paid',
        staffAddedUrl: 'javascript:alert()',
        chargeId: 'ch_1',
        tipIncluded: 9,
        discountApplied: 9,
      }),
      { invoiceNote: null, staffAddedUrl: null, chargeId: '', tipIncluded: 0, discountApplied: 0 },
    ],
    ['by card', book('yoga', 'mon', 20, await byCard(20.9)), { paymentAmount: 20.9, inappFeesApplied: 0.9 }],
    ['with a code', book('yoga', 'mon', 36, { number: 2, activeDiscountCode: ten, ...(await byCard(37.22)) }), { paymentAmount: 37.22 }],
    ['in cash', book('advice', 'talk', 30, cash), { paid: true, paymentMethod: 'cash', paymentAmount: 30 }],
    [
      'to be paid',
      book('advice', 'talk', 30, { startTime: inDays(7), paymentMethod: 'cash' }),
      { paid: false, paymentMethod: null, endTime: new Date(inDays(7).getTime() + 30 * 60_000) },
    ],
  ];
  const placesOf = (id: string) => [`bookings/${id}`, `users/${anna.uid}/bookings/${id}`];
  for (const [name, record, stored] of accepted) {
    const [id] = await store(database, 'bookings', record);
    for (const path of placesOf(id!)) assert.partialDeepStrictEqual(documents.read(path), stored, `${name}: ${path}`);
  }

  await documents.write([set('bookables/bookables/bookables/advice', { autoRefundOnUserCancelPercentage: 50 })]);
  const [given] = await store(database, 'bookings', book('advice', 'talk', 30, await byCard(31.1)));
  await updateCopies(database, 'bookings', { id: given!, uid: anna.uid }, { status: 'cancelled', cancelledBy: 'user' });
  // Half of the price goes back, 15 of 30. The fee isn't part of it, or it would be half of 31.10.
  // The newest charge confirms it with 1500 of 3110 cents.
  for (const path of placesOf(given!)) assert.equal(documents.read(path)?.['refundedAmount'], 15);
  await documents.settled();
  const { body } = await business.call('stripeExpressApp/charges/getAll', {}, await business.owner());
  assert.deepEqual([body.data[0].amount, body.data[0].amount_refunded], [3110, 1500]);

  // This was paid with a reader and so names no charge. Cancelling is allowed by the same terms,
  // but there is no card payment to send half of it back to.
  const [handed] = await store(database, 'bookings', book('advice', 'talk', 30, reader));
  await updateCopies(database, 'bookings', { id: handed!, uid: anna.uid }, { status: 'cancelled', cancelledBy: 'user' });
  assert.partialDeepStrictEqual(documents.read(`bookings/${handed}`), { ...reader, refundedAmount: 0 }, 'staff give it back');

  // The amount covers both dates, 20 + 20 and a fee of 1.30. Sent together they share the payment,
  // and a third booking finds nothing left of it.
  const shared = await byCard(41.3, null);
  await store(database, 'bookings', book('yoga', 'mon', 20, shared), book('yoga', 'tue', 20, shared));
  await assert.rejects(store(database, 'bookings', book('yoga', 'mon', 20, shared)), /already been used/);

  // The number after the item is how many days ahead an appointment lies. With terms of two days,
  // one day is too late to cancel but not to redeem. Classes ignore the number, as `book` fixes
  // their start.
  const changes: [name: string, item: [string, string, number], days: number, changes: Data, sentence: RegExp | null][] = [
    ['cancel', ['advice', 'talk', 30], 5, { status: 'cancelled', cancelledBy: 'user' }, null],
    ['cancel too late', ['advice', 'talk', 30], 1, { status: 'cancelled', cancelledBy: 'user' }, /within 48 hours/],
    [
      'cancel what has no terms for it',
      ['yoga', 'free', 0],
      5,
      { status: 'cancelled', cancelledBy: 'user' },
      /cannot be cancelled. Please/,
    ],
    ['move', ['advice', 'talk', 30], 5, { startTime: inDays(8), endTime: inDays(9) }, null],
    ['move a class', ['yoga', 'free', 0], 5, { startTime: inDays(8) }, /cannot be changed/],
    ['redeem', ['advice', 'talk', 30], 1, { redeemed: true }, null],
    ['redeem a class', ['yoga', 'free', 0], 1, { redeemed: true }, /Only staff/],
    ['pay by word', ['advice', 'talk', 30], 5, { paid: true }, /ask staff/],
    ['make it cheaper', ['advice', 'talk', 30], 5, { 'bookableItem.price': 1 }, /ask staff/],
  ];
  for (const [name, item, days, change, sentence] of changes) {
    const [id] = await store(database, 'bookings', book(...item, { startTime: new Date(inDays(days).getTime() + halfHour()) }));
    const made = updateCopies(database, 'bookings', { id: id!, uid: anna.uid }, change);
    if (sentence) await assert.rejects(made, sentence, name);
    else await made;
    const [kept, own] = placesOf(id!).map((path) => documents.read(path)!);
    // Both copies have to agree after a refusal as well as after a change, or staff and member
    // would see different bookings.
    assert.deepEqual(kept, own, name);
    // Only the first field of an accepted change is compared. The end that is sent along with a
    // move, a day after the start, isn't asserted.
    if (!sentence) for (const field of Object.keys(change).slice(0, 1)) assert.deepEqual(kept![field], change[field], name);
    await assert.rejects(database.doc(placesOf(id!)[1]!).update({ paid: true, paymentAmount: 99 }), /staff have before them/);
  }
});

test('nobody gets more than they have paid for, in whatever order and form they send it', async () => {
  await using context = await shop();
  const { business, documents, anna, database, cart, put, order } = context;
  const { uid } = anna;
  const mat = { id: 'mat', title: 'mat', price: 20, options: [] };
  const advice = {
    name: 'advice',
    type: 'ongoing',
    inappPayment: 'optional',
    autoConfirm: true,
    allowUserCancel: true,
    autoRefundOnUserCancelPercentage: 100,
  };
  // The group lets anna order unpaid. Without it the attempts that send no payment would be
  // refused for that, and their real reason wouldn't show.
  await documents.write([
    set(`users/${uid}/groups/vip`, {}),
    set('bookables/bookables/bookables/advice', {
      ...advice,
      ongoingOptions: { bookableItems: [{ id: 'talk', name: 'talk', price: 30, bookingLength: 2 }] },
    }),
  ]);
  // The code takes 5 dollars off, but also carries a percentage of 5. Which of the two applies
  // depends on its type, which one attempt below tampers with.
  const fixed = newDiscountCode({ code: 'FIVE', type: 'fixed', fixedDiscount: 5, percentage: 5 });
  const first = newDiscountCode({ code: 'FIRST', type: 'fixed', fixedDiscount: 3, firstPurchase: true });
  await settings(business, { discountCodes: [fixed, first] });
  const staff = await business.member('staff');
  const { business: asStaff } = business.connect(staff);
  // Fills a batch with both copies of each record and leaves the commit to the caller, who can add
  // more writes or send several sales at once.
  const send = (...records: [kind: Sold, record: Data][]) => {
    const batch = database.batch();
    for (const [kind, record] of records) setCopies(batch, kind, record as Owned);
    return batch;
  };
  const paid = async (id: string) => ({
    ...(await order({ price: 20.9, paid: true, paymentType: 'stripe', paymentIntentId: await business.pay(anna, 20.9) })),
    id,
  });
  const booked = async (id: string, more: Data = {}) => ({
    id,
    uid,
    bookableId: 'advice',
    bookableItemId: 'talk',
    bookableItem: { price: 30 },
    number: 1,
    status: 'confirmed',
    startTime: new Date(business.clock.now().getTime() + 12 * 24 * 60 * 60_000),
    paid: true,
    paymentMethod: 'stripe',
    paymentAmount: 31.1,
    paymentIntentId: await business.pay(anna, 31.1),
    ...more,
  });

  await documents.write([set('orders/kept', { uid, price: 20 })]);
  // Every attempt starts with one mat in the cart and has to fail with its own sentence. A
  // quantity of `[2]` is among them because JavaScript turns such a list into 2 when it
  // multiplies.
  const attempts: [name: string, attempt: () => Promise<unknown>, sentence: RegExp][] = [
    [
      'an order before its own cheap line',
      async () => {
        // The order stands before the cart line in the same batch, and that line says that the mat
        // costs nothing. The price must come from the product even if the cart hasn't been judged
        // yet.
        const line = { id: 'cheap', product: { ...mat, price: 0 }, quantity: 1, price: 0 };
        const batch = send(['orders', { ...(await order({ price: 0, cart: [line] })), id: 'cheap' }]);
        await batch.set(`users/${uid}/cart/cheap`, line).commit();
      },
      /costs \$40 now/,
    ],
    ['a quantity that is no number', () => put(mat, { quantity: [2] }), /How many/],
    [
      'so much off, taken for percent',
      async () => {
        await put(mat, { quantity: 100 });
        // A hundred mats cost 2000, and the real code makes that 1995. A type of `['fixed']` isn't
        // equal to the word, so it could be taken for a percentage and give 1900.
        await store(database, 'orders', await order({ price: 1900, discountCode: { ...fixed, type: ['fixed'] } }));
      },
      /code has changed/,
    ],
    [
      'an order and a booking with one payment',
      async () => {
        const booking = await booked('both');
        const { paymentIntentId } = booking;
        // Both records are new and sent together, so nothing stored shows yet that the payment is
        // used. The second has to see what the first one did within the batch.
        await send(['orders', { ...(await paid('both')), paymentIntentId }], ['bookings', booking]).commit();
      },
      /already been used/,
    ],
    [
      'the same order again, once it is archived',
      async () => {
        // Archiving removes the order from its collection, so its id looks free again. The cart is
        // filled anew, which leaves the used payment as the reason to refuse it.
        const first = await paid('again');
        await send(['orders', first]).commit();
        await archiveCopies(asStaff, 'orders', first);
        await put(mat);
        await send(['orders', { ...first, cart: await cart.get() }]).commit();
      },
      /already been used/,
    ],
    [
      'another order in the place of an archived one',
      async () => {
        // Here the payment is new and only the id is old. A new order under it would collide with
        // the archived one when that is restored.
        await archiveCopies(asStaff, 'orders', { id: 'kept', uid });
        await send(['orders', await paid('kept')]).commit();
      },
      /has been archived/,
    ],
    [
      'money back for what staff have cancelled',
      async () => {
        const booking = await booked('off');
        await send(['bookings', booking]).commit();
        await updateCopies(asStaff, 'bookings', booking, { status: 'cancelled', cancelledBy: 'staff' });
        // The terms give everything back when a member cancels. Saying afterwards that it was the
        // member and not staff must not start that refund.
        await updateCopies(database, 'bookings', booking, { cancelledBy: 'user' });
      },
      /has been cancelled/,
    ],
    [
      'two first purchases',
      async () => {
        // Earlier orders may still be setting the time of the last purchase. It has to settle
        // before it is cleared, or anna would no longer count as new.
        await documents.settled();
        await documents.write([set(`users/${uid}`, { lastPurchase: null })]);
        await put({ ...mat, options: [{ id: 'xl' }] });
        const orders = (await cart.get()).map(async (line): Promise<[Sold, Data]> => {
          // The two lines cost 20 and 25, and each becomes an order of its own with 3 off, so 17
          // and 22. Either would do as a first purchase, but together one of them isn't the first.
          const more = { cart: [line], price: line['price'] - 3, discountCode: first };
          return ['orders', { ...(await order(more)), id: line['id'] }];
        });
        await send(...(await Promise.all(orders))).commit();
      },
      /only for first purchases/,
    ],
    ['an appointment at no time', async () => send(['bookings', await booked('never', { startTime: null })]).commit(), /choose a time/],
    ['an appointment some time', async () => send(['bookings', await booked('soon', { startTime: 'soon' })]).commit(), /choose a time/],
  ];
  for (const [name, attempt, sentence] of attempts) {
    // Attempts may leave lines behind or fail halfway. Clearing the cart keeps one from changing
    // what the next one costs.
    for (const { id } of await cart.get()) await cart.doc(id).delete();
    await put(mat);
    await assert.rejects(attempt(), sentence, name);
  }

  const half = await booked('half');
  await send(['bookings', half]).commit();
  // Staff give back 20 of the 30 before the member cancels. The terms promise the whole price, so
  // 10 more are due, and the sum is 30 and not 50.
  await business.call('stripeExpressApp/sales/refund', { kind: 'bookings', id: 'half', uid, amount: 2000, refunded: 0 }, staff);
  await updateCopies(database, 'bookings', half, { status: 'cancelled', cancelledBy: 'user' });
  assert.equal(documents.read('bookings/half')?.['refundedAmount'], 30, 'what staff have given back doesn’t go back again');
});

test('a payment that nothing comes of is back on the card within the hour', async () => {
  await using context = await shop();
  const { business, anna, database, put, order } = context;
  await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  // The first payment is 30 more than the order below costs. No order or booking here uses the
  // second one in time.
  const [used, told] = [await business.pay(anna, 50.9), await business.pay(anna, 5)];
  await store(database, 'orders', await order({ price: 20.9, paid: true, paymentType: 'stripe', paymentIntentId: used }));
  // the app dies before it can tell anybody
  const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 700 }, anna);
  // The card is charged, but nothing is sent to the shop afterwards. The charge has to be found
  // without help from the app.
  await business.call('localCards/confirm', { clientSecret: body.paymentIntent.client_secret, card });
  // This payment is begun but not confirmed within the hour, so it has no charge and doesn't
  // appear in the lists below.
  const open = await business.call('stripe/intents/create', { uid: anna.uid, amount: 800 }, anna);

  const charges = async () => {
    const { body } = await business.call('stripeExpressApp/charges/getAll', {}, await business.owner());
    return body.data.map(({ amount, amount_refunded, metadata }: Data) => [amount, amount_refunded, metadata['type']]);
  };
  business.clock.move({ minutes: 59 });
  await business.documents.settled();
  // After 59 minutes nothing has gone back yet. The payment that the order used is marked as one
  // for a product, the others have no type.
  assert.deepEqual(await charges(), [[700, 0, undefined], [500, 0, undefined], [5090, 0, 'product']]); // prettier-ignore
  business.clock.move({ minutes: 2 });
  // The refunds run on their own once the clock has passed the hour, so the test looks again every
  // 10 milliseconds until each charge shows one.
  while ((await charges()).some(([, back]: number[]) => !back)) await new Promise((done) => setTimeout(done, 10));
  // Unused payments go back whole. Of the 5090 cents the order has used 2090, so 3000 return and
  // the sale keeps its money.
  assert.deepEqual(await charges(), [[700, 700, undefined], [500, 500, undefined], [5090, 3000, 'product']]); // prettier-ignore
  const late = await business.call('localCards/confirm', { clientSecret: open.body.paymentIntent.client_secret, card });
  assert.equal(late.status, 404, 'what nobody has paid by then is closed');

  await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  const rest = await order({ price: 20.9, paid: true, paymentType: 'stripe', paymentIntentId: used });
  // The rest of this payment is back on the card, so it can't buy a second mat, though the amount
  // once covered two. The other payment is refused because it was returned as a whole.
  await assert.rejects(store(database, 'orders', rest), /already been used/);
  const again = await order({ price: 20.9, paid: true, paymentType: 'stripe', paymentIntentId: told });
  await assert.rejects(store(database, 'orders', again), /has been given back/);
});

test('who was cut off after paying finds the payment again, and orders with it', async () => {
  await using context = await shop();
  const { business, anna, database, put, order } = context;
  // Asks which payments of this person were made but not used, so that the app can offer them
  // again.
  const unused = async (person = anna) => (await business.call('stripe/intents/unused', {}, person)).body;
  const begin = async (amount: number) =>
    (await business.call('stripe/intents/create', { uid: anna.uid, amount }, anna)).body.paymentIntent;
  const { id, client_secret: clientSecret } = await begin(2090);
  // A second payment is begun and left open. It has to stay out of the list all the way through,
  // as nobody has confirmed it.
  await begin(800);
  assert.deepEqual(await unused(), [], 'nothing is paid');

  // the app is closed before it can tell anybody
  await business.call('localCards/confirm', { clientSecret, card });
  // The amount is in cents and the time in milliseconds. The entry has the id that an order needs,
  // and another member doesn't get to see it.
  assert.deepEqual(await unused(), [{ id, amount: 2090, currency: 'aud', paidAt: business.clock.now().getTime() }]);
  assert.deepEqual(await unused(await business.member()), []);
  await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  // The order names the id from the list as if nothing had been interrupted. With that the payment
  // is used and leaves the list.
  await store(database, 'orders', await order({ price: 20.9, paid: true, paymentType: 'stripe', paymentIntentId: id }));
  assert.deepEqual(await unused(), []);

  await business.pay(anna, 5);
  assert.equal((await unused()).length, 1);
  // After an hour an unused payment goes back to the card. It must no longer be offered then, or
  // an order would rest on money that is being returned.
  business.clock.move({ minutes: 61 });
  assert.deepEqual(await unused(), [], 'it goes back');
});
