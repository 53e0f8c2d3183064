/*
 * Runs a business against a simulated card service and a clock that is moved by hand, and checks
 * that memberships, payments and webhooks here end up in line with what happens there. Each test
 * gets its own studio from `cardStudio`, changes something at the service or in the documents, and
 * lets time pass before it asserts. Moving the clock makes jobs due and `allDone` waits for them,
 * so an assertion between the two could still see the old state. Many changes are made on the
 * service's objects directly, so the app has to find them by asking. Results are read from the
 * documents, from the service and from the dashboard.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type StripeHook, stripeHooks, stripeHooksPath } from '#domain/integrations';
import { type Matter, mattersPath } from '#domain/matters';
import { put } from '../../tests/business.ts';
import { cardService } from '../../tests/card-service.ts';
import { type Open, cardStudio } from '../../tests/card-studio.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import { hasPaid } from './has-paid.ts';

/**
 * Reads both copies of a membership, the one in the collection and the one under its user, because
 * they have to change together. A copy that is gone gives undefined.
 */
const stateOf = ({ documents }: Open, { uid, id }: { uid: string; id: string }) =>
  [`subscriptions/${id}`, `users/${uid}/subscriptions/${id}`].map((path) => documents.read(path)?.['status'] as string);
/**
 * Sorted by heading, so that tests can compare with a fixed list in alphabetical order. Matters of
 * the kind “card payments” are left out, as they would turn up in lists that are about
 * memberships.
 */
const dashboard = ({ documents }: Open) =>
  (documents.query({ collection: mattersPath, where: [], order: [{ field: 'heading', direction: 'asc' }] }) as Matter[]).filter(
    ({ kind }) => kind !== 'card payments',
  );
const headings = (business: Open) => dashboard(business).map(({ heading }) => heading);
/**
 * Answers as the owner and waits for the jobs that follow from it. The pattern has to match a
 * heading that is on the dashboard now, otherwise the destructuring throws.
 */
const answer = async (business: Open, about: RegExp, said: string) => {
  const { id } = dashboard(business).find(({ heading }) => about.test(heading))!;
  assert.equal((await business.call('matters/answer', { id, answer: said }, await business.owner())).status, 200);
  await allDone(business);
};

