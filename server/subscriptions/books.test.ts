/*
 * Checks what is on record about the money of a membership: the tax and price that stay with a
 * payment or subscription, and what its owner reads before ending it. Each test builds a business
 * of its own with `studio`, where Anna has paid for Gold and her subscription is stored at both of
 * its paths. The tests then change the location, the membership or the clock, and compare what is
 * stored and answered with the terms of the sale. Renewals need the clock moved first and the due
 * jobs run after it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { type SubscribableRecord, newSubscription, subscribablesPath } from '#domain/subscriptions';
import { testBusiness } from '../../tests/business.ts';
import { payForPlan, sellGold } from '../../tests/subscription-fixture.ts';
import { runDueJobs } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';
import { invoiceEvents } from '../payments/invoice-events.ts';

const home = `${locationsPath}/${firstLocation}`;

/** Anna pays for "Gold", which is sold at 10 % tax. */
async function studio(more: Partial<SubscribableRecord> = {}) {
  // Whoever calls this has to dispose of the business, which the tests do with `await using`.
  const business = await testBusiness();
  const { documents } = business;
  await documents.write([
    { type: 'merge', path: home, data: { taxRate: 10 } },
    { type: 'merge', path: `${locationsPath}/london`, data: { ...newLocation('UTC'), id: 'london', currency: 'gbp', taxRate: 20 } },
  ]);
  // `more` changes the membership before it is sold, so the record copied into the subscription
  // has it, too.
  const { record, gold, silver } = await sellGold(business, { stripeProductId: 'gold', ...more });
  const anna = await business.member();
  const subscriptionId = await payForPlan(business, anna, gold, new Date(2032, 0));
  const own = { id: 'annas', subscriptionId, customerId: null, planId: gold, location: firstLocation, shippingAddress: null };
  const stored = newSubscription(documents.read(`users/${anna.uid}`) as never, record, own);
  // This writes straight to the documents, at both paths where a subscription is kept, instead of
  // going through the app.
  await documents.write(
    ['subscriptions', `users/${anna.uid}/subscriptions`].map((to) => ({ type: 'set', path: `${to}/annas`, data: stored })),
  );
  const payments = () => documents.query({ collection: 'subscriptionPayments', where: [], order: [{ field: 'date', direction: 'asc' }] });
  // A payment keeps its invoice as the event that reported it, so the id lies two levels down.
  // Anna asks for it herself.
  const invoiceOf = async ({ invoice }: Data) =>
    (await business.call('stripeExpressApp/invoice', { invoiceId: invoice.data.object.id }, await business.signIn(anna))).body;
  return { business, documents, anna, subscriptionId, silver, payments, invoiceOf };
}

test('a membership is taxed where it was sold, and its invoice and the file say what the books say', async () => {
  const { business, documents, payments, invoiceOf } = await studio({ availableAt: null }); // as templates are
  await using _ = business;
  // Gold moves to a place with another currency and 20 % tax after the first payment and before
  // the second.
  await documents.write([{ type: 'merge', path: `${subscribablesPath}/gold`, data: { availableAt: 'london' } }]);
  // A month and a little, so that one renewal falls due.
  business.clock.move({ days: 31 });
  await runDueJobs(business);
  // The tax is contained in the price: 19.50 × 10 / 110 is 1.77. At London's 20 % it would be
  // 3.25.
  const told = { title: 'Gold', soldAt: firstLocation, taxRate: 10, taxIncluded: 1.77 };
  // Two entries, the first payment and the renewal, and both have the tax of the place of sale.
  assert.partialDeepStrictEqual(
    payments(),
    [told, told].map(({ taxRate, taxIncluded }) => ({ taxRate, taxIncluded })),
  );
  for (const payment of payments()) assert.partialDeepStrictEqual(await invoiceOf(payment), told);

  const { data } = (await business.call('stripeExpressApp/charges/getAll', {}, await business.owner())).body;
  const { title, taxRate, taxIncluded } = told;
  assert.partialDeepStrictEqual(data[0].booked, { title, taxRate, taxIncluded });

  // staff may delete what they have seen
  const [, last] = payments();
  await documents.write([{ type: 'delete', path: `subscriptionPayments/${last!['id']}` }]);
  // The payment is gone from its collection, yet its invoice still gives the same title, place and
  // tax.
  assert.partialDeepStrictEqual(await invoiceOf(last!), told);
});

