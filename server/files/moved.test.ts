/*
 * Starts a business twice on the same data folder under two addresses, and checks that a picture's
 * address stored in a record follows the move.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { locationsPath } from '#domain/locations';
import { testBusiness } from '../../tests/business.ts';

test('a business that moves to a new domain shows its pictures there, also in what it reads at the start', async (t) => {
  const dataDir = mkdtempSync(join(tmpdir(), 'moved-'));
  t.after(() => rmSync(dataDir, { recursive: true }));
  const all = { collection: locationsPath, where: [], order: [] };
  // The block ends the first business before the second opens the same folder; `await using`
  // disposes of it at the closing brace.
  {
    await using business = await testBusiness({ dataDir, publicUrl: 'https://old.example.com' });
    const { url } = await business.files.save({ path: 'media/a', type: 'image/png', bytes: Buffer.from('a') });
    assert.match(url, /^https:\/\/old\./);
    const path = business.documents.paths(all)[0]!;
    await business.documents.write([{ type: 'merge', path, data: { image: url } }]);
  }
  await using business = await testBusiness({ dataDir, publicUrl: 'https://new.example.com' });
  // Queried right after the start, so records read into memory before the move must show the new
  // address too.
  const [location] = business.documents.query(all);
  assert.match(location!['image'], /^https:\/\/new\./);
});
