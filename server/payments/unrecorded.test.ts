/*
 * Goes back to a backup after people have paid, and checks what happens to payments that the
 * restored data doesn't know. `studio` opens a business with a played card service that keeps its
 * state through the restore, so the two disagree afterwards. `pay` changes the card service's side
 * and `store` writes the membership's record, so a test can place the backup before, between or
 * after them. What can't be settled without a person shows up as a matter, which `listed` reads
 * and `answer` decides as the owner.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { cpSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { type Matter, mattersPath } from '#domain/matters';
import { newSubscription, type SubscribableRecord, subscribablesPath } from '#domain/subscriptions';
import { setCopies } from '../../app/core/update-copies.ts';
import type { Person } from '../../tests/business.ts';
import { type Open, cardStudio } from '../../tests/card-studio.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

/** A business that sells "Gold" and "Gym", and can go back to its backup. */
async function studio(context: TestContext) {
  const { clock, service, plans, ask, keys, open, sell } = await cardStudio(context);
  const first = await open();
  let running = first;
  // Closes whichever business is running at the end. After a restore that is no longer `first`.
  context.after(() => running[Symbol.asyncDispose]());
  await sell(first);
  await keys(first);
  await allDone(first);

  // Looks the card up by customer at the card service. `card` is undefined if none was saved,
  // which `pay` relies on.
  const cardsOf = ({ documents }: Open, { uid }: Person) => {
    const customer: string = documents.read(`users/${uid}`)!['stripeCustomerId'];
    return { customer, card: service.all('payment_methods').find((one) => one['customer'] === customer)?.id };
  };
  /** As the app does it: without a saved card, somebody enters one first. */
  async function pay(business: Open, person: Person, title = 'Gold') {
    await business.call('stripe/intents/create', { uid: person.uid, amount: 0 }, person);
    // The default is used only if no card was found, so somebody who pays again keeps the saved
    // one.
    const { customer, card = service.addCard(customer) } = cardsOf(business, person);
    const wanted = { uid: person.uid, paymentMethodId: card, planId: plans[title], subscribableId: title.toLowerCase() };
    // The record's id is made from plan and person, exactly as in `store`. Whoever subscribes
    // again after a restore therefore asks for the same record.
    return business.call('stripe/subscribe', { ...wanted, recordId: `${title}-of-${person.uid}` }, person);
  }
  async function store(business: Open, person: Person, subscriptionId: string, title = 'Gold') {
    const subscribable = business.documents.read(`${subscribablesPath}/${title.toLowerCase()}`) as SubscribableRecord;
    const own = { id: `${title}-of-${person.uid}`, subscriptionId, customerId: null, planId: plans[title]! };
    // The batch belongs to the person's own connection, so the record is written as that person
    // and not by the backend.
    const batch = business.connect(person).business.batch();
    setCopies(batch, 'subscriptions', newSubscription(person, subscribable, { ...own, location: null, shippingAddress: null }));
    await batch.commit();
  }

  return {
    clock,
    service,
    ask,
    plans,
    first,
    pay,
    store,
    /** Pays for it and is a member. Returns the id at the card service. */
    async subscribe(business: Open, person: Person, title?: string): Promise<string> {
      const { id } = (await pay(business, person, title)).body;
      await store(business, person, id, title);
      return id;
    },
    // The folder is copied while the business is open. What is written later is missing from the
    // copy.
    backUp({ settings }: Open) {
      const backup = `${settings.dataDir}-backup`;
      cpSync(settings.dataDir!, backup, { recursive: true });
      context.after(() => rmSync(backup, { recursive: true }));
    },
    // The business is closed before the script replaces its data, and opened again after it. The
    // new one becomes `running`, so that it is closed at the end.
    async restore(): Promise<Open> {
      const dataDir = running.settings.dataDir!;
      await running[Symbol.asyncDispose]();
      const script = join(import.meta.dirname, '../../scripts/restore.ts');
      execFileSync(process.execPath, [script, `${dataDir}-backup`], { env: { DATA_DIR: dataDir } });
      return (running = await open());
    },
  };
}

