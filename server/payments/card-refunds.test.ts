/*
 * Runs a studio against an imitated card service and checks that money goes back to a card once,
 * however badly the service behaves. `studio` joins a business, a test clock and the service. Its
 * helpers pay, let the ledger ask for a refund, and move time on so that due jobs run. The tests
 * then compare three views: the refunds the service holds, the matters on the staff dashboard and
 * the open `cardRefunds` records. The weather has to be turned before a refund is asked for, since
 * the first try comes with the next jobs.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { type Matter, mattersPath } from '#domain/matters';
import { type Person, put, TestClock, testBusiness } from '../../tests/business.ts';
import { cardService } from '../../tests/card-service.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';

/** Anna pays by card, at a card service that has bad days. With a folder, the same studio can open `again`. */
async function studio(context: TestContext, dataDir: string | null = null, again?: Studio) {
  // Failures are expected here and would fill the test output. The mock belongs to the test's
  // context, so it ends with the test.
  context.mock.method(console, 'error', () => undefined);
  // A studio opened again keeps its clock and card service, so time goes on and refunds made
  // before the restart are still known there.
  const clock = again?.clock ?? new TestClock();
  const cards = again?.cards ?? cardService({ now: clock.now });
  const business = await testBusiness({ dataDir }, clock);
  const { documents } = business;
  await documents.write([
    put(stripePublishablePath, { publishableKey: 'pk_test_good' }),
    put(stripeSecretPath, { secretKey: 'sk_test_good' }),
  ]);
  // On reopening, both people are in the folder already. New ones would have other ids than the
  // stored payments and sales refer to.
  const [anna, sam] = again ? [again.anna, again.sam] : [await business.member(), await business.member('staff')];
  await documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { firstName: 'anna' } }]);
  // Extends the business itself instead of a copy, so `await using` in the tests still disposes of
  // the real one.
  return Object.assign(business, {
    cards,
    anna,
    sam,
    // Takes cents and gives the payment's id, which is also the key of its `cardPayments` record.
    // The payment is for Anna whoever `person` is: that is only who makes the calls. Tests that
    // have moved the clock by days hand in a fresh sign-in.
    async paid(amount: number, person = anna): Promise<string> {
      const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount }, person);
      const { id } = body.paymentIntent;
      // The card has to be charged at the service before the app is told that the payment was
      // made.
      cards.pay(id);
      await business.call('stripe/intents/made', { paymentIntentId: id }, person);
      return id;
    },
    /** What the ledger gives back for a record. */
    goesBack: (payment: string, path: string, cents: number) =>
      documents.write([{ type: 'merge', path: `cardPayments/${payment}`, data: { uses: { [path]: cents }, refunds: { [path]: cents } } }]),
    // Moves time in steps and lets the due jobs finish after each, so what one step schedules for
    // later gets its turn in a following one. A wide step keeps days short: `pass(3 * 24 * 60, 12
    // * 60)` takes six rounds.
    async pass(minutes: number, step = 1) {
      for (let passed = 0; passed < minutes; passed += step) {
        clock.move({ minutes: step });
        await allDone(business);
      }
    },
    // Pairs of payment and cents, in the service's own order. Refunds made directly there are
    // among them, too.
    refunds: () => cards.all('refunds').map(({ payment_intent, amount }) => [payment_intent, amount]),
    matters: () =>
      documents.query({ collection: mattersPath, where: [], order: [{ field: 'since', direction: 'asc' }] }) as unknown as Matter[],
    answer: async (matter: Matter, answer: string, person: Person = sam) =>
      business.call('matters/answer', { id: matter.id, answer }, person),
    // Empty once nothing is being tried any more and no decision of staff is awaited, because a
    // refund's record is deleted when it is over.
    open: () => documents.query({ collection: 'cardRefunds', where: [], order: [] }),
  });
}

/**
 * Written out because `studio` takes its own earlier result as a parameter, and its inferred
 * return type can't refer to itself.
 */
interface Studio {
  clock: TestClock;
  cards: ReturnType<typeof cardService>;
  anna: Person;
  sam: Person;
}

