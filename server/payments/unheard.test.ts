/*
 * Checks that payments are recorded even if the business wasn't there to hear of them. The first
 * test lets a child process die in the middle of a charge, then opens a business on the same data
 * folder and compares bookings, charges and payments. The second one plays a card service with its
 * own lists of events and invoices, closes the business for weeks, and opens it again. In both,
 * the data folder is what links one run to the next, and a moved test clock stands for the time
 * between them.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Data, Write } from '#domain/documents';
import { stripeHooks, stripeHooksPath, stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { put, TestClock, testBusiness } from '../../tests/business.ts';
import { invoiceEvent, playCardService } from '../../tests/outside-services.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

/** A business in which Anna's card is charged. The process is killed when that is to be written down in a record like this one. */
const charging = `
  import { put, testBusiness } from '${import.meta.resolve('../../tests/business.ts')}';
  import { payForPlan, sellGold } from '${import.meta.resolve('../../tests/subscription-fixture.ts')}';
  const [dataDir, pattern] = process.argv.slice(2);
  const business = await testBusiness({ dataDir });
  const { documents, call } = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const { gold } = await sellGold(business);
  documents.guard(pattern, ({ after }) => {
    if (after.paid !== false) process.kill(process.pid, 'SIGKILL');
  });
  const booking = { uid: anna.uid, status: 'confirmed', paid: false, bookableItem: { price: 20 } };
  await documents.write(['bookings/one', 'users/' + anna.uid + '/bookings/one'].map((path) => put(path, booking)));
  if (pattern.startsWith('subscriptionPayments')) await payForPlan(business, anna, gold, new Date('2035-01-01'));
  const { body } = await call('stripe/intents/create', { uid: anna.uid, amount: 0 }, anna);
  const card = { number: '4242424242424242', month: 12, year: 2035, code: '123' };
  await call('localCards/confirm', { clientSecret: body.setupIntent.client_secret, card });
  const [{ id: paymentMethodId }] = (await call('stripe/methods/list', { uid: anna.uid }, sam)).body.data;
  const sale = pattern.startsWith('bookings') ? { bookingId: 'one' } : { saleId: 'sale' };
  await call('stripe/intents/payment/pos', { uid: anna.uid, amount: 2000, paymentMethodId, ...sale }, sam);
`;

test('what a card was charged when the process was killed is in a record soon after the next start, or back on the card', async (context) => {
  // After a day the provider has forgotten that it was asked before
  const byCash = { type: 'merge', path: 'bookings/one', data: { paid: true, paymentMethod: 'cash' } } as const;
  // Each case names the record whose writing kills the process, the days until the next start,
  // what is written after it, and the outcome. For example, a booking that was paid in cash
  // meanwhile keeps `cash`, and its 2000 go back.
  const cases: [pattern: string, days: number, meanwhile: Write[], expected: Data][] = [
    ['bookings/{id}', 3, [], { booking: 'stripe', charges: [[2000, 0]], payments: [] }],
    ['bookings/{id}', 0, [byCash], { booking: 'cash', charges: [[2000, 2000]], payments: [] }],
    ['saleCharges/{id}', 3, [], { booking: null, charges: [[2000, 2000]], payments: [] }],
    ['subscriptionPayments/{id}', 0, [], { booking: null, charges: [[1950, 0]], payments: [1950] }],
  ];
  // The cases run side by side. They can't disturb one another, as each has its own folder,
  // process and clock.
  await Promise.all(
    cases.map(async ([pattern, days, meanwhile, expected]) => {
      const dir = await mkdtemp(join(tmpdir(), 'unheard-'));
      context.after(() => rm(dir, { recursive: true }));
      const [dataDir, script] = [join(dir, 'data'), join(dir, 'charging.mjs')];
      // The script lies in a temporary folder, where relative imports would lead nowhere. That is
      // why its text has the full addresses from `import.meta.resolve`.
      await writeFile(script, charging);
      const child = spawn(process.execPath, [script, dataDir, pattern], { stdio: 'inherit' });
      // `exit` gives the code and the signal. A script that runs to its end has no signal, so the
      // check below fails if the awaited record was never written.
      const [, signal] = await once(child, 'exit');
      assert.equal(signal, 'SIGKILL');

      const clock = new TestClock();
      // Moved before the business opens, so that it already starts at the later time.
      clock.move({ days, minutes: 1 });
      await using business = await testBusiness({ dataDir }, clock);
      const { documents } = business;
      await documents.write(meanwhile);
      // A sale that nobody has stored needs more than an hour to go back. For the other records
      // three minutes have to do.
      clock.move({ minutes: pattern.startsWith('saleCharges') ? 61 : 3 });
      await allDone(business);
      const { body } = await business.call('stripeExpressApp/charges/getAll', {}, await business.owner());
      const payments = documents.query({ collection: 'subscriptionPayments', where: [], order: [] });
      // The expected `null` for a booking says that its payment method was never set, so the card
      // charge wasn't booked on it by mistake.
      assert.deepEqual(
        {
          booking: documents.read('bookings/one')!['paymentMethod'],
          charges: body.data.map((charge: Data) => [charge['amount'], charge['amount_refunded']]),
          payments: payments.map(({ invoice }) => invoice.data.object.amount_paid),
        },
        expected,
        pattern,
      );
      // Once a charge is settled either way, no record of it may be left, or it would be looked
      // for again.
      assert.equal(documents.query({ collection: 'cardCharges', where: [], order: [] }).length, 0);
    }),
  );
});

