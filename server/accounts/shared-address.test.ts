/*
 * Checks on a running test business that people who share a network address don't shut each other
 * out, and what an expired token is still good for. Each test starts a business of its own, so
 * counts from one don't reach the next. Load comes from `slowBody`, which leaves a request
 * unfinished, and from `many`, which starts requests side by side. Limits that depend on time are
 * tested by moving the business's clock.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Person, testBusiness } from '../../tests/business.ts';
import { dataEndpointPath } from '#domain/webhooks';
import { sent } from '../../tests/wait-for-jobs.ts';
import { Newcomers } from '../newcomers.ts';
import type { BusinessAccounts } from './accounts.ts';

type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

/** Says that it sends so much, and sends one letter. */
async function slowBody({ url }: TestBusiness, path: string, size: number): Promise<Socket> {
  const socket = connect(Number(new URL(url).port), 'localhost');
  // The server may cut the connection, and in Node an 'error' event without a listener is thrown.
  socket.on('error', () => {});
  await once(socket, 'connect');
  // Announces `size` bytes but sends only `{`, so the server is left waiting for the rest.
  socket.write(`POST ${path} HTTP/1.1\r\nhost: studio\r\ncontent-type: application/json\r\ncontent-length: ${size}\r\n\r\n{`);
  return socket;
}

const many = <T>(count: number, make: (n: number) => Promise<T>) => Promise.all(Array.from({ length: count }, (_, n) => make(n)));

test('whoever sends slowly keeps nobody on the same address waiting', { timeout: 20_000 }, async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const paths = ['/accounts/sign-in', '/functions/stripeExpressApp/users/checkPasswordUnknown'];
  const sockets = await many(120, (n) => slowBody(business, paths[n % 2]!, 1000));
  await pause(100);
  await business.signIn(anna);
  const { email } = anna;
  assert.equal((await business.call('stripeExpressApp/users/checkPasswordUnknown', { email })).body, false);
  // If the slow ones had been dropped, Anna's answers would not show that she gets past them.
  assert.ok(sockets.every((socket) => !socket.closed));
  for (const socket of sockets) socket.destroy();
});

test('what is under way from one address has a limit, and who has sent all of theirs is answered', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  // Announces 40 times 1 MiB. Eight are turned away, so 32 MiB may be under way.
  const sockets = await many(40, () => slowBody(business, `/functions/${dataEndpointPath}`, 1024 * 1024));
  while (sockets.filter((socket) => socket.closed).length < 8) await pause(10);
  await business.signIn(anna);
  await pause(50);
  assert.equal(sockets.filter((socket) => socket.closed).length, 8);
  for (const socket of sockets) socket.destroy();
});

test('guesses from an address shut out neither who is known there nor who has a new password', async () => {
  await using business = await testBusiness();
  const [anna, ben, cleo] = [await business.member(), await business.member(), await business.member()];
  const enter = async ({ email }: Pick<Person, 'email'>, password: string, devices?: string) =>
    business.post('/accounts/sign-in', { email, password, devices });
  // The right password gives its guess back, so the address still has all 100 for the count below.
  const { device } = (await enter(anna, 'secret')).body;
  // Each guess names another account, so the limit of 10 per account is not reached. Without a
  // device, the 100 per address decide.
  const guess = (devices?: string) => many(110, (n) => enter({ email: `nobody${n}@example.com` }, 'guess', devices));
  const statuses = (await guess()).map(({ status }) => status);
  assert.deepEqual(
    [401, 429].map((status) => statuses.filter((one) => one === status).length),
    [100, 10],
  );

  assert.equal((await enter(ben, 'secret')).status, 429);
  assert.equal((await enter(anna, 'secret', device)).status, 200);
  assert.equal((await enter(ben, 'secret', device)).status, 200, 'on a device of the studio, where Anna was signed in');
  await business.post('/accounts/send-password', { email: cleo.email });
  const [, code] = /password\?code=(\w+)/.exec(sent(business).find(({ to }) => to === cleo.email)!.text)!;
  assert.equal((await business.post('/accounts/password', { code, password: 'brand new' })).status, 200);
  // The address is still used up, but for an hour after a new password it isn't counted for Cleo.
  assert.equal((await enter(cleo, 'brand new')).status, 200);

  // With the address used up, only the device's own 10 guesses are left. Ben's sign-in there was
  // given back.
  const byDevice = (await guess(device)).map(({ status }) => status);
  assert.equal(byDevice.filter((status) => status === 401).length, 10, 'who has signed in once has no more guesses than others');
});

test('newcomers on a shared address are slowed down, and never shut out', async (context) => {
  // Without a replacement the mock still runs the real `enter` and just records the calls.
  const { mock: entering } = context.mock.method(Newcomers.prototype, 'enter');
  const haveCome = async (number: number) => {
    while (entering.callCount() < number) await pause(1);
  };
  await using business = await testBusiness();
  let count = 0;
  const leaving = new AbortController();
  const signUp = (signal?: AbortSignal) =>
    fetch(`${business.url}/accounts/create`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ email: `new${++count}@example.com`, password: 'secret' }),
      signal: signal ?? null,
    }).then(({ status }) => status);
  assert.deepEqual(new Set(await many(60, () => signUp())), new Set([200]));

  const gone = many(50, () => signUp(leaving.signal)).catch(() => {});
  // 60 from before and 50 now: all must have reached the server before they leave.
  await haveCome(110);
  leaving.abort();
  await gone;
  // The server learns later than the client that a connection is gone, so this waits until each
  // recorded response is closed.
  while (entering.calls.some(({ arguments: [, , answer] }) => !answer.closed)) await pause(1);
  const answers: number[] = [];
  const waiting = many(5, () => signUp().then((status) => answers.push(status)));
  await haveCome(115);
  await pause(200);
  assert.deepEqual(answers, []);
  business.clock.move({ seconds: 5 });
  while (answers.length < 1) await pause(1);
  business.clock.move({ seconds: 10 });
  await waiting;
  // Two of the five get in within 15 seconds, and the others are answered with 429 instead of
  // being left waiting.
  assert.deepEqual(answers.sort(), [200, 200, 429, 429, 429]);
  business.clock.move({ minutes: 61 });
  assert.equal(await signUp(), 200);
});

test('a token that has expired says whose turn it is, and nothing else', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const accounts = business.accounts as BusinessAccounts;
  // Tokens are taken for 60 + 120 minutes, so this one has expired, while its session may stay
  // unused for 400 days.
  business.clock.move({ days: 3 });
  assert.deepEqual([accounts.turnOf(anna.token)?.uid, accounts.caller(anna.token)], [anna.uid, null]);
  assert.equal((await business.post('/accounts/send-address', {}, anna)).status, 401);
  // Changing the id breaks the signature, which is checked for expired tokens too.
  assert.equal(accounts.turnOf(anna.token.replace(/^./, '-')), null);
});
