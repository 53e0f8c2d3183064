/*
 * Calls cloud functions over HTTP and checks who is let in, what bodies and answers look like, and
 * how oversized or endless requests are cut off. Each test starts a business of its own, which
 * `await using` closes at the end of the test, even when an assertion fails. Three of the tests
 * add small functions whose paths begin with `stripe/`, so that a status code comes from the rules
 * around a function. The calls to `stripeExpressApp/` paths meet functions that the tests don't
 * add themselves.
 */
import assert from 'node:assert/strict';
import { request } from 'node:http';
import { test } from 'node:test';
import { type Person, testBusiness } from '../../tests/business.ts';
import { CallError } from '../business.ts';

test('who may call what, and for whom', async () => {
  await using business = await testBusiness();
  const people = {
    guest: undefined,
    member: await business.member(),
    developer: await business.member('developer'),
    staff: await business.member('staff'),
    manager: await business.member('manager'),
    owner: await business.owner(),
  } satisfies Record<string, Person | undefined>;
  // The ids in the table are those of `member`, so in the last five rows only that column is about
  // the caller's own account.
  const { uid } = people.member;
  const run = ({ caller }: { caller: { uid: string } | null }) => ({ by: caller?.uid ?? null });
  // They share one `run` and differ only in `who`, so a different status can't come from the
  // function itself.
  business.functions.add(
    { path: 'stripe/anyone', who: 'anyone', run },
    { path: 'stripe/member', who: 'member', run },
    { path: 'stripe/staff', who: 'staff', run },
    { path: 'stripe/manager', who: 'manager', run },
  );

  //        guest member developer staff manager owner
  const table: [string, object, ...number[]][] = [
    ['anyone', {}, 200, 200, 200, 200, 200, 200],
    ['member', {}, 401, 200, 200, 200, 200, 200],
    ['staff', {}, 401, 403, 403, 200, 200, 200],
    ['manager', {}, 401, 403, 403, 403, 200, 200],
    ['member', { uid }, 401, 200, 403, 200, 200, 200],
    ['anyone', { uid }, 403, 200, 403, 200, 200, 200],
    ['anyone', { uids: [uid] }, 403, 200, 403, 200, 200, 200],
    ['anyone', { uids: [uid, people.owner.uid] }, 403, 403, 403, 200, 200, 200],
    ['anyone', { user: { uid } }, 403, 200, 403, 200, 200, 200],
  ];
  // The numbers follow the order of the keys in `people`, so a new person needs a new column in
  // the same place. With `uids: [uid, owner's uid]` the member gets 403, as one foreign id is
  // enough, while staff, manager and owner get 200. A guest has no id, so naming anybody is
  // refused.
  for (const [path, body, ...expected] of table) {
    const answers = await Promise.all(Object.values(people).map((person) => business.call(`stripe/${path}`, body, person)));
    assert.deepEqual(
      answers.map(({ status }) => status),
      expected,
      `${path} ${JSON.stringify(body)}`,
    );
  }

  // The same person calls again without signing in anew. So roles have to be looked up at the call
  // and can't be kept from the time of signing in.
  await business.documents.write([{ type: 'delete', path: `users/${people.staff.uid}/groups/staff` }]);
  assert.equal((await business.call('stripe/staff', {}, people.staff)).status, 403, 'a role that was taken away is gone at once');
});

test('what goes in and what comes out', async () => {
  await using business = await testBusiness();
  business.functions.add(
    { path: 'stripe/echo', who: 'anyone', run: ({ body }) => body },
    { path: 'stripe/mine', who: 'member', run: ({ body }) => body },
    { path: 'stripe/nothing', who: 'anyone', run() {} },
    { path: 'stripe/no', who: 'anyone', run: () => false },
    { path: 'stripe/text', who: 'anyone', run: () => new Response('uid-of-somebody', { headers: { 'content-type': 'text/plain' } }) },
    {
      path: 'stripe/refused',
      who: 'anyone',
      // The third argument is merged into the answer beside `message`, as the assertion on
      // `stripe/refused` shows.
      run() {
        throw new CallError(402, 'The card was refused.', { raw: { message: 'Your card was declined.' } });
      },
    },
    {
      path: 'stripe/broken',
      who: 'anyone',
      run() {
        throw new Error('secret details');
      },
    },
    { method: 'GET', path: 'stripe/read', who: 'anyone', run: () => ({ read: true }) },
  );
  // Without `init` this is a guest's POST of an empty object. An `init` of `{}` makes it a GET.
  // The answer stays text, so that the assertions compare it character by character.
  const send = async (path: string, init: RequestInit = { method: 'POST', body: '{}' }) => {
    const response = await fetch(`${business.url}/functions/${path}`, init);
    return [response.status, await response.text()];
  };
  // 5,000,011 bytes with the JSON around the text: more than the 1,048,576 of a member, less than
  // the 10,485,760 of staff. The owner counts as staff and gets it back whole, a guest gets 413.
  const large = JSON.stringify({ text: 'x'.repeat(5_000_000) });

  const headers = { authorization: `Bearer ${(await business.owner()).token}` };
  assert.deepEqual(await send('stripe/echo', { method: 'POST', body: large, headers }), [200, large]);
  assert.equal((await send('stripe/echo', { method: 'POST', body: large }))[0], 413);
  assert.deepEqual(await send('stripe/echo/'), [200, '{}']);
  // Only null and undefined become `{}`. The `false` of the next call has to arrive as it is.
  assert.deepEqual(await send('stripe/nothing'), [200, '{}']);
  assert.deepEqual(await send('stripe/no'), [200, 'false']);
  assert.deepEqual(await send('stripe/text'), [200, 'uid-of-somebody']);
  assert.deepEqual(await send('stripe/read', {}), [200, '{"read":true}']);
  assert.deepEqual(await send('stripe/refused'), [402, '{"raw":{"message":"Your card was declined."},"message":"The card was refused."}']);
  // Both bodies fail in `parse`: the first is no JSON, the second is JSON but a list.
  assert.equal((await send('stripe/echo', { method: 'POST', body: '{"half":' }))[0], 400);
  assert.equal((await send('stripe/echo', { method: 'POST', body: '[1]' }))[0], 400);
  // The same broken body as above, but 401 instead of 400, because the role is checked before the
  // body arrives.
  assert.equal((await send('stripe/mine', { method: 'POST', body: '{"half":' }))[0], 401, 'strangers’ bodies are not even read');
  // This is a GET, and the method is part of a function's key, so a path listed for POST isn't
  // found.
  assert.equal((await send('stripeExpressApp/autoprocess', {}))[0], 404);
  assert.equal((await send('stripe/unheard-of'))[0], 404);

  // The mock keeps the expected error out of the output and counts it: the details belong in the
  // log once, and not in the answer.
  const silence = test.mock.method(console, 'error', () => {});
  const [status, text] = await send('stripe/broken');
  assert.equal(status, 500);
  assert.doesNotMatch(String(text), /secret/);
  assert.equal(silence.mock.callCount(), 1);
  silence.mock.restore();
});

