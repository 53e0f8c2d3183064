/*
 * Runs `stripeProvider` against a small HTTP server on this machine and checks both what it
 * returns and what it sends. `answers` maps a method and path to a status and body, and `asked`
 * keeps the body that was sent there. The steps build on one another: answers are replaced on the
 * way, and a few checks rest on a path not having been asked so far. At the end a rejected key has
 * to come out as a plain error.
 */
import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { test } from 'node:test';
import { stripeProvider } from './stripe.ts';

test('the connected account is asked, and only its own answers reach people', async (t) => {
  // The three customers below differ from this one only in what the lookup has to tell apart: a
  // uid, an older kind of card, or being deleted.
  const customer = { object: 'customer', metadata: {}, invoice_settings: { default_payment_method: null }, default_source: null };
  const answers: Record<string, [number, object]> = {
    'GET /v1/customers/own': [200, { ...customer, id: 'own', metadata: { uid: 'anna' } }],
    'GET /v1/customers/old': [200, { ...customer, id: 'old', default_source: 'card_1' }],
    'GET /v1/customers/gone': [200, { object: 'customer', id: 'gone', deleted: true }],
    'GET /v1/customers/unknown': [404, { error: { type: 'invalid_request_error', code: 'resource_missing', message: 'No such customer' } }],
    'POST /v1/payment_intents': [200, { id: 'pi_1', client_secret: 'pi_1_secret' }],
    'POST /v1/ephemeral_keys': [200, { id: 'ek_1', secret: 'ek_secret' }],
    'POST /v1/customer_sessions': [200, { client_secret: 'cs_secret' }],
    'GET /v1/payment_methods': [401, { error: { type: 'invalid_request_error', message: 'Invalid API Key provided: sk_test_****1' } }],
  };
  // A later request to the same path replaces the earlier one. That a path is in here at all shows
  // that it was asked.
  const asked: Record<string, string> = {};
  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url!, 'http://localhost');
    const after = searchParams.get('starting_after');
    // The cursor becomes part of the name, so the second page of a list can have an answer of its
    // own. The rest of the query is ignored.
    const path = `${request.method} ${pathname}${after ? ` after ${after}` : ''}`;
    // The bodies are form-encoded; decoded, they read like `items[0][price]=gold`.
    asked[path] = decodeURIComponent((await request.toArray()).join(''));
    assert.equal(request.headers.authorization, 'Bearer sk_test_1');
    const [status, body] = answers[path]!;
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
  }).listen(0);
  t.after(() => server.close());
  // Port 0 above lets the system pick a free port, so the client has to be told which one it was.
  const provider = stripeProvider('sk_test_1', { protocol: 'http', host: '127.0.0.1', port: (server.address() as AddressInfo).port });

  assert.deepEqual(await provider.findCustomer('own', 'anna'), { id: 'own', defaultCard: null });
  // This customer has no uid and is still accepted for anna, with the card from the older field.
  assert.deepEqual(await provider.findCustomer('old', 'anna'), { id: 'old', defaultCard: 'card_1' });
  assert.equal(await provider.findCustomer('own', 'ben'), null, "somebody else's customer");
  assert.equal(await provider.findCustomer('gone', 'anna'), null);
  assert.equal(await provider.findCustomer('unknown', 'anna'), null);

  // One call makes three requests, for the payment, the key and the session, and puts the answers
  // together.
  assert.deepEqual(await provider.createPayment('own', 2450, 'aud'), {
    customerId: 'own',
    paymentIntent: { id: 'pi_1', client_secret: 'pi_1_secret' },
    ephemeralKey: { secret: 'ek_secret' },
    customerSession: { client_secret: 'cs_secret' },
  });
  assert.match(asked['POST /v1/payment_intents']!, /customer=own&amount=2450&currency=aud/);

  const charge = { amount: 5, amount_refunded: 0, created: 1, status: 'succeeded', paid: true, refunded: false, failure_code: null };
  Object.assign(answers, {
    'GET /v1/payment_intents/pi_1': [200, { status: 'succeeded', latest_charge: { id: 'ch_1', created: 60 } }],
    'GET /v1/payment_intents/pi_2': [200, { status: 'requires_payment_method', latest_charge: null }],
    'POST /v1/refunds': [200, {}],
    'GET /v1/charges': [
      200,
      {
        has_more: true,
        data: [
          { ...charge, id: 'ch_1', payment_intent: 'pi_1', metadata: { type: 'booking' } },
          { ...charge, id: 'ch_2', payment_intent: 'pi_2', metadata: {} },
        ],
      },
    ],
    'GET /v1/invoice_payments': [200, { data: [{ invoice: 'in_1' }] }],
    'POST /v1/subscriptions': [200, { id: 'sub_1', status: 'active', customer: 'own' }],
    'GET /v1/subscriptions/sub_1': [200, { id: 'sub_1', items: { data: [{ id: 'si_1', price: { id: 'gold' } }] } }],
    'POST /v1/subscriptions/sub_1': [200, {}],
  });
  // The service counts seconds: 60 becomes 60,000 milliseconds. The second payment hasn't
  // succeeded, so it has no time.
  assert.deepEqual([await provider.paidAt('pi_1'), await provider.paidAt('pi_2')], [new Date(60_000), null]);
  await provider.refund({ payment: 'pi_1', amount: 250 });
  // A refund without key, name or charge sends nothing about them.
  assert.equal(asked['POST /v1/refunds'], 'payment_intent=pi_1&amount=250');
  const { data, has_more } = await provider.charges({});
  // The first charge has a type, so no invoice is looked up for it. The second has none and gets
  // 'in_1'.
  assert.deepEqual([data.map(({ invoice }) => invoice), has_more], [[null, 'in_1'], true]); // prettier-ignore
  const ofOne = { ...charge, metadata: {} };
  // Ties the invoice 'in_3' to the payment 'pi_3', the way the service lists it.
  const paidBy = { payment: { type: 'payment_intent', payment_intent: 'pi_3' } };
  Object.assign(answers, {
    'GET /v1/charges': [200, { has_more: true, data: [{ ...ofOne, id: 'ch_4', payment_intent: 'pi_4' }] }],
    'GET /v1/charges after ch_4': [200, { has_more: false, data: [{ ...ofOne, id: 'ch_3', payment_intent: 'pi_3' }] }],
    'GET /v1/invoices': [200, { has_more: false, data: [{ id: 'in_3', payments: { data: [paidBy] } }] }],
  });
  // Both pages are read, and the invoices are matched by payment: 'pi_3' belongs to 'in_3', 'pi_4'
  // to none.
  assert.deepEqual((await provider.chargesOf('own')).map(({ id, invoice }) => [id, invoice]), [['ch_4', null], ['ch_3', 'in_3']]); // prettier-ignore
  assert.deepEqual(await provider.subscribe('own', 'pm_1', 'gold', 'key_1'), { id: 'sub_1', status: 'active', customer: 'own' });
  // The key has to be in the metadata, because `findSubscription` looks for it there.
  assert.match(asked['POST /v1/subscriptions']!, /items\[0\]\[price\]=gold&metadata\[key\]=key_1.*payment_behavior=error_if_incomplete/);
  await provider.changePlan('sub_1', { from: 'gold', to: 'silver', proration: 'none' });
  assert.equal(
    asked['POST /v1/subscriptions/sub_1'],
    'items[0][id]=si_1&items[0][price]=silver&proration_behavior=none&payment_behavior=error_if_incomplete',
  );
  // The subscription is on gold, so a change that starts from bronze is based on something
  // outdated.
  await assert.rejects(provider.changePlan('sub_1', { from: 'bronze', to: 'silver' }), /another plan/);
  // Overwrites what was recorded. If the mark is still there afterwards, no request was sent.
  asked['POST /v1/subscriptions/sub_1'] = 'nothing';
  await provider.changePlan('sub_1', { from: 'silver', to: 'gold' });
  assert.equal(asked['POST /v1/subscriptions/sub_1'], 'nothing', 'it is on this plan already');

  // What was asked before, and what was cancelled, even by somebody else
  const event = (key: string, object: object) => ({ created: 60, request: { idempotency_key: key }, data: { object } });
  // 'pi_5' serves as a payment and as a refunded charge, hence both its `id` and its
  // `payment_intent`. The event before it has another key and must be passed over.
  const events = [event('other', { id: 'pi_0' }), event('key_1', { id: 'pi_5', status: 'succeeded', payment_intent: 'pi_5' })];
  Object.assign(answers, {
    'GET /v1/events': [200, { has_more: false, data: events }],
    'GET /v1/payment_intents/pi_3': [200, { status: 'requires_payment_method' }],
    'GET /v1/payment_intents/pi_4': [200, { status: 'canceled' }],
    'GET /v1/refunds': [200, { has_more: false, data: [{ id: 're_1', created: 60, metadata: {} }] }],
    'POST /v1/payment_intents/pi_3/cancel': [200, {}],
  });
  // The fields that callers don't need are gone, `payment_intent` among them.
  assert.deepEqual(await provider.findCharge('key_1', new Date()), { id: 'pi_5', status: 'succeeded' });
  // The listed refund has no name, so the search goes on among the events, where 'key_1' matches.
  // No event has 'key_2'.
  assert.deepEqual(
    [await provider.findRefund({ payment: 'pi_5', name: 'key_1' }), await provider.findCharge('key_2')],
    [{ payment: 'pi_5' }, null],
  );
  for (const id of ['pi_3', 'pi_4']) await provider.closePayment(id);
  // 'pi_3' was still open and is cancelled. 'pi_4' was cancelled before, so it is read and left
  // alone.
  assert.ok('POST /v1/payment_intents/pi_3/cancel' in asked && !('POST /v1/payment_intents/pi_4/cancel' in asked));

  // Found by way of the subscription's invoice and that invoice's payments.
  const payment = { type: 'payment_intent', payment_intent: 'pi_3' };
  Object.assign(answers, {
    'GET /v1/subscriptions': [200, { data: [{ id: 'sub_0', metadata: {} }, { id: 'sub_1', metadata: { key: 'key_1' } }] }], // prettier-ignore
    'GET /v1/invoices': [200, { data: [{ id: 'in_1' }] }],
    'GET /v1/invoice_payments': [200, { data: [{ payment }] }],
    'GET /v1/subscriptions/sub_2': [200, { status: 'canceled' }],
    'DELETE /v1/subscriptions/sub_1': [200, {}],
    'DELETE /v1/customers/own': [200, {}],
  });
  // Each lookup goes through the same list, in which 'sub_0' has no key at all. An unknown key
  // gives null.
  assert.deepEqual([await provider.findSubscription('own', 'key_1'), await provider.findSubscription('own', 'key_2')], ['sub_1', null]);
  await provider.refundSubscription('sub_1');
  // No amount is sent, so the whole payment goes back.
  assert.equal(asked['POST /v1/refunds'], 'payment_intent=pi_3');
  for (const id of ['sub_1', 'sub_2']) await provider.endSubscription(id);
  await provider.deleteCustomer('own');
  assert.ok('DELETE /v1/customers/own' in asked);
  // 'sub_2' has ended already, so ending it once more must not send a request.
  assert.ok('DELETE /v1/subscriptions/sub_1' in asked && !('DELETE /v1/subscriptions/sub_2' in asked));

  // The provider logs the service's own message, which would clutter the output of the test.
  t.mock.method(console, 'error', () => undefined);
  // The service said 401 and quoted part of the key. Callers get 502 and a message without it.
  await assert.rejects(
    provider.savedCards('own'),
    (error: Error & { status: number }) => error.status === 502 && !error.message.includes('sk_'),
  );
});
