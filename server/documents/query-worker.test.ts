/*
 * Runs slow queries against a running business and checks what callers notice: quick requests
 * overtake long ones, rights apply to what a search finds, large results come back whole and in
 * order, and a flood from one address leaves others their turn. Each test has its own data
 * directory. The business closes at the end of an inner block, so the database is shut before the
 * directory is removed.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { testBusiness } from '../../tests/business.ts';

test('what takes long to find keeps nobody waiting, and shows no more than the caller may see', async () => {
  const dataDir = mkdtempSync(`${tmpdir()}/search-`);
  {
    await using business = await testBusiness({ dataDir });
    const [anna, ben] = [await business.member(), await business.member()];
    const note = 'Slow and quiet. '.repeat(100);
    // Only multiples of 1000 belong to anna: o0, o1000, o2000, o3000 and o4000. Her query leaves
    // out o1000, so four of the 5000 records may reach her.
    const order = (n: number) => ({
      type: 'set' as const,
      path: `formSubmissions/o${n}`,
      data: { uid: n % 1000 ? ben.uid : anna.uid, n, note },
    });
    await business.documents.write(Array.from({ length: 5000 }, (_, n) => order(n)));

    const { business: documents } = business.connect(anna);
    const answers: string[] = [];
    const orders = documents.collectionGroup('formSubmissions').where('n', '!=', 1000);
    const slow = orders.get().then((found) => {
      answers.push('slow');
      return found.map(({ id }) => id);
    });
    const told: string[][] = [];
    // The follower has four records at most until `p` is written below, so a list of five shows
    // that the later change has reached it.
    const followed = new Promise<void>((resolve) => {
      orders.follow((found) => {
        told.push(found.map(({ id }) => id));
        if (told.at(-1)?.length === 5) resolve();
      });
    });
    // Asked after the slow query, so `quick` comes first in `answers` only if the search doesn't
    // hold this read up.
    await documents.doc('theme/theme').get();
    answers.push('quick');
    assert.deepEqual(await slow, ['o0', 'o2000', 'o3000', 'o4000']);
    assert.deepEqual(answers, ['quick', 'slow']);
    await documents.doc('formSubmissions/p').set({ uid: anna.uid, n: 0 });
    await followed;
    assert.deepEqual(told.at(-1), ['o0', 'o2000', 'o3000', 'o4000', 'p']);
  }
  // SQLite deletes this log when the last connection to the database closes, so a log still here
  // means that some connection outlived the business.
  assert.ok(!existsSync(`${dataDir}/business.db-wal`), 'the database was still open');
  rmSync(dataDir, { recursive: true });
});

test('the backend finds more records than anybody could read at once', async () => {
  const dataDir = mkdtempSync(`${tmpdir()}/search-`);
  {
    await using business = await testBusiness({ dataDir });
    // 1.2 million characters a record, 54 million for all 45. `n` is stored negated, so ascending
    // order begins with n44, the reverse of the order of writing.
    const text = 'Long. '.repeat(200_000);
    const numbers = Array.from({ length: 45 }, (_, n) => n);
    for (const n of numbers) await business.documents.write([{ type: 'set', path: `notes/n${n}`, data: { of: { n: -n }, text } }]);
    const order = [{ field: 'of.n', direction: 'asc' as const }];
    assert.deepEqual(
      await business.documents.seek({ collection: 'notes', where: [{ field: 'text', op: '!=', value: '' }], order }),
      numbers.map((n) => `notes/n${n}`).reverse(),
    );
  }
  rmSync(dataDir, { recursive: true });
});

test('a guest who asks for a lot holds up no guest elsewhere', async () => {
  const dataDir = mkdtempSync(`${tmpdir()}/search-`);
  {
    await using business = await testBusiness({ dataDir });
    const text = 'Long and public. '.repeat(100);
    const page = (n: number) => ({ type: 'set' as const, path: `pages/p${n}`, data: { n: n % 100, text } });
    await business.documents.write(Array.from({ length: 5000 }, (_, n) => page(n)));
    const guest = async (localAddress: string) => {
      // `localhost` may resolve to IPv6, which a socket bound to an IPv4 `localAddress` can't
      // connect to.
      const socket = new WebSocket(`${business.url.replace('http', 'ws').replace('localhost', '127.0.0.1')}/documents`, { localAddress });
      await once(socket, 'open');
      // `n` runs from 0 to 99, so no page matches and all answers are empty.
      const where = [
        { field: 'n', op: '<', value: 0 },
        { field: 'text', op: '!=', value: '' },
      ];
      return {
        socket,
        ask: (n: number) =>
          socket.send(JSON.stringify({ type: 'get', n, db: 'business', what: { collection: 'pages', where, order: [] } })),
      };
    };
    // Ten connections from one address ask 20 times each, 200 questions in all. The other guest
    // differs from them by its address.
    const floods = await Promise.all(Array.from({ length: 10 }, () => guest('127.0.0.2')));
    const other = await guest('127.0.0.1');
    let answers = 0;
    for (const { socket, ask } of floods) {
      socket.on('message', () => answers++);
      for (let n = 1; n <= 20; n++) ask(n);
    }
    // The other guest asks only when the flood is being answered. If its question simply joined
    // the end of the line, nearly 200 answers could come before its own.
    while (answers === 0) await pause(1);
    const before = answers;
    other.ask(1);
    await once(other.socket, 'message');
    assert.ok(answers - before < 50, `${answers - before} others came first`);
    for (const { socket } of [...floods, other]) socket.terminate();
  }
  rmSync(dataDir, { recursive: true });
});
