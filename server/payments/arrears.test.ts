/*
 * Plays memberships whose card is refused, day by day, and checks what members are told, when a
 * membership ends and which cards can be removed. Most tests start from a studio with a simulated
 * card service, where Anna pays for "Gold": they have her card refused, renew her subscription and
 * let days pass so that the jobs run. Then they compare the records here with the state at the
 * service. The last test plays the same in the test mode, without that service.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { checkoutSettingsPath } from '#domain/checkout';
import { copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import { mattersPath } from '#domain/matters';
import { newStatusStep } from '#domain/status-steps';
import { type SubscriptionRecord, newSubscription, subscriptionSettingsPath } from '#domain/subscriptions';
import { put, testBusiness } from '../../tests/business.ts';
import { type Open, cardStudio } from '../../tests/card-studio.ts';
import { payForPlan, sellGold } from '../../tests/subscription-fixture.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';

interface Held {
  id: string;
  uid: string;
}

/**
 * A membership is kept twice, for the business and under its member. Each reading also checks that
 * both copies agree on status and arrears, so a change that reaches just one of them fails here.
 */
const recordOf = ({ documents }: Open, { id, uid }: Held) => {
  const [record, own] = [`subscriptions/${id}`, `users/${uid}/subscriptions/${id}`].map((path) => documents.read(path));
  assert.deepEqual([own!['status'], own!['unpaid']], [record!['status'], record!['unpaid']]);
  return record as SubscriptionRecord;
};
/** What this member has been told, without how the mail begins and ends. */
const toldTo = (business: Open, { email }: { email: string }) =>
  sent(business).flatMap((message) => (message.to === email ? [message.text.split('\n')[0]!] : []));

/** A studio where Anna pays for "Gold", and the card service says each day what it has charged. */
async function goldAtCardService(context: Parameters<typeof cardStudio>[0]) {
  const studio = await cardStudio(context);
  const { clock, keys, open, sell, join } = studio;
  const business = await open();
  await sell(business);
  await keys(business);
  await allDone(business);
  // Jobs run twice a day: the second round, five minutes later, also gets what the first one has
  // put off for a short while.
  const pass = async (days: number) => {
    for (let day = 0; day < days; day++) {
      clock.move({ days: 1 });
      await allDone(business);
      clock.move({ minutes: 5 });
      await allDone(business);
    }
  };
  return { ...studio, business, anna: await join(business, 'anna'), pass };
}

test('a card expires: its owner hears so once, another one pays at once and from then on, and the old one can go', async (context) => {
  const { business, anna, service, pass } = await goldAtCardService(context);
  // Closes the business when the test ends, also if an assertion fails.
  await using _ = business;
  const call = async (path: string, body: Data) => business.call(path, body, await business.signIn(anna));
  const choose = (paymentMethodId: string) =>
    call('stripeExpressApp/subscription/card', { subscriptionId: anna.subscription, paymentMethodId });
  const remove = (paymentMethodId: string) => call('stripe/methods/remove', { paymentMethodId });

  service.refused.set(anna.card, 'expired_card');
  // Two refusals, but one message: members are told when `unpaid` appears on a record that had
  // none, and the second try finds it there already.
  for (let tries = 0; tries < 2; tries++) {
    service.renew(anna.subscription);
    await pass(1);
  }
  assert.equal(recordOf(business, anna).unpaid?.amount, 19.5);
  const told = toldTo(business, anna);
  assert.equal(told.length, 1);
  assert.match(told[0]!, /could not pay \$19.50 for “Gold”.*tried again on/);

  const [other, asking] = [service.addCard(anna.customer), service.addCard(anna.customer)];
  service.asksFirst.add(asking);
  const open = await call('stripeExpressApp/subscription/open', { subscriptionId: anna.subscription });
  // The card service counts in cents, the record in whole units: 1950 here is the 19.5 above.
  assert.partialDeepStrictEqual(open.body, { card: anna.card, openPayment: { amount: 1950 } });
  assert.equal((await remove(anna.card)).status, 409, 'it still pays');

  // This card needs its owner's consent first, so choosing it leaves the payment open instead of
  // settling it.
  const asked = await choose(asking);
  assert.partialDeepStrictEqual(asked.body, { openPayment: { amount: 1950 } }, 'its owner can answer the bank');
  // An answer of the card service gets lost while the invoice is being paid. Choosing the same
  // card again has to end well without a second charge, which the list of paid charges shows
  // below.
  service.turn('loses answers', 1, 'POST invoices');
  assert.deepEqual((await choose(other)).body, { refusal: null });
  assert.deepEqual((await choose(other)).body, { refusal: null });
  assert.equal(recordOf(business, anna).unpaid, null);
  // The cards of the charges that went through, oldest first. The first entry is the payment from
  // before the card was refused.
  const paid = () => service.all('charges').filter(({ status }) => status === 'succeeded').map(({ payment_method }) => payment_method); // prettier-ignore
  assert.deepEqual(paid(), [anna.card, other]);
  await pass(28);
  // The next renewal is charged to the new card, so the choice holds for more than the open
  // invoice.
  service.renew(anna.subscription);
  await pass(1);
  assert.deepEqual(paid(), [anna.card, other, other]);

  // The two cards have changed places: the old one pays for nothing now, and the new one can't be
  // removed.
  assert.equal((await remove(anna.card)).status, 200);
  assert.equal((await remove(other)).status, 409);
  const stranger = await business.member();
  const theirs = { subscriptionId: anna.subscription, paymentMethodId: other };
  assert.equal((await business.call('stripeExpressApp/subscription/card', theirs, stranger)).status, 403);
  await business.call('stripe/methods/remove', { paymentMethodId: other }, stranger);
  // In the order in which the cards were added: the first was removed by its owner, while the
  // other two still belong to her, although a stranger has tried to remove one.
  assert.deepEqual(service.all('payment_methods').map(({ customer }) => !!customer), [false, true, true]); // prettier-ignore
  assert.equal(toldTo(business, anna).length, 1);
});

