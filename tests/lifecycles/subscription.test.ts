/*
 * Follows a subscription through its life by moving the clock of a test business: first payment,
 * change to a cheaper plan, failed payments, cancellation, a second subscription and its end by
 * the member. At each stage the stored record, the member's groups, the staff's list of payments
 * and the invoices are compared. The helpers read the current state anew on each call, while the
 * clock and the tax rate are shared by the whole story, so its steps can't be reordered. After the
 * clock moves, news() is awaited before the results are read.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import { subscriptionInvoice } from '#domain/invoice';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { type StripeCharge, filterAllChargesTimeRestricted } from '#domain/payments';
import { newSubscription } from '#domain/subscriptions';
import type { UserRecord } from '#domain/user-records';
import { setCopies, updateCopies } from '../../app/core/update-copies.ts';
import { testBusiness } from '../business.ts';
import { payForPlan, sellGold } from '../subscription-fixture.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { following, listeners } from './following.ts';

const taxRate = 10;

test('a subscription is paid, changed to another plan, not paid any more, and ends', async () => {
  await using business = await testBusiness();
  const { call, clock, documents } = business;
  const { record: subscribable, gold, silver } = await sellGold(business, { gst: 'inclusive' });
  await documents.write([
    { type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { taxRate } },
    ...listeners([], [['Welcome', 'subscribe', 60], ['We miss you', 'unsubscribe', 60]]), // prettier-ignore
  ]);
  const anna = await business.member();
  const { uid } = anna;
  // Signs in anew for each connection, so no session is carried over from before the clock moved.
  const asMember = async () => business.connect(await business.signIn(anna)).business;
  const { news, reminders, charged } = following(business, anna);
  await news();

  // Payment comes first, because the record needs the subscriptionId it returns. The record is
  // then written through the member's own connection, not with the direct access that documents
  // gives.
  const subscribe = async (planId: string, expiry: Date) => {
    const subscriptionId = await payForPlan(business, await business.signIn(anna), planId, expiry);
    const database = await asMember();
    const batch = database.batch();
    const own = { id: database.newId(), subscriptionId, customerId: null, planId, location: firstLocation, shippingAddress: null };
    const record = newSubscription(documents.read(`users/${uid}`) as UserRecord, subscribable, own);
    setCopies(batch, 'subscriptions', record);
    await batch.commit();
    return record;
  };
  // Months count from 0, so this is March 2030. With this expiry the payments after 32 and 60 days
  // still succeed, and the one after 91 days fails.
  const first = await subscribe(gold, new Date(2030, 2));
  // Each read also checks that the business's and the member's copy are equal, so any stage that
  // changes just one of them fails here. Inside, business is the path of a copy and hides the test
  // business.
  const stored = () => {
    const { business, member } = copiesOf('subscriptions', first);
    assert.deepEqual(documents.read(business), documents.read(member!));
    return documents.read(business)!;
  };
  const groups = () => documents.query({ collection: `users/${uid}/groups`, where: [], order: [] }).map(({ id }) => id);
  const newOnes = () => documents.read(`staffDisplay/${firstLocation}`)!['newSubscriptions'];
  /** What staff see of its payments: the amount that was due, and what became of it. */
  const payments = () =>
    documents
      .query({ collection: 'subscriptionPayments', where: [], order: [{ field: 'date', direction: 'asc' }] })
      .map(({ status, invoice }) => `${invoice.data.object.amount_due / 100} ${status}`);
  /** What the member's invoices and the report say, which is the same. */
  async function invoiced() {
    const { data } = (await call('stripeExpressApp/charges/getAll', {}, await business.owner())).body;
    // The two nulls leave the time open at both ends. Failed charges drop out here, so they show
    // up in payments() but not in the invoices.
    const paid = filterAllChargesTimeRestricted(data, null, null, 'subscriptions').filter((charge) => charge.paid);
    const reader = await business.signIn(anna);
    const invoices = paid.map(async (charge: StripeCharge) => {
      const { body } = await call('stripeExpressApp/invoice', { invoiceId: charge.invoice }, reader);
      const taxes = documents.read(`${locationsPath}/${firstLocation}`) as LocationRecord;
      const invoice = subscriptionInvoice(charge, body, {}, taxes.openingHoursTz);
      assert.equal(invoice.total, charge.amount / 100);
      // The tax is contained in the price: 19.5 × 10 / 110 = 1.77, and 9 × 20 / 120 = 1.5. A total
      // other than these two finds no entry and fails.
      assert.equal(invoice.tax, { 19.5: 1.77, 9: 1.5 }[invoice.total], 'at the rate of its day');
      return invoice.total;
    });
    // Promise.all keeps the order of the charges, which come newest first, so reversing them puts
    // the oldest in front as in payments().
    return (await Promise.all(invoices)).toReversed();
  }

  await news();
  assert.deepEqual([stored()['status'], groups(), newOnes(), payments()], ['active', ['gold', 'payers'], 1, ['19.5 paid']]);
  assert.deepEqual(reminders(), ['Welcome 01-07T10:00']);
  assert.deepEqual([await invoiced(), await charged()], [[19.5], [19.5]]);

  const change = { subscriptionId: first.subscriptionId, newPlanId: silver, oldPlanId: gold };
  assert.equal((await call('stripeExpressApp/subscribe/edit', change, await business.signIn(anna))).status, 200);
  // The plan changes at once, but the groups stay those of the first plan, since both plans belong
  // to the same subscribable.
  assert.deepEqual([stored()['planId'], groups()], [silver, ['gold', 'payers']]);
  // Raised before the next payment, so that the first invoice has to keep its 10 % while the later
  // ones are taxed at 20 %.
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { taxRate: 20 } }]);
  clock.move({ days: 32 });
  assert.deepEqual((await news()).told, ['Welcome']);
  clock.move({ days: 28 });
  await news();
  assert.deepEqual(
    [payments(), await invoiced()],
    [
      ['19.5 paid', '9 paid', '9 paid'],
      [19.5, 9, 9],
    ],
  );

  clock.move({ days: 31 });
  await news();
  assert.deepEqual(
    [payments().at(-1), stored()['status'], groups()],
    ['9 failed', 'active', ['gold', 'payers']],
    'staff see it, and decide',
  );
  // Goes day by day and collects what is told on each, so that the order of the messages can be
  // checked too.
  const heard: string[] = [];
  for (let day = 0; day < 4; day++) {
    clock.move({ days: 1 });
    heard.push(...(await news()).told);
  }
  assert.equal(heard.length, 3);
  assert.match(heard.join(' '), /^Your card could not pay \$9 .* “Gold” has ended, .* We miss you$/);
  assert.partialDeepStrictEqual(stored(), { status: 'cancelled', reasonWhyCancelled: 'It was not paid for any more' });
  // Four payments failed in all, counting the one seen before the loop. They add nothing to the
  // invoices, and the groups are gone with the cancellation.
  assert.deepEqual([groups(), payments().slice(3), await invoiced()], [[], Array(4).fill('9 failed'), [19.5, 9, 9]]);
  assert.equal(newOnes(), 1);

  // Back to 10 before gold is bought again, because invoiced() expects 1.77 for 19.5, and at 20 %
  // it would be 3.25.
  await documents.write([{ type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { taxRate } }]);
  const again = await subscribe(gold, new Date(2031, 11));
  await news();
  assert.deepEqual([groups(), newOnes(), payments().at(-1)], [['gold', 'payers'], 2, '19.5 paid']);
  const end = await fetch(`${business.url}/functions/stripeExpressApp/unsubscribe`, {
    method: 'PUT',
    headers: { authorization: `Bearer ${(await business.signIn(anna)).token}`, 'content-type': 'application/json' },
    body: JSON.stringify({ planId: gold, customerId: documents.read(`users/${uid}`)!['stripeCustomerId'] }),
  });
  assert.equal(end.status, 200);
  // Stopping the payments and noting the end are two steps: the request above does the first, and
  // this change to both copies records the status with its date and reason.
  const reason: Data = { status: 'cancelled', cancelledDate: clock.now(), reasonWhyCancelled: 'Moving away' };
  await updateCopies(await asMember(), 'subscriptions', again, reason);
  await news();
  assert.deepEqual(groups(), []);
  // Two months pass, enough for further payments to show up if the subscription were still
  // running.
  clock.move({ days: 62 });
  assert.deepEqual((await news()).told, ['Welcome', 'We miss you']);
  assert.deepEqual(await invoiced(), [19.5, 9, 9, 19.5], 'nothing is charged any more');
});