for (const weather of ['off', 'fails', 'fails afterwards', 'loses answers'] as const) {
  test(`money goes back to the card once, also if the card service "${weather}" at first`, async (context) => {
    await using business = await studio(context);
    const { cards, clock, documents, sam, paid, goesBack, pass, refunds, matters } = business;
    // One payment for each way money comes to go back here: the ledger gives it back, a sale at
    // the counter is called off, or more was paid than the purchase cost.
    const [cancelled, unsold, tooMuch] = [await paid(2000), await paid(1000), await paid(3000)];
    // 2500 of the 3000 cents are used, so $5 are left over that nobody has asked for.
    await documents.write([
      { type: 'merge', path: `cardPayments/${tooMuch}`, data: { uses: { 'bookings/two': 2500 }, cost: 2500 } },
      put('saleCharges/unsold', { paymentIntentId: unsold }),
    ]);
    // What was overpaid goes back by itself after about an hour. The clock stops just short of
    // that in good weather, so that `pass(2)` crosses it, at 61 minutes, in bad weather.
    clock.move({ minutes: 59 });
    await allDone(business);

    cards.turn(weather);
    await goesBack(cancelled, 'bookings/one', 1500);
    // Calling off the sale succeeds even in bad weather: its refund is stored and tried on its
    // own, so staff don't wait for it.
    assert.equal((await business.call('stripe/intents/payment/pos/return', { saleId: 'unsold' }, sam)).status, 200);
    await pass(2);
    // Sorted as text, hence $5 after $15.
    const waiting = ['$10 wait to go back to Anna', '$15 wait to go back to Anna', '$5 wait to go back to Anna'];
    assert.deepEqual(matters().map(({ heading }) => heading).sort(), waiting); // prettier-ignore
    cards.turn('fine');
    // After an unanswered try, `ask` looks for the refund first, and for five minutes it won't
    // make another one, as the service may still be at it. Twenty minutes leave room for that and
    // for a new try.
    await pass(20);
    const once = [[cancelled, 1500], [unsold, 1000], [tooMuch, 500]]; // prettier-ignore
    assert.deepEqual([refunds().sort(), matters(), business.open()], [once.sort(), [], []]);
    // By now the idempotency keys are past the twelve hours they are relied on, so they would no
    // longer hold back a repeat. A refund made twice would show as a fourth.
    await pass(3 * 24 * 60, 12 * 60);
    assert.equal(refunds().length, 3);
  });
}

test('staff who refund on a bad day read that it goes on by itself, and the sale says so once the money is back', async (context) => {
  await using business = await studio(context);
  const { cards, documents, anna, sam, paid, pass, refunds, matters } = business;
  const sell = async (id: string) => {
    const sale = { uid: anna.uid, price: 20, paid: true, paymentType: 'stripe', paymentIntentId: await paid(2000) };
    await documents.write([put(`orders/${id}`, sale)]);
    return sale.paymentIntentId;
  };
  // `amount` is in cents, but `refunded` is in dollars: what staff believe the sale has given back
  // so far. If the record says something else, the call is turned down with 409.
  const refund = async (id: string, amount: number, refunded = 0) =>
    business.call('stripeExpressApp/sales/refund', { kind: 'orders', id, uid: anna.uid, amount, refunded }, sam);
  const noted = (id: string) => documents.read(`orders/${id}`)!['refundedAmount'] ?? 0;

  for (const weather of ['fails', 'loses answers'] as const) {
    const payment = await sell(weather);
    cards.turn(weather);
    const { status, body } = await refund(weather, 500);
    // The order says nothing yet, because `refundedAmount` is written only when the refund is
    // known to be made.
    assert.deepEqual([status, noted(weather)], [503, 0]);
    assert.match(body.message, /^\$5 may have gone back .* hand over no cash/);
    assert.equal(matters().length, 1);
    cards.turn('fine');
    await pass(10);
    assert.deepEqual([noted(weather), refunds().filter(([of]) => of === payment), matters()], [5, [[payment, 500]], []]);
    // With `refunded` at 5, staff show that they know of the first $5, so this isn't taken for a
    // repeat of it. The order then says 5 + 5 = 10, and the service holds two refunds.
    assert.equal((await refund(weather, 500, 5)).status, 200, 'the same amount once more is another refund');
    assert.deepEqual([noted(weather), refunds().filter(([of]) => of === payment).length], [10, 2]);
  }

  await sell('by-hand');
  cards.turn('off');
  await refund('by-hand', 2000);
  // The service is still off, so nobody can look whether the money went back after all. The answer
  // is noted on the order at once, and a refund marked `byHand` stays behind to look later.
  assert.equal((await business.answer(matters()[0]!, 'given')).status, 200);
  cards.turn('fine');
  await pass(20);
  // The four refunds are the two from each weather above. The $20 in cash add none, and the later
  // look finds nothing and ends the record.
  assert.deepEqual([noted('by-hand'), refunds().length, business.open()], [20, 4, []], 'given back in cash, and said so');

  const tooMuch = await sell('too-much');
  // The purchase cost $18 of the $20 paid. Staff refund the 1800 cents, and the other 200 follow
  // by themselves after an hour, as a refund of their own.
  await documents.write([{ type: 'merge', path: `cardPayments/${tooMuch}`, data: { cost: 1800 } }]);
  await refund('too-much', 1800);
  await pass(70, 10);
  assert.deepEqual(refunds().slice(4), [[tooMuch, 1800], [tooMuch, 200]]); // prettier-ignore

  const disputed = await sell('disputed');
  // Makes the service refuse for good, unlike bad weather, after which the refund is tried again.
  Object.assign(
    cards.all('charges').find(({ payment_intent }) => payment_intent === disputed)!,
    { disputed: true },
  );
  assert.match((await refund('disputed', 500)).body.message, /charged back/);
  assert.deepEqual([noted('disputed'), matters(), business.open()], [0, [], []], 'whoever has read it needs no reminder');
});

