/*
 * Checks the client of the cloud functions without a network. `Recorded` fills in the abstract
 * members of `CloudOperations` and notes each request as a line of text, which the first test
 * compares with a table. Further tests replace its `cloud` to let a call fail, or expect that
 * nothing was noted. The last one checks by address where the token may go.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defer, of, throwError } from 'rxjs';
import type { Observable } from 'rxjs';
import { CloudOperations } from './cloud-operations.ts';
import type { CloudCalls } from './cloud-operations.ts';
import { carriesToken } from './token-rule.ts';

/**
 * The inherited operations read `cloud`, `api` and `currencyOf` only when they are called. That is
 * why these fields may be set after those of the base class, and why a test can still exchange
 * `cloud` later.
 */
class Recorded extends CloudOperations {
  readonly sent: string[] = [];
  /**
   * `defer` puts off the note until somebody subscribes, as the real calls put off the request.
   * Without it, the check that nothing goes out too early would fail for every observable.
   */
  protected readonly cloud = Object.fromEntries(
    ['get', 'post', 'put'].map((method) => [
      method,
      (path: string, body?: object) =>
        defer(() => {
          // A call without a body leaves just method and path. `JSON.stringify` drops undefined
          // values but keeps null, so `getIntentForElements('anna')` shows no `location`, while
          // `testNotification('email', null)` shows its `templateId`.
          this.sent.push([method, path, body && JSON.stringify(body)].filter(Boolean).join(' '));
          return of({});
        }),
    ]),
  ) as unknown as CloudCalls;
  readonly api = 'https://studio.example/functions/stripeExpressApp';
  /**
   * Only `city` has a currency; any other id stands for an unknown location.
   */
  protected currencyOf = (id: string) => (id === 'city' ? 'nzd' : undefined);
}

test('what each operation sends', async () => {
  const date = new Date('2030-01-07T09:00:00Z');
  const cases: [(cloud: Recorded) => unknown, string][] = [
    [(c) => c.getIntentForElements('anna'), 'post stripe/intents/create {"uid":"anna","amount":0}'],
    [(c) => c.getMethods('anna'), 'post stripe/methods/list {"uid":"anna"}'],
    [(c) => c.subscribe('anna', 'pm', 'plan'), 'post stripe/subscribe {"uid":"anna","paymentMethodId":"pm","planId":"plan"}'],
    [(c) => c.getCustomer(), 'get stripeExpressApp/customer/'],
    [(c) => c.createCustomer(), 'post stripeExpressApp/createCustomer {}'],
    [
      (c) => c.checkSale('orders', [{ price: 5 }], 500),
      'post stripeExpressApp/sales/check {"kind":"orders","amount":500,"records":"[{\\"price\\":5}]"}',
    ],
    [(c) => c.listCharges(), 'post stripeExpressApp/charges/getAll {}'],
    [(c) => c.listCharges('ch_10'), 'post stripeExpressApp/charges/getAll {"startingAfter":"ch_10"}'],
    [
      (c) => c.addProductPricingPlan('prod', 'month', 1999, 'Gold', 'city'),
      'post stripeExpressApp/product/addplan {"productid":"prod","currency":"nzd","interval":"month","amount":1999,"nickname":"Gold"}',
    ],
    [(c) => c.unsubscribeToPlan('plan', 'cus', 'a'), 'put stripeExpressApp/unsubscribe {"planId":"plan","customerId":"cus","id":"a"}'],
    [
      (c) => c.addWebhook('/webhook/subscription/payment_failed', ['invoice.payment_failed']),
      'post stripeExpressApp/webhook/add {"url":"https://studio.example/functions/stripeExpressApp/webhook/subscription/payment_failed","enabled_events":["invoice.payment_failed"]}',
    ],
    [
      (c) => c.addUserPasswordUnset({ email: 'a@b.c' }),
      'post stripeExpressApp/webhooks/endpoints/create_user {"user":{"email":"a@b.c"},"source":"manual"}',
    ],
    [
      (c) => c.getUsersEngagement('page', 60, date),
      'post stripeExpressApp/users/getByEngagement {"id":"page","time":60,"date":"2030-01-07T09:00:00.000Z"}',
    ],
    [(c) => c.exchangeUidsForUsers([]), 'post stripeExpressApp/users/exchangeuids {"uids":[]}'],
    [(c) => c.testNotification('email', null), 'post stripeExpressApp/test/notifications {"type":"email","templateId":null}'],
  ];
  for (const [call, request] of cases) {
    // A new instance for each case, so that `sent` holds nothing but this request.
    const cloud = new Recorded();
    const answer = call(cloud);
    // Operations that return a promise have subscribed by themselves, so only observables can be
    // checked for sending nothing yet.
    if (answer instanceof Promise) await answer;
    else {
      assert.deepEqual(cloud.sent, [], 'nothing goes out before somebody wants the answer');
      // The fake answers synchronously, so the request is in `sent` as soon as this line is done.
      (answer as Observable<unknown>).subscribe();
    }
    assert.deepEqual(cloud.sent, [request]);
  }
});

test('a sale that is too large even to be asked about is refused in the same words', async () => {
  const cloud = new Recorded();
  // Puts a `cloud` whose `post` fails with this status into the same instance, and returns it.
  const answer = (status: number) => Object.assign(cloud, { cloud: { post: () => throwError(() => ({ status })) } });
  // Status 413 becomes an ordinary answer with a message. Any other error, such as the 500 below,
  // is passed on.
  assert.match((await answer(413).checkSale('orders', [], 5)).message!, /in parts/);
  await assert.rejects(answer(500).checkSale('orders', [], 5));
});

test('a plan for an unknown location fails before anything is sent', () => {
  const cloud = new Recorded();
  let failure: unknown;
  // The error arrives during `subscribe`, so `failure` is set before the next line reads it.
  cloud.addProductPricingPlan('prod', 'month', 1999, 'Gold', 'moon').subscribe({ error: (error) => (failure = error) });
  assert.ok(failure);
  assert.deepEqual(cloud.sent, []);
});

test('the token goes to the cloud functions and to nobody else', () => {
  const functions = ['https://studio.example/functions'];
  // The second address lies below the functions and still gets no token. The third begins with the
  // same characters without being below them, and the fourth has them only in its query, so
  // comparing the start or searching the text wouldn't be enough.
  const cases: [string, boolean][] = [
    ['https://studio.example/functions/stripe/intents/create', true],
    ['https://studio.example/functions/x/oauthCallback?code=1', false],
    ['https://studio.example/functions.evil.example/x', false],
    ['https://evil.example/?to=https://studio.example/functions/x', false],
    ['assets/ionicons.json', false],
  ];
  for (const [address, carries] of cases) assert.equal(carriesToken(address, functions), carries, address);
});
