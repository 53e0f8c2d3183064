/*
 * Checks what happens to subscribables, subscriptions, webhooks and waiting messages when keys of
 * the card provider are entered or a currency changes. Each test starts a business of its own and
 * plays the provider where real keys are needed, so no test depends on another. The first one is a
 * single long story: ids such as `plans_3`, the webhook `new` and the counts of requests come from
 * earlier steps, so its order matters. Some effects come with the write itself and are checked at
 * once; others come from jobs or reactions, and have to be waited for first.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { autoprocessorsPath, newAutoprocessor, newProcessTemplate } from '#domain/automations';
import type { Data } from '#domain/documents';
import { stripeHooks, stripeHooksPath, stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { secretIsSet } from '#domain/secrets';
import { newSubscription } from '#domain/subscriptions';
import { setCopies } from '../../app/core/update-copies.ts';
import { type Person, put, testBusiness } from '../../tests/business.ts';
import { following, listeners } from '../../tests/lifecycles/following.ts';
import { invoiceEvent, playCardService } from '../../tests/outside-services.ts';
import { payForPlan, sellGold } from '../../tests/subscription-fixture.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';

const gold = 'subscribables/subscribables/subscribables/gold';
const functions = 'stripeExpressApp';

/**
 * Looks up to 500 times, 10 ms apart, so for about five seconds. It gives up silently: the
 * assertion after it has to tell what is missing.
 */
async function until(look: () => unknown) {
  for (let tries = 0; !look() && tries < 500; tries++) await pause(10);
}

