import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { subscribablesPath } from '#domain/subscriptions';
import { put, testBusiness } from '../../tests/business.ts';
import { payForPlan, sellGold } from '../../tests/subscription-fixture.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

test('the test mode charges a change of plan as the real provider does, at once or with the next invoice', async () => {
  // "Gold" costs $19.50 a month, and half of January is over
  const cases: [to: string, price: number, interval: string, proration: string, now: number, next: number][] = [
    ['better', 39.5, 'month', 'none', 0, 3950],
    ['better', 39.5, 'month', 'create_prorations', 0, 4950],
    ['better', 39.5, 'month', 'always_invoice', 1000, 3950],
    ['cheaper', 9.5, 'month', 'always_invoice', 0, 450],
    ['for a year', 200, 'year', 'create_prorations', 19025, 20000],
    ['for a year', 200, 'year', 'none', 20000, 20000],
  ];
  for (const [name, price, interval, prorationBehaviour, now, next] of cases) {
    await using business = await testBusiness();
    const { documents, call, clock } = business;
    const { record, gold } = await sellGold(business);
    const staff = await business.owner();
    const { id: productid } = (await call('stripeExpressApp/product/add', { name }, staff)).body;
    const terms = { productid, currency: 'aud', interval, amount: price * 100, nickname: name };
    const { id: stripePlanId } = (await call('stripeExpressApp/product/addplan', terms, staff)).body;
    const plan = { name, price, interval, stripePlanId, prorationBehaviour, allowUserChange: true };
    await documents.write([{ type: 'merge', path: `${subscribablesPath}/gold`, data: { plans: [...record.plans!, plan] } }]);
    const anna = await business.member();
    const subscriptionId = await payForPlan(business, anna, gold, new Date(2040, 0));
    await documents.write([
      put('subscriptions/annas', { uid: anna.uid, subscriptionId, planId: gold, subscribableId: 'gold', status: 'active' }),
    ]);

    clock.move({ days: 15, hours: 12 });
    const again = await business.signIn(anna);
    const change = { subscriptionId, newPlanId: stripePlanId, oldPlanId: gold };
    const cost = (await call('stripeExpressApp/subscribe/cost', change, again)).body;
    await call('stripeExpressApp/subscribe/edit', { ...change, date: cost.date }, again);
    const charged = async () =>
      (await call('stripeExpressApp/charges/getAll', {}, await business.owner())).body.data.map(({ amount }: Data) => amount).reverse();
    const what = `${name}, ${prorationBehaviour}`;
    assert.deepEqual([cost.amount, await charged()], [now, now ? [1950, now] : [1950]], what);
    clock.move({ days: interval === 'year' ? 366 : 16 });
    await allDone(business);
    assert.equal((await charged()).at(-1), next, what);
  }
});
