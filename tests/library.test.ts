/*
 * Drives the asset and package screens as a staff member and checks the stored documents after the
 * main steps. Two stores matter: the business's own documents, and the maker's, where offered
 * assets and packages lie on one user's shelf. An asset reaches the shelf by uploading and comes
 * back by installing, so a step on one side is often checked by reading the other. The builders
 * before the journeys make the bookable and fill the shelf. Within a journey each step builds on
 * what the earlier ones left, so their order matters.
 */
import assert from 'node:assert/strict';
import {
  type BookableRecord,
  bookableGroupsPath,
  bookablesPath,
  newBookable,
  newBookableCollection,
  newBookableItem,
} from '#domain/bookables';
import type { Data } from '#domain/documents';
import { type PlatformAssetRecord, newAsset, newMergeField } from '#domain/library/assets';
import { newSubscribable, subscribablesPath } from '#domain/subscriptions';
import { journey } from './browser.ts';
import type { OpenBusiness } from './person.ts';

/**
 * The last part has to equal the id that `yoga()` sets: an install writes to the asset's
 * collection path plus its id, and the results are read from here.
 */
const yogaPath = `${bookablesPath}/yoga`;
const monday = new Date('2031-01-06T09:00:00Z');

/**
 * The id doubles as the name, and a class lasts an hour: one that starts at 09:00 ends at 10:00.
 */
const classOn = (id: string, startTime: Date) => ({
  ...newBookableItem(id),
  name: id,
  price: 20,
  capacity: 10,
  startTime,
  endTime: new Date(startTime.getTime() + 60 * 60_000),
});

/**
 * The group is the id of the collection that the first journey opens in the manager, so changing
 * one means changing the other.
 */
const yoga = (...bookableItems: Data[]) =>
  ({
    ...newBookable(),
    id: 'yoga',
    name: 'Yoga',
    type: 'recurring',
    group: 'studio',
    recurringOptions: { eventMaxCapacity: null, bookableItems },
  }) as BookableRecord;

/** Where the library keeps these. */
const shelf = ({ maker, settings }: OpenBusiness, kind: 'assets' | 'packages') =>
  `users/${maker.read(`users/${settings.tuvoId}`)!['agent']}/${kind}`;

/**
 * Puts assets straight on the maker's shelf, without the upload screens. The key serves as id,
 * name and `assetId`, and as the id of a bare asset. What the caller passes is spread last and
 * wins, so `mat: product` becomes a product whose content is just `{ id: 'mat' }`.
 */
async function offer(business: OpenBusiness, assets: Record<string, Partial<PlatformAssetRecord>>) {
  const data = (id: string, asset: Partial<PlatformAssetRecord>) =>
    newAsset(new Date(), { id, name: id, method: 'add', assetId: id, asset: { id }, ...asset });
  const place = shelf(business, 'assets');
  await business.maker.write(Object.entries(assets).map(([id, one]) => ({ type: 'set', path: `${place}/${id}`, data: data(id, one) })));
}

journey(
  'a class is offered to other apps and changed there, and keeps its dates when it is installed again',
  async ({ business, person }) => {
    const { documents, maker } = business;
    await documents.write([
      { type: 'set', path: `${bookableGroupsPath}/studio`, data: { ...newBookableCollection(), id: 'studio', name: 'classes' } },
      { type: 'set', path: yogaPath, data: yoga(classOn('monday', monday)) },
    ]);
    const sam = await person('staff', { at: '#/bookables/manager?collectionId=studio', width: 1280 });
    await sam.tap('Reorder');
    await sam.tap('Upload');
    await sam.see('Add "bookable"');
    await sam.fill('name', 'Yoga for all');
    await sam.tap('Create');
    await sam.isAt('#/controls/import-assets/yoga');
    await sam.page.goBack();
    // The second upload finds the asset that the first one made, so the dialog offers an update
    // and shows the asset's name, not the bookable's own 'Yoga'.
    await sam.tap('Upload');
    await sam.see('Update "bookable"');
    assert.equal(await (await sam.field('name')).inputValue(), 'Yoga for all');
    await sam.tap('Update');
    await sam.isAt('#/controls/import-assets/yoga');

    // Reads the shelf anew at each call, so it gives the content before the edit as well as after
    // saving.
    const asset = () => maker.read(`${shelf(business, 'assets')}/yoga`)!['asset'] as BookableRecord;
    const tuesday = new Date('2031-01-07T09:00:00Z');
    // JSON turns dates into ISO strings, which is why replacing text moves the start from 6 to 7
    // January. The check after saving compares with a Date, so the text has to become a date again
    // on the way in.
    const edited = JSON.stringify({ ...asset(), name: 'Yoga flow' }).replaceAll(monday.toISOString(), tuesday.toISOString());
    await sam.fill('Data', 'Yoga');
    await sam.see(/The data is no JSON/);
    await sam.tap('Install');
    await sam.see('Not installed');
    await sam.tap('OK');
    await sam.fill('Data', edited);
    await sam.seeNoMore(/The data is no JSON/);
    await sam.tap('Save');
    await sam.see('Saved asset changes');
    assert.deepEqual([asset().name, asset().recurringOptions.bookableItems[0]!.startTime], ['Yoga flow', tuesday]);

    // Now both sides differ: the asset says 'Yoga flow' and Tuesday, the business says 'Yoga' and
    // Monday and has a Friday class the asset never had. Replacing must take the name from the
    // asset but leave both classes and their dates as the business has them.
    await documents.write([
      { type: 'set', path: yogaPath, data: yoga(classOn('monday', monday), classOn('friday', new Date('2031-01-10'))) },
    ]);
    await sam.tap('Install');
    await sam.tap('Replace');
    await sam.see('Installed "Yoga for all"');
    const installed = documents.read(yogaPath) as BookableRecord;
    const classes = installed.recurringOptions.bookableItems.map(({ id, startTime }) => [id, startTime]);
    assert.deepEqual(
      [installed.name, classes],
      [
        'Yoga flow',
        [
          ['monday', monday],
          ['friday', new Date('2031-01-10')],
        ],
      ],
    );
  },
);

