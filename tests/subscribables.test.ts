/*
 * Follows one subscribable through the hands of staff: created, given a second plan, duplicated,
 * merged into its duplicate and brought to the brink of deletion. Routes note what the browser
 * sends about products and plans, and `stored` reads what the business keeps, so both sides can be
 * compared. Each step uses the records and plan ids of the one before, so the order can't be
 * changed.
 */
import assert from 'node:assert/strict';
import { type SubscribableRecord, subscribablesPath } from '#domain/subscriptions';
import { journey } from './browser.ts';
import { put } from './business.ts';
import { until } from './person.ts';

journey('staff sell "Gold" by the month, and another plan beside it', async ({ business, person }) => {
  const { documents } = business.business;
  const stored = () => documents.query({ collection: subscribablesPath, where: [], order: [] }) as SubscribableRecord[];
  const anna = await person('staff', { at: '#/subscribablegroups/manager' });
  const [products, plans]: [unknown[], unknown[]] = [[], []];
  // The comma notes the body first and then returns the promise of letting the request go on.
  await anna.page.route('**/product/add', (route) => (products.push(route.request().postDataJSON()), route.continue()));
  await anna.page.route('**/product/addplan', (route) => {
    // The product id is left out, so that the rest of a plan can be compared with fixed values
    // further down.
    const { productid: _, ...plan } = route.request().postDataJSON();
    plans.push(plan);
    // The plan is already noted when this is decided, so a length of 1 means the first request. It
    // is answered here with 503 and never reaches the server.
    return plans.length === 1 ? route.fulfill({ status: 503, json: { message: 'The card provider is busy.' } }) : route.continue();
  });

  await anna.tap('Add');
  await anna.fill('Name', 'Memberships');
  await anna.tap('Add');
  await anna.see('Saved collection');
  await anna.tap('Add');
  await anna.fill('Title', 'Gold');
  await anna.fill('Amount', '19.5');
  await anna.tap('Add');
  await anna.see('The card provider is busy.');
  await anna.expectProblem(/503.*addplan/);
  await anna.expectProblem(/status: 503/);
  assert.deepEqual(stored(), []);
  await anna.tap('OK');
  await anna.tap('Add');
  await anna.see('Added subscribable');
  const [gold, ...others] = stored() as [SubscribableRecord];
  // "Add" was pressed twice, yet one product was asked for: the second try goes on with the
  // product of the first.
  assert.deepEqual([others, products], [[], [{ name: gold.id }]]);
  assert.ok(gold.stripeProductId && gold.stripePlanId);

  await anna.tap('Restrict');
  await anna.tap('Show unsubscribe');
  await anna.tap('Save');
  await anna.see('Saved subscribable');
  await anna.tap('Plans');
  await anna.tap('Press here to convert to advanced pricing.');
  await anna.see('Gold. $19.50/month (tax inc.)');
  await anna.tap('Add Plan');
  await anna.fill('Name', 'Silver');
  await anna.tap('Payment interval');
  await anna.tap('monthly');
  await anna.fill('Amount', '12.34');
  await anna.tap('Add');
  await anna.see('Silver. $12.34/month (tax inc.)');
  await anna.see('Saved subscribable');
  // It says the same about the step before
  await until(() => stored()[0]!.plans?.length === 2);

  const price = { currency: 'aud', interval: 'month' };
  const first = { ...price, amount: 1950, nickname: 'Gold month 19.5' };
  // Amounts are in cents: 19.5 is sent as 1950 and 12.34 as 1234. Gold stands here twice, once for
  // the refused request and once for the repeated one.
  assert.deepEqual(plans, [first, first, { ...price, amount: 1234, nickname: 'Silver month 12.34' }]);
  const [now] = stored() as [SubscribableRecord];
  assert.equal(now.showUnsubscribe, true);
  assert.deepEqual(
    now.plans!.map(({ name, price }) => [name, price]),
    [
      ['Gold', 19.5],
      ['Silver', 12.34],
    ],
  );
  const ids = now.plans!.map(({ stripePlanId }) => stripePlanId);
  // Changing to advanced pricing keeps the plan that was already sold and adds one with an id of
  // its own.
  assert.ok(ids[0] === gold.stripePlanId && ids[1] && ids[1] !== ids[0]);

  const sam = await person('staff', { at: `#/subscribables/manager?collectionId=${gold.groupId}`, width: 1280 });
  await sam.see('Gold');
  await sam.tap('Reorder');
  await sam.tap('Duplicate');
  await sam.see('Gold [duplicate]');
  const second = stored().find(({ id }) => id !== gold.id)!;
  const sold = [...now.plans!, ...second.plans!].map(({ stripePlanId }) => stripePlanId);
  // Two plans of the original and two of the duplicate make four different ids, so none is shared.
  assert.deepEqual([new Set(sold).size, second.plans!.map(({ price }) => price)], [4, [19.5, 12.34]], 'its own plans at the same prices');

  const uid = await business.business.accounts.create({ email: 'ben@example.com' });
  const subscription = { id: 'his', uid, subscribableId: gold.id, planId: gold.stripePlanId, status: 'active' };
  // The subscription is kept twice, for the business and under the person who pays.
  await documents.write([put('subscriptions/his', subscription), put(`users/${uid}/subscriptions/his`, subscription)]);
  // Both rows contain "Gold", so the original is found by what it lacks.
  const row = sam.page.locator('app-collection-rows .row').filter({ hasNotText: '[duplicate]' });
  await row.getByRole('button', { name: 'Merge' }).click();
  await sam.tap('Gold [duplicate]');
  await sam.see('1 person pays for "Gold".');
  await sam.tap('Merge and delete');
  await sam.see('Merged and deleted');
  // The subscription may follow after the message, so it is waited for.
  await until(() => documents.read('subscriptions/his')!['subscribableId'] === second.id);
  const [left, ...rest] = stored() as [SubscribableRecord];
  assert.deepEqual([left.id, rest], [second.id, []]);
  // `sold` lists the plans of the original at places 0 and 1 and those of the duplicate at 2 and
  // 3. The duplicate is the record that stays, but its own two plans become the archived ones.
  assert.deepEqual(
    left.plans!.map(({ stripePlanId, archived }) => [stripePlanId, archived]),
    sold.map((id, place) => [id, place > 1]),
    'whoever pays for either goes on with it',
  );

  await sam.open(`#/subscribables/manager/${second.id}`);
  await sam.tap('Delete');
  await sam.see('CAUTION: Delete');
  // The person came over with the merge, so the warning now counts them here.
  await sam.see('1 person pays for this.');
});
