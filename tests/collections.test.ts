/*
 * Checks how staff manage collections of pages, and one case with products, by going through the
 * manager pages and reading the database afterwards. The helpers collection and page build writes
 * for a collection and for pages that belong to "home", while stored and listed give the two sides
 * to compare: what is in the database and what the screen shows. Several steps write to the
 * database while a page is open, so that an unsaved order or an open dialog meets a change by
 * somebody else.
 */
import assert from 'node:assert/strict';
import { newContentContainer, newContentPage } from '#domain/content';
import type { Data } from '#domain/documents';
import { journey } from './browser.ts';
import { type OpenBusiness, type Person, until } from './person.ts';

/**
 * as const keeps type as the literal 'set' instead of any string, so the result fits the writes of
 * documents.write.
 */
const collection = (id: string, title: string, index: number) =>
  ({ type: 'set', path: `contentContainers/${id}`, data: newContentContainer({ id, title, index, displayProperty: 'stack' }) }) as const;
const page = (id: string, heading: string, index: number) =>
  ({ type: 'set', path: `content/${id}`, data: newContentPage({ id, heading, index, topicId: 'home' }) }) as const;

/**
 * Without conditions the query gives the whole collection, so an empty result means that nothing
 * at all was stored.
 */
const stored = ({ business }: OpenBusiness, collection: string): Data[] => business.documents.query({ collection, where: [], order: [] });

/** The names of what is listed, from top to bottom. */
const listed = (person: Person) => person.page.locator('app-collection-rows h3:visible').allInnerTexts();

journey('staff make a page collection, and coming back to it never makes another or starts over', async ({ business, person }) => {
  const anna = await person('staff', { at: '#/contentContainerManager' });
  await anna.tap('Add');
  await anna.see('Detail');
  await anna.fill('Title', 'Home');
  // A title alone isn't enough: the button stays disabled until a display is chosen.
  await anna.seeDisabled('Add');
  await anna.tap('Display');
  await anna.tap('Stack');
  await anna.see('Background');
  // Filling in the form stores nothing; the collection comes into being with the tap on "Add".
  assert.deepEqual(stored(business, 'contentContainers'), []);
  await anna.tap('Add');
  await anna.see('Saved collection');
  const [made] = stored(business, 'contentContainers');
  await anna.isAt(`#/contentManager?collectionId=${made!['id']}`);
  assert.deepEqual([made!['title'], made!['index'] > 1000, made!['type']], ['Home', true, 'topic']);
  const changes = () => stored(business, 'trackedChanges');
  // The change is recorded apart from the save and can come later than the message, so the test
  // polls for it.
  await until(() => changes().length > 0);
  assert.deepEqual(
    changes().map(({ type, operation, new: now }) => [type, operation, now.title]),
    [['contentContainers', 'add', 'Home']],
  );

  await anna.tap('Back');
  await anna.isAt('#/contentContainerManager');
  await anna.tap('Reorder');
  await anna.tap('Settings');
  await anna.see('Detail');
  await anna.tap('Save');
  await anna.page.getByRole('button', { name: 'Add' }).first().click();
  await anna.isAt(`#/contentManager/add?collectionId=${made!['id']}`);
  // Goes back in the browser's history, which has to lead to the collection in edit mode. The
  // "Back" of the app then leads up to the manager and not through the pages visited in between.
  await anna.page.goBack();
  await anna.isAt(`#/contentManager?collectionId=${made!['id']}&mode=edit`);
  await anna.see('None');
  await anna.tap('Back');
  await anna.isAt('#/contentContainerManager');
  await anna.see('Home');
  assert.deepEqual([await listed(anna), stored(business, 'contentContainers').length], [['Home'], 1]);
});

