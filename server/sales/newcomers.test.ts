/*
 * Plays through what happens when members compete for the last places, for a time of a calendar or
 * for the last product, and how many unpaid bookings and orders a member who has never paid here
 * may have. Each test starts a studio of its own and makes its members there. Competitors go
 * through the same steps: a check before paying, the payment, then storing the sale. The tests
 * interleave these steps between members, so the order of the calls within a test is what it is
 * about.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cartPath } from '#domain/cart';
import { checkoutSettingsPath } from '#domain/checkout';
import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { encode } from '#domain/encoding';
import { newTracker, productsPath } from '#domain/products';
import { setCopies } from '../../app/core/update-copies.ts';
import { type Person, put } from '../../tests/business.ts';
import { hour, later, studio } from '../../tests/studio.ts';
import { firstLocation } from '../seed/documents.ts';

/**
 * Two refusals to tell apart: this one comes when storing, after somebody else's money came first,
 * the next one already at the check, before any payment.
 */
const first = /Somebody else has paid for this place first/;
const full = /no longer available/;

type Studio = Awaited<ReturnType<typeof studio>>;

/** Members, of whom those named here have paid before. */
async function people(business: Studio, regulars: readonly number[], count = 3) {
  // `regulars` are positions in the order of creation, so members are made one after another: [2]
  // marks the third as having paid before, [] leaves them all newcomers.
  const all: Person[] = [];
  for (let one = 0; one < count; one++) all.push(await business.member());
  await business.paidBefore(...regulars.map((one) => all[one]!));
  return all as [Person, Person, Person];
}

/** A booking of the last two places, as it is paid for step by step. */
function payer(business: Studio, person: Person, more: Data = {}) {
  const booking = business.booking(person, { number: 2, bookableItem: { price: 40 }, startTime: later, ...more });
  // Read from the finished booking, so a price replaced through `more` is also the one that gets
  // paid.
  const price = booking.bookableItem.price;
  // Shared by the steps: `pays` fills it in, and `isStored` reads it only when called, so paying
  // has to come first.
  let paymentIntentId: string | null = null;
  return {
    presses: () => business.check(person, booking),
    pays: async () => void (paymentIntentId = await business.pay(person, price)),
    isStored: () =>
      business
        .store(person, { ...booking, paid: true, paymentMethod: 'stripe', paymentAmount: price, paymentIntentId })
        .then(({ status }) => status),
  };
}

test('newcomers who only begin to pay keep nobody out, and the place belongs to whose money comes first', async () => {
  await using business = await studio();
  const [anna, ben, cleo] = (await people(business, [2])).map((person) => payer(business, person)) as [Payer, Payer, Payer];
  // cleo, the only one who has paid before, presses last. All three pass for the same two places,
  // as what the newcomers began doesn't count against her.
  for (const one of [anna, ben, cleo]) assert.equal(await one.presses(), null);
  const late = payer(business, await business.member());
  assert.match(await late.presses(), full, 'what a regular reserves counts');
  await ben.pays();
  await anna.pays();
  await cleo.pays();
  // No booking is stored yet, so ben's payment alone has to keep anna out.
  await assert.rejects(anna.isStored(), first, 'also before it is stored');
  assert.equal(await ben.isStored(), 'confirmed');
  // Having paid before doesn't help cleo here: her reservation gives way to money that came
  // earlier.
  await assert.rejects(cleo.isStored(), first);
});

type Payer = ReturnType<typeof payer>;

test('a newcomer who pays in time is refused only if somebody else has paid', async () => {
  await using business = await studio();
  const { documents } = business;
  await documents.write([{ type: 'merge', path: 'bookables/bookables/bookables/yoga', data: { inappPayment: 'optional' } }]);
  const [anna, ben] = await people(business, []);
  const annas = payer(business, anna);
  assert.equal(await annas.presses(), null);
  // ben takes the same two places between anna's check and her payment. As he hasn't paid, hers is
  // confirmed as well, beside his.
  const unpaid = business.booking(ben, { number: 2, bookableItem: { price: 40 }, startTime: later });
  assert.equal((await business.store(ben, unpaid))['status'], 'confirmed');
  await annas.pays();
  assert.equal(await annas.isStored(), 'confirmed');
});

