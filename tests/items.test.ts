/*
 * Tries what features that list items in collections share, on an app built once with a page of
 * the tests' own. The journeys cover adding an item together with a new collection, the names and
 * actions that differ between products and groups, and picking pages as links. They put records
 * straight into the store, work in the page, and then read back the store or the JSON that the
 * page prints.
 */
import assert from 'node:assert/strict';
import { byIndex } from '#domain/collections';
import { newContentContainer } from '#domain/content';
import type { Data } from '#domain/documents';
import { journey, type Start } from './browser.ts';
import { buildPage } from './page-of-ours.ts';

const appDir = await buildPage('tests/collections/shop.page.ts');
const collections = 'collections/collections/collections';
/**
 * The id comes from the last part of the path, so `products/a` gets the id a. An id in `data`
 * would win over it.
 */
const put = (path: string, data: Data) => ({ type: 'set', path, data: { id: path.split('/').at(-1), ...data } }) as const;
const stored = ({ business }: Start, collection: string) => business.business.documents.query({ collection, where: [], order: [] });

journey(
  'a new item brings along the collection that staff name for it, or neither is stored',
  async (start) => {
    const { documents } = start.business.business;
    await documents.write([put(`${collections}/mats`, { name: 'Mats', index: 0 })]);
    // The collection in the address is chosen beforehand, which is why Mats shows before anything
    // is picked.
    const anna = await start.person('staff', { at: '#/products/manager/add?collectionId=mats' });
    await anna.fill('Title', 'Strap');
    await anna.see('Mats');
    await anna.tap('Collection');
    await anna.tap('New collection');
    await anna.fill('name', 'Straps');
    await anna.tap('OK');
    await anna.see('Straps');

    const { id: uid } = stored(start, 'users').find(({ email }) => email === 'member1@example.com')!;
    const role = `users/${uid}/groups/staff`;
    const membership = documents.read(role)!;
    // Anna is signed in as member1. Without this role her next save is refused, while the form
    // stays open; the role is kept aside to be given back later.
    await documents.write([{ type: 'delete', path: role }]);
    await anna.tap('Add');
    await anna.see('Not saved');
    await anna.tap('OK');
    await anna.expectProblem(/Only staff/);
    // The refused save left neither half behind: no product, and no collection besides Mats.
    assert.deepEqual([stored(start, 'products').length, stored(start, collections).length], [0, 1]);

    await documents.write([{ type: 'set', path: role, data: membership }]);
    // The same form is sent again with nothing retyped, and this time both records are stored.
    await anna.tap('Add');
    await anna.see('Added product');
    const [strap] = stored(start, 'products');
    // The id of the new collection isn't known beforehand, so each id is compared with the one the
    // product points to.
    assert.deepEqual(
      stored(start, collections)
        .sort(byIndex)
        .map(({ id, name }) => [id === strap!['collection'], name]),
      [
        [false, 'Mats'],
        [true, 'Straps'],
      ],
    );
    assert.ok(strap!['index'] > 1000, 'it comes last');

    await anna.tap('Delete');
    await anna.page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
    // After deleting, the list opens at the collection the product was in, not at Mats from the
    // first address.
    await anna.isAt(`#/products/manager?collectionId=${strap!['collection']}`);
  },
  { appDir },
);

journey(
  'features name their items as they like, and only some merge them',
  async (start) => {
    const { documents } = start.business.business;
    await documents.write([
      put(`${collections}/mats`, { name: 'Mats' }),
      put('products/a', { title: 'Blue mat', collection: 'mats' }),
      put('groups/groups/collections/levels', { name: 'Levels' }),
      put('groups/groups/groups/b', { name: 'Beginners', collection: 'levels' }),
    ]);
    const anna = await start.person('staff', { at: '#/products/manager?collectionId=mats', width: 1280 });
    await anna.tap('Reorder');
    await anna.tap('Duplicate');
    await anna.see('Blue mat [duplicate]');
    await anna.page.getByRole('button', { name: 'Merge' }).first().waitFor();

    await anna.open('#/usergroups/manager?collectionId=levels');
    await anna.see('Beginners');
    await anna.tap('Reorder');
    // Waiting for Upload makes sure that the groups are in reorder mode. Without it, a count of
    // zero could just mean that the buttons aren't drawn yet.
    await anna.page.getByRole('button', { name: 'Upload' }).first().waitFor();
    // Ionic can keep the page before in the document, hidden, with its Merge buttons, so only
    // visible ones count.
    assert.equal(await anna.page.getByRole('button', { name: 'Merge' }).filter({ visible: true }).count(), 0);
    await anna.tap('Settings');
    await anna.tap('Restrict');
    await anna.see('Single segment');
  },
  { appDir },
);

journey(
  'staff pick pages of the app, and keep their ticks while others write',
  async (start) => {
    const { documents } = start.business.business;
    const yoga = { name: 'yoga', index: 1, icon: 'body', image: '/assets/icon.svg', availableAt: 'main' };
    await documents.write([
      put('bookables/bookables/bookables/yoga', yoga),
      put('bookables/bookables/bookables/dance', { name: 'dance', index: 2 }),
      put('contentContainers/home', newContentContainer({ id: 'home', title: 'start', displayProperty: 'stack' })),
    ]);
    const anna = await start.person('staff', { at: '#/links' });
    await anna.tap('Pick pages');
    await anna.see('Bookings');
    await anna.fill('Search', 'yog');
    await anna.page.getByRole('checkbox', { name: 'yoga' }).first().click();
    // Clearing the search brings back the other pages. The tick set while they were filtered out
    // has to survive that.
    await anna.fill('Search', '');
    await anna.page.getByRole('checkbox', { name: 'start' }).click();
    // The name changes after the tick was set. The tick stays, and the link is made with the new
    // name.
    await documents.write([put('bookables/bookables/bookables/yoga', { ...yoga, name: 'Yin yoga' })]);
    await anna.see('Yin yoga');

    await anna.tap('Options');
    await anna.tap('Force menu');
    await anna.page.getByRole('switch', { name: 'Image' }).click();
    await anna.page.locator('link-options').getByRole('button', { name: 'Close' }).click();
    await anna.tap('Add');
    const picked = JSON.parse(await anna.page.locator('pre').filter({ hasText: 'Start' }).innerText()) as Data[];
    // The option joins the route by what is there: yoga has no query and gets `?forceMenu=true`,
    // while home has `?home=home` already and gets `&forceMenu=true`. What a page lacks comes out
    // as null or an empty list.
    assert.deepEqual(
      picked.map(({ title, route, icon, image, availableAt }) => [title, route, icon, image, availableAt]),
      [
        ['Yin yoga', '/bookables/yoga?forceMenu=true', 'body', '/assets/icon.svg', ['main']],
        ['Start', '/contentdetail/home?home=home&forceMenu=true', 'documents', null, []],
      ],
    );
  },
  { appDir },
);