test('what the first look finds waits for staff, for days; from then on memberships follow by themselves', async (context) => {
  const { clock, service, plans, keys, open, sell, join } = await cardStudio(context);
  await using business = await open();
  const { documents } = business;
  await sell(business);
  const change = (subscription: string, plan: string) =>
    Object.assign(service.one('subscriptions', subscription), {
      items: { data: [{ id: 'si', price: service.one('plans', plans[plan]) }] },
    });
  const end = (subscription: string) => Object.assign(service.one('subscriptions', subscription), { status: 'canceled' });
  const [anna, ben, cara, dora, eve] = [
    await join(business, 'anna'),
    await join(business, 'ben'),
    await join(business, 'cara'),
    await join(business, 'dora'),
    await join(business, 'eve'),
  ];
  // as long as its ending was given up after a minute
  await documents.write([{ type: 'delete', path: `subscriptions/${eve.id}` }]);
  await documents.settled();
  // Without this job nobody ends Eve's subscription, so it is still being paid for when the look
  // comes. It is cancelled after the deletion has settled, as a job that is scheduled later would
  // survive.
  await business.jobs.cancel('subscription without a record', eve.subscription);
  // Clears what has been raised so far, so that the headings below come from the look alone.
  await documents.write(dashboard(business).map(({ id }) => ({ type: 'delete', path: `${mattersPath}/${id}` })));
  for (const { subscription } of [anna, ben]) end(subscription);
  change(cara.subscription, 'Silver');
  clock.move({ hours: 3 });

  // One request fails. A look that couldn't ask about each membership doesn't count as complete,
  // so what the next one finds still goes to staff instead of being followed.
  service.turn('fails', 1);
  await keys(business);
  const found = [
    'Anna no longer pays for “Gold”',
    'Ben no longer pays for “Gold”',
    'Cara pays for “Silver”',
    'Eve pays for a missing membership',
  ];
  // Once a look was complete, new differences are followed. These were found before, stand in
  // `asked` and have to be carried over from day to day without ending anything.
  for (let days = 0; days < 3; days++) {
    await allDone(business);
    clock.move({ days: 1 });
  }
  await allDone(business);
  assert.deepEqual(headings(business), found);
  assert.deepEqual([stateOf(business, anna), stateOf(business, ben)], [['active', 'active'], ['active', 'active']]); // prettier-ignore

  await answer(business, /Anna/, 'follow');
  // This settles the question but keeps Ben's “ended” in `asked`. Later looks find the same
  // difference there, so they neither ask again nor end his record.
  await answer(business, /Ben/, 'stay');
  await answer(business, /Cara/, 'follow');
  // The matter about unrecorded subscriptions has one answer for each of them, and the id of that
  // answer is the id of the subscription.
  await answer(business, /Eve/, eve.subscription);
  assert.equal(service.one('subscriptions', eve.subscription)['status'], 'canceled');
  // Dora had no difference until now, and Cara's was removed from `asked` when it was followed.
  // With the first look complete, both changes are taken over without a question.
  end(dora.subscription);
  change(cara.subscription, 'Gym');
  clock.move({ days: 1 });
  await allDone(business);
  // The service spells it “canceled”, the records “cancelled”. Ben stays active because of his
  // answer, Cara because her plan merely changed.
  assert.deepEqual(
    [anna, ben, cara, dora].map((one) => stateOf(business, one)[1]),
    ['cancelled', 'active', 'active', 'cancelled'],
  );
  // The plan belongs to another subscribable, so the record has to move there as a whole. With the
  // new `planId` alone it would still name the old subscribable.
  assert.partialDeepStrictEqual(documents.read(`subscriptions/${cara.id}`), { planId: plans['Gym'], subscribableId: 'gym' });
  assert.deepEqual(headings(business), []);
});

