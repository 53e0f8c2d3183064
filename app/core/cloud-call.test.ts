/*
 * Runs `callFunction` against a local server that answers from a table, or not at all where the
 * table holds null. The cases cover timeouts, refusals and broken answers, for a path that can
 * simply be called again and for one that can't. What is compared is the rejected error; a last
 * call checks that a good answer comes back parsed.
 */
import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { test } from 'node:test';
import { callFunction } from './cloud-call.ts';

test('a page waits for a while only, and says that nobody knows yet where money may have moved', async (context) => {
  const answers: Record<string, [status: number, body: string] | null> = {};
  const server = createServer((request, response) => {
    const answer = answers[request.url!.slice(1)];
    if (answer) response.writeHead(answer[0]).end(answer[1]);
  }).listen(0);
  // Requests without an answer keep their connections open, and `close` alone would wait for them.
  context.after(() => {
    server.closeAllConnections();
    server.close();
  });
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const declined = JSON.stringify({ message: 'Your card was declined.' });
  const silent = JSON.stringify({ message: 'Card payments are not working.', raw: { isOpen: true } });
  const wrongKey = JSON.stringify({ message: 'Card payments are not working.', raw: {} });
  // `silent` and `wrongKey` differ only in `raw.isOpen`: with it a refund answered by 502 is open,
  // without it the refund has failed. For the list even `silent` is a plain failure.
  const cases: [path: string, answer: [number, string] | null, status: number, message: RegExp][] = [
    ['stripe/methods/list', null, 0, /longer than usual/],
    ['stripeExpressApp/sales/refund', null, 0, /Nobody knows yet/],
    ['stripeExpressApp/sales/refund', [402, declined], 402, /declined/],
    ['stripeExpressApp/sales/refund', [502, wrongKey], 502, /not working/],
    ['stripeExpressApp/sales/refund', [502, silent], 502, /Nobody knows yet/],
    ['stripeExpressApp/sales/refund', [502, '<h1>Bad gateway</h1>'], 502, /Nobody knows yet/],
    ['stripe/methods/list', [502, silent], 502, /not working/],
    ['stripe/methods/list', [504, ''], 0, /No connection/],
    ['stripeExpressApp/sales/refund', [504, ''], 0, /Nobody knows yet/],
  ];
  // One after the other, because cases with the same path share its entry in `answers`.
  for (const [path, answer, status, message] of cases) {
    answers[path] = answer;
    // Only the unanswered cases get short waits, 50 ms for the list and 100 ms for the refund.
    const call = callFunction(base, path, { method: 'POST' }, answer ? undefined : { usual: 50, deed: 100 });
    await assert.rejects(call, (error: { status: number; message: string; isOpen?: true }) => {
      assert.deepEqual([error.status, !!error.isOpen], [status, /Nobody/.test(message.source)]);
      assert.match(error.message, message);
      return true;
    });
  }
  answers['stripeExpressApp/sales/refund'] = [200, '{"id":"one"}'];
  assert.deepEqual(await callFunction(base, 'stripeExpressApp/sales/refund', { method: 'POST' }), { id: 'one' });
});