/** As staff do on its own site. */
const atService = (payment_intent: string, amount: number) =>
  fetch('https://api.stripe.com/v1/refunds', {
    method: 'POST',
    headers: { authorization: 'Bearer sk_test_good' },
    body: new URLSearchParams({ payment_intent, amount: String(amount) }),
  });

test('what staff give back at the card service itself stands in the sale, and never goes back again', async (context) => {
  await using business = await studio(context);
  const { documents, anna, sam, paid, pass, refunds } = business;
  // `one` pays for a single order, `both` for two bookings of $20 each.
  const [one, both] = [await paid(2000), await paid(4000)];
  const sale = { uid: anna.uid, paid: true };
  const yoga = {
    ...sale,
    paymentMethod: 'stripe',
    paymentIntentId: both,
    paymentAmount: 20,
    status: 'confirmed',
    bookableItem: { price: 20 },
  };
  // The two bookings differ only in their status, which decides whose money a refund at the
  // service is taken to be.
  await documents.write([
    put('orders/mat', { ...sale, price: 20, paymentType: 'stripe', paymentIntentId: one }),
    put('bookings/on', yoga),
    put('bookings/off', { ...yoga, status: 'cancelled' }),
  ]);
  const noted = () => ['orders/mat', 'bookings/on', 'bookings/off'].map((path) => documents.read(path)!['refundedAmount'] ?? 0);
  const refund = { kind: 'orders', id: 'mat', uid: anna.uid, amount: 300, refunded: 0 };
  assert.equal((await business.call('stripeExpressApp/sales/refund', refund, sam)).status, 200);
  await atService(one, 500);
  // The cancelled booking comes first and takes its full $20. The $5 beyond that go to the
  // confirmed one.
  await atService(both, 2500);
  // The order stands at 3 + 5 = 8. Days of looking again mustn't add the same refunds a second
  // time, so the numbers have to be equal each day.
  for (let days = 0; days < 3; days++) {
    await pass(24 * 60, 12 * 60);
    assert.deepEqual(noted(), [8, 5, 20]);
  }
  // 8 + 12 makes the whole $20, which the service allows only if nothing has gone back twice. Sam
  // signs in again as days have passed.
  assert.equal(
    (await business.call('stripeExpressApp/sales/refund', { ...refund, amount: 1200, refunded: 8 }, await business.signIn(sam))).status,
    200,
  );
  await pass(24 * 60, 12 * 60);
  assert.deepEqual([noted(), refunds().length], [[20, 5, 20], 4]);
});