test('the first real keys end the test mode, and signed events become payments, once each', async (context) => {
  // Collects what is logged from here on, because a later check looks for secrets in it. It has to
  // start before any key is entered.
  const said: string[] = [];
  for (const channel of ['log', 'warn', 'error'] as const) {
    context.mock.method(console, channel, (...values: unknown[]) => void said.push(values.map(String).join(' ')));
  }
  const asked = playCardService('sk_test_good');
  await using business = await testBusiness();
  const { documents, clock } = business;
  const [sam, anna] = [await business.member('staff'), await business.member()];
  const asSam = business.connect(sam).business;
  const call = async (path: string, body: Data) => (await business.call(`${functions}/${path}`, body, sam)).body;

  // Product and plans are made before any keys are entered, so their ids belong to test mode and
  // count as gone once there are real ones.
  const product = await call('product/add', { name: 'Gold' });
  // `amount` is in cents here, while the subscribable holds 19.5 for the same price.
  const plan = (amount: number) =>
    call('product/addplan', { productid: product.id, currency: 'aud', interval: 'month', amount, nickname: '' });
  const [simple, silver] = [await plan(1950), await plan(900)];
  const price = { name: 'Gold', interval: 'month', price: 19.5, stripePlanId: simple.id };
  // The first plan has the same `stripePlanId` as the subscribable itself, which must lead to one
  // new plan for both and not to two.
  const plans = [price, { ...price, name: 'Silver', price: 9, stripePlanId: silver.id }];
  const record = {
    id: 'gold',
    title: 'Gold',
    amount: 19.5,
    interval: 'month',
    stripeProductId: product.id,
    stripePlanId: simple.id,
    plans,
  };
  const subscription = { uid: anna.uid, status: 'active', subscriptionId: 'sub_local_test_1', subscribableId: 'gold' };
  // The subscription stands in two places, as its copies do in use, and both have to end. Its
  // `sub_local_test_1` marks it as one of test mode; others would be left alone.
  await documents.write([
    { type: 'set', path: gold, data: record },
    { type: 'set', path: 'subscriptions/old', data: subscription },
    { type: 'set', path: `users/${anna.uid}/subscriptions/old`, data: subscription },
    { type: 'set', path: `${stripeHooksPath}/test`, data: { ...stripeHooks[0], secret: 'test' } },
    { type: 'set', path: 'subscribables/subscribables', data: { subscriptionPaymentStatus: [{ name: 'paid' }] } },
  ]);

  // The secret key has a space before it and a line break after it, while the played provider was
  // started with the bare key.
  await asSam
    .batch()
    .set(stripePublishablePath, { publishableKey: 'pk_test_good' })
    .set(stripeSecretPath, { secretKey: ' sk_test_good\n' })
    .commit();
  // Nothing is waited for here: the guard of the publishable key adds the cancellations to the
  // same write.
  assert.deepEqual(
    [documents.read('subscriptions/old')?.['status'], documents.read(`users/${anna.uid}/subscriptions/old`)?.['status']],
    ['cancelled', 'cancelled'],
  );
  assert.equal(documents.read(`${stripeHooksPath}/test`), null);
  // The new plans come from a job, so this takes a while. Product and plan ids are stored in one
  // write, so once the product has changed, the plans can be checked, too.
  await until(() => documents.read(gold)!['stripeProductId'] === 'products_1');
  assert.partialDeepStrictEqual(documents.read(gold), {
    stripePlanId: 'plans_2',
    plans: [{ stripePlanId: 'plans_2' }, { stripePlanId: 'plans_3', name: 'Silver' }],
  });
  // Three prices are looked at: the subscribable's own, Gold and Silver. Gold is skipped, as its
  // old id has already been replaced, which leaves two plans. 19.5 becomes 1950 cents, and the
  // nickname is put together from name, interval and price.
  assert.deepEqual(
    asked.slice(1).map(({ body }) => [body['product'], body['amount'], body['nickname']]),
    [
      ['products_1', '1950', 'Gold month 19.5'],
      ['products_1', '900', 'Silver month 9'],
    ],
  );

  const before = asked.length;
  const tried = { uid: anna.uid, price: 1, paid: true, paymentType: 'stripe', paymentIntentId: 'pi_local_test_1' };
  await documents.write([put('orders/tried', tried)]);
  await call('sales/refund', { kind: 'orders', id: 'tried', uid: anna.uid, amount: 100, refunded: 0 });
  assert.equal(asked.length, before, 'what was paid in test mode moves no money later');

  const [hook] = stripeHooks;
  const add = (url: string, person = sam) =>
    business.call(`${functions}/webhook/add`, { url, enabled_events: hook!.enabledEvents }, person);
  // Only the path of a known webhook is accepted, and only from staff. The host in the request
  // doesn't count: what the provider gets is built from the business's own address.
  assert.equal((await add(`https://elsewhere.example/${functions}/user/delete`)).status, 400);
  assert.equal((await add(`/${functions}${hook!.url}`, anna)).status, 403);
  const { body } = await add(`https://elsewhere.example/${functions}${hook!.url}`);
  assert.equal(asked.at(-1)!.body['url'], `${business.business.url}/functions/${functions}${hook!.url}`);
  // The events below are signed with this secret, so it has to be stored before the first is sent.
  await asSam.doc(`${stripeHooksPath}/new`).set({ ...hook, secret: body.secret });

  // The invoice names only a customer, so this id is what leads from the event to Anna. Its price
  // `plans_3` is the Silver plan made above, which leads to the subscribable Gold.
  await documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { stripeCustomerId: 'cus_1' } }]);
  const lines = { data: [{ pricing: { price_details: { price: 'plans_3' } } }] };
  const invoice = { customer: 'cus_1', amount_paid: 900, parent: { subscription_details: { subscription: 'sub_1' } }, lines };
  const event = invoiceEvent('evt_1', 'succeeded', invoice, clock.now());
  const send = async (signature: string, payload = event.payload) => {
    const headers = { 'content-type': 'application/json', 'stripe-signature': signature };
    return (await fetch(`${business.url}/functions/${functions}${hook!.url}`, { method: 'POST', headers, body: payload })).status;
  };
  const payments = () => documents.query({ collection: 'subscriptionPayments', where: [], order: [] });
  // A missing signature and one made with another secret are both refused, and leave no payment
  // behind.
  assert.deepEqual([await send(''), await send(event.signedWith('guessed')), payments().length], [400, 400, 0]);
  const signature = event.signedWith(body.secret);
  // The signature is genuine but covers the whole body, so changing 900 to 90 makes it invalid.
  assert.equal(await send(signature, event.payload.replace('900', '90')), 400);
  // The repeat is answered with 200 as well, since the provider would otherwise go on sending it,
  // but there is still one payment.
  assert.deepEqual([await send(signature), await send(signature), payments().length], [200, 200, 1]);
  assert.partialDeepStrictEqual(payments()[0], {
    status: 'paid',
    subscription: { uid: anna.uid, email: anna.email, subscriptionId: 'sub_1' },
    subscribable: { title: 'Gold' },
    invoice: { data: { object: { amount_paid: 900 } } },
  });
  assert.ok(payments()[0]!['location'], 'staff of a location see it');
  // A signature contains the time when it was made. A known event gets 200, as above, so the 400
  // shows that its age is checked before that.
  clock.move({ minutes: 10 });
  assert.equal(await send(signature), 400, 'nobody sends a recorded event again');

  const wanted = { uid: anna.uid, paymentMethodId: 'pm_1', planId: 'plans_2' };
  assert.equal((await business.call('stripe/subscribe', wanted, anna)).status, 200);
  assert.equal(asked.at(-1)!.body['items[0][price]'], 'plans_2', 'what was made in test mode can be subscribed to');

  // Even staff get a placeholder in place of a stored secret. That there are two entries also
  // shows that a single webhook is left.
  const read = [await asSam.doc(stripeSecretPath).get(), ...(await asSam.collection(stripeHooksPath).get())];
  assert.deepEqual(
    read.map((one) => one!['secretKey'] ?? one!['secret']),
    [secretIsSet, secretIsSet],
  );
  assert.doesNotMatch(JSON.stringify([read, said]), /sk_test_good|whsec_/);

  // New keys of the same account change nothing, those of another one make all of it again
  const owner = await business.owner();
  const keys = async (publishableKey: string, secretKey: string) => {
    const { status } = await business.call(`${functions}/keys`, { publishableKey, secretKey, password: owner.password }, owner);
    assert.equal(status, 200);
  };
  const askedBefore = asked.length;
  // The changed publishable key does start the job, but product and plans are still found with the
  // same secret key, so nothing is made again.
  await keys('pk_test_rolled', 'sk_test_good');
  // There is no change to wait for, so the job simply gets some time in which it could do
  // something wrong.
  await pause(200);
  assert.deepEqual([asked.length, documents.read(`${stripeHooksPath}/new`)?.['url']], [askedBefore, hook!.url]);
  // Stands for another account, which knows none of the ids made so far.
  const askedLive = playCardService('sk_live_good');
  await keys('pk_live_good', 'sk_live_good');
  // This time the webhooks don't go with the keys, as those before were real, too. The job removes
  // them when it finds the product missing, just before it makes a new one.
  await until(() => documents.read(`${stripeHooksPath}/new`) === null && askedLive.length === 3);
  assert.deepEqual(
    askedLive.map(({ path, body }) => [path, body['amount']]),
    [
      ['products', undefined],
      ['plans', '1950'],
      ['plans', '900'],
    ],
  );
  assert.equal(documents.read(`${stripeHooksPath}/new`), null, 'staff enable the webhooks of the other account');
});

