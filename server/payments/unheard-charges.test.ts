/*
 * Puts sales and bookings through a played card service that fails, goes silent or loses its
 * answers, and checks that a card pays at most once and that unwanted money goes back. Each test
 * opens its own shop with `shop()`, sets the service's behaviour with `service.turn`, and then
 * charges a saved card. Time stands still until a test calls `pass`, which also lets the waiting
 * jobs run. So `moved()` before a `pass` shows what the card paid at once, and after it what the
 * later looks have made of that.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import type { Data } from '#domain/documents';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { TestClock, put, testBusiness } from '../../tests/business.ts';
import { cardService } from '../../tests/card-service.ts';
import type { Weather } from '../../tests/outside-services.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

/** Each is asked for three times before it counts as failed. */
const charging = 'POST payment_intents';

/** Anna has booked for $20, and saved a card at a service that answers, or doesn't. */
async function shop() {
  // The card service and the business share this clock, so moving it ages both alike.
  const clock = new TestClock();
  const service = cardService({ now: clock.now });
  const business = await testBusiness({}, clock);
  const { documents } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  await documents.write([
    put(stripePublishablePath, { publishableKey: 'pk_test_good' }),
    put(stripeSecretPath, { secretKey: 'sk_test_good' }),
  ]);
  await business.call('stripe/methods/list', { uid: anna.uid }, sam);
  await allDone(business);
  // An amount of 0 charges nothing. It comes before the next lines because they read the
  // customer's id from Anna's record to save a card for it.
  await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, sam);
  const customer = documents.read(`users/${anna.uid}`)!['stripeCustomerId'];
  const card = service.addCard(customer);
  const booking = { uid: anna.uid, status: 'confirmed', paid: false, bookableItem: { price: 20 } };
  // A booking is stored twice, once for the business and once below its user. Both are written in
  // one go here and in `change`, so they never differ.
  const copies = ['bookings/one', `users/${anna.uid}/bookings/one`];
  await documents.write(copies.map((path) => put(path, booking)));
  // `what` is spread last, so a test can add a `saleId` or `bookingId` and also replace the
  // amount, as the one with two tabs does with 5000.
  const charge = (what: Data) =>
    business.call('stripe/intents/payment/pos', { uid: anna.uid, amount: 2000, paymentMethodId: card, ...what }, sam);
  // The helpers are put onto the business object itself, not onto a copy, so `await using` in the
  // tests still closes the business.
  return Object.assign(business, {
    service,
    charge,
    sell: (saleId: string) => charge({ saleId }),
    callOff: (saleId: string) => business.call('stripe/intents/payment/pos/return', { saleId }, sam),
    change: (data: Data) => documents.write(copies.map((path) => ({ type: 'merge', path, data }))),
    /** What each card was charged, and what of it has gone back. */
    moved: () => service.all('charges').map(({ amount, amount_refunded }) => [amount, amount_refunded]),
    // It goes minute by minute and finishes the due jobs after each step. A job that schedules
    // another one for later thus gets both run at their own times, which one big jump wouldn't
    // show.
    async pass(minutes: number) {
      for (let minute = 0; minute < minutes; minute++) {
        clock.move({ minutes: 1 });
        await allDone(business);
      }
    },
  });
}

type Shop = Awaited<ReturnType<typeof shop>>;

test('a sale is called off at once while the card service is away, and no card is charged to find out', async (context) => {
  context.mock.method(console, 'error', () => {});
  await using business = await shop();
  const { service, sell, callOff, moved, pass, documents } = business;
  service.turn('off');
  assert.equal((await sell('first')).status, 502);
  // Counted after the failed sale, so that the slice at the end holds just what was asked from the
  // calling off onwards.
  const asked = service.asked.length;
  assert.equal((await callOff('first')).status, 200);
  assert.equal((await sell('first')).status, 410, 'it goes on under another id');
  await pass(10);
  service.turn('fine');
  assert.equal((await sell('second')).status, 200);
  // An hour is enough for a sale that nobody has stored to be given back, hence 2000 charged and
  // 2000 returned.
  await pass(60);
  assert.deepEqual(moved(), [[2000, 2000]], 'only the second one was charged, and went back as nobody stored it');
  // The one request is that of the second sale. A second request would mean that the first sale
  // was tried again just to learn what became of it.
  assert.equal(service.asked.slice(asked).filter(({ path, method }) => method === 'POST' && path === 'payment_intents').length, 1);
  assert.deepEqual(documents.query({ collection: 'cardCharges', where: [], order: [] }), []);
});

test('what a card has paid for a sale that was called off goes back, also when the service tells of it late', async (context) => {
  context.mock.method(console, 'error', () => {});
  for (const [weather, minutes] of [
    ['loses answers', 0],
    ['fails afterwards', 0],
    ['fails afterwards', 5],
  ] as const) {
    // prettier-ignore
    await using business = await shop();
    const { service, sell, callOff, moved, pass } = business;
    // Three covers all the tries of one call. The sale therefore ends with 502 although the card
    // has been charged, which the next check of `moved()` confirms.
    service.turn(weather, 3, charging);
    service.tellLate({ minutes });
    assert.equal((await sell('sale')).status, 502);
    assert.deepEqual(moved(), [[2000, 0]]);
    assert.equal((await callOff('sale')).status, 200);
    // Fifteen minutes outlast both the five that the service may be late and the ten after which a
    // charge is looked for once more.
    await pass(15);
    assert.deepEqual(moved(), [[2000, 2000]], `${weather}, told after ${minutes} minutes`);
  }
});

