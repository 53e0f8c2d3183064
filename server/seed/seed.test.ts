/*
 * Checks that seeding adds what is new and leaves alone what staff have changed. To replay a step,
 * a test puts records back into an earlier state, deletes the step's name from the seeded table
 * and runs seed again; while the name is there, seed takes the step as done. The assertions then
 * read two stores: documents, with which the business works, and maker, which holds the library of
 * templates.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { CtaElement } from '#domain/cta-element';
import { flatPages } from '#domain/menu';
import { pageRoutes } from '#domain/routes';
import { testBusiness } from '../../tests/business.ts';
import { agentPath } from './documents.ts';
import { seed } from './seed.ts';
import { firstTheme } from './theme.ts';

test('what a business starts with is written once, and stays as staff leave it', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const [location] = documents.query({ collection: 'location/location/locations', where: [], order: [] });
  assert.ok(documents.read(`staffDisplay/${location['id']}`));
  // One record of their own, one deletion and one changed field. The paths are still noted as
  // seeded, so the next seed must neither bring the deleted location back nor reset the homepage.
  await documents.write([
    { type: 'set', path: 'location/location/locations/own', data: {} },
    { type: 'delete', path: `location/location/locations/${location['id']}` },
    { type: 'merge', path: 'theme/theme', data: { homepage: '/products' } },
  ]);

  await seed(business.business);
  assert.deepEqual(documents.paths({ collection: 'location/location/locations', where: [], order: [] }), [
    'location/location/locations/own',
  ]);
  assert.equal(documents.read('theme/theme')?.['homepage'], '/products');

  // As if this record had come with a later version.
  business.db.exec("DELETE FROM seeded WHERE name = 'business:features/features'");
  // Deleting the note alone would change nothing, as seed doesn't overwrite a record that it
  // finds. With note and record both gone, it writes the record again.
  await documents.write([{ type: 'delete', path: 'features/features' }]);
  await seed(business.business);
  assert.equal(documents.read('features/features')?.['store'], true);
});

test('everything that a new business links to exists', async () => {
  await using business = await testBusiness();
  const theme = business.documents.read('theme/theme')!;
  const profile = business.documents.read('profileSettings/profileSettings')!;
  const links = [theme['homepage'], ...[...theme['homepages'], ...flatPages(theme), ...profile['customPages']].map(({ route }) => route)];
  // Route paths come without the leading slash that links have.
  const known = pageRoutes.map(({ path }) => `/${path}`);
  // Comparing the leftovers with an empty list makes a failure name the links that lead nowhere.
  assert.deepEqual(
    links.filter((link) => !known.includes(link)),
    [],
  );
});

test('forms and cards of templates that came without a collection get theirs, also for whoever installs the template later', async () => {
  await using business = await testBusiness();
  const { documents, maker } = business.business;
  const form = 'forms/forms/forms/studioHealth';
  const card = 'rewardPrograms/rewardPrograms/programs/studioVisits';
  // The form has no collection and must get one. The card already has a group, though not the
  // template's, and must keep it.
  await documents.write([
    { type: 'set', path: form, data: { name: 'Our own questions', collection: null } },
    { type: 'set', path: card, data: { name: 'Visits', groupId: 'ours' } },
  ]);
  const library = 'users/agent00000000000000000000000';
  const asset = `${library}/assets/studio-studioHealth`;
  const { ids } = maker.read(`${library}/packages/studio`)!;
  // The package as it was before the two collections belonged to it.
  const earlier = ids.filter((id: string) => !['studio-studioForms', 'studio-studioCards'].includes(id));
  // Just the form's asset loses its collection here. The card's asset in the library keeps its
  // group, which matters for the count at the end.
  await maker.write([
    { type: 'merge', path: asset, data: { asset: { collection: null } } },
    { type: 'merge', path: `${library}/packages/studio`, data: { ids: earlier } },
  ]);
  business.db.exec("DELETE FROM seeded WHERE name = 'templates:collections'");
  await seed(business.business);

  const { name, collection } = documents.read(form)!;
  assert.deepEqual([name, documents.read(`formCollections/${collection}`)?.['name']], ['Our own questions', 'Forms']);
  assert.equal(documents.read(card)!['groupId'], 'ours', 'What staff have sorted stays');
  // The template's group is written along with a card that needs it. This card needs none, so no
  // group may appear.
  assert.equal(documents.query({ collection: 'rewardProgramGroups', where: [], order: [] }).length, 0);
  assert.equal(documents.read('forms/forms/forms/shopWish'), null, 'What isn’t there stays away');
  assert.equal(maker.read(asset)!['asset'].collection, 'studioForms');
  const now: string[] = maker.read(`${library}/packages/studio`)!['ids'];
  // Two ids were taken out and one comes back: a collection's id returns only with an asset that
  // lacked its collection, and the card's asset didn't.
  assert.deepEqual([now.includes('studio-studioForms'), now.length], [true, earlier.length + 1]);
});

test('“My bookings” comes to earlier menus and home pages, unless staff have changed them', async () => {
  const isEarlier = ({ route }: { route?: string | null }) => route !== '/bookings';
  // Three menus that seed must recognise as unchanged, and one that staff have rearranged. Each
  // round needs a new business, since seeding changes the records.
  for (const menu of ['first', 'studio', 'shop', 'own']) {
    await using business = await testBusiness();
    const { documents, maker } = business.business;
    const library = (id: string) => `${agentPath}/assets/${id}`;
    const offered = maker.read(library('studio-features_menu'))!['asset'];
    const made = menu === 'studio' || menu === 'shop' ? maker.read(library(`${menu}-features_menu`))!['asset'] : firstTheme().pages;
    const earlier = made.filter(isEarlier);
    const home = maker.read(library('studio-studioHome1'))!['asset'];
    const before = { ...home, ctas: home.ctas.filter(isEarlier) };
    // Makes sure that the filter took out exactly one entry from the menu and one from the page.
    // Otherwise the earlier state would equal the present one and the test would prove nothing.
    assert.deepEqual([made.length - earlier.length, home.ctas.length - before.ctas.length], [1, 1]);
    // The same entries in another order already count as changed by staff.
    const pages = menu === 'own' ? [...earlier].reverse() : earlier;
    await documents.write([
      { type: 'merge', path: 'theme/theme', data: { pages } },
      { type: 'set', path: 'content/studioHome1', data: before },
    ]);
    await maker.write([{ type: 'merge', path: library('studio-features_menu'), data: { asset: offered.filter(isEarlier) } }]);
    business.db.exec("DELETE FROM seeded WHERE name = 'templates:my bookings'");
    await seed(business.business);
    // The last argument names the menu of the round that failed.
    assert.deepEqual(documents.read('theme/theme')!['pages'], menu === 'own' ? pages : made, menu);
    assert.deepEqual(documents.read('content/studioHome1'), home);
    assert.deepEqual(maker.read(library('studio-features_menu'))!['asset'], offered);
  }
});

test('lists of templates that ended after six go on, unless staff have changed them', async () => {
  await using business = await testBusiness();
  const { documents, maker } = business.business;
  const asset = `${agentPath}/assets/studio-studioHome2`;
  const made = maker.read(asset)!['asset'];
  // Takes out the two elements that let a list go on, which gives the page as it was when lists
  // ended early.
  const ctas = made.ctas.filter((element: CtaElement) => !element.dynamicLoadMore && !element.dynamicPrevious);
  assert.equal(made.ctas.length, ctas.length + 2);
  const shops = maker.read(`${agentPath}/assets/shop-shopHome2`)!['asset'];
  // Cuts the same two elements off the shop's list by position, then sets the first one apart so
  // that its text can be changed.
  const [heading, ...others] = shops.ctas.slice(0, -2);
  const own = [{ ...heading, cta: 'This week' }, ...others];
  // The studio page has another heading but its earlier elements, the shop page has an element
  // that staff have rewritten. Only the second counts as changed, because the heading isn't among
  // the compared fields.
  await documents.write([
    { type: 'set', path: 'content/studioHome2', data: { ...made, ctas, heading: 'Ours' } },
    { type: 'set', path: 'content/shopHome2', data: { ...shops, ctas: own } },
  ]);
  await maker.write([{ type: 'merge', path: asset, data: { asset: { ctas } } }]);
  business.db.exec("DELETE FROM seeded WHERE name = 'templates:lists go on'");
  await seed(business.business);
  // The elements are back and the heading of staff is still there, so the update merges instead of
  // replacing the page.
  assert.deepEqual(documents.read('content/studioHome2'), { ...made, heading: 'Ours' });
  assert.deepEqual(documents.read('content/shopHome2')!['ctas'], own);
  assert.deepEqual(maker.read(asset)!['asset'], made);
});
