/*
 * Plays saved cards whose bank wants to ask the holder first, for subscriptions and for payments
 * at the till, and then what a change of plan or currency leads to. Each test builds its own
 * studio, with a clock that it moves by hand and a played card service whose objects it can read
 * and alter. The holder's answer is played with service.pay, and allDone waits for the jobs once
 * the clock has moved. Amounts are in cents and net of refunds, so the lists of charges show what
 * came in as well as what went back.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { subscribablesPath } from '#domain/subscriptions';
import { TestClock, put, testBusiness } from '../../tests/business.ts';
import { cardService } from '../../tests/card-service.ts';
import { sellGold } from '../../tests/subscription-fixture.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

/** Sells "Gold" and "Silver" with a real card service, where Anna has a card whose bank asks her first, and one that works. */
async function studio() {
  const clock = new TestClock();
  const service = cardService({ now: clock.now });
  const business = await testBusiness({}, clock);
  const { documents } = business;
  await documents.write([
    put(stripePublishablePath, { publishableKey: 'pk_test_good' }),
    put(stripeSecretPath, { secretKey: 'sk_test_good' }),
  ]);
  const { record, gold, silver, planOf } = await sellGold(business);
  const anna = await business.member();
  // The customer id read below is on Anna's record once this call and its jobs are through, so the
  // cards can't be added before it.
  await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  await allDone(business);
  const customer: string = documents.read(`users/${anna.uid}`)!['stripeCustomerId'];
  const [asking, works] = [service.addCard(customer), service.addCard(customer)];
  service.asksFirst.add(asking);
  const subscribe = async (card: string, more: Data = {}, person = anna) => {
    // The subscription is for Anna whoever calls, so staff passed as the person subscribe her and
    // not themselves. What is in more comes last and wins, which is how a test chooses another
    // plan.
    const what = { uid: anna.uid, paymentMethodId: card, planId: gold, subscribableId: 'gold', ...more };
    return business.call('stripe/subscribe', what, person);
  };
  // Writes the record with Anna's own rights, under both of its paths in one batch. The server can
  // refuse it, so a test awaits the commit or expects the rejection.
  const store = (subscriptionId: string) => {
    const own = { id: 'annas', uid: anna.uid, subscriptionId, planId: gold, subscribableId: 'gold', status: 'active' };
    const batch = business.connect(anna).business.batch();
    batch.set('subscriptions/annas', own);
    batch.set(`users/${anna.uid}/subscriptions/annas`, own);
    return batch.commit();
  };
  // Attempts that failed are dropped, but a charge that was given back stays in the list: 1950
  // paid and 1950 refunded reads as [0], not as [].
  const charged = () => service.all('charges').flatMap(({ paid, amount, amount_refunded }) => (paid ? [amount - amount_refunded] : []));
  const states = () => service.all('subscriptions').map(({ status }) => status);
  return Object.assign(business, { service, record, gold, silver, planOf, anna, asking, works, subscribe, store, charged, states });
}

test('a bank asks its card holder before the first payment, and nothing is stored until that has come in', async () => {
  await using business = await studio();
  const { service, anna, asking, subscribe, store, charged, states } = business;
  // Without ownerAnswers the caller can't show a question, so the answer is a plain 402 and no
  // subscription may be left at the card service.
  const old = await subscribe(asking);
  assert.deepEqual([old.status, states()], [402, []], 'an app that was opened before the update');

  // The record id is the one that store writes to, and it stays the same over all three calls,
  // which are expected to lead to one subscription.
  const here = { ownerAnswers: true, recordId: 'annas' };
  const { id, status, openPayment } = (await subscribe(asking, here)).body;
  assert.deepEqual([status, openPayment.amount, openPayment.currency, charged()], ['incomplete', 1950, 'aud', []]);
  await assert.rejects(store(id), /has not come in yet/);
  assert.equal((await subscribe(asking, here)).body.id, id, 'who comes back answers for the same one');
  service.pay(openPayment.paymentIntent.id, asking);
  // The same call a third time, now that the payment is in: it finds the subscription active and
  // has no payment left to offer.
  const paid = (await subscribe(asking, here)).body;
  assert.deepEqual([paid.id, paid.status, paid.openPayment], [id, 'active', undefined]);
  await store(id);
  assert.deepEqual([charged(), states()], [[1950], ['active']]);
  const open = await business.call('stripeExpressApp/subscription/open', { subscriptionId: id }, anna);
  assert.equal(open.body.openPayment, null);
  const ben = await business.member();
  // Another member may not look at Anna's open payment, even with the right subscription id.
  assert.equal((await business.call('stripeExpressApp/subscription/open', { subscriptionId: id }, ben)).status, 403);
});