test('who was only trying hears nothing when the real keys come', async () => {
  playCardService('sk_test_good');
  await using business = await testBusiness();
  const { clock, documents } = business;
  const { gold, record } = await sellGold(business);
  // Reacts to leaving a group, so that messages about the groups a subscription opened are covered
  // as well as those about the subscription.
  const left = newAutoprocessor({
    triggerTypes: ['segment'],
    segmentOperator: 'delete',
    processTemplates: [newProcessTemplate({ type: 'push', title: 'You have left', message: 'Bye', minsFromTrigger: 60 })],
  });
  await documents.write([
    ...listeners([], [['How is it?', 'subscribe', 24 * 60], ['Sorry to see you go', 'unsubscribe', 60]]), // prettier-ignore
    { type: 'set', path: `${autoprocessorsPath}/left`, data: left },
  ]);
  const [anna, ben] = [await business.member(), await business.member()];
  for (const person of [anna, ben]) {
    const { uid } = person;
    const own = { id: `of-${uid}`, subscriptionId: await payForPlan(business, person, gold, new Date(2031, 0)), customerId: null };
    const subscription = newSubscription({ uid }, record, { ...own, planId: gold, location: null, shippingAddress: null });
    const batch = business.connect(person).business.batch();
    setCopies(batch, 'subscriptions', subscription);
    await batch.commit();
  }
  // Reminders are made by reactions that run after the write, so they must have finished before
  // anything is read.
  await documents.settled();
  const waiting = (person: Person) => following(business, person).reminders().map((text) => text.slice(0, -12)); // prettier-ignore
  assert.deepEqual(waiting(anna), ['How is it?']);

  // Ben's ends while test mode still goes on, and so brings the usual messages. Anna's will end
  // through the keys, and must bring none.
  await documents.write([{ type: 'update', path: `subscriptions/of-${ben.uid}`, changes: [['status', 'cancelled']] }]);
  await documents.settled();
  assert.deepEqual(waiting(ben), ['How is it?', 'Sorry to see you go', 'You have left'], 'staff try that, too');

  // Anna's reminder is still far from due after five minutes, so if it is gone below, it was
  // called off and not sent.
  clock.move({ minutes: 5 });
  await documents.write([
    { type: 'set', path: stripeSecretPath, data: { secretKey: 'sk_test_good' } },
    { type: 'set', path: stripePublishablePath, data: { publishableKey: 'pk_test_good' } },
  ]);
  // Also lets the reactions to the cancellation run: only then does an empty list show that no
  // farewell was added.
  await documents.settled();
  assert.equal(documents.read(`subscriptions/of-${anna.uid}`)?.['status'], 'cancelled');
  assert.deepEqual(documents.query({ collection: `users/${anna.uid}/groups`, where: [], order: [] }), []);
  assert.deepEqual(waiting(anna), []);
});