test('what staff have just given back at the card service itself counts when its booking is cancelled', async (context) => {
  await using business = await studio(context);
  const { cards, clock, documents, anna, paid, pass, refunds, matters } = business;

  /** Classes for $50 each, paid together: what has gone back of them in the end, and what each says. Of the `first` something else became. */
  async function cancelled({ given, share, count = 1, first, weather = 'fine' }: Cancelled) {
    const payment = await paid(count * 5000, await business.signIn(anna));
    const ids = Array.from({ length: count }, (_, i) => `${payment}-${i}`);
    // Counted from the present clock, which a case moves on by three days, so the class is still
    // ahead when its case ends.
    const startTime = new Date(clock.now().getTime() + 9 * 24 * 60 * 60 * 1000);
    const bookable = { autoRefundOnUserCancelPercentage: share, allowUserCancel: true };
    const sale = { paid: true, paymentMethod: 'stripe', paymentIntentId: payment, paymentAmount: 50, bookableItem: { price: 50 } };
    const booking = { uid: anna.uid, startTime, endTime: startTime, bookable, ...sale };
    await documents.write(
      ids.flatMap((id, i) => {
        // Staff have cancelled this one without any refund, so it is written as cancelled from the
        // start and not cancelled again below.
        const its = { ...booking, status: first === 'cancelled by staff' && !i ? 'cancelled' : 'confirmed' };
        // A booking is kept twice, once for the studio and once under its member, and both copies
        // have to start out alike.
        return [put(`bookings/${id}`, its), put(`users/${anna.uid}/bookings/${id}`, its)];
      }),
    );
    // Cancels as Anna through her own connection instead of writing to `documents` directly, so it
    // counts as a member's cancellation with her share to go back.
    const own = business.connect(await business.signIn(anna)).business;
    const cancel = (id: string) => own.doc(`bookings/${id}`).update({ status: 'cancelled', cancelledBy: 'user' });
    // Its own share has to be back before staff give anything, so that their refund comes on top
    // of it.
    if (first === 'cancelled') await cancel(ids[0]!);
    await allDone(business);
    await atService(payment, given * 100);
    // Unless the service is off altogether, only the making of refunds is disturbed: looking them
    // up still works.
    cards.turn(weather, Infinity, weather === 'off' ? undefined : 'POST refunds');
    // All at once, because refunds of the same payment have to count with each other even if none
    // has finished yet.
    await Promise.all(ids.slice(first ? 1 : 0).map(cancel));
    await allDone(business);
    cards.turn('fine');
    await pass(3 * 24 * 60, 12 * 60);
    // In dollars, and with what staff gave at the service. The result is this total, followed by
    // what each booking says.
    const back = refunds().reduce((sum, [of, cents]) => (of === payment ? sum + cents / 100 : sum), 0);
    return [back, ...ids.map((id) => documents.read(`bookings/${id}`)!['refundedAmount'])];
  }

  // With $10 given and a share of 50%, $25 are due and only $15 follow. With $40 given, more than
  // the share is back already, so nothing follows and the booking says 40. Where the first was
  // cancelled before, its $25, the $25 from staff and the second's $25 make 75.
  const cases: [Cancelled, number[]][] = [
    [{ given: 25, share: 50 }, [25, 25]],
    [{ given: 10, share: 50 }, [25, 25]],
    [{ given: 40, share: 50 }, [40, 40]],
    [{ given: 10, share: 100 }, [50, 50]],
    [{ given: 25, share: 50, weather: 'off' }, [25, 25]],
    [{ given: 10, share: 50, weather: 'loses answers' }, [25, 25]],
    [{ given: 50, share: 100, count: 2 }, [100, 50, 50]],
    [{ given: 50, share: 100, count: 2, first: 'cancelled by staff' }, [100, 50, 50]],
    // what was for the first isn't taken from the second
    [{ given: 25, share: 50, count: 2, first: 'cancelled' }, [75, 50, 25]],
    [{ given: 20, share: 100, count: 2, first: 'kept' }, [70, 20, 50]],
  ];
  // The cases share one studio, but each has a payment and bookings of its own.
  for (const [one, back] of cases) assert.deepEqual(await cancelled(one), back, JSON.stringify(one));
  assert.deepEqual(matters(), []);
});

/**
 * `given` is in dollars and `share` in percent. `first` makes sense only with a `count` above one,
 * as that booking is left out when the others are cancelled.
 */
interface Cancelled {
  given: number;
  share: number;
  count?: number;
  first?: 'cancelled' | 'cancelled by staff' | 'kept';
  weather?: 'fine' | 'off' | 'loses answers';
}

