/*
 * Runs the accounts client against a test backend, with several tabs that share one store. Storage
 * events reach the other tabs at once, so a test can check one tab right after another has acted.
 * The tests cover the shared session, the messages of failures, and what ends a session and what
 * doesn't.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testBusiness } from '../../../tests/business.ts';
import type { Account } from './accounts.ts';
import { createAccounts } from './client.ts';

/** What the tabs of one browser share: each hears of the others' changes. */
function browser(baseUrl: string) {
  const items = new Map<string, string>();
  const tabs: EventTarget[] = [];
  return function openTab() {
    const tab = new EventTarget();
    tabs.push(tab);
    const tell = (key: string) => {
      // As in real browsers, the tab that writes gets no event itself.
      for (const other of tabs) if (other !== tab) other.dispatchEvent(Object.assign(new Event('storage'), { key }));
    };
    const storage = {
      getItem: (key: string) => items.get(key) ?? null,
      setItem(key: string, value: string) {
        // Stored before the others are told, because they read the store again within the event.
        items.set(key, value);
        tell(key);
      },
      removeItem(key: string) {
        items.delete(key);
        tell(key);
      },
    };
    return createAccounts({ baseUrl, storage, tabs: tab });
  };
}

test('one session for all tabs, over reloads, until one of them signs out', async () => {
  await using business = await testBusiness();
  const openTab = browser(business.url);
  const [first, second] = [openTab(), openTab()];
  const seen: (Account | null)[] = [];
  second.follow((account) => seen.push(account));
  assert.equal(await first.ready(), null);
  assert.equal(await first.token(), null);

  const anna = await first.create('anna@example.com', 'secret');
  assert.equal(second.current?.uid, anna.uid);
  const reloaded = openTab();
  assert.equal((await reloaded.ready())?.uid, anna.uid);
  assert.equal(business.accounts.caller(await reloaded.token())?.uid, anna.uid);

  await second.signOut();
  assert.deepEqual([first.current, reloaded.current, await first.token()], [null, null, null]);
  // The reloaded tab may store a renewed token meanwhile, but the account in it is the same, so
  // `second` reports nothing more.
  assert.deepEqual(
    seen.map((account) => account?.uid ?? null),
    [null, anna.uid, null],
  );
});

test('a failure says what to do, in the backend’s own words', async () => {
  await using business = await testBusiness();
  const accounts = browser(business.url)();
  const owner = 'owner@example.com';
  await assert.rejects(accounts.signIn(owner, 'wrong!'), { message: "That email address or password isn't right." });
  await assert.rejects(accounts.create(owner, 'secret'), { message: /already an account/ });
  // Five characters, one short of the minimum.
  await assert.rejects(accounts.create('anna@example.com', 'short'), { message: /at least 6 characters/ });
  assert.equal(accounts.current, null);
});

test('a lost connection signs nobody out, an ended session does', async (context) => {
  await using business = await testBusiness();
  const openTab = browser(business.url);
  const accounts = openTab();
  await accounts.signIn('owner@example.com', 'owner-password');
  const token = await accounts.token();

  const now = Date.now();
  // Within the last five minutes of the token a renewal is tried. It fails here, and the old token
  // is still given out because it hasn't expired.
  const time = context.mock.method(Date, 'now', () => now + 58 * 60_000);
  const network = context.mock.method(globalThis, 'fetch', () => Promise.reject(new TypeError('fetch failed')));
  assert.equal(await accounts.token(), token, 'good for two more minutes');
  time.mock.mockImplementation(() => now + 61 * 60_000);
  await assert.rejects(accounts.token(), /check your connection/);
  // A new tab takes the account from the store without waiting for the backend.
  assert.equal((await openTab().ready())?.email, 'owner@example.com');
  // A hotel's network answers for everybody, until one has paid.
  network.mock.mockImplementation(() => Promise.resolve(new Response('<h1>Welcome</h1>', { status: 401 })));
  // HTML can't be read as JSON, so this 401 counts as an unreachable backend and not as a refusal.
  await assert.rejects(accounts.reload(), /check your connection/);
  assert.ok(accounts.current);

  network.mock.restore();
  business.clock.move({ hours: 4 });
  assert.equal(business.accounts.caller(token), null);
  // Without a replacement function the mock passes calls on and records them.
  const fetches = context.mock.method(globalThis, 'fetch');
  assert.ok(business.accounts.caller(await accounts.token()));
  const { headers } = fetches.mock.calls[0]!.arguments[1] as RequestInit;
  assert.equal((headers as Record<string, string>)['authorization'], `Bearer ${token}`, 'says whose turn it is');

  // The backend now reports the session as ended, so `reload` gives null instead of failing.
  business.db.exec('DELETE FROM account_sessions');
  assert.equal(await accounts.reload(), null);
  assert.equal(accounts.current, null);
});