journey('staff put the pages of a collection in order, duplicate one and merge two', async ({ business, person }) => {
  const { documents } = business.business;
  await documents.write([collection('home', 'Home', 0), page('a', 'Welcome', 0), page('b', 'News', 1), page('c', 'Team', 2)]);
  const anna = await person('staff', { at: '#/contentManager?collectionId=home', width: 1280 });
  await anna.see('Section #3');
  await anna.tap('Reorder');
  // Moves Team from place 3 to 2 by keyboard, which gives Welcome, Team, News. Nothing is stored
  // until the order is saved.
  await anna.page.getByRole('button', { name: 'Move page 3 of 3' }).press('ArrowUp');
  // What somebody adds meanwhile doesn't undo the new order
  await documents.write([page('d', 'Prices', 9)]);
  await anna.see('Section #4');
  assert.deepEqual(await listed(anna), ['Welcome', 'Team', 'News', 'Prices']);
  await anna.tap('Save the order');
  await anna.see('Reordered');
  // Saving numbers the pages anew from 0: Team goes from 2 to 1, News from 1 to 2, and Prices,
  // added with 9, gets 3.
  assert.deepEqual(
    ['a', 'c', 'b', 'd'].map((id) => documents.read(`content/${id}`)!['index']),
    [0, 1, 2, 3],
  );

  await anna.tap('Reorder');
  await anna.page.getByRole('button', { name: 'Duplicate' }).first().click();
  await anna.see('Welcome [duplicate]');
  await anna.isAt('#/contentManager?collectionId=home');

  // Prices is the last row, so the last button is its own. Merging it into News deletes d and
  // keeps b with its heading.
  await anna.page.getByRole('button', { name: 'Merge' }).last().click();
  await anna.see('Select a page to merge "Prices" into;');
  await anna.tap('News');
  await anna.tap('Merge and delete');
  await anna.see('Merged and deleted');
  assert.deepEqual([documents.read('content/d'), documents.read('content/b')!['heading']], [null, 'News']);

  // With Prices gone, News is the last row, which is why the address below ends in b.
  await anna.page.getByRole('button', { name: 'Upload' }).last().click();
  await anna.see('Add "content"');
  await anna.fill('name', 'Greeting');
  await anna.tap('Create');
  await anna.isAt('#/controls/import-assets/b');
  // The asset is kept in the maker's database and not in the business's. It lies below the agent
  // that the user's document names, so that document is read first.
  const { agent } = business.maker.read('users/app000000000000000000000000a')!;
  const { name, type, method, firestorePath, assetId, asset } = business.maker.read(`users/${agent}/assets/b`)!;
  assert.deepEqual([name, type, method, firestorePath, assetId, asset.heading], ['Greeting', 'content', 'add', 'content', 'b', 'News']);
});

journey('a collection goes only once it is empty, and its place in the app is added to what others add', async ({ business, person }) => {
  const { documents } = business.business;
  await documents.write([collection('home', 'Home', 0), page('a', 'Welcome', 0)]);
  const anna = await person('staff', { at: '#/contentManager?collectionId=home&mode=edit' });
  // A locator is looked up again at each use. It can be made while there is no such button, count
  // 0 later, and then wait for the button when clicked.
  const remove = anna.page.getByRole('button', { name: 'Delete' });

  await anna.tap('Tools');
  await anna.tap('Add to navigation');
  await anna.see('Add Home page collection to navigation');
  const before: Data[] = documents.read('theme/theme')!['pages'];
  // The list of pages is replaced whole, so this write keeps the earlier entries. It comes while
  // the dialog is open, and the dialog's own entry has to be added behind "Other".
  await documents.write([{ type: 'merge', path: 'theme/theme', data: { pages: [...before, { title: 'Other', route: '/other' }] } }]);
  await anna.page.locator('ion-footer').getByRole('button', { name: 'Add' }).click();
  await anna.see('Added');
  const after: Data[] = documents.read('theme/theme')!['pages'];
  // slice leaves only the new entries. The one for the collection leads to its first page, a, and
  // names the collection in home.
  assert.deepEqual(
    after.slice(before.length).map(({ title, route, icon }) => [title, route, icon]),
    [
      ['Other', '/other', undefined],
      ['Home', '/contentdetail/a?home=home', 'albums'],
    ],
  );

  assert.equal(await remove.count(), 0);
  // With its last page gone the collection is empty, and only then does the button appear.
  await documents.write([{ type: 'delete', path: 'content/a' }]);
  await remove.click();
  await anna.see('This is used in the menus');
  // The menu entry made above still leads to the collection, so the deletion has to be confirmed.
  // The alert's button is picked because the page has one of the same name.
  await anna.page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await anna.isAt('#/contentContainerManager');
  await anna.see('None');
  assert.deepEqual(stored(business, 'contentContainers'), []);
});

journey('staff find what was installed without its collection', async ({ business, person }) => {
  // The product names a collection that isn't stored, so it can't be reached through one and has
  // to turn up under "All Products".
  await business.documents.write([
    { type: 'set', path: 'products/mat', data: { id: 'mat', title: 'Green mat', price: 20, collection: 'elsewhere' } },
  ]);
  const anna = await person('staff', { at: '#/collection/manager' });
  await anna.tap('All Products');
  await anna.tap('Green mat');
  await anna.isAt('#/products/manager/mat');
});
