/*
 * Searches 5000 long orders in a test business while a small read is asked for after it, and
 * checks that the small one is answered first. The caller must get only their own orders, and a
 * followed query must report one that is added later. The inner block disposes of the business
 * before the last check looks at its files.
 */
import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { test } from 'node:test';
import { testBusiness } from '../../tests/business.ts';

test('what takes long to find keeps nobody waiting, and shows no more than the caller may see', async () => {
  const dataDir = mkdtempSync(`${tmpdir()}/search-`);
  {
    await using business = await testBusiness({ dataDir });
    const [anna, ben] = [await business.member(), await business.member()];
    const note = 'Slow and quiet. '.repeat(100);
    // Every thousandth order is Anna's: n = 0, 1000, 2000, 3000 and 4000. The query leaves out
    // 1000, so four remain for her.
    const order = (n: number) => ({ type: 'set' as const, path: `orders/o${n}`, data: { uid: n % 1000 ? ben.uid : anna.uid, n, note } });
    await business.documents.write(Array.from({ length: 5000 }, (_, n) => order(n)));

    const { business: documents } = business.connect(anna);
    const answers: string[] = [];
    const orders = documents.collectionGroup('orders').where('n', '!=', 1000);
    const slow = orders.get().then((found) => {
      answers.push('slow');
      return found.map(({ id }) => id);
    });
    const told: string[][] = [];
    const followed = new Promise<void>((resolve) => {
      orders.follow((found) => {
        told.push(found.map(({ id }) => id));
        // Four match at first, so this waits until `p`, written below, has arrived.
        if (told.at(-1)?.length === 5) resolve();
      });
    });
    await documents.doc('theme/theme').get();
    answers.push('quick');
    assert.deepEqual(await slow, ['o0', 'o2000', 'o3000', 'o4000']);
    assert.deepEqual(answers, ['quick', 'slow']);
    await documents.doc('orders/p').set({ uid: anna.uid, n: 0 });
    await followed;
    assert.deepEqual(told.at(-1), ['o0', 'o2000', 'o3000', 'o4000', 'p']);
  }
  // SQLite removes this file when the last connection closes, so a connection left open by a
  // search would show here.
  assert.ok(!existsSync(`${dataDir}/business.db-wal`), 'the database was still open');
  rmSync(dataDir, { recursive: true });
});
