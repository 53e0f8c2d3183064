/*
 * Drives the staff pages for products in a browser and then checks what was stored, not only what
 * the page says. The first journey makes its collection, product, options and stock through the
 * page alone. The other two write their records first and open the page on them. Before a journey
 * reads documents, it waits for the page to show or drop a text, so that the read comes after the
 * save.
 */
import assert from 'node:assert/strict';
import { type ProductRecord, newProduct, newProductCollection, newTracker } from '#domain/products';
import { newShippingMethod } from '#domain/shipping';
import { journey, type Start } from './browser.ts';
import { put } from './business.ts';

/**
 * `journey` hands over a wrapper whose own `business` holds the documents, which is why this
 * unwraps one level and the journeys write `business.business`. The cast checks nothing.
 */
const products = ({ business }: Start['business']) =>
  business.documents.query({ collection: 'products', where: [], order: [] }) as ProductRecord[];

journey('staff put a shirt in two sizes into the shop, and count what they have of it', async ({ business, person }) => {
  const anna = await person('staff', { at: '#/collection/manager' });
  await anna.tap('Add');
  await anna.fill('Name', 'Clothes');
  await anna.tap('Add');
  await anna.see('Saved collection');
  await anna.tap('Add');
  await anna.fill('Name', 'Shirt');
  await anna.fill('Price', '25');

  await anna.tap('Options');
  await anna.tap('Add option');
  // The space at the end is deliberate: group, category and size are expected back trimmed and in
  // lower case, so "Clothes " has to become "clothes".
  await anna.fill('Group', 'Clothes ');
  await anna.fill('Category', 'Size');
  for (const size of ['S', 'M']) {
    // The second size goes in through the category that the first one made. Group and category
    // aren't typed again, yet the stored "m" must carry both.
    if (size === 'M') await anna.tap('Add to size');
    await anna.fill('Name', size);
    await anna.tap('Add');
    await anna.see('Add option?');
    // The button behind the dialog is called "Add" as well, so the search is limited to the
    // dialog.
    await anna.page.getByRole('alertdialog').getByRole('button', { name: 'Add' }).click();
    await anna.see(`${size.toLowerCase()} (size)`);
  }

  await anna.tap('Inventory');
  await anna.tap('Add product');
  await anna.tap('Add tracker');
  await anna.see('Allow negative');
  await anna.tap('Add');
  await anna.see('Add inventory');
  await anna.fill('Number', '3');
  await anna.tap('Add');
  await anna.tap('3 in stock');
  await anna.see('stock : 3');
  await anna.tap('Close');
  // a delivery belongs to what is counted already
  await anna.tap('Add tracker');
  await anna.see('Allow negative');
  await anna.tap('Add');
  // The form counts on from the stock there is: 3 now and 4 delivered make 7. Below, one tracker
  // with 7 is expected, not a second one with 4.
  await anna.see('3 now, 3 afterwards');
  await anna.fill('Number', '4');
  await anna.see('3 now, 7 afterwards');
  await anna.tap('Add');
  // Once this line has gone the form is done, and the documents can be read.
  await anna.seeNoMore('3 now, 7 afterwards');

  const [shirt] = products(business) as [ProductRecord];
  // `indexOf` ties each option to the shirt: an option that the product doesn't list would come
  // out as -1 and fail the comparison.
  const sizes = business.business.documents
    .query({ collection: 'productOptions/productOptions/productOptions', where: [], order: [] })
    .map(({ id, name, category, categoryGroup, price }) => [shirt.options.indexOf(id), name, category, categoryGroup, price]);
  // `sort` compares the rows as text, so the place in `shirt.options` decides, and the order in
  // which the query returns them doesn't matter.
  assert.deepEqual(sizes.sort(), [
    [0, 's', 'size', 'clothes', 0],
    [1, 'm', 'size', 'clothes', 0],
  ]);
  // The typed "25" must be stored as a number, in both price fields.
  assert.deepEqual([shirt.title, shirt.price, shirt.basePrice], ['Shirt', 25, 25]);
  assert.deepEqual(shirt.inventoryTrackers.map(({ number, location }) => [number, location]), [[7, 'firstLocation0000000']]); // prettier-ignore
});

journey('saving a product settles its price and leaves what is counted alone', async ({ business, person }) => {
  const { documents } = business.business;
  const tracker = { ...newTracker('a', 'firstLocation0000000'), number: 3 };
  // The two prices disagree on purpose, and `basePrice` is a string. Saving has to turn "12.5"
  // into the number 12.5 and bring `price` from 10 to the same.
  const mat = { ...newProduct(), title: 'Mat', basePrice: '12.5', price: 10, inventoryTrackers: [tracker] };
  await documents.write([
    { type: 'set', path: 'products/mat', data: mat },
    { type: 'set', path: 'collections/collections/collections/yoga', data: { ...newProductCollection(), id: 'yoga', name: 'For yoga' } },
    { type: 'set', path: 'shipping/shipping/shippingMethods/post', data: { ...newShippingMethod([]), id: 'post', name: 'Post' } },
  ]);
  const anna = await person('staff', { at: '#/products/manager', width: 1280 });
  await anna.tap('Mat');
  await anna.tap('Settings');
  await anna.tap('Switch collection');
  await anna.tap('For yoga');
  await anna.tap('Add Shipping price');
  await anna.tap('Shipping method');
  await anna.tap('Post');
  await anna.fill('Price', '4');
  await anna.tap('Add');
  await anna.tap('Currently unavailable');
  await anna.page.getByRole('checkbox').first().click();
  await anna.tap('Done');

  // Somebody buys one, and a colleague opens the tracker without changing it
  await documents.write([{ type: 'update', path: 'products/mat', changes: [['inventoryTrackers', [{ ...tracker, number: 2 }]]] }]);
  // The page was opened when the tracker stood at 3, and the stored number is now 2. A save that
  // sent back the page's own copy would bring the sold one back.
  await anna.tap('Inventory');
  await anna.tap('Edit Tracker 1');
  await anna.tap('Allow negative');
  await anna.tap('Close');
  await anna.tap('Save');
  await anna.see('Saved product');
  const [stored] = products(business) as [ProductRecord];
  assert.deepEqual([stored.basePrice, stored.price, stored.inventoryTrackers], [12.5, 12.5, [{ ...tracker, number: 2 }]]);
  assert.deepEqual([stored.collection, stored.collectionName], ['yoga', 'For yoga']);
  assert.deepEqual(stored.adaptiveShipping, [{ locationId: 'firstLocation0000000', shippingMethodId: 'post', price: 4 }]);
  assert.deepEqual(stored.currentlyUnavailable, ['firstLocation0000000']);
});

journey('who merges products reads what is replaced', async ({ business, person }) => {
  const { documents } = business.business;
  await documents.write([
    put('collections/collections/collections/yoga', { ...newProductCollection(), name: 'For yoga' }),
    ...['mat', 'towel'].map((title) => put(`products/${title}`, { ...newProduct(), title, collection: 'yoga' })),
  ]);
  const anna = await person('staff', { at: '#/products/manager?collectionId=yoga', width: 1280 });
  await anna.tap('Reorder');
  // The first button belongs to "mat", as the next line confirms. The journey ends at the warning,
  // before a merge is confirmed.
  await anna.page.getByRole('button', { name: 'Merge' }).first().click();
  await anna.see('to merge "mat" into');
  await anna.tap('towel');
  await anna.see(/The price, text and pictures of "towel" are replaced\./);
});