test('after a failure that the card service repeats all day, the next try is a new sale, unless the card has paid', async (context) => {
  context.mock.method(console, 'error', () => {});
  await using business = await shop();
  const { service, sell, moved, pass } = business;
  service.turn('fails', 1, charging);
  // The entries are awaited from left to right, so the sales follow one another. The first fails,
  // the same id is then refused with 410, and a new id goes through.
  assert.deepEqual([(await sell('one')).status, (await sell('one')).status, (await sell('one-2')).status], [502, 410, 200]);
  service.turn('fails afterwards', 1, charging);
  // This time the card was charged before the failure, so the same id is answered with 200 and
  // adds no charge. Together with `one-2` that makes two charges, not three.
  assert.deepEqual([(await sell('paid')).status, (await sell('paid')).status], [502, 200]);
  assert.deepEqual(moved(), [[2000, 0], [2000, 0]]); // prettier-ignore
  await pass(15);
  // A quarter of an hour is less than the hour after which the first test sees an unstored sale go
  // back, so nothing may have been returned yet.
  assert.deepEqual(moved(), [[2000, 0], [2000, 0]], 'staff may still store them'); // prettier-ignore
});

test('what is called off, cancelled or paid otherwise while its card is being charged gives the charge back', async (context) => {
  context.mock.method(console, 'error', () => {});
  const cancel = { status: 'cancelled' };
  // Each case has what is charged, what happens before the answer arrives, and the status that the
  // charging call must end with.
  const cases: [Data, meanwhile: (business: Shop) => Promise<unknown>, status: number][] = [
    [{ saleId: 'sale' }, ({ callOff }) => callOff('sale'), 410],
    [{ bookingId: 'one' }, ({ change }) => change(cancel), 409],
    [{ bookingId: 'one' }, ({ change }) => change({ paid: true, paymentMethod: 'cash' }), 409],
  ];
  for (const [what, meanwhile, status] of cases) {
    await using business = await shop();
    const { service, charge, moved, pass, documents } = business;
    // The first answer is lost, and asked for again after a moment
    service.turn('loses answers', 1, charging);
    // Not awaited, because the change has to happen while this call is still under way.
    const charged = charge(what);
    // Waits in real time, as the test clock stands still, until the service has made the charge.
    // Changing anything earlier would test a charge that hasn't happened yet.
    while (!moved().length) await pause(1);
    await meanwhile(business);
    assert.equal((await charged).status, status);
    await pass(5);
    assert.deepEqual(moved(), [[2000, 2000]]);
    // The payment method is `cash` in the last case and unset in the others. In none may the late
    // answer mark the booking as paid by card.
    assert.notEqual(documents.read('bookings/one')!['paymentMethod'], 'stripe');
  }
});

test('two tabs that charge different amounts for the same sale at once get one charge, and one is told', async () => {
  await using business = await shop();
  const { charge, moved } = business;
  // `Promise.all` keeps the order of the calls, so 200 belongs to the 2000 and 409 to the 5000.
  const both = await Promise.all([2000, 5000].map((amount) => charge({ saleId: 'sale', amount })));
  assert.deepEqual(both.map(({ status }) => status), [200, 409]); // prettier-ignore
  assert.deepEqual(moved(), [[2000, 0]]);
});

test('a booking whose charge nobody heard of is looked for twice, and charges no card', async (context) => {
  context.mock.method(console, 'error', () => {});
  // With the service off nothing was charged and the booking stays unpaid. A charge that is found
  // marks the booking as paid, whether told at once or after five minutes. If the booking was
  // cancelled or paid in cash meanwhile, the 2000 go back, and the cash payment stays.
  const cases: [Weather, told: number, meanwhile: Data | null, expected: Data][] = [
    ['off', 0, null, { paid: false, moved: [] }],
    ['fails afterwards', 0, null, { paid: true, moved: [[2000, 0]] }],
    ['fails afterwards', 5, null, { paid: true, moved: [[2000, 0]] }],
    ['fails afterwards', 5, { status: 'cancelled' }, { paid: false, moved: [[2000, 2000]] }],
    ['fails afterwards', 5, { paid: true, paymentMethod: 'cash' }, { paid: true, moved: [[2000, 2000]] }],
  ];
  for (const [weather, minutes, meanwhile, expected] of cases) {
    await using business = await shop();
    const { service, charge, change, moved, pass, documents } = business;
    service.turn(weather, 3, charging);
    service.tellLate({ minutes });
    assert.equal((await charge({ bookingId: 'one' })).status, 502);
    // The change falls between the failed call and the first minute that passes, so the later look
    // has to notice it.
    if (meanwhile) await change(meanwhile);
    await pass(15);
    const { paid } = documents.read('bookings/one')!;
    assert.deepEqual({ paid, moved: moved() }, expected, `${weather}, told after ${minutes} minutes`);
  }
});

test('who keeps trying to charge a booking after a failure that the card service repeats gets through, and the card pays once', async (context) => {
  context.mock.method(console, 'error', () => {});
  await using business = await shop();
  const { service, charge, moved, pass } = business;
  service.turn('fails', 1, charging);
  const tries: number[] = [];
  // The limit of six ends the loop if no try ever succeeds, and the comparison below then fails
  // instead of the test hanging.
  while (tries.at(-1) !== 200 && tries.length < 6) {
    tries.push((await charge({ bookingId: 'one' })).status);
    await pass(1);
  }
  // One failure costs two tries. The minute after each try lets the jobs run before the next one.
  assert.deepEqual(tries, [502, 502, 200]);
  await pass(15);
  assert.deepEqual(moved(), [[2000, 0]]);
});