test('plans follow the currency of their location, and who has subscribed goes on as before', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const { gold: first } = await sellGold(business);
  // Without real keys, plans are kept in the table `local_cards`, where their currency can be
  // looked up.
  const planOf = (id: string) =>
    JSON.parse(business.db.prepare('SELECT record FROM local_cards WHERE id = ?').get(id)!['record'] as string);
  const currencyOf = (id: string): string => planOf(id).currency;
  // A subscribable without a product is passed over by the job, so it gets the one that its plan
  // belongs to.
  await documents.write([{ type: 'merge', path: gold, data: { stripeProductId: planOf(first).product } }]);
  const now = () => documents.read(gold)!['stripePlanId'] as string;

  // Another change to the location must leave the plan alone: only a different currency starts the
  // job.
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { taxRate: 20 } }]);
  await allDone(business);
  assert.equal(now(), first);
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { currency: 'gbp' } }]);
  await allDone(business);
  // The old plan isn't changed but replaced, so whoever subscribed to it still pays in `aud`.
  assert.deepEqual([currencyOf(now()), currencyOf(first)], ['gbp', 'aud']);

  // The new location alone starts nothing, as it had no currency before. It is the changed
  // `availableAt` that does, and the `gbp` plan no longer fits.
  await documents.write([
    put(`${locationsPath}/dublin`, { ...newLocation('Europe/Dublin'), currency: 'eur' }),
    { type: 'merge', path: gold, data: { availableAt: 'dublin' } },
  ]);
  await allDone(business);
  assert.equal(currencyOf(now()), 'eur');
});