const listed = ({ documents }: Open) => documents.query({ collection: mattersPath, where: [], order: [] }) as Matter[];
async function answer(business: Open, which: RegExp) {
  // Takes the first matter of the list and the first answer whose label fits. It throws if there
  // is none, so a missing matter can't pass unnoticed.
  const [{ id, answers }] = listed(business) as [Matter];
  const said = answers.find(({ label }) => which.test(label))!.id;
  assert.equal((await business.call('matters/answer', { id, answer: said }, await business.owner())).status, 200);
  await allDone(business);
}

test('who subscribed after the backup is a member again without paying twice, and staff decide about the others', async (context) => {
  const { clock, service, ask, first, pay, store, subscribe, backUp, restore } = await studio(context);
  const [anna, ben, cara] = [await first.member(), await first.member(), await first.member()];
  // Ben's Gym membership is in the backup and so isn't missing later. His Gold one, bought below,
  // is.
  await subscribe(first, ben, 'Gym');
  backUp(first);
  const [annas, bens, caras] = [await subscribe(first, anna), await subscribe(first, ben), await subscribe(first, cara)];
  // her account is lost, too
  const dora = await first.member();
  const doras = await subscribe(first, dora);
  // ends with its period
  const eve = await first.member();
  // Hers ends by itself, so she doesn't count among the missing. The four in the heading are the
  // Gold ones of Anna, Ben, Cara and Dora.
  Object.assign(service.one('subscriptions', await subscribe(first, eve)), { cancel_at_period_end: true });
  // the account also sells something else
  const { customer, default_payment_method: card } = service.one('subscriptions', doras);
  const { id: other } = await ask('plans', { amount: '500', currency: 'aud', interval: 'month', product: 'y' });
  // Dora's customer also pays for a plan that isn't the studio's. It may not turn up as a fifth
  // missing membership.
  await ask('subscriptions', { customer, default_payment_method: card, 'items[0][price]': other });
  clock.move({ days: 3 });

  const business = await restore();
  // Counted after the restore and compared further down, to show that coming back has charged no
  // card.
  const count = service.all('charges').length;
  const [{ heading, line }] = listed(business) as [Matter];
  assert.equal(heading, '4 memberships are paid for, but missing here');
  assert.match(line, /member1@example.com since Mon 7 Jan.* Before member4@example.com subscribes again, end it here\.$/);

  const [annaAgain, benAgain] = [await business.signIn(anna), await business.signIn(ben)];
  // The same id as before the backup was restored means that the running subscription was found
  // and no new one begun.
  assert.equal((await pay(business, annaAgain)).body.id, annas);
  assert.equal(listed(business)[0]!.answers.length, 4, 'staff can’t end it under her hands');
  await store(business, annaAgain, annas);
  // He has got another customer since
  const { id: stripeCustomerId } = await ask('customers', { 'metadata[uid]': ben.uid });
  // Ben's record now points to a customer without any subscription. The old one still has to be
  // found, or he would pay twice.
  await business.documents.write([{ type: 'merge', path: `users/${ben.uid}`, data: { stripeCustomerId } }]);
  assert.equal(await subscribe(business, benAgain), bens);
  assert.equal((await business.call('stripeExpressApp/subscription/open', { subscriptionId: bens }, benAgain)).status, 200);
  assert.equal(service.all('charges').length, count);
  assert.equal(business.documents.read(`subscriptions/Gold-of-${anna.uid}`)!['status'], 'active');

  // Dora is the fourth member that was made. Ending hers at the card service is what staff choose
  // here, while the others are left as they are.
  await answer(business, /member4/);
  assert.equal(service.one('subscriptions', doras)['status'], 'canceled');
  await answer(business, /Leave/);
  // Gives the daily jobs three chances to end a membership that staff have left alone. Cara's is
  // the telling one, as she never came back.
  for (let days = 0; days < 3; days++) {
    clock.move({ days: 1 });
    await allDone(business);
  }
  assert.deepEqual(
    [annas, bens, caras].map((id) => service.one('subscriptions', id)['status']),
    ['active', 'active', 'active'],
  );
});