// Answers given in the dialogs have to end up in the installed documents. The merge field's key
// names the target, so 'Upstairs' lands in `description`.
journey('whoever hasn’t had an asset says what differs from business to business', async ({ business, person }) => {
  const { documents } = business;
  await offer(business, {
    yoga: {
      type: 'bookable',
      firestorePath: bookablesPath,
      asset: yoga(classOn('monday', monday)),
      mergeFields: [{ ...newMergeField(), name: 'Room', key: 'description', type: 'string' }],
    },
    gold: { type: 'subscribable', firestorePath: subscribablesPath, asset: { ...newSubscribable(), id: 'gold', title: 'Gold' } },
  });
  const sam = await person('staff', { at: '#/controls/import-assets/yoga' });
  await sam.tap('Install');
  await sam.see('Room merge');
  // The page behind has a field for a value, too
  await sam.page.locator('ion-alert input').fill('Upstairs');
  await sam.tap('Ok');
  await sam.see('Do you want to add another');
  await sam.tap('Add');
  await sam.tap('Monday');
  await sam.tap('Add');
  await sam.see('Do you want to add another');
  await sam.tap('No');
  await sam.see('Installed "yoga"');
  const { description, recurranceConfigs, recurringOptions } = documents.read(yogaPath) as BookableRecord;
  assert.deepEqual([description, recurranceConfigs.length], ['Upstairs', 1]);
  // One weekday picked once gives six different start times. They are compared as numbers, because
  // a Set would count two Date objects with the same time as different.
  assert.equal(new Set(recurringOptions.bookableItems.map(({ startTime }) => startTime!.getTime())).size, 6);

  // Next time it would take the place of what they have made of it
  await documents.write([{ type: 'merge', path: yogaPath, data: { name: 'Yoga for us' } }]);
  await sam.tap('Install');
  await sam.see(/Your app has "yoga" already/);
  await sam.tap('Cancel');
  // Cancelling leaves the business's own name alone, and replacing then overwrites it. The message
  // says "yoga" because that is the shelf entry's name, defaulted from its id, while 'Yoga' is the
  // name inside the asset.
  assert.equal(documents.read(yogaPath)!['name'], 'Yoga for us');
  await sam.tap('Install');
  await sam.tap('Replace');
  await sam.see('Installed "yoga"');
  assert.equal(documents.read(yogaPath)!['name'], 'Yoga');

  await sam.open('#/controls/import-assets/gold');
  await sam.see('"gold"');
  await sam.tap('Install');
  await sam.tap('Monthly');
  await sam.tap('Ok');
  await sam.see('Select price');
  await sam.fill('price', '20');
  await sam.tap('Ok');
  await sam.see('Installed "gold"');
  // The test can't know the plan's id beforehand, so it checks only that there is one.
  const { amount, interval, stripePlanId } = documents.read(`${subscribablesPath}/gold`)!;
  assert.deepEqual([amount, interval, !!stripePlanId], [20, 'month', true]);
});

journey(
  'staff make a package of what they pick, give it an industry, and hear what of it can’t be installed',
  async ({ business, person }) => {
    const { documents, maker } = business;
    const product = { type: 'product', firestorePath: 'products' };
    await offer(business, { mat: product, strap: product, key: { type: 'page', firestorePath: 'config/stripe/secret' } });
    const sam = await person('staff', { at: '#/controls/import-assets' });
    // The strap is picked first on purpose: the package must keep the order of picking, not the
    // order in which the assets were offered.
    await sam.tap('Select strap');
    await sam.tap('Select mat');
    await sam.tap('Create a package');
    await sam.fill('name', 'Starter');
    await sam.tap('Ok');
    await sam.see('Created package for Zorvant');

    await sam.open('#/controls/import-packages');
    await sam.tap('Starter');
    await sam.fill('Industry', 'Yoga body');
    await sam.tap('Save');
    await sam.see('Saved package');
    // Looks the package up by name, since the test never learns its id.
    const stored = () =>
      maker.query({ collection: shelf(business, 'packages'), where: [], order: [] }).find(({ name }) => name === 'Starter')!;
    assert.deepEqual([stored()['ids'], stored()['industry']], [['strap', 'mat'], 'Yoga body']);
    await sam.tap('Import');
    await sam.see('Completed implementation of "Starter" package.');
    assert.ok(documents.read('products/mat') && documents.read('products/strap'));

    await sam.tap('Add assets');
    await sam.tap('(page) key');
    await sam.tap('Done');
    await sam.see('page (add)');
    // The package now also holds an asset aimed at `config/stripe/secret`. The import has to name
    // it with the reason instead of reporting the package as completed.
    await sam.tap('Import');
    await sam.see('Not everything is installed');
    await sam.see(/key: It would replace a key/);
    await sam.tap('OK');
  },
);