// The card service can leave a subscription in any of these states after its last try; the result
// here must be the same.
for (const left of ['canceled', 'unpaid', 'past_due'] as const) {
  test(`after the last try a membership ends there and here, also where the card service leaves it ${left}`, async (context) => {
    const { business, anna, service, join, pass } = await goldAtCardService(context);
    await using _ = business;
    const ben = await join(business, 'ben');
    // The "unpaid" round checks two more things: words of staff replace the usual message, and a
    // membership that staff have paused, Ben's, isn't touched by refusals.
    const staffStep = { ...newStatusStep(), name: 'failed', notify: true, notificationMessage: 'Please see us at the desk.' };
    if (left === 'unpaid')
      await business.documents.write([
        { type: 'merge', path: subscriptionSettingsPath, data: { subscriptionPaymentStatus: [staffStep] } },
        { type: 'update', path: `subscriptions/${ben.id}`, changes: [['manualPause', true]] },
      ]);
    service.leaves(left);
    for (const { card } of [anna, ben]) service.refused.set(card, 'expired_card');
    for (let tries = 0; tries < 4; tries++) {
      service.renew(anna.subscription);
      if (left === 'unpaid') service.renew(ben.subscription);
      await pass(1);
    }
    // Where the subscription is left open, arrears that are already known end one day after the
    // last try, so two days are enough.
    await pass(2);
    // Also where the service had left it "unpaid" or "past_due", as the business ends it there
    // itself.
    assert.equal(service.one('subscriptions', anna.subscription)['status'], 'canceled');
    assert.equal(recordOf(business, anna).status, 'cancelled');
    const [first, ...later] = toldTo(business, anna);
    assert.match(first!, left === 'unpaid' ? /see us at the desk/ : /could not pay/);
    assert.deepEqual(later, ['“Gold” has ended, as it could not be paid. You can subscribe again here.']);
    // In the "unpaid" round Ben's card was refused as often as Anna's, but he is paused: he hears
    // nothing and stays active. In the other rounds he isn't renewed.
    assert.deepEqual([recordOf(business, ben).status, toldTo(business, ben)], ['active', []]);
  });
}