test('what the card service has charged while nobody was there to hear it is fetched at the next start, once', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'unheard-'));
  context.after(() => rm(dataDir, { recursive: true }));
  const clock = new TestClock();
  const annas = { id: 'sub_1', created: 0, status: 'active', customer: 'cus_1', items: { data: [] }, metadata: {} };
  // The played service gets this object once, and the test changes it afterwards. What is added
  // below is what the business can fetch next.
  const lists: Record<string, (Data & { created: number })[]> = { events: [], invoices: [], subscriptions: [annas] };
  playCardService('sk_test_1', lists);

  /** The card service charges Anna, and keeps the invoice for ever, but what it had to tell for 30 days only. */
  const charge = (id: string, type: 'succeeded' | 'failed' = 'succeeded') => {
    // Stripe counts time in whole seconds, the clock in milliseconds.
    const created = Math.floor(clock.now().getTime() / 1000);
    const isPaid = type === 'succeeded';
    // A failed invoice stays open, has no time of payment, and has an amount of 0 further down,
    // while a paid one has 900.
    const state = {
      status: isPaid ? 'paid' : 'open',
      attempted: true,
      status_transitions: { finalized_at: created, paid_at: isPaid ? created : null },
    };
    const invoice = { id, created, customer: 'cus_1', amount_paid: isPaid ? 900 : 0, subscription: 'sub_1', ...state };
    const { payload } = invoiceEvent(`evt_of_${id}`, type, invoice, clock.now());
    // Stripe lists the newest first, so new entries go to the front. The text itself is returned
    // too, as a test may send it later.
    lists['events']!.unshift(JSON.parse(payload));
    lists['invoices']!.unshift(invoice);
    return payload;
  };
  /** The card service tells it, as it does for some days. */
  const tell = async ({ url }: { url: string }, payload: string) => {
    // The signature covers the exact text of the body, so the payload is sent as it is. The secret
    // has to be the one stored with the webhooks below.
    const { generateTestHeaderString } = (await import('stripe')).default.webhooks;
    const signature = generateTestHeaderString({ payload, secret: 'whsec_1', timestamp: clock.now().getTime() / 1000 });
    const answer = await fetch(`${url}/functions/stripeExpressApp${stripeHooks[1]!.url}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'stripe-signature': signature },
      body: payload,
    });
    assert.equal(answer.status, 200);
  };
  const recorded = ({ documents }: Pick<Awaited<ReturnType<typeof testBusiness>>, 'documents'>) =>
    documents
      .query({ collection: 'subscriptionPayments', where: [], order: [{ field: 'date', direction: 'asc' }] })
      .map(({ invoice, status }) => `${invoice.data.object.id} ${status === 'failed' ? 'failed' : 'paid'}`);

  // The block closes the business at its end. All that is charged after it happens while nothing
  // is running.
  {
    await using business = await testBusiness({ dataDir }, clock);
    const anna = await business.member();
    await business.documents.write([
      put(stripePublishablePath, { publishableKey: 'pk_test_1' }),
      put(stripeSecretPath, { secretKey: 'sk_test_1' }),
    ]);
    await business.documents.write([
      ...stripeHooks.map((hook) => put(`${stripeHooksPath}/${hook.id}`, { ...hook, secret: 'whsec_1' })),
      put('subscriptions/annas', { uid: anna.uid, subscriptionId: 'sub_1', status: 'active' }),
    ]);
    await allDone(business);
    // Charged but not told, so its record a day later can only come from the business asking for
    // it.
    charge('first');
    clock.move({ days: 1 });
    await allDone(business);
    assert.deepEqual(recorded(business), ['first paid'], 'also while the business is open, each day');
    clock.move({ hours: 1 });
    charge('second');
    clock.move({ hours: 1 });
    // This one is told, while `second`, an hour older, isn't. The next start would miss `second`
    // if it looked no further back than the last payment it had heard of.
    await tell(business, charge('heard', 'failed'));
  }
  clock.move({ days: 10 });
  charge('third');
  clock.move({ hours: 1 });
  charge('refused', 'failed');
  clock.move({ days: 30 });
  charge('fourth');
  clock.move({ days: 5 });
  const last = charge('fifth', 'failed');
  const month = clock.now().getTime() / 1000 - 30 * 24 * 60 * 60;
  // At this point `third` and `refused` are about 35 days old, so their events are gone and just
  // their invoices are left. `fourth`, five days old, and `fifth` still have both.
  lists['events'] = lists['events']!.filter(({ created }) => created >= month);

  // The second round starts on data that is already complete, and must add nothing.
  for (const _ of [1, 2]) {
    await using business = await testBusiness({ dataDir }, clock);
    await allDone(business);
    const old = ['first paid', 'second paid', 'heard failed', 'third paid', 'refused failed'];
    assert.deepEqual(recorded(business), [...old, 'fourth paid', 'fifth failed']);
    // A webhook for a payment that was already fetched has to be accepted, but may not make an
    // eighth record.
    await tell(business, last);
    assert.equal(recorded(business).length, 7, 'the service still repeats the last one');
  }
});
