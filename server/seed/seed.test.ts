import assert from 'node:assert/strict';
import { test } from 'node:test';
import { flatPages } from '#domain/menu';
import { pageRoutes } from '#domain/routes';
import { testBusiness } from '../../tests/business.ts';
import { seed } from './seed.ts';

test('what a business starts with is written once, and stays as staff leave it', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [location] = documents.query({ collection: 'location/location/locations', where: [], order: [] });
  assert.ok(documents.read(`staffDisplay/${location['id']}`));
  await documents.write([
    { type: 'delete', path: `location/location/locations/${location['id']}` },
    { type: 'merge', path: 'theme/theme', data: { homepage: '/products' } },
  ]);

  await seed(business.business);
  assert.equal(documents.query({ collection: 'location/location/locations', where: [], order: [] }).length, 0);
  assert.equal(documents.read('theme/theme')?.['homepage'], '/products');

  // As if this record had come with a later version.
  business.db.exec("DELETE FROM seeded WHERE name = 'business:features/features'");
  await documents.write([{ type: 'delete', path: 'features/features' }]);
  await seed(business.business);
  assert.equal(documents.read('features/features')?.['store'], true);
});

test('everything that a new business links to exists', async () => {
  await using business = await testBusiness();
  const theme = business.documents.read('theme/theme')!;
  const profile = business.documents.read('profileSettings/profileSettings')!;
  const links = [theme['homepage'], ...[...theme['homepages'], ...flatPages(theme), ...profile['customPages']].map(({ route }) => route)];
  const known = pageRoutes.map(({ path }) => `/${path}`);
  assert.deepEqual(
    links.filter((link) => !known.includes(link)),
    [],
  );
});
