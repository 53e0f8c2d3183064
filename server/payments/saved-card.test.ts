/*
 * Presses the till's button for a saved card in a test business and compares the answers with the
 * stored documents and the provider's list of charges. Each test starts from `booked`, which gives
 * a member with two cards and an unpaid booking of 19.99 in two copies. The tests then let staff
 * press twice, let writes fail or call sales off, and look at whether the money was taken once,
 * kept or given back. Requests count in cents, so 1999 has to match the price 19.99.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { type Person, testBusiness } from '../../tests/business.ts';
import { runDueJobs } from '../../tests/wait-for-jobs.ts';
import { refuse } from '../documents/guards.ts';

const works = { number: '4242424242424242', month: 12, year: 2031, code: '123' };

/** Anna has booked for 19.99, and saved two cards. */
async function booked() {
  const business = await testBusiness();
  const { documents } = business;
  const [anna, sam, kim] = [await business.member(), await business.member('staff'), await business.member('staff')];
  for (const number of [works.number, '5555555555554444']) {
    // An amount of 0 is answered with a setup intent, which saves a card without charging it, so
    // the list of charges is still empty when a test begins.
    const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
    await business.call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card: { ...works, number } });
  }
  const { body } = await business.call('stripe/methods/list', { uid: anna.uid }, sam);
  const [first, second] = body.data.map(({ id }: Data) => id) as [string, string];
  const copies = ['bookings/one', `users/${anna.uid}/bookings/one`];
  // Both copies change in one write, so a step starts with copies that agree.
  const change = (changes: Data) => documents.write(copies.map((path) => ({ type: 'merge', path, data: changes })));
  await change({ id: 'one', uid: anna.uid, status: 'confirmed', paid: false, bookableItem: { price: 19.99 } });
  return Object.assign(business, {
    anna,
    sam,
    kim,
    first,
    second,
    copies,
    change,
    charge: (person: Person, paymentMethodId: string, more: Data = {}) =>
      business.call('stripe/intents/payment/pos', { uid: anna.uid, amount: 1999, paymentMethodId, bookingId: 'one', ...more }, person),
    // Gives one number per charge in the account, so a card charged twice would show as [1999,
    // 1999].
    charged: async () =>
      (await business.call('stripeExpressApp/charges/getAll', {}, await business.owner())).body.data.map(({ amount }: Data) => amount),
  });
}

test('a booking is charged once, whoever presses, and paid in every copy', async () => {
  await using business = await booked();
  const { documents, anna, sam, kim, first, second, copies, change, charge } = business;
  // None of these three may reach the card: a member presses, the amount is 1 cent instead of
  // 1999, and the booking isn't Kim's. The list of charges further down would show it.
  assert.equal((await charge(anna, first)).status, 403);
  assert.equal((await charge(sam, first, { amount: 1 })).status, 409);
  assert.equal((await charge(sam, first, { uid: kim.uid })).status, 400);
  await change({ status: 'cancelled' });
  assert.equal((await charge(sam, first)).status, 409);
  await change({ status: 'confirmed' });

  // Two people press at the same moment with different cards. Either may win, so the statuses are
  // sorted before they are compared.
  const both = await Promise.all([charge(sam, first), charge(kim, second)]);
  assert.deepEqual(both.map(({ status }) => status).sort(), [200, 409]);
  assert.match((await charge(kim, second)).body.message, /paid meanwhile/);
  assert.deepEqual(await business.charged(), [1999]);
  // The payment's id comes from whichever request won, and both copies must carry that one.
  const { id } = both.find(({ status }) => status === 200)!.body;
  for (const path of copies) {
    assert.partialDeepStrictEqual(documents.read(path), { paid: true, paymentMethod: 'stripe', paymentIntentId: id, paymentAmount: 19.99 });
  }
});