test('who leaves the question open pays nothing, and staff can subscribe them with another card meanwhile', async () => {
  await using business = await studio();
  const { asking, works, subscribe, charged, states, clock } = business;
  await subscribe(asking, { ownerAnswers: true });
  // Sam subscribes Anna, not himself. The question that she left open is closed by this, so the
  // first subscription is canceled and only the second one has charged her.
  const bySam = await subscribe(works, { recordId: 'pos' }, await business.member('staff'));
  assert.deepEqual([bySam.body.status, charged(), states()], ['active', [1950], ['canceled', 'active']]);
  // The subscription that Sam made is paid, but this test never stores a record for it. After an
  // hour the 1950 goes back, which leaves 0, and the subscription ends.
  clock.move({ minutes: 61 });
  await allDone(business);
  assert.deepEqual([charged(), states()], [[0], ['canceled', 'canceled']], 'no record ever named it');
  // This one is left unanswered and nobody replaces it, so only the passing of time can close it.
  // It adds a canceled subscription but no charge.
  await subscribe(asking, { ownerAnswers: true });
  clock.move({ minutes: 61 });
  await allDone(business);
  assert.deepEqual([charged(), states()], [[0], ['canceled', 'canceled', 'canceled']]);
});

test('a bank asks its card holder at the till, who pays once, and for what is sold', async () => {
  await using business = await studio();
  const { documents, clock, service, anna, asking, works, charged } = business;
  const sam = await business.member('staff');
  const pay = (more: Data, paymentMethodId = asking) =>
    business.call('stripe/intents/payment/pos', { uid: anna.uid, amount: 3155, paymentMethodId, ...more }, sam);
  const here = { ownerAnswers: true };
  // Opens a question at the till and gives back the id of its payment. Nothing is charged until
  // service.pay is called with that id.
  const asked = async (more: Data) => {
    const { body } = await pay({ ...more, ...here });
    assert.deepEqual([body.status, body.openPayment.amount, body.openPayment.currency], ['requires_action', 3155, 'aud']);
    return body.id as string;
  };
  // Zero minutes is a fair argument: the clock stands still and only the jobs that are already
  // waiting get done.
  const later = async (minutes: number) => {
    clock.move({ minutes });
    await allDone(business);
    return charged();
  };
  assert.equal((await pay({ saleId: 'mug' })).status, 402, 'an app that was opened before the update');

  const left = await asked({ saleId: 'mug' });
  // Saying that it was answered while nothing is paid ends the question. The payment is canceled,
  // so the next try for the same sale opens a new one.
  assert.equal((await pay({ saleId: 'mug', answered: true })).status, 402);
  assert.deepEqual([service.one('payment_intents', left)['status'], charged()], ['canceled', []], 'nobody answers it any more');
  const paymentIntentId = await asked({ saleId: 'mug' });
  service.pay(paymentIntentId, asking);
  // Once it is paid, both ways of asking again return the payment that came in. A till that lost
  // the first answer can repeat its call without charging twice.
  const again = [await pay({ saleId: 'mug', answered: true }), await pay({ saleId: 'mug', ...here })];
  assert.deepEqual(again.map(({ body }) => body.id), [paymentIntentId, paymentIntentId]); // prettier-ignore
  await documents.write([put('orders/mug', { uid: anna.uid, price: 31.55, paymentIntentId })]);
  // This sale is paid but no order is ever written for it, unlike the mug, whose order names its
  // payment. That is why only this one reads 0 after 61 minutes.
  service.pay(await asked({ saleId: 'lost' }), asking);
  const open = await asked({ saleId: 'emptied' });
  // Emptying the till closes the open payment at once, without waiting for the hour.
  await business.call('stripe/intents/payment/pos/return', { saleId: 'emptied' }, sam);
  assert.deepEqual(await later(0), [3155, 3155]);
  assert.equal(service.one('payment_intents', open)['status'], 'canceled');
  assert.deepEqual(await later(61), [3155, 0], 'nothing came of the second one');

  // The price is in whole units here and in cents in the call: 31.55 is the 3155 that pay sends.
  const book = (id: string) => put(`bookings/${id}`, { uid: anna.uid, status: 'confirmed', paid: false, bookableItem: { price: 31.55 } });
  await documents.write(['lost', 'cash', 'other'].map(book));
  const paid = await asked({ bookingId: 'lost' });
  service.pay(paid, asking);
  service.pay(await asked({ bookingId: 'cash' }), asking);
  // The card payment came in, but the booking was then paid in cash, so the card payment has to go
  // back.
  await documents.write([{ type: 'merge', path: 'bookings/cash', data: { paid: true, paymentMethod: 'cash' } }]);
  assert.deepEqual(await later(16), [3155, 0, 3155, 0]);
  // The till never called again for this booking. The jobs alone found the payment and recorded
  // it.
  assert.partialDeepStrictEqual(documents.read('bookings/lost'), { paid: true, paymentMethod: 'stripe', paymentIntentId: paid });
  await asked({ bookingId: 'other' });
  // The first question for this booking is still open when the other card pays. Only one more 3155
  // may appear, and it is still there two hours later.
  assert.equal((await pay({ bookingId: 'other', ...here }, works)).body.status, 'succeeded', 'another card is quicker');
  assert.deepEqual(await later(120), [3155, 0, 3155, 0, 3155]);
});

