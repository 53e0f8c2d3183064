/*
 * Checks which currency a sale and its payment end up with, running a whole business in the
 * process. The first test is one long story: each step builds on the locations, payments and
 * orders of the steps before, so their order matters. The second starts a business twice on the
 * same data directory, to see older sales completed.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { encode } from '#domain/encoding';
import { testBusiness } from '../../tests/business.ts';
import { set, shop, store } from '../../tests/selling.ts';
import { runDueJobs } from '../../tests/wait-for-jobs.ts';
import { firstLocation } from '../seed/documents.ts';

const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };

test('what is paid is in the currency of the place that sells, and pays for nothing in another one', async () => {
  await using context = await shop();
  const { business, documents, anna, database, put, order } = context;
  // Anna's own location is London, so wherever Sydney's currency shows up below, it can't have
  // come from her record.
  await documents.write([
    set(`${locationsPath}/london`, { name: 'london', currency: 'gbp', taxRate: 20 }),
    set(`users/${anna.uid}`, { activeLocation: 'london' }),
  ]);
  // Read through the owner's list of charges, in which the latest is expected first.
  const charges = async (): Promise<Data[]> =>
    (await business.call('stripeExpressApp/charges/getAll', {}, await business.owner())).body.data;
  // Pays 2090 in the smallest unit, which is 20.9 in the order, and returns the fields by which an
  // order refers to its payment.
  const pay = async (location: string) => {
    const { body } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 2090, location }, anna);
    const { id, client_secret: clientSecret } = body.paymentIntent;
    await business.call('localCards/confirm', { clientSecret, card });
    await business.call('stripe/intents/made', { paymentIntentId: id }, anna);
    return { paid: true, paymentType: 'stripe', price: 20.9, paymentIntentId: id as string };
  };

  const inSydney = await pay(firstLocation);
  assert.equal((await charges())[0]!['currency'], 'aud');
  await put({ id: 'mat', title: 'mat', price: 20, options: [] });
  // The number is the same in both places, so only the currency can be the reason for the refusal.
  const inLondon = await order({ ...inSydney, location: 'london' });
  await assert.rejects(store(database, 'orders', inLondon), /paid in another currency/);
  const asks = { kind: 'orders', amount: 2090, records: encode([inLondon]) };
  // The check has no objection to the very order that couldn't be stored just before.
  assert.deepEqual((await business.call('stripeExpressApp/sales/check', asks, anna)).body, { message: null });
  // The wrong price of 1 is there to provoke the message: it names pounds although the order
  // claims aud.
  await assert.rejects(store(database, 'orders', await order({ location: 'london', price: 1, currency: 'aud' })), /costs £20 now/);

  // The refused order didn't use up the payment, so it can still pay for one in Sydney. The gbp
  // sent along is ignored.
  const [id] = await store(database, 'orders', await order({ ...inSydney, currency: 'gbp' }));
  // Editing an order after its location has changed currency must not relabel money that was paid
  // in the old one.
  await documents.write([set(`${locationsPath}/${firstLocation}`, { currency: 'nzd' }), set(`orders/${id}`, { notes: 'Ring twice' })]);
  for (const path of [`orders/${id}`, `users/${anna.uid}/orders/${id}`]) assert.equal(documents.read(path)!['currency'], 'aud', path);

  // a member from London at the counter in Sydney
  const sam = await business.member('staff');
  await documents.write([set(`users/${sam.uid}`, { activeLocation: firstLocation })]);
  // An amount of 0 yields a setup intent, which saves the card without charging it.
  const { body: setup } = await business.call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  await business.call('localCards/confirm', { clientSecret: setup.setupIntent.client_secret, card });
  const paymentMethodId: string = (await business.call('stripe/methods/list', { uid: anna.uid }, sam)).body.data[0].id;
  const { status } = await business.call('stripe/intents/payment/pos', { uid: anna.uid, amount: 500, paymentMethodId, saleId: 'one' }, sam);
  // Anna belongs to London and Sam to Sydney, which has nzd by now: the place of whoever sells
  // decides.
  assert.deepEqual([status, (await charges())[0]!['currency']], [200, 'nzd']);
});

test('older sales get the currency of their location at the next start, in every copy', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'currency-'));
  const paths = ['bookingsArchive/old', 'users/anna/bookings/old'];
  try {
    {
      await using business = await testBusiness({ dataDir });
      // The jobs of the first start have to be done before the old sales are written, or they
      // could complete them already. Deleting the mark afterwards makes the next start do the work
      // again.
      await runDueJobs(business);
      await business.documents.write([
        set(`${locationsPath}/london`, { name: 'london', currency: 'gbp' }),
        ...paths.map((path) => set(path, { uid: 'anna', location: 'london' })),
        { type: 'delete', path: 'upgrades/saleCurrencies' },
      ]);
    }
    // The inner block has closed the first business by now, so the two never share the directory.
    await using business = await testBusiness({ dataDir });
    await runDueJobs(business);
    for (const path of paths) assert.equal(business.documents.read(path)!['currency'], 'gbp', path);
  } finally {
    rmSync(dataDir, { recursive: true, force: true });
  }
});