test('what a card was charged and could not be recorded is told, and recorded when staff press again', async () => {
  await using business = await booked();
  const { documents, sam, first, second, copies, charge } = business;
  let broken = true;
  // The guard refuses the write that marks the booking as paid. By then the card has been charged,
  // so the money is taken while the booking still counts as unpaid.
  documents.guard('bookings/{id}', ({ after }) => {
    if (broken && after?.['paid']) refuse('The disk is full.');
  });
  assert.match((await charge(sam, first)).body.message, /^The card was charged \$19.99, but that couldn't be recorded. The disk is full.$/);
  broken = false;
  // The charge that was begun is tied to the first card. Charging the second one now could take
  // the money twice.
  assert.match((await charge(sam, second)).body.message, /choose the same card/);
  // The same card leads back to the earlier charge, which is why the list still holds a single
  // 1999.
  assert.equal((await charge(sam, first)).status, 200);
  assert.deepEqual([documents.read(copies[0]!)!['paid'], await business.charged()], [true, [1999]]);
});

test('after a card that was refused, another one can be charged', async () => {
  await using business = await booked();
  const { sam, first, second, charge, clock } = business;
  // A refusal is a clear answer, so nothing stays open that would tie the booking to this card.
  assert.equal((await charge(sam, 'pm_gone')).status, 404);
  assert.equal((await charge(sam, second)).status, 200);
  clock.move({ days: 900 });
  const late = await business.signIn(sam);
  // While the booking is paid, the answer would be 409 before any card is asked.
  await business.change({ paid: false });
  assert.equal((await charge(late, first)).status, 402);
  // The refused charge has left no begun one behind; the path is made of the kind and the id of
  // the booking.
  assert.equal(business.documents.read('cardCharges/bookings-one'), null);
});

test('what is charged for a sale is charged once, and goes back if nothing comes of it', async () => {
  await using business = await booked();
  const { documents, clock, sam, anna, first, second } = business;
  const ask = async (saleId: string, more: Data = {}) => {
    const body = { uid: anna.uid, amount: 3155, paymentMethodId: first, saleId, ...more };
    return business.call('stripe/intents/payment/pos', body, sam);
  };
  const back = (saleId: string) => business.call('stripe/intents/payment/pos/return', { saleId }, sam);
  // Due jobs run first, so the pairs of charged and refunded cents include what those jobs gave
  // back.
  const charges = async () => {
    await runDueJobs(business);
    const { body } = await business.call('stripeExpressApp/charges/getAll', {}, await business.owner());
    return body.data.map(({ amount, amount_refunded }: Data) => [amount, amount_refunded]);
  };

  // the answer is lost, and staff press again while the first is still under way
  const [one, other] = await Promise.all([ask('kept'), ask('kept')]);
  const { id: paymentIntentId } = one.body;
  // Three requests with the same `saleId` end in one payment: equal ids, and one charge of 3155
  // with 0 refunded.
  assert.deepEqual([other.body.id, (await ask('kept')).body.id, await charges()], [paymentIntentId, paymentIntentId, [[3155, 0]]]);
  assert.equal((await ask('kept', { amount: 1 })).status, 409);
  // Storing an order with the payment's id uses the charge up, so the same `saleId` is answered
  // with 410 from then on.
  await documents.write([{ type: 'set', path: 'orders/sold', data: { uid: anna.uid, price: 31.55, paymentIntentId } }]);
  assert.equal((await ask('kept')).status, 410, 'it pays for nothing else');

  // another card, after one that was refused
  assert.equal((await ask('other', { paymentMethodId: 'pm_gone' })).status, 404);
  assert.equal((await ask('other', { paymentMethodId: second })).status, 200);
  assert.equal((await back('other')).status, 200);
  await runDueJobs(business);
  // The newest charge comes first: 'other' has gone back in full, and 'kept' is untouched.
  assert.deepEqual(await charges(), [[3155, 3155], [3155, 0]]); // prettier-ignore
  assert.equal((await ask('other')).status, 410);

  // called off before the request arrives
  await back('late');
  // Calling off a sale that nobody has charged yet still counts, so the request that comes late
  // charges nothing.
  assert.equal((await ask('late')).status, 410);

  const { body } = await ask('unstored');
  // An order holds the payment of 'kept', so calling it off gives nothing back. 'unstored' has no
  // order, and after 61 minutes its 3155 are refunded.
  await back('kept');
  clock.move({ minutes: 61 });
  await runDueJobs(business);
  assert.deepEqual(await charges(), [[3155, 3155], [3155, 3155], [3155, 0]]); // prettier-ignore
  const { business: database } = business.connect(await business.signIn(sam));
  // An order that arrives after the refund must not count as paid with that money.
  const late = database.doc('orders/late').set({ uid: anna.uid, price: 31.55, paymentIntentId: body.id });
  await assert.rejects(late, /has been given back/);
});

test('a charge of which only the card provider knows is found again', async () => {
  await using business = await booked();
  const { documents, sam, anna, first } = business;
  let broken = true;
  // While this refuses, no document about the sale's charge can be written, so the provider alone
  // knows of the 500 cents.
  documents.guard('saleCharges/{id}', () => {
    if (broken) refuse('The disk is full.');
  });
  const ask = () => business.call('stripe/intents/payment/pos', { uid: anna.uid, amount: 500, paymentMethodId: first, saleId: 'x' }, sam);
  assert.match((await ask()).body.message, /charged \$5, but/);
  broken = false;
  await business.call('stripe/intents/payment/pos/return', { saleId: 'x' }, sam);
  await runDueJobs(business);
  const { body } = await business.call('stripeExpressApp/charges/getAll', {}, await business.owner());
  // The charge was found and returned in full, 500 of 500, although recording it had failed.
  assert.deepEqual(body.data.map((charge: Data) => [charge['amount'], charge['amount_refunded']]), [[500, 500]]); // prettier-ignore
});