test('a newcomer keeps the place also if somebody who had one before pays for theirs meanwhile', async () => {
  await using business = await studio();
  const { clock, documents } = business;
  const [anna, ben] = await people(business, []);
  // Sent five minutes before anna begins, but paid only after her check. The payment is for a
  // place ben had already, so it must not count as somebody else's money coming before hers.
  const had = { uid: ben.uid, sentAt: clock.now(), bookableItem: { price: 20 } };
  await documents.write([{ type: 'merge', path: 'bookings/eight', data: had }]);
  clock.move({ minutes: 5 });
  const annas = payer(business, anna);
  assert.equal(await annas.presses(), null);
  const now = clock.now();
  const unpaid = { bookableId: 'yoga', bookableItemId: 'mon', status: 'confirmed', number: 2, sentAt: now, bookableItem: { price: 40 } };
  await documents.write([
    { type: 'merge', path: 'bookings/eight', data: { paid: true, paymentMethod: 'cash', paidAt: now, paymentAmount: 20 } },
    put('bookings/by-staff', unpaid),
  ]);
  await annas.pays();
  assert.equal(await annas.isStored(), 'confirmed');
});

test('a time of a calendar and the last product go to whose money comes first', async () => {
  await using business = await studio();
  const { call, documents, pay } = business;
  const talk = { id: 'talk', name: 'talk', price: 20, bookingLength: 2, availableTimes: [later] };
  await documents.write([
    {
      type: 'merge',
      path: 'bookables/bookables/bookables/advice',
      data: { ongoingOptions: { baseIntervalMins: 30, bookableItems: [talk] } },
    },
    put(`${productsPath}/mat`, {
      title: 'mat',
      basePrice: 20,
      options: [],
      inventoryTrackers: [{ ...newTracker('all', firstLocation), number: 1 }],
    }),
  ]);
  const [anna, ben, cleo] = await people(business, []);
  const talks = { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 20 }, number: 1 };
  // ben's talk starts half an hour after anna's. The two overlap, so only one can be given
  // although their start times differ.
  const [annas, bens] = [payer(business, anna, talks), payer(business, ben, { ...talks, startTime: new Date(later.getTime() + hour / 2) })];
  for (const one of [annas, bens]) assert.equal(await one.presses(), null);
  await bens.pays();
  assert.equal(await bens.isStored(), 'confirmed');
  await annas.pays();
  await assert.rejects(annas.isStored(), first);

  // Fills the cart, runs the check and returns the rest as a function, so the test decides whose
  // payment comes first.
  const orderOf = async (person: Person) => {
    const line = {
      id: 'line',
      product: { id: 'mat', title: 'mat', price: 20, options: [] },
      quantity: 1,
      discountActive: null,
      rewardActive: null,
    };
    const database = business.connect(person).business;
    await database.doc(`${cartPath(person.uid)}/line`).set(line);
    const cart = await database.collection(cartPath(person.uid)).get();
    const order = { uid: person.uid, id: `of-${person.uid}`, location: firstLocation, cart, price: 20, paid: true, paymentType: 'stripe' };
    // The amount is in hundredths: 2000 for a price of 20.
    const { body } = await call('stripeExpressApp/sales/check', { kind: 'orders', amount: 2000, records: encode([order]) }, person);
    assert.equal(body.message, null);
    return async () => {
      const batch = database.batch();
      setCopies(batch, 'orders', { ...order, paymentIntentId: await pay(person, 20) } as Owned);
      await batch.commit();
    };
  };
  // `buysFirst` is who was checked first, not who pays first: cleo's check passes before anna's,
  // yet anna's money takes the only mat.
  const [buysFirst, buysSecond] = [await orderOf(cleo), await orderOf(anna)];
  await buysSecond();
  await assert.rejects(buysFirst(), /Someone beat you to it! "mat" has sold out/);
});

