/*
 * Tests the server as a whole with real requests: whose address it believes, and whether requests
 * that were broken off leave their places to others. The tests measure this from outside, by
 * addresses, status codes and the number of runs. Client and server share one process, so the
 * tests can replace `console.warn` and count what the functions do.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { testBusiness } from '../tests/business.ts';
import { readSettings, StartError } from './settings.ts';

test('who somebody speaks for is believed only from the web servers in front', async () => {
  const addresses = async (TRUSTED_PROXIES?: string) => {
    const { trustedProxies } = readSettings({ TRUSTED_PROXIES });
    await using business = await testBusiness({ publicUrl: 'https://studio.example', trustedProxies });
    business.functions.add({ method: 'GET', path: 'address', who: 'anyone', run: ({ address }) => ({ address }) });
    // Resolves with the address that the function was given, which is the server's view of the
    // visitor.
    const ask = (forwarded: string) =>
      new Promise<string>((resolve) => {
        const headers = { 'x-forwarded-for': forwarded };
        request(`${business.url}/functions/address`, { headers }, (answer) =>
          answer.on('data', (text) => resolve(JSON.parse(String(text)).address)),
        ).end();
      });
    return await Promise.all(['203.0.113.7', '198.51.100.1, 10.0.0.2', '127.0.0.1'].map(ask));
  };
  const warning = test.mock.method(console, 'warn', () => {});
  assert.deepEqual(await addresses(), ['203.0.113.7', '10.0.0.2', '127.0.0.1'], 'the one on this machine, and nobody behind it');
  assert.equal(warning.mock.callCount(), 0);
  assert.deepEqual(await addresses('127.0.0.1,10.0.0.0/24'), ['203.0.113.7', '198.51.100.1', '127.0.0.1']);
  assert.deepEqual(await addresses('10.0.0.2'), ['127.0.0.1', '127.0.0.1', '127.0.0.1']);
  assert.match(String(warning.mock.calls[0]?.arguments[0]), /127\.0\.0\.1 speaks for others.*TRUSTED_PROXIES/);
  assert.equal(warning.mock.callCount(), 1);
  warning.mock.restore();
  for (const wrong of ['proxy', '10.0.0.0/0', '10.0.0.0/33', '10.0.0.0/8/8']) {
    assert.throws(() => readSettings({ TRUSTED_PROXIES: wrong }), StartError, wrong);
  }
});

test('whoever fetches much at once gets all of it, also after requests that broke off', async (context) => {
  const appDir = await mkdtemp(join(tmpdir(), 'app-'));
  context.after(() => rm(appDir, { recursive: true }));
  await writeFile(join(appDir, 'index.html'), '<p>The app');
  await using business = await testBusiness({ appDir });
  // They break off after 0 to 9 milliseconds, so at different stages. All come from one address,
  // whose places for files are limited: places that weren't given back would leave the next 100
  // requests waiting.
  const breaking = Array.from({ length: 100 }, (_, n) => {
    const breaksOff = new AbortController();
    setTimeout(() => breaksOff.abort(), n % 10);
    return fetch(business.url, { signal: breaksOff.signal }).catch(() => null);
  });
  await Promise.all(breaking);
  const answers = await Promise.all(
    Array.from({ length: 100 }, async (_, n) => (await fetch(`${business.url}/${n % 2 ? '' : 'missing.js'}`)).status),
  );
  assert.deepEqual([...new Set(answers)].sort(), [200, 404]);
});

test('who has gone by the time of their turn makes nobody else wait', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  let asked = 0;
  // Blocks the whole process for 50 ms on purpose, so that the other requests have to queue.
  const run = () => {
    asked++;
    for (const end = performance.now() + 50; performance.now() < end;);
  };
  business.functions.add({ path: 'long', who: 'member', run });
  const leaves = new AbortController();
  const headers = { authorization: `Bearer ${anna.token}` };
  const ask = () => fetch(`${business.url}/functions/long`, { method: 'POST', headers, body: '{}', signal: leaves.signal });
  const asking = Array.from({ length: 8 }, () => ask().catch(() => null));
  // Leaves only once the first run has begun, so that there are requests still waiting for their
  // turn.
  while (!asked) await pause(1);
  leaves.abort();
  await Promise.all(asking);
  // Eight runs would take 400 ms, so after 600 any that were still to come have happened. Fewer
  // than 6 leaves room for those that began before the server noticed.
  await pause(600);
  assert.ok(asked < 6, `${asked} of 8`);
});