test('nobody holds the others up with what they send', async () => {
  await using business = await testBusiness();
  const [anna, sam] = [await business.member(), await business.member('staff')];
  business.functions.add(
    { path: 'stripe/mine', who: 'member', run: () => true },
    { path: 'stripe/anyone', who: 'anyone', run: () => true },
  );

  // Counts microseconds of computing, not of waiting, so 1e6 is one second. The server runs in
  // this process, so its work on the 20 long paths is included. A pattern that backtracks over
  // 15,000 slashes would exceed this.
  const before = process.cpuUsage();
  const slashes = await Promise.all(Array.from({ length: 20 }, () => fetch(`${business.url}/functions/a${'/'.repeat(15_000)}b`)));
  const { user } = process.cpuUsage(before);
  assert.deepEqual([...new Set(slashes.map(({ status }) => status))], [404]);
  assert.ok(user < 1e6, `this took ${user / 1000} ms`);

  // Bodies that never end: whoever may not call, or has said enough, gets the answer before their end
  const begin = (path: string, bytes: number, person?: Person) =>
    new Promise<number>((resolve, reject) => {
      // Chunked requests announce no length, so the limit must take effect while the bytes are
      // counted.
      const headers = { 'transfer-encoding': 'chunked', ...(person && { authorization: `Bearer ${person.token}` }) };
      const asked = request(`${business.url}/functions/stripe/${path}`, { method: 'POST', headers }, (answer) => {
        resolve(answer.statusCode!);
        asked.destroy();
      });
      // Once the answer has resolved the promise, an error from breaking off the request changes
      // nothing.
      asked.on('error', reject);
      // There is no `end()` on purpose: a server that waited for the whole body would never
      // answer, and the test would hang.
      asked.write('x'.repeat(bytes));
    });
  // The stranger is refused for the role after 10 bytes. The other two may call, but send more
  // than a guest's limit and more than the 1,048,576 bytes of a member.
  assert.deepEqual(await Promise.all([begin('mine', 10), begin('anyone', 20_000), begin('mine', 1_100_000, anna)]), [401, 413, 413]);

  // One id more than a member may ask for. The list is only about 26 KB, so the 400 comes from the
  // number of ids and not from the size. Without the first id 2000 are left, which pass, and staff
  // may send all 2001.
  const many = Array.from({ length: 2001 }, (_, n) => `nobody${n}`);
  const ask = async (uids: string[], by: Person) => (await business.call('stripeExpressApp/users/exchangeuids', { uids }, by)).status;
  assert.deepEqual([await ask(many, anna), await ask(many.slice(1), anna), await ask(many, sam)], [400, 200, 200]);
});

test('staff look after members’ accounts, but not after those of managers', async () => {
  await using business = await testBusiness();
  const [staff, manager, member] = [await business.member('staff'), await business.member('manager'), await business.member()];
  // The new address is made of both ids, so no two of these changes compete for the same one. The
  // password is that of whoever makes the change, not of the account's owner.
  const change = async (by: Person, of: Person) => {
    const newEmail = `${by.uid}.${of.uid}@example.com`.toLowerCase();
    return (await business.call('stripeExpressApp/users/changeEmail', { uid: of.uid, newEmail, password: by.password }, by)).status;
  };
  assert.deepEqual([await change(staff, member), await change(staff, manager), await change(manager, staff)], [200, 403, 200]);
  assert.deepEqual([await change(member, staff), await change(member, member)], [403, 200]);
  assert.equal((await business.call('stripeExpressApp/user/delete', { uid: manager.uid }, staff)).status, 403);
  assert.equal((await business.call('stripeExpressApp/user/delete', {}, staff)).status, 400);
  // Comes last, as the member's account is needed by the changes above.
  assert.equal((await business.call('stripeExpressApp/user/delete', { uid: member.uid }, staff)).status, 200);
});