test('staff who refund a sale hear first what has just gone back at the card service itself, and may do there what waits', async (context) => {
  await using business = await studio(context);
  const { cards, documents, anna, sam, paid, pass, refunds, matters } = business;
  const payment = await paid(2000);
  await documents.write([put('orders/mat', { uid: anna.uid, paid: true, price: 20, paymentType: 'stripe', paymentIntentId: payment })]);
  await atService(payment, 500);
  const refund = async (amount: number, refunded: number) =>
    (await business.call('stripeExpressApp/sales/refund', { kind: 'orders', id: 'mat', uid: anna.uid, amount, refunded }, sam)).status;
  // The first call finds the $5 at the service, writes them on the order and refuses, so staff
  // decide again with the right number. The array is evaluated from left to right, so the order is
  // read after the call.
  assert.deepEqual([await refund(1000, 0), documents.read('orders/mat')!['refundedAmount']], [409, 5]);
  assert.deepEqual([await refund(1000, 5), refunds().length, documents.read('orders/mat')!['refundedAmount']], [200, 2, 15]);

  // Where nobody can tell, it is made all the same
  await atService(payment, 100);
  // Only the question what has gone back of the payment fails. The refund is made without it, so
  // the order says 15 + 1 = 16 and doesn't know yet of the other dollar.
  cards.turn('off', Infinity, 'GET payment_intents');
  assert.deepEqual([await refund(100, 15), refunds().length, documents.read('orders/mat')!['refundedAmount']], [200, 4, 16]);

  cards.turn('off');
  assert.equal(await refund(300, 16), 503);
  cards.turn('fine');
  // Staff do by hand what still waits. 500 + 1000 + 100 + 100 + 300 cents are the whole payment,
  // so the waiting refund has to end without a sixth one.
  await atService(payment, 300);
  await pass(2 * 24 * 60, 12 * 60);
  assert.deepEqual([refunds().length, documents.read('orders/mat')!['refundedAmount'], matters()], [5, 20, []]);
});

test('members hear what staff have given back at the card service itself, unless that was days ago', async (context) => {
  await using business = await studio(context);
  const { cards, documents, anna, paid, pass } = business;
  const bookable = { name: 'Yoga', statusNotifications: [{ status: 'refunded', message: 'back: #refundedAmount#' }] };
  const days = { today: 0, 'weeks ago': 20 };
  for (const [id, ago] of Object.entries(days)) {
    const paymentIntentId = await paid(2000);
    const yoga = { uid: anna.uid, paid: true, paymentMethod: 'stripe', paymentIntentId, paymentAmount: 20, status: 'confirmed' };
    const booking = { ...yoga, bookable, bookableItem: { price: 20 } };
    await documents.write([put(`bookings/${id}`, booking), put(`users/${anna.uid}/bookings/${id}`, booking)]);
    // Different amounts, so the message shows which booking it is about.
    await atService(paymentIntentId, ago ? 500 : 700);
    const refund = cards.all('refunds').at(-1)!;
    // The service counts in seconds. Only this date tells an old refund from a fresh one, as both
    // are found in the same round.
    refund['created'] -= ago * 24 * 60 * 60;
  }
  await pass(2 * 24 * 60, 12 * 60);
  const noted = Object.keys(days).map((id) => documents.read(`users/${anna.uid}/bookings/${id}`)!['refundedAmount']);
  const told = sent(business).flatMap((message) =>
    'text' in message && message.text.startsWith('back') ? [message.text.split('\n')[0]] : [],
  );
  // Both bookings are brought up to date, but only the fresh refund is worth a message.
  assert.deepEqual([noted, told], [[7, 5], ['back: $7']]);
});

test('staff read to which card a refund goes, and soon go on without it where nobody can tell', async (context) => {
  await using business = await studio(context);
  const { cards, documents, anna, sam, paid } = business;
  const byCard = { uid: anna.uid, price: 20, paid: true, paymentType: 'stripe', paymentIntentId: await paid(2000), refundedAmount: 5 };
  // A walk-in's, which staff who aren't managers can't read
  await documents.write([
    put('orders/card', byCard),
    put('ordersArchive/cash', { price: 9, paid: true, paymentType: 'cash', refundedAmount: 4 }),
  ]);
  // Asks for `orders` in both cases, though the cash sale lies in the archive, and without a
  // `uid`, as a walk-in has none.
  const ask = async (id: string, person = sam) =>
    business.call('stripeExpressApp/sales/refunding', { kind: 'orders', id, uid: null }, person);
  assert.deepEqual((await ask('card')).body, { refundedAmount: 5, card: { brand: 'Visa', last4: '4242' } });
  assert.deepEqual((await ask('cash')).body, { refundedAmount: 4, card: null });
  assert.equal((await ask('card', anna)).status, 403);
  // What was refunded comes from the studio's own records, so it is there in any weather. A silent
  // service never answers at all, so the wait for it has to end by itself.
  for (const weather of ['off', 'silent'] as const) {
    cards.turn(weather);
    assert.deepEqual((await ask('card')).body, { refundedAmount: 5, card: null }, weather);
  }
});