test('who had paid when the backup was made, and has been a member since, keeps that', async (context) => {
  const { clock, service, first, pay, store, backUp, restore } = await studio(context);
  const anna = await first.member();
  const { id } = (await pay(first, anna)).body;
  backUp(first);
  // Stored after the backup, so the restored data knows of the payment but has no membership for
  // it.
  await store(first, anna, id);
  clock.move({ days: 3 });
  const business = await restore();
  await allDone(business);
  // Nothing may be cancelled or refunded without being asked, even though the payment looks
  // abandoned after three days.
  assert.deepEqual([service.one('subscriptions', id)['status'], service.all('refunds')], ['active', []]);
  assert.match(listed(business)[0]!.heading, /pays for a missing membership/);
  const again = await business.signIn(anna);
  assert.equal((await pay(business, again)).body.id, id);
  await store(business, again, id);
  // The matter goes away by itself once the membership's record exists, without an answer from
  // staff.
  assert.deepEqual(listed(business), []);
});

test('what was bought a moment after the backup is refunded only if staff say so', async (context) => {
  const { clock, service, ask, first, backUp, restore } = await studio(context);
  const [anna, ben, cara] = [await first.member(), await first.member(), await first.member()];
  const payments: string[] = [];
  // Anna and Cara each pay $20 at the card service. Just Anna's payment is reported to the
  // business below.
  for (const person of [anna, cara]) {
    const { id } = (await first.call('stripe/intents/create', { uid: person.uid, amount: 2000 }, person)).body.paymentIntent;
    service.pay(id);
    payments.push(id);
  }
  await first.call('stripe/intents/made', { paymentIntentId: payments[0] }, anna);
  await first.call('stripe/intents/create', { uid: ben.uid, amount: 0 }, ben);
  const paymentMethodId = service.addCard(first.documents.read(`users/${ben.uid}`)!['stripeCustomerId']);
  // Nobody stores this sale. Without a restore, such a charge would go back by itself after an
  // hour.
  const atTill = { uid: ben.uid, amount: 2000, paymentMethodId, saleId: 'till' };
  assert.equal((await first.call('stripe/intents/payment/pos', atTill, await first.owner())).status, 200);
  backUp(first);
  // Cara has her money back since the backup, so no matter about her may appear among the two
  // expected below.
  await ask('refunds', { payment_intent: payments[1]! });
  const business = await restore();
  // Three hours are well beyond that hour, yet the one refund must still be Cara's.
  for (let hours = 0; hours < 3; hours++) {
    clock.move({ hours: 1 });
    await allDone(business);
  }
  assert.equal(service.all('refunds').length, 1);
  assert.deepEqual(
    listed(business)
      .map(({ heading }) => heading)
      .sort(),
    ['member1@example.com paid $20 as the backup was made', 'member2@example.com paid $20 as the backup was made'],
  );
  // The first answer removes its matter from the list, so the second one reaches the other
  // payment. One more refund makes two.
  await answer(business, /Keep/);
  await answer(business, /Give it back/);
  assert.deepEqual([service.all('refunds').length, listed(business)], [2, []]);
});

test('while the card service can’t search, people pay with a new card, and nobody subscribes who may be paying already', async (context) => {
  const { service, first, pay } = await studio(context);
  const anna = await first.member();
  // Without a number the failure lasts until `turn('fine')`, and it touches the search for
  // customers alone.
  service.turn('fails', undefined, 'GET customers/search');
  assert.equal((await first.call('stripe/intents/create', { uid: anna.uid, amount: 1000 }, anna)).status, 200);
  // An existing subscription can't be ruled out without the search, so this has to fail before a
  // card is charged. The empty list of charges below proves it.
  assert.equal((await pay(first, anna)).status, 502);
  assert.deepEqual(service.all('charges'), []);
  service.turn('fine');
  assert.equal((await pay(first, anna)).status, 200);
  assert.equal(service.all('charges').length, 1);
});
