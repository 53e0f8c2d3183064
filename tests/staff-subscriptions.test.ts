/*
 * Follows subscriptions from the members who pay to the staff who manage them. The studio function
 * puts the plans on sale and hands back subscribe, which pays for Gold and stores the record, and
 * forget, which stores a subscription that the card service does not know. The journey then
 * changes plans, first one and then all that are left, and moves the clock on to see a renewal
 * fail.
 */
import assert from 'node:assert/strict';
import { setCopies } from '../app/core/update-copies.ts';
import { firstLocation } from '../server/seed/documents.ts';
import { journey, type Start } from './browser.ts';
import { payForPlan, sellGold } from './subscription-fixture.ts';

/** A studio whose members pay for "Gold" again and again. */
async function studio({ business }: Start) {
  const { documents } = business;
  const { record: subscribable, gold, silver } = await sellGold(business);
  const recordOf = (firstName: string, uid: string, subscriptionId: string) => ({
    id: firstName,
    uid,
    firstName,
    lastName: 'Bell',
    email: '',
    photo: '',
    subscriptionId,
    customerId: null,
    planId: gold,
    subscribable,
    subscribableId: 'gold',
    subscribableTitle: 'Gold',
    status: 'active',
    created: new Date(),
    location: firstLocation,
    shippingAddress: null,
    manualPause: false,
  });
  return {
    gold,
    silver,
    async subscribe(firstName: string, expiry: Date) {
      const person = await business.member();
      await documents.write([{ type: 'merge', path: `users/${person.uid}`, data: { firstName, lastName: 'Bell' } }]);
      const id = await payForPlan(business, person, gold, expiry);
      // The member writes the record over a connection of their own, the business copy and their
      // own copy in one batch, so that the two belong together. The function returned reads both
      // afresh each time it is called.
      const connection = business.connect(person);
      const batch = connection.business.batch();
      setCopies(batch, 'subscriptions', recordOf(firstName, person.uid, id));
      await batch.commit();
      connection.close();
      return () => [`subscriptions/${firstName}`, `users/${person.uid}/subscriptions/${firstName}`].map((path) => documents.read(path)!);
    },
    /** Known here, but not at the card service. */
    forget: (firstName: string) =>
      documents.write([{ type: 'set', path: `subscriptions/${firstName}`, data: recordOf(firstName, firstName, 'sub_gone') }]),
  };
}

journey('staff see who subscribes, move them to other plans, and learn the same day that a renewal has failed', async (start) => {
  const { clock, documents } = start.business;
  const { gold, silver, subscribe, forget } = await studio(start);
  const now = new Date();
  const nextMonth = new Date(now.getTime() + 32 * 24 * 3600_000);
  const sam = await start.person('staff', { at: '#/subscriptions/manager' });
  await sam.see('Whoever subscribes appears here.');
  // Anna's card is good for years, while Ben's expires now. His renewal therefore fails once the
  // clock moves on by 32 days, which is longer than any month.
  const annas = await subscribe('Anna', new Date(now.getFullYear() + 3, 0));
  await sam.see('Gold - Anna Bell');
  const bens = await subscribe('Ben', now);
  await sam.see('Gold - Ben Bell');

  await sam.tap('Gold - Anna Bell');
  await sam.tap('Change');
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Change' }).click();
  await sam.see('Change complete');
  await sam.tap('OK');
  await sam.tap('Pause');
  await sam.see('subscription: paused');
  for (const copy of annas()) assert.partialDeepStrictEqual(copy, { planId: silver, manualPause: true });
  await sam.tap('Back');

  await forget('Tom');
  await sam.see('Gold - Tom Bell');
  await sam.tap('Gold');
  await sam.tap('Plan changeover');
  const choose = (column: string, plan: string) =>
    sam.page.getByRole('radiogroup', { name: column }).getByRole('radio', { name: plan }).click();
  await choose('From plan', 'Gold');
  await choose('To plan', 'Silver');
  await sam.tap('Start changeover');
  // Ben and Tom are the two still on Gold, as Anna was moved before. Ben's change works; Tom's
  // fails, because the card service has no such subscription.
  await sam.see('1 of 2');
  // No hyphen may come before the name, so this finds the notice about Tom and not the list entry
  // Gold - Tom Bell.
  await sam.see(/^[^-]*Tom Bell$/);
  for (const problem of [/404/, /status: 404/]) await sam.expectProblem(problem);
  await sam.tap('OK');
  await sam.seeNoMore('Start changeover');
  for (const copy of bens()) assert.equal(copy['planId'], silver);
  assert.equal(documents.read('subscriptions/Tom')!['planId'], gold);
  assert.equal(documents.read(`staffDisplay/${firstLocation}`)!['newSubscriptions'], 0, 'what staff have before them is not new');

  clock.moveTo(nextMonth);
  await sam.tap('Payments manager');
  await sam.tap('Failed');
  await sam.tap('Ben Bell - Gold');
  await sam.see('Subscribable:');
  await sam.tap('Archive');
  await sam.see('None');
  assert.partialDeepStrictEqual(documents.query({ collection: 'subscriptionPaymentsArchive', where: [], order: [] }), [
    { status: 'failed', archived: true, subscription: { id: 'Ben' } },
  ]);
  // Anna's payment is from before her change of plan, so it still reads Gold.
  await sam.tap('Show all');
  await sam.see('Anna Bell - Gold');
  assert.equal(bens()[0]!['status'], 'active', 'staff decide what becomes of it');
});