test('staff decide about what is refused, and say what they gave back otherwise', async (context) => {
  await using business = await studio(context);
  const { cards, documents, anna, sam, paid, goesBack, pass, refunds, matters, answer } = business;
  const [disputed, waiting, unsold] = [await paid(2000), await paid(2000), await paid(1000)];
  const charge = (payment: string) => cards.all('charges').find(({ payment_intent }) => payment_intent === payment)!;
  charge(disputed)['disputed'] = true;
  await goesBack(disputed, 'bookings/disputed', 2000);
  // A ledger record under an id the card service has never heard of, just as if it belonged to
  // another account.
  await documents.write([put('cardPayments/pi_other', { ...documents.read(`cardPayments/${waiting}`) })]);
  await goesBack('pi_other', 'bookings/other', 1000);
  await pass(1);
  const [first, second] = matters() as [Matter, Matter];
  assert.deepEqual([first, second].map(({ heading, line }) => `${heading}: ${line}`).sort(), [
    '$10 have not gone back to Anna: It was paid into another account of the card service.',
    '$20 have not gone back to Anna: The payment is disputed, so the bank decides about it.',
  ]);
  assert.equal((await answer(first, 'given', anna)).status, 403);
  for (const one of [first, second]) assert.equal((await answer(one, 'given')).status, 200);
  // From here on the bank would let the refund through. It still mustn't be made, because staff
  // have given the money back otherwise.
  charge(disputed)['disputed'] = false;
  await pass(20);
  assert.deepEqual([refunds(), matters(), business.open()], [[], [], []]);

  cards.turn('off');
  await goesBack(waiting, 'bookings/waiting', 2000);
  await documents.write([put('saleCharges/unsold', { paymentIntentId: unsold })]);
  const callOff = async () => business.call('stripe/intents/payment/pos/return', { saleId: 'unsold' }, sam);
  await callOff();
  await allDone(business);
  for (const one of matters()) assert.equal((await answer(one, 'given')).status, 200);
  cards.turn('fine');
  // Calling off the same sale again, now that the service is fine, mustn't start the refund that
  // staff have settled by hand.
  await callOff();
  await pass(120, 10);
  assert.deepEqual([refunds(), matters(), business.open()], [[], [], []], 'it is never made');

  // The service has done it, but nobody has heard of that
  const lost = await paid(2000);
  cards.turn('loses answers', Infinity, 'POST refunds');
  await goesBack(lost, 'bookings/lost', 2000);
  await allDone(business);
  const [third] = matters() as [Matter];
  // Off altogether, so the answer can't be checked against the service and is accepted. The later
  // look finds the refund, and the dashboard says that the money went back twice.
  cards.turn('off');
  assert.equal((await answer(third, 'given')).status, 200);
  cards.turn('fine');
  await pass(20);
  assert.deepEqual(matters().map(({ heading }) => heading), ['$20 went back to Anna by card after all']); // prettier-ignore
  assert.equal((await answer(matters()[0]!, 'seen')).status, 200);
  assert.deepEqual([matters(), business.open(), refunds()], [[], [], [[lost, 2000]]]);

  const told = await paid(700);
  cards.turn('loses answers', Infinity, 'POST refunds');
  await goesBack(told, 'bookings/told', 700);
  await allDone(business);
  // This time the service can be asked when staff answer. It has made the refund, so `answered`
  // records that one and turns the answer down before anybody notes cash as well.
  cards.turn('fine');
  const { status, body } = await answer(matters()[0]!, 'given', sam);
  assert.deepEqual([status, body.message, matters()], [409, 'It has gone back to the card meanwhile.', []]);
});