test('a membership that the card service doesn’t know stays, as with keys of another account, until they are back', async (context) => {
  const { clock, service, keys, open, sell, join } = await cardStudio(context);
  await using business = await open();
  await sell(business);
  await keys(business);
  await allDone(business);
  const [anna, ben, cara] = [await join(business, 'anna'), await join(business, 'ben'), await join(business, 'cara')];
  const dora = await join(business, 'dora');
  // From here on requests reach a second service that has none of the four subscriptions, while
  // `service` is still the first one.
  cardService({ secretKey: 'sk_test_other', now: clock.now });
  // Keeps hold of the second service's mock, so that restoring it later brings back the first
  // service with all its subscriptions.
  const other = globalThis.fetch as typeof fetch & { mock: { restore(): void } };
  await keys(business, 'sk_test_other');
  await allDone(business);
  assert.deepEqual(headings(business), ['Your card service doesn’t know 4 memberships']);
  // The four stay in `asked` as unknown. As nothing about them changes and the question no longer
  // stands, the next looks don't raise it again.
  await answer(business, /know/, 'stay');
  // Whoever goes meanwhile may be charged in the first account
  await business.documents.write([{ type: 'delete', path: `subscriptions/${ben.id}` }]);
  // Three ways to go while the wrong account is connected: the record was deleted, the whole user
  // is deleted, and the member unsubscribes. Each ending has to wait for the first account.
  assert.equal((await business.call('stripeExpressApp/user/delete', { uid: cara.uid }, await business.owner())).status, 200);
  const end = await fetch(`${business.url}/functions/stripeExpressApp/unsubscribe`, {
    method: 'PUT',
    headers: { authorization: `Bearer ${(await business.signIn(dora)).token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ id: dora.id }),
  });
  assert.equal(end.status, 200);
  clock.move({ days: 2 });
  await allDone(business);
  // Dora's record ends at once for her, whatever the service says. Anna did nothing, so she keeps
  // her membership although it is unknown there.
  assert.deepEqual([stateOf(business, anna), stateOf(business, dora)], [['active', 'active'], ['cancelled', 'cancelled']]); // prettier-ignore
  assert.deepEqual(headings(business), [
    'Ben’s membership goes on at the card service',
    'Cara’s membership goes on at the card service',
    'Dora’s membership goes on at the card service',
  ]);

  other.mock.restore();
  await keys(business);
  await allDone(business);
  clock.move({ days: 1 });
  await allDone(business);
  // With the first account back, the endings that waited go through and their matters leave the
  // dashboard by themselves.
  assert.deepEqual([headings(business), stateOf(business, anna)], [[], ['active', 'active']]);
  assert.equal(service.one('subscriptions', dora.subscription)['status'], 'canceled');
});

test('a subscription whose record is deleted ends, however long the card service is off', async (context) => {
  const { clock, service, keys, open, sell, join } = await cardStudio(context);
  let business = await open();
  await sell(business);
  await keys(business);
  await allDone(business);
  const [anna, ben] = [await join(business, 'anna'), await join(business, 'ben')];
  // Copied before the deletion, to be put back later as staff would do.
  const kept = business.documents.read(`subscriptions/${ben.id}`)!;
  service.turn('off');
  await business.documents.write([anna, ben].map(({ id }) => ({ type: 'delete', path: `subscriptions/${id}` })));
  for (let hours = 0; hours < 5; hours++) {
    await allDone(business);
    clock.move({ hours: 1 });
  }
  assert.deepEqual(headings(business), ['Anna’s membership goes on at the card service', 'Ben’s membership goes on at the card service']);
  // The business is closed and opened again while both endings are pending, so they have to
  // outlast a restart.
  await business[Symbol.asyncDispose]();
  business = await open();
  // A variable declared with `await using` can't be assigned again, so the second business gets
  // its own binding to be closed at the end.
  await using _ = business;
  // Ben's record is back before the service answers again. The pending ending has to notice that,
  // or it would cancel a membership that is in use.
  await business.documents.write([put(`subscriptions/${ben.id}`, kept)]);
  service.turn('fine');
  clock.move({ hours: 12 });
  await allDone(business);
  const states = [anna, ben].map(({ subscription }) => service.one('subscriptions', subscription)['status'] as string);
  assert.deepEqual([states, headings(business)], [['canceled', 'active'], []], 'staff have taken back one of them');
});

test('what staff say they have ended at the card service leaves the dashboard, also while it is being asked', async (context) => {
  const { clock, service, keys, open, sell, join } = await cardStudio(context);
  await using business = await open();
  await sell(business);
  await keys(business);
  await allDone(business);
  const anna = await join(business, 'anna');
  service.turn('off');
  await business.documents.write([{ type: 'delete', path: `subscriptions/${anna.id}` }]);
  await allDone(business);
  service.turn('silent');
  clock.move({ minutes: 1 });
  // Waits in real time until the job has sent its request, which now hangs without an answer.
  await pause(50);
  const { id } = dashboard(business)[0]!;
  // Called directly, because `answer` would go on to wait for the job that hangs.
  assert.equal((await business.call('matters/answer', { id, answer: 'done' }, await business.owner())).status, 200);
  // Switched off before the hanging request is cut, so that another try fails, too. A failure that
  // arrives after the answer must not bring the matter back.
  service.turn('off');
  service.hangUp();
  await allDone(business);
  clock.move({ days: 1 });
  await allDone(business);
  assert.deepEqual(headings(business), []);
});

test('without webhooks, payments are recorded each day, and who isn’t paid for any more ends', async (context) => {
  const { clock, service, keys, open, sell, join } = await cardStudio(context);
  await using business = await open();
  await sell(business);
  await keys(business);
  await allDone(business);
  const [anna, ben] = [await join(business, 'anna'), await join(business, 'ben')];
  service.refused.set(ben.card, 'expired_card');
  for (const days of [1, 29]) {
    clock.move({ days });
    await allDone(business);
  }
  // Anna's renewal is paid in the first round. Ben's card is refused in each of the four, which
  // with the payments at joining makes two paid for her, and four failed and one paid for him.
  for (let tries = 0; tries < 4; tries++) {
    if (!tries) service.renew(anna.subscription);
    service.renew(ben.subscription);
    clock.move({ days: 1 });
    await allDone(business);
  }
  // A failed payment is looked into five minutes after it was recorded, so the clock has to go
  // past that.
  clock.move({ hours: 1 });
  await allDone(business);
  const payments = business.documents.query({ collection: 'subscriptionPayments', where: [], order: [] });
  // Sorted, so that the order in which payments were recorded doesn't matter.
  const of = ({ uid }: { uid: string }) =>
    payments.filter((one) => one['uid'] === uid).map(({ status }) => (status === 'failed' ? 'failed' : 'paid')).sort(); // prettier-ignore
  assert.deepEqual([of(anna), of(ben)], [['paid', 'paid'], ['failed', 'failed', 'failed', 'failed', 'paid']]); // prettier-ignore
  assert.deepEqual([stateOf(business, anna), stateOf(business, ben)], [['active', 'active'], ['cancelled', 'cancelled']]); // prettier-ignore
});

test('what staff give back at the card service stands in the payment of the membership, also once that is archived', async (context) => {
  const { clock, service, ask, keys, open, sell, join } = await cardStudio(context);
  await using business = await open();
  const { documents } = business;
  await sell(business);
  await keys(business);
  const [anna, ben] = [await join(business, 'anna'), await join(business, 'ben')];
  clock.move({ days: 1 });
  await allDone(business);
  const payment = ({ uid }: { uid: string }, collection = 'subscriptionPayments') =>
    documents.query({ collection, where: [{ field: 'uid', op: '==', value: uid }], order: [] })[0]!;
  const chargeOf = ({ customer }: { customer: string }) => service.all('charges').find((one) => one['customer'] === customer)!.id;
  const bens = payment(ben);
  // Moves Ben's payment to the archive by hand, so that his refund has to be found there.
  await documents.write([
    { type: 'delete', path: `subscriptionPayments/${bens['id']}` },
    put(`subscriptionPaymentsArchive/${bens['id']}`, bens),
  ]);
  // Asks the service itself, past the app. It counts in cents: 500 becomes 5 in the payment, and
  // Ben's whole charge of 1950 becomes 19.5.
  await ask('refunds', { charge: chargeOf(anna), amount: '500' });
  await ask('refunds', { charge: chargeOf(ben) });
  clock.move({ days: 1 });
  await allDone(business);
  const backOf = () => [payment(anna)['refundedAmount'], payment(ben, 'subscriptionPaymentsArchive')['refundedAmount']];
  assert.deepEqual(backOf(), [5, 19.5]);
  // A payment that was partly given back still counts as paid, one that was given back in full
  // doesn't.
  assert.deepEqual([hasPaid(documents, anna.uid), hasPaid(documents, ben.uid)], [true, false]);
  // Anna's refund fails after all, so the amount in her payment has to go down to 0 again.
  service.sendBack(service.all('refunds')[0]!.id);
  clock.move({ days: 1 });
  await allDone(business);
  assert.deepEqual(backOf(), [0, 19.5]);
});

test('the backend enables webhooks at each new address, once, and leaves others alone', async (context) => {
  const { service, ask, keys, open } = await cardStudio(context);
  const at = (host: string) => service.all('webhook_endpoints').filter(({ url }) => url.startsWith(`https://${host}/`));
  const enable = (host: string, { url }: StripeHook, more = {}) =>
    ask('webhook_endpoints', { url: `https://${host}/functions/stripeExpressApp${url}`, ...more });
  // The block closes this business before the next one opens on the same data.
  {
    await using business = await open();
    await keys(business);
    await allDone(business);
    assert.deepEqual(service.all('webhook_endpoints'), [], 'nobody can call a computer at home');
    for (const hook of stripeHooks) {
      const { secret } = await enable('old.example', hook);
      await business.documents.write([put(`${stripeHooksPath}/${hook.id}`, { ...hook, secret })]);
    }
  }
  const byHand = at('old.example');
  // The backend made this one, and the answer with its secret was lost
  await enable('new.example', stripeHooks[0]!, { 'metadata[by]': 'backend' });
  // The repeated address shows that a restart adds nothing, and the return to the old one that its
  // webhooks are still used. An endpoint whose secret isn't stored here would fail the check, so
  // the one with the lost secret has to be replaced.
  for (const host of ['old.example', 'new.example', 'new.example', 'old.example']) {
    await using business = await open({ publicUrl: `https://${host}` });
    const secrets = business.documents.query({ collection: stripeHooksPath, where: [], order: [] }).map(({ secret }) => secret as string);
    const here = at(host);
    assert.deepEqual([here.length, here.every(({ secret }) => secrets.includes(secret))], [2, true], host);
  }
  assert.deepEqual([at('old.example'), service.all('webhook_endpoints').length], [byHand, 4]);

  cardService({ secretKey: 'sk_test_other' });
  await using business = await open({ publicUrl: 'https://new.example' });
  await keys(business, 'sk_test_other');
  await allDone(business);
  // Two for each of the two addresses, and two more for the second account. The earlier ones are
  // kept.
  assert.equal(business.documents.query({ collection: stripeHooksPath, where: [], order: [] }).length, 6, 'also in another account');
});

test('a membership that the app never stored ends and is refunded within minutes, though the card service failed once', async (context) => {
  const { clock, service, plans, keys, open, sell } = await cardStudio(context);
  await using business = await open();
  await keys(business);
  await sell(business);
  const anna = await business.member();
  await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  const card = service.addCard(business.documents.read(`users/${anna.uid}`)!['stripeCustomerId']);
  const wanted = { uid: anna.uid, paymentMethodId: card, planId: plans['Gold'], subscribableId: 'gold', recordId: 'lost' };
  assert.equal((await business.call('stripe/subscribe', wanted, anna)).status, 200);
  // Only requests for refunds fail, and one of them, so the subscription ends at the first try and
  // the refund has to be tried again.
  service.turn('fails', 1, 'POST refunds');
  clock.move({ minutes: 61 });
  await allDone(business);
  clock.move({ minutes: 5 });
  await allDone(business);
  assert.deepEqual(service.all('subscriptions').map(({ status }) => status), ['canceled']); // prettier-ignore
  assert.deepEqual(service.all('charges').map(({ amount_refunded }) => amount_refunded), [1950]); // prettier-ignore
});

test('staff read once that a membership which was never stored can’t be refunded, and nobody asks for ever', async (context) => {
  const { clock, service, plans, keys, open, sell } = await cardStudio(context);
  await using business = await open();
  await keys(business);
  await sell(business);
  const anna = await business.member();
  await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  const card = service.addCard(business.documents.read(`users/${anna.uid}`)!['stripeCustomerId']);
  const wanted = { uid: anna.uid, paymentMethodId: card, planId: plans['Gold'], subscribableId: 'gold', recordId: 'lost' };
  assert.equal((await business.call('stripe/subscribe', wanted, anna)).status, 200);
  // The service refuses to refund a disputed charge. Unlike the single failure in the test before,
  // trying again wouldn't help, so one request is all that may be sent in three days.
  Object.assign(service.all('charges')[0]!, { disputed: true });
  for (let days = 0; days < 3; days++) {
    clock.move({ days: 1 });
    await allDone(business);
  }
  assert.equal(service.asked.filter(({ method, path }) => method === 'POST' && path === 'refunds').length, 1);
  assert.match(headings(business).join(), /^member\d+@example.com’s payment for a membership has not gone back$/);
  assert.match(dashboard(business)[0]!.line, /the bank decides about it\.$/, 'nobody gives it back twice');
  await answer(business, /has not gone back/, 'done');
  assert.deepEqual(headings(business), []);
});
