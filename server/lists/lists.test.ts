/*
 * Tests that records stored without an `index` still show up in lists, which are read in that
 * order. The first sends records through the webhook endpoint and reads them back as staff. The
 * second starts a business twice on one data folder, as only a start repairs what is already
 * stored.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { testBusiness } from '../../tests/business.ts';

test('what other systems store without a place in its list is found there, at the end', async () => {
  await using business = await testBusiness();
  const { uid } = await business.member();
  const kept = `users/${uid}/custom/display/pets`;
  const staff = await business.member('staff');
  const send = (path: string, data: object) =>
    business.call('stripeExpressApp/webhooks/endpoints/data', { path, dataType: 'raw', importType: 'set', data }, staff);
  await send('products/towel', { title: 'Towel' });
  await send('products/mat', { title: 'Mat', index: 3 });
  await send(`${kept}/rex`, { name: 'Rex' });

  const database = business.connect(staff).business;
  const listed = async (path: string) => (await database.collection(path).orderBy('index').get()).map(({ id }) => id);
  // `mat` keeps its 3 and `towel` gets 999, so `mat` comes first though it was sent later. Without
  // an `index`, `towel` and `rex` would be missing here altogether.
  assert.deepEqual([await listed('products'), await listed(kept)], [['mat', 'towel'], ['rex']]);
});

test('what an earlier version stored without a place is listed from the next start on', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'lists-'));
  try {
    {
      await using business = await testBusiness({ dataDir });
      await business.documents.write([{ type: 'set', path: 'products/towel', data: { title: 'Towel' } }]);
      // The write above has already got its `index` from the guard. Plain SQL goes past the guard
      // and takes it out again.
      business.db.exec("UPDATE documents SET data = json_remove(data, '$.index') WHERE id = 'towel'");
    }
    await using business = await testBusiness({ dataDir });
    assert.equal(business.documents.read('products/towel')!['index'], 999);
  } finally {
    rmSync(dataDir, { recursive: true, force: true });
  }
});