test('a member cancels while staff refund the same booking: the money goes back once', async (context) => {
  await using business = await studio(context);
  const { cards, clock, documents, anna, sam, paid, pass, refunds, matters } = business;
  const startTime = new Date(clock.now().getTime() + 3 * 24 * 60 * 60 * 1000);
  const bookable = { autoRefundOnUserCancelPercentage: 100, allowUserCancel: true };

  /** Staff refund so much of $20. Gives what the booking says, and what went back. */
  async function both(id: string, amount: number, isRefused: boolean) {
    // Three times the price of the booking, so the payment would have room for a second refund and
    // a double one would show.
    const payment = await paid(6000);
    const sale = { paid: true, paymentMethod: 'stripe', paymentIntentId: payment, paymentAmount: 20, bookableItem: { price: 20 } };
    const booking = { uid: anna.uid, status: 'confirmed', startTime, endTime: startTime, bookable, ...sale };
    await documents.write([put(`bookings/${id}`, booking), put(`users/${anna.uid}/bookings/${id}`, booking)]);
    // The refund of staff has to stay open while the member cancels, so that two claims to the
    // same money meet.
    cards.turn('off');
    const body = { kind: 'bookings', id, uid: anna.uid, amount, refunded: 0 };
    assert.equal((await business.call('stripeExpressApp/sales/refund', body, sam)).status, 503);
    const own = business.connect(anna).business;
    await own.doc(`bookings/${id}`).update({ status: 'cancelled', cancelledBy: 'user' });
    const charge = cards.all('charges').find(({ payment_intent }) => payment_intent === payment)!;
    if (isRefused) charge['disputed'] = true;
    cards.turn('fine');
    await pass(12);
    return [documents.read(`bookings/${id}`)!['refundedAmount'], refunds().flatMap(([of, cents]) => (of === payment ? [cents] : []))];
  }

  assert.deepEqual(await both('all', 2000, false), [20, [2000]]);
  // Staff's $5 go back first, then the $15 by which the cancellation's $20 are more.
  assert.deepEqual(await both('part', 500, false), [20, [500, 1500]]);
  assert.deepEqual(matters(), []);
  // The booking says $20 though no card got anything: the refund of staff is refused, the
  // cancellation still promises the money, and the dashboard asks staff about it.
  assert.deepEqual(await both('refused', 2000, true), [20, []]);
  assert.deepEqual(matters().map(({ heading }) => heading), ['$20 have not gone back to Anna']); // prettier-ignore
});

test('what a bank sends back days later stands on the dashboard once, and goes to the card again when staff say so', async (context) => {
  await using business = await studio(context);
  const { cards, paid, goesBack, pass, refunds, matters, answer } = business;
  const [payment, other] = [await paid(2000), await paid(900)];
  await goesBack(payment, 'bookings/one', 2000);
  await goesBack(other, 'bookings/two', 900);
  await allDone(business);
  await pass(3 * 24 * 60, 24 * 60);
  // The refunds had succeeded and their records were gone, so this can only be noticed by looking
  // at the service again.
  for (const { id } of cards.all('refunds')) cards.sendBack(id);
  await pass(2 * 24 * 60, 24 * 60);
  const found = matters();
  assert.deepEqual(found.map(({ heading }) => heading).sort(), ['$20 have not gone back to Anna', '$9 have not gone back to Anna']); // prettier-ignore
  const sam = await business.member('staff');
  for (const one of found) assert.equal((await answer(one, one.heading.startsWith('$9') ? 'given' : 'card', sam)).status, 200);
  await pass(2 * 24 * 60, 24 * 60);
  // The first two refunds are those the bank sent back. Only the $20 are made anew, as the $9 were
  // given otherwise.
  assert.deepEqual([refunds().slice(2), matters(), business.open()], [[[payment, 2000]], [], []]);
});

test('what nobody bought anything for stands on the dashboard if it was paid into another account', async (context) => {
  await using business = await studio(context);
  const { clock, documents, paid, pass, matters } = business;
  await paid(2000);
  // Another account, which doesn't know the payment. The key is changed before the hour is over
  // after which unused money goes back.
  cardService({ secretKey: 'sk_test_other', now: clock.now });
  await documents.write([put(stripeSecretPath, { secretKey: 'sk_test_other' })]);
  await pass(70, 10);
  assert.deepEqual(matters().map(({ heading }) => heading), ['$20 have not gone back to Anna']); // prettier-ignore
});

test('a card service that says nothing holds up only what is asked of it', async (context) => {
  await using business = await studio(context);
  const { cards, clock, documents, jobs, paid, goesBack } = business;
  const payments = await Promise.all(Array.from({ length: 25 }, () => paid(100)));
  cards.turn('silent');
  // More refunds at once than a queue that waits for each answer would get through.
  await Promise.all(payments.map((payment) => goesBack(payment, 'bookings/class', 100)));
  await documents.settled();
  const done = Promise.withResolvers<string>();
  jobs.handle('something else', () => done.resolve('done'));
  await jobs.schedule({ kind: 'something else', key: '', at: clock.now() });
  // This second is real time, not the test clock's. If the hanging refunds held up other jobs,
  // `waits` would win.
  const first = await Promise.race([done.promise, pause(1000, 'waits')]);
  cards.turn('fine');
  // The requests already made would stay unanswered even in good weather, and `allDone` would wait
  // for them.
  cards.hangUp();
  await allDone(business);
  assert.equal(first, 'done');
  assert.equal(business.refunds().length, 25);
});