test('who was refused for the last time before anybody told them has a week to pay', async (context) => {
  const { business, anna, ask, service, join, pass } = await goldAtCardService(context);
  await using _ = business;
  const ben = await join(business, 'ben');
  service.leaves('unpaid');
  for (const { subscription, card } of [anna, ben]) {
    service.refused.set(card, 'expired_card');
    // No time passes between the tries, so no job notes a refusal before the last one. With no
    // arrears known yet, the member gets 7 days instead of 1.
    for (let tries = 0; tries < 4; tries++) service.renew(subscription);
    service.one('invoices', service.one('subscriptions', subscription)['latest_invoice'])['status'] = 'draft';
  }
  // Still within the week, so both are active and Ben can pay with another card.
  await pass(6);
  assert.match(toldTo(business, anna)[0]!, /It ends on .* if it isn’t paid by then/);
  const asBen = await business.signIn(ben);
  const chosen = { subscriptionId: ben.subscription, paymentMethodId: service.addCard(ben.customer) };
  assert.deepEqual((await business.call('stripeExpressApp/subscription/card', chosen, asBen)).body, { refusal: null });
  await pass(3);
  // Nine days have passed: Anna's week is over, and Ben paid during his. She was told of the
  // refusal and of the end, he of the refusal alone.
  assert.deepEqual([anna, ben].map((one) => recordOf(business, one).status), ['cancelled', 'active']); // prettier-ignore
  assert.deepEqual([anna, ben].map((one) => toldTo(business, one).length), [2, 1]); // prettier-ignore

  // Her payment sheet has stood open all the time
  const { latest_invoice: invoice } = service.one('subscriptions', anna.subscription);
  const { payment_intent } = service.all('invoice_payments').find((one) => one['invoice'] === invoice)!['payment'];
  service.pay(payment_intent);
  // The membership is ended at the service as well, so the money has come in for something that is
  // over.
  service.one('subscriptions', anna.subscription)['status'] = 'canceled';
  await pass(1);
  const matters = () => business.documents.query({ collection: mattersPath, where: [], order: [] }).map(({ heading }) => heading as string);
  assert.deepEqual(matters(), ['Anna paid for “Gold” after it had ended']);
  // Once the refund covers what was paid, the matter settles itself and leaves the list.
  await ask('refunds', { payment_intent });
  await pass(1);
  assert.deepEqual(matters(), [], 'staff have given it back');
});

test('the test mode plays it, too: a card expires, its owner chooses another one, and the last card stays while something unpaid counts on it', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  const { record, gold } = await sellGold(business);
  const anna = await business.member();
  const subscriptionId = await payForPlan(business, anna, gold, clock.now());
  const own = { id: 'of-anna', subscriptionId, customerId: null, planId: gold, location: null, shippingAddress: null };
  // The membership is written directly, in both places where `recordOf` looks for it.
  const { business: path, member } = copiesOf('subscriptions', newSubscription(anna, record, own));
  await documents.write([path, member!].map((copy) => put(copy, newSubscription(anna, record, own))));
  const held = { ...anna, id: 'of-anna' };
  // 31 days take the clock past the next payment, and the five minutes let the jobs that follow
  // run.
  for (const move of [{ days: 31 }, { minutes: 5 }]) {
    clock.move(move);
    await allDone(business);
  }
  assert.equal(recordOf(business, held).unpaid?.amount, 19.5);
  assert.equal(toldTo(business, anna).length, 1);

  const again = await business.signIn(anna);
  // An amount of 0 saves a card without charging it, hence the setup intent in the answer.
  const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, again);
  const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
  await business.call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card });
  const open = (await business.call('stripeExpressApp/subscription/open', { subscriptionId }, again)).body;
  // The newest card comes first; the check below confirms that the second one is still paying.
  const [next, old] = open.cards.map(({ id }: Data) => id as string);
  assert.equal(open.card, old);
  const chosen = await business.call('stripeExpressApp/subscription/card', { subscriptionId, paymentMethodId: next }, again);
  assert.deepEqual(chosen.body, { refusal: null });
  assert.equal(recordOf(business, held).unpaid, null);
  assert.equal((await business.call('stripe/methods/remove', { paymentMethodId: old }, again)).status, 200);

  // From here on an unpaid order is what holds the last card, once the membership is gone.
  await documents.write([
    { type: 'merge', path: checkoutSettingsPath, data: { reqCardOnAccountForSend: true } },
    put('orders/unpaid', { uid: anna.uid, paid: false, price: 5 }),
  ]);
  // her membership has ended at the card service
  await documents.write([{ type: 'delete', path }]);
  await allDone(business);
  const last = () => business.call('stripe/methods/remove', { paymentMethodId: next }, again);
  const hasCard = () => documents.read(`users/${anna.uid}/cards/saved`)!['some'] as boolean;
  // Refused while the order is unpaid, and the member's record still says that there is a card.
  // After the order is paid, the same call succeeds and the record follows.
  assert.deepEqual([(await last()).status, hasCard()], [409, true]);
  await documents.write([{ type: 'update', path: 'orders/unpaid', changes: [['paid', true]] }]);
  assert.deepEqual([(await last()).status, hasCard()], [200, false]);
});