test('who has never paid here has five unpaid bookings and orders at most', async () => {
  await using business = await studio();
  const { booking, clock, documents, store } = business;
  // Six dates, one to six days after `later`: one more than may be unpaid, so a whole course goes
  // beyond the limit.
  const dates = [1, 2, 3, 4, 5, 6].map((day) => {
    const startTime = new Date(later.getTime() + day * 24 * hour);
    return { id: `day-${day}`, name: 'yoga', price: 20, startTime, endTime: new Date(startTime.getTime() + hour) };
  });
  const talk = { id: 'talk', name: 'talk', price: 20, bookingLength: 1 };
  await documents.write([
    { type: 'merge', path: checkoutSettingsPath, data: { instorePaymentMethods: ['cash'] } },
    {
      type: 'merge',
      path: 'bookables/bookables/bookables/advice',
      data: {
        allowUserMarkPaid: true,
        autoConfirm: true,
        ongoingOptions: { baseIntervalMins: 30, bookableItems: [talk, { ...talk, id: 'free', price: 0 }] },
      },
    },
    {
      type: 'merge',
      path: 'bookables/bookables/bookables/yoga',
      data: { inappPayment: 'optional', recurringOptions: { bookableItems: dates } },
    },
  ]);
  const [anna, ben] = await people(business, [1]);
  const at = (half: number) => new Date(later.getTime() + (half * hour) / 2);
  const talks = (person: Person, half: number, more: Data = {}) =>
    booking(person, { bookableId: 'advice', bookableItemId: 'talk', startTime: at(half), ...more });
  const tooMany = /you can have 5 unpaid bookings and orders/;

  const together = (person: Person, wanted: typeof dates) => {
    const batch = business.connect(person).business.batch();
    for (const { id, startTime } of wanted) setCopies(batch, 'bookings', booking(person, { bookableItemId: id, startTime }) as Owned);
    return batch.commit();
  };
  const dora = await business.member();
  // Six dates in one batch pass as long as nothing else is unpaid. Any further talk is then
  // refused.
  await together(dora, dates);
  await assert.rejects(store(dora, talks(dora, 50)), tooMany, 'beside a whole course');
  await together(anna, dates.slice(0, 1));
  clock.move({ seconds: 1 });
  await assert.rejects(together(anna, dates.slice(1)), tooMany, 'a whole course beside another booking');
  await documents.write([put('bookings/by-staff', talks(anna, 40, { mode: 'pos' }))]);
  // The date stored above, these three talks and the next one, paid in cash by her own word, make
  // 1 + 3 + 1 = 5. The talk entered by staff isn't counted.
  for (const half of [0, 1, 2]) await store(anna, talks(anna, half));
  await store(anna, talks(anna, 3, { paid: true, paymentMethod: 'cash' }));
  await assert.rejects(store(anna, talks(anna, 4)), tooMany);
  await assert.rejects(store(anna, talks(anna, 4, { mode: 'pos' })), tooMany, 'as if staff had entered it');
  await assert.rejects(store(anna, talks(anna, 4, { paid: true, paymentMethod: 'cash' })), tooMany, 'on her word');
  await store(anna, talks(anna, 4, { bookableItemId: 'free', bookableItem: { price: 0 } }));
  // A card payment of 20 is accepted at the limit. From then on she has paid here before, so the
  // next unpaid talk passes too.
  await store(
    anna,
    talks(anna, 5, { paid: true, paymentMethod: 'stripe', paymentAmount: 20, paymentIntentId: await business.pay(anna, 20) }),
  );
  await store(anna, talks(anna, 6));

  for (const half of [10, 11, 12, 13, 14, 15]) await store(ben, talks(ben, half));
  const cleo = await business.member();
  const atOnce = business.connect(cleo).business.batch();
  for (const half of [20, 21, 22, 23, 24, 25]) setCopies(atOnce, 'bookings', talks(cleo, half) as Owned);
  await assert.rejects(atOnce.commit(), tooMany);
  // Five of the same times can still be booked one by one, so the refused batch has used up
  // nothing.
  for (const half of [20, 21, 22, 23, 24]) await store(cleo, talks(cleo, half));
  // Four days on, the five talks no longer count. The new one is 480 half hours, ten days, after
  // `later`.
  clock.move({ days: 4 });
  await store(await business.signIn(cleo), talks(cleo, 24 * 2 * 10));
});

test('orders that staff have handed out are settled, also where nobody notes the money', async () => {
  await using business = await studio();
  const { documents } = business;
  const anna = await business.member();
  // `paid` stays false in all five orders, so only their status can make the difference below.
  const order = { uid: anna.uid, location: firstLocation, cart: [], price: 20, paid: false };
  const advice = { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 20 }, startTime: later };
  const item = { id: 'talk', name: 'talk', price: 20, bookingLength: 1 };
  await documents.write([
    {
      type: 'merge',
      path: 'bookables/bookables/bookables/advice',
      data: { ongoingOptions: { baseIntervalMins: 30, bookableItems: [item] } },
    },
    ...[1, 2, 3, 4, 5].map((n) => put(`orders/${n}`, { ...order, status: 'received' })),
  ]);
  await assert.rejects(business.store(anna, business.booking(anna, advice)), /5 unpaid bookings/);
  // Leaves four orders that count, so one more unpaid booking fits.
  await documents.write([{ type: 'merge', path: 'orders/1', data: { status: 'handed out' } }]);
  await business.store(anna, business.booking(anna, advice));
});