test('who has a membership reads what their card is charged, wherever it is sold by now, and after a change of plan', async () => {
  const { business, documents, anna, subscriptionId, silver } = await studio();
  await using _ = business;
  // Both copies are read each time, so a price that changed in just one of them would show.
  const price = () => ['subscriptions', `users/${anna.uid}/subscriptions`].map((to) => documents.read(`${to}/annas`)!['price']);
  const told = (name: string, amount: number) => Array(2).fill({ name, amount, interval: 'month', currency: 'aud' });
  assert.deepEqual(price(), told('Gold', 19.5));
  const planIds = () => documents.read(`${subscribablesPath}/gold`)!['plans'].map((plan: Data) => plan['stripePlanId']);
  const before = planIds();
  const change = { subscriptionId, newPlanId: silver, oldPlanId: before[0], prorationBehaviour: 'none' };
  assert.equal((await business.call('stripeExpressApp/subscribe/edit', change, await business.owner())).status, 200);
  assert.deepEqual(price(), told('Silver', 9));

  // The new currency makes the membership's plans anew, so the id that Anna pays under is no
  // longer among them. Her price has to stay in "aud" all the same.
  await documents.write([{ type: 'merge', path: home, data: { currency: 'eur' } }]);
  await runDueJobs(business);
  assert.ok(!planIds().includes(silver), 'new members pay in the new currency');
  await documents.write([{ type: 'delete', path: `${subscribablesPath}/gold` }]);
  assert.deepEqual(price(), told('Silver', 9));
  // as those are that were stored before prices were kept
  const { price: _price, ...earlier } = documents.read('subscriptions/annas')!;
  // The price is filled in as the record is stored. By now the membership is deleted and its place
  // sells in "eur", so Silver at 9 in "aud" can come only from what the record and its payments
  // hold.
  await documents.write([{ type: 'set', path: 'subscriptions/earlier', data: { ...earlier, id: 'earlier' } }]);
  assert.deepEqual(documents.read('subscriptions/earlier')!['price'], price()[0]);
});

test('whoever ends a membership reads first what is paid until when, and which classes were free or cheaper with it', async () => {
  const { business, documents, anna } = await studio();
  await using _ = business;
  const what = async (id = 'annas', who = anna) =>
    (await business.call('stripeExpressApp/unsubscribe/cost', { id }, await business.signIn(who))).body.told as string[];
  assert.deepEqual(await what(), ['$19.50 is paid until Thu 7 Feb 2030.', 'Access ends now, and nothing comes back.']);
  // Somebody else who asks about Anna's subscription is told nothing.
  assert.equal(await what('annas', await business.member()), undefined);

  const book = (name: string, day: number, more: Data) => {
    const startTime = new Date(Date.UTC(2030, 0, day, 18));
    // Unless `more` says otherwise, a class has a full price of 20, and a code for the group
    // "gold" takes off all of it.
    const sold = { bookableName: name, bookableItem: { price: 0 }, discountApplied: 20, activeDiscountCode: { onlyGroup: 'gold' } };
    const data = { uid: anna.uid, status: 'confirmed', startTime, location: firstLocation, locationTimezone: 'UTC', ...sold, ...more };
    return { type: 'set' as const, path: `bookings/${name}`, data: { ...data, id: name } };
  };
  // Two of the five count. "over" lies in the past, "off" is cancelled, and "dear" has its
  // discount from another group.
  await documents.write([
    book('pilates', 9, {}),
    book('yoga', 9, { bookableItem: { price: 10 }, discountApplied: 10 }),
    book('over', 6, {}),
    book('off', 9, { status: 'cancelled' }),
    book('dear', 9, { activeDiscountCode: { onlyGroup: 'students' } }),
  ]);
  // The first two lines are about the payment, as above. Then come two headings, each with one
  // class below it.
  const [, , free, pilates, cheaper, yoga] = await what();
  assert.match(free!, /is to be paid from then on/);
  assert.match(cheaper!, /keeps its price. Booked again/);
  // Both show the full price: 0 and 20 for pilates, 10 and 10 for yoga.
  assert.deepEqual([pilates, yoga], ['pilates, Wed 9 Jan, 6:00 PM: $20', 'yoga, Wed 9 Jan, 6:00 PM: $20']);

  // A second active record for the same membership, with no subscription at the card provider.
  // Ending it takes nothing away while "annas" goes on.
  const given = { ...documents.read('subscriptions/annas'), id: 'given', subscriptionId: '' };
  await documents.write([{ type: 'set', path: 'subscriptions/given', data: given }]);
  assert.deepEqual(await what('given'), ['Access stays, since another one gives the same.']);
});

test('a payment that is heard of later has the tax of its own day, whatever an editor has stored since', async () => {
  const { business, documents, subscriptionId, payments } = await studio();
  await using _ = business;
  // The whole location as it was at the start. It is written back below, as by an editor that had
  // been open all the while.
  const opened = documents.read(home)!;
  const charged = business.clock.now();
  business.clock.move({ hours: 5 });
  await documents.write([{ type: 'merge', path: home, data: { taxRate: 15 } }]);
  business.clock.move({ hours: 5 });
  // With this the tax has been 10 from the start, 15 from the fifth hour and 12 from the tenth.
  await documents.write([{ type: 'set', path: home, data: { ...opened, taxRate: 12 } }]);
  const receive = invoiceEvents(business);
  // One charge falls into each stretch: hour 0, hour 6 and hour 11. They are received after all
  // the changes, so the tax at the time of receipt would be 12 for all three.
  const events = [0, 6, 11].map((hours) => {
    const invoice = { id: `in_${hours}`, subscription: subscriptionId, amount_paid: 11500, amount_due: 11500 };
    return {
      id: `evt_${hours}`,
      type: 'invoice.payment_succeeded',
      created: charged.getTime() / 1000 + hours * 3600,
      data: { object: invoice },
    };
  });
  for (const event of events) await receive(event);
  // The payment that `studio` made is in the same collection, so only those of these events are
  // compared.
  assert.deepEqual(
    payments()
      .filter(({ invoice }) => events.some(({ id }) => id === invoice.id))
      .map(({ taxRate }) => taxRate),
    [10, 15, 12],
  );
});