test('a subscription whose first payment never came holds on to no card and no currency', async () => {
  await using business = await studio();
  const { documents, service, anna, record, planOf, asking, works, subscribe } = business;
  const { id } = (await subscribe(asking, { ownerAnswers: true })).body;
  // Sets the state at the card service directly, as if the time for the first payment had run out
  // there.
  service.one('subscriptions', id)['status'] = 'incomplete_expired';
  assert.equal((await business.call('stripe/methods/remove', { paymentMethodId: asking }, anna)).status, 200);
  const pounds = await planOf('London', 10);
  Object.assign(service.one('plans', pounds.stripePlanId), { currency: 'gbp' });
  await documents.write([put(`${subscribablesPath}/london`, { ...record, title: 'London', plans: [pounds] })]);
  // The expired subscription was in AUD and this plan is in GBP. It passes because nothing was
  // paid for the first one; with a paid one the same change gives 409 in the last test.
  assert.equal((await subscribe(works, { planId: pounds.stripePlanId, subscribableId: 'london' })).status, 200);
});

test('a change of plan costs what was read before, and a refused card changes nothing', async () => {
  await using business = await studio();
  const { documents, service, record, gold, silver, planOf, anna, works, subscribe, store, charged, clock } = business;
  const yearly = { ...(await planOf('Yearly', 200)), interval: 'year' };
  // The interval is kept twice, in the studio's plan and at the card service, and both have to say
  // the same.
  Object.assign(service.one('plans', yearly.stripePlanId), { interval: 'year' });
  // Of these plans only this one is given always_invoice here, so its difference in price is due
  // at once.
  const dear = { ...(await planOf('Dear', 50)), prorationBehaviour: 'always_invoice' };
  const plans = [...record.plans!, yearly, dear].map((plan) => ({ ...plan, allowUserChange: true }));
  await documents.write([{ type: 'merge', path: `${subscribablesPath}/gold`, data: { plans } }]);
  const { id: subscriptionId } = (await subscribe(works)).body;
  await store(subscriptionId);

  const ask = (path: string, newPlanId: string, more: Data = {}) =>
    business.call(`stripeExpressApp/subscribe/${path}`, { subscriptionId, newPlanId, oldPlanId: gold, ...more }, anna);
  const costs = [silver, yearly.stripePlanId, dear.stripePlanId].map(async (plan) => (await ask('cost', plan)).body.amount);
  // Silver costs nothing now. The yearly plan costs its full 200.00, and Dear costs 50.00 less the
  // 19.50 already paid for Gold, which is 3050.
  assert.deepEqual(await Promise.all(costs), [0, 20000, 3050]);

  // The date belongs to the price that was read and goes back with the edit, so that the member
  // pays what they saw.
  const { date } = (await ask('cost', dear.stripePlanId)).body;
  service.refused.set(works, 'insufficient_funds');
  assert.equal((await ask('edit', dear.stripePlanId, { date })).status, 402);
  assert.deepEqual([documents.read('subscriptions/annas')!['planId'], charged()], [gold, [1950]]);
  service.refused.clear();
  clock.move({ minutes: 16 });
  assert.equal((await ask('edit', dear.stripePlanId, { date })).status, 409, 'it was read too long ago');
  // The date counts in seconds. The clock has moved 16 minutes, so with 15 added the price is one
  // minute old and is taken.
  assert.equal((await ask('edit', dear.stripePlanId, { date: date + 15 * 60 })).status, 200);
  assert.deepEqual([documents.read('subscriptions/annas')!['planId'], charged()], [dear.stripePlanId, [1950, 3050]]);
});

test('who pays in one currency reads that another one is impossible, before anything is charged', async () => {
  await using business = await studio();
  const { documents, record, planOf, works, subscribe, store, charged, service } = business;
  await store((await subscribe(works)).body.id);
  const pounds = await planOf('London', 10);
  Object.assign(service.one('plans', pounds.stripePlanId), { currency: 'gbp' });
  await documents.write([put(`${subscribablesPath}/london`, { ...record, title: 'London', plans: [pounds] })]);
  const { status, body } = await subscribe(works, { planId: pounds.stripePlanId, subscribableId: 'london' });
  // The only charge is still the 1950 for Gold, so the refusal came before any money moved.
  assert.deepEqual([status, charged()], [409, [1950]]);
  assert.match(body.message, /paid in GBP, and you already have a subscription in AUD/);
});