test('reports learn what a payment was for, however long the card service is off', async (context) => {
  await using business = await studio(context);
  const { cards, documents, paid, pass } = business;
  const payment = await paid(2000);
  cards.turn('off');
  await documents.write([{ type: 'merge', path: `cardPayments/${payment}`, data: { type: 'booking', uses: { 'bookings/one': 2000 } } }]);
  await pass(10);
  cards.turn('fine');
  await pass(10);
  // The note on the charge is tried again until it arrives, though no money moves here.
  assert.deepEqual(cards.all('charges').map(({ metadata }) => metadata), [{ type: 'booking' }]); // prettier-ignore
});

test('refunds that earlier versions have given up are found at the update, and made when staff say so', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'refunds-'));
  context.after(() => rm(dataDir, { recursive: true }));
  // Not `await using`, because it has to be closed by hand before the same folder is opened again.
  const before = await studio(context, dataDir);
  const { cards, clock, documents, anna, paid, goesBack, refunds } = before;
  const [lost, inCash, inPart, made, begun] = [await paid(2000), await paid(900), await paid(2000), await paid(2000), await paid(2000)];
  const earlier = (payment: string, amount: number, key: string) =>
    fetch('https://api.stripe.com/v1/refunds', {
      method: 'POST',
      headers: { authorization: 'Bearer sk_test_good', 'idempotency-key': key },
      body: new URLSearchParams({ payment_intent: payment, amount: String(amount) }).toString(),
    });
  await earlier(inPart, 700, 'by staff');
  // Carries the key made of payment and record, by which this refund is recognised later. So
  // `bookings/made` isn't among those that were lost.
  await earlier(made, 500, `${made}-bookings/made`);
  await earlier(begun, 300, 'begun');
  cards.turn('off');
  await documents.write([{ type: 'merge', path: `cardPayments/${inPart}`, data: { amount: 1300 } }]);
  await Promise.all([
    goesBack(lost, 'bookings/lost', 1500),
    goesBack(inCash, 'bookings/cash', 900),
    goesBack(inPart, 'bookings/part', 400),
    goesBack(made, 'bookings/made', 500),
  ]);
  await allDone(before);
  // As version 6.1 has left it
  const [waiting, matters] = [before.open(), before.matters()];
  // Takes away the jobs and the mark that the search for lost refunds has run, so that the search
  // runs when the folder is opened again.
  before.db.exec("DELETE FROM jobs WHERE kind = 'unfinished refund'; DELETE FROM seeded WHERE name = 'payments:lost refunds'");
  await documents.write([
    ...waiting.map(({ id }) => ({ type: 'delete', path: `cardRefunds/${id}` }) as const),
    ...matters.map(({ id }) => ({ type: 'delete', path: `${mattersPath}/${id}` }) as const),
    put('orders/begun', { uid: anna.uid, price: 20, paid: true, paymentType: 'stripe', paymentIntentId: begun }),
    { type: 'set', path: 'cardRefunds/orders-begun', data: { amount: 300, key: 'begun', begunAt: clock.now() } },
  ]);
  // Data in the older form, with a `body` instead of an `id`. The handler turns it into a refund
  // named after the old key, `begun`, and looks for that at the service before it makes anything.
  const data = { body: { kind: 'orders', id: 'begun', uid: anna.uid, amount: 300 }, paidBy: begun, which: { payment: begun } };
  const at = new Date(clock.now().getTime() + 60_000);
  await before.jobs.schedule({ kind: 'unfinished refund', key: 'cardRefunds/orders-begun', at, data });
  await before[Symbol.asyncDispose]();
  // One for each `goesBack` above, the one already made included, since the service was off and
  // couldn't say so.
  assert.equal(waiting.length, 4);

  cards.turn('fine');
  await using business = await studio(context, dataDir, before);
  await business.pass(70, 10);
  const found = business.matters();
  assert.deepEqual(found.map(({ heading }) => heading).sort(), [
    '$15 have not gone back to Anna',
    '$4 have not gone back to Anna',
    '$9 have not gone back to Anna',
  ]);
  // The refund of 300 cents is found by its old key and only recorded.
  assert.equal(business.documents.read('orders/begun')!['refundedAmount'], 3);
  // These are the three made through `earlier`. The lost ones wait for the answer of staff.
  assert.equal(refunds().length, 3, 'nothing is made by itself');
  for (const one of found) await business.answer(one, one.heading.startsWith('$9') ? 'given' : 'card');
  await business.pass(10);
  assert.deepEqual(refunds().slice(3).sort(), [[lost, 1500], [inPart, 400]].sort()); // prettier-ignore
  assert.deepEqual([business.matters(), business.open()], [[], []]);
});
