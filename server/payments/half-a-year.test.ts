/*
 * Plays several months of one business with four members against a simulated card service, and
 * lets something else go wrong in most of them. Time moves only through the test's clock: `pass`
 * moves it and waits for the jobs, `renew` has the service charge and then lets a day go by. The
 * steps build on each other, since the sums at the end count each renewal on the way. At last the
 * service's charges, invoices and subscriptions are compared with the business's own documents.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { type Matter, mattersPath } from '#domain/matters';
import { newLocation } from '#domain/new-location';
import { type SubscribableRecord, subscribablesPath } from '#domain/subscriptions';
import { put } from '../../tests/business.ts';
import { cardStudio } from '../../tests/card-studio.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';

test('over half a year nobody pays twice unnoticed, nobody loses a membership unasked, and all books agree', async (context) => {
  const { clock, service, plans, ask, keys, open, sell, join, joinGym } = await cardStudio(context);
  await using business = await open();
  const { documents } = business;
  const merge = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;
  await sell(business);
  await documents.write([
    merge(`${locationsPath}/${firstLocation}`, { taxRate: 10 }),
    put(`${locationsPath}/london`, { ...newLocation('UTC'), currency: 'gbp', taxRate: 20 }),
    ...['gold', 'gym'].map((id) => merge(`${subscribablesPath}/${id}`, { availableAt: firstLocation })),
  ]);
  // Silver costs 9.00 here, so that the 900 cents of a changed plan stand out among charges of
  // 1950. The service holds amounts as strings, hence the `Number` further down.
  service.one('plans', plans['Silver'])['amount'] = '900';
  await keys(business);
  await allDone(business);
  const people = [await join(business, 'anna'), await join(business, 'ben'), await join(business, 'cara'), await join(business, 'dora')];
  const [anna, ben, cara, dora] = people as [Person, Person, Person, Person];
  // Cara now holds two memberships and is charged for both, until they are merged.
  await joinGym(business, cara);

  // The second, short move reaches jobs that become due within five minutes after the first round.
  const pass = async (days: number) => {
    clock.move({ days });
    await allDone(business);
    clock.move({ minutes: 5 });
    await allDone(business);
  };
  /** All are charged again, and a day later that is known here. */
  const renew = async () => {
    // The service writes “canceled” with one l, the business's own records “cancelled”. Mixing
    // them up would charge ended subscriptions again.
    for (const { id, status } of service.all('subscriptions')) if (status !== 'canceled') service.renew(id);
    await pass(1);
  };
  const call = async (person: Person, path: string, body: Data) => business.call(path, body, await business.signIn(person));
  await pass(1);
  await pass(29);

  // a card expires, and another one comes
  service.refused.set(anna.card, 'expired_card');
  // Anna's card is refused in this round. The new one is added only afterwards, and her six
  // payments at the end show that this month was still paid.
  await renew();
  const chosen = { subscriptionId: anna.subscription, paymentMethodId: service.addCard(anna.customer) };
  assert.deepEqual((await call(anna, 'stripeExpressApp/subscription/card', chosen)).body, { refusal: null });
  await pass(29);

  // a plan changes, and nobody hears of it
  const change = { subscriptionId: ben.subscription, oldPlanId: plans['Gold'], newPlanId: plans['Silver'] };
  // The request is answered with 502, but the later charges of 900 show that the service did
  // change the plan. The renewal is what has to bring the new plan into the stored record.
  service.turn('fails afterwards', 3, 'POST subscriptions');
  assert.equal((await call(ben, 'stripeExpressApp/subscribe/edit', change)).status, 502);
  await renew();
  await pass(29);
  assert.equal(documents.read(`subscriptions/${ben.id}`)!['planId'], plans['Silver']);

  // two memberships become one while the card service can't be reached, and it goes on charging for both
  service.turn('off');
  const [gold, gym] = ['gold', 'gym'].map((id) => documents.read(`${subscribablesPath}/${id}`)) as [SubscribableRecord, SubscribableRecord];
  // The gym's plans move into gold in the same write that deletes the gym, so no state is stored
  // in which they belong to nothing.
  await documents.write([
    put(`${subscribablesPath}/gold`, { ...gold, plans: [...gold.plans!, ...gym.plans!], mergedFrom: 'gym' }),
    { type: 'delete', path: `${subscribablesPath}/gym` },
  ]);
  await allDone(business);
  // `renew` would let a day go by with the service still off. Here all are charged first, then the
  // service comes back, and only then time moves on.
  for (const { id } of service.all('subscriptions')) service.renew(id);
  service.turn('fine');
  await pass(1);
  await pass(29);

  // somebody moves to London, and so does what she pays for: from now on that has new plans there, in pounds
  const { id: stripeProductId } = await ask('products', { name: 'Gold' });
  await documents.write([
    merge(`users/${dora.uid}`, { activeLocation: 'london' }),
    merge(`${subscribablesPath}/gold`, { stripeProductId, availableAt: 'london' }),
  ]);
  await allDone(business);
  // `gold` was read before the merge, so it still holds the plan id from before the move.
  assert.notEqual(documents.read(`${subscribablesPath}/gold`)!['stripePlanId'], gold.stripePlanId);
  await renew();
  await pass(29);

  // staff say that one has ended at the card service, and it hasn't
  const ended = { status: 'cancelled', cancelledDate: clock.now() };
  // Both copies are changed, the business's and the member's, while the service isn't told. It
  // therefore charges Dora once more in the next round.
  await documents.write([`subscriptions/${dora.id}`, `users/${dora.uid}/subscriptions/${dora.id}`].map((path) => merge(path, ended)));
  await renew();

  const charges = service.all('charges').filter(({ paid }) => paid);
  // One first payment and five renewals make six charges for each membership. Ben pays two at the
  // old price and four at 900. Cara pays 2 × 4 until the merge has reached the service, then 2 for
  // the one that is left, which makes 10.
  assert.deepEqual(
    people.map(({ customer }) => charges.filter((one) => one['customer'] === customer).map(({ amount }) => Number(amount))),
    [Array(6).fill(1950), [1950, 1950, 900, 900, 900, 900], Array(10).fill(1950), Array(6).fill(1950)],
  );
  const matters = documents.query({ collection: mattersPath, where: [], order: [{ field: 'heading', direction: 'asc' }] }) as Matter[];
  // Both were charged for something that the books already called ended: Cara in the month of the
  // merge, Dora in the last round.
  assert.deepEqual(
    matters.map(({ heading }) => heading),
    ['Cara paid for “Gold - Gym” after it had ended', 'Dora paid for “Gold” after it had ended'],
  );
  const activeOnes = (all: Data[]) => all.filter(({ status }) => status === 'active');
  const held = activeOnes(documents.query({ collection: 'subscriptions', where: [], order: [] }));
  // Cara appears once although she had two, and Dora not at all.
  assert.deepEqual(held.map(({ uid }) => uid).sort(), [anna, ben, cara].map(({ uid }) => uid).sort());
  assert.deepEqual(
    activeOnes(service.all('subscriptions')).map(({ id }) => id).sort(), // prettier-ignore
    held.map(({ subscriptionId }) => subscriptionId).sort(),
  );

  // A refused charge leaves a record too, with the status “failed”, and has no paid invoice to
  // match.
  const payments = documents
    .query({ collection: 'subscriptionPayments', where: [], order: [] })
    .filter(({ status }) => status !== 'failed');
  const booked = payments.map(({ invoice, taxRate, taxIncluded }) => {
    const { id, amount_paid: cents } = invoice.data.object;
    return `${id} ${cents} ${taxRate} ${taxIncluded}`;
  });
  const paid = service.all('invoices').filter(({ status }) => status === 'paid');
  assert.equal(paid.length, charges.length);
  // The tax is part of the price: at 10 percent it is an eleventh, so 19.50 holds 1.77 and 9.00
  // holds 0.82. London's 20 percent appears nowhere, as the place that sold the subscription
  // counts and not where gold is offered by now.
  assert.deepEqual(booked.sort(), paid.map(({ id, amount_paid: cents }) => `${id} ${cents} 10 ${cents === 900 ? 0.82 : 1.77}`).sort());
  const shown = await call(dora, 'stripeExpressApp/invoice', { invoiceId: paid.at(-1)!.id });
  assert.partialDeepStrictEqual(shown.body, { title: 'Gold', taxIncluded: 1.77, soldAt: firstLocation });
});

type Person = Awaited<ReturnType<Awaited<ReturnType<typeof cardStudio>>['join']>>;
