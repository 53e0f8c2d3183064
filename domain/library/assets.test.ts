/*
 * Checks the asset and package helpers on plain records made by newAsset and newPackage at one
 * fixed time. The first tests look at the table of types and the order of a whole app. The later
 * ones follow an install: resolved turns ids into assets, toSetUp prepares them, needSetUp finds
 * what is still open, and leftOut settles what is dropped.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { features, kindsOf } from '../collections.ts';
import { assetType, offeredType } from './asset-types.ts';
import {
  type AssetMergeField,
  type PlatformAssetRecord,
  asAsked,
  leftOut,
  needSetUp,
  newAsset,
  newMergeField,
  packagedAsset,
  resolved,
  newPackage,
  skipGroup,
  toSetUp,
  wholeApp,
} from './assets.ts';

const now = new Date('2026-03-01T10:00:00Z');
const kind = (type: string) => assetType(type)!;

test('an asset says how it is installed', () => {
  const page = packagedAsset(kind('content_container'), { id: 'p1', title: 'Hello' }, '/icon.png', now);
  assert.deepEqual(
    [page.name, page.method, page.firestorePath, page.assetId, page.setValue, page.invisibleInPackage],
    ['content container', 'add', 'contentContainers', 'p1', null, true],
  );
  assert.equal(packagedAsset(kind('bookable'), { id: 'b1' }, '', now).invisibleInPackage, false);
  const hook = packagedAsset(kind('webhooks'), { id: 'h1', url: 'https://a.example', password: 'sesame' }, '', now);
  assert.deepEqual(hook.asset, { id: 'h1', url: 'https://a.example' });

  // A setting has no id of its own: assetId is null, the path is the document itself, and setValue
  // names the field in it.
  const codes = packagedAsset(kind('discount_codes'), [], '', now);
  assert.deepEqual(
    [codes.firestorePath, codes.method, codes.assetId, codes.setValue],
    ['checkoutSettings/checkoutSettings', 'update', null, 'discountCodes'],
  );
  // Editors offer these under another name than a whole app does
  assert.equal(offeredType(features.products.collections).type, 'product_collection');
  assert.equal(offeredType(features.products.items).type, 'product');
});

test('no two kinds of records share a type', () => {
  // The rows are keys of one object. If two kinds had the same name, the later row would replace
  // the earlier, and one kind would find the other's path.
  for (const { path, asset } of Object.values(features).flatMap(kindsOf)) assert.equal(assetType(asset)?.path, path, asset);
});

test('a whole app installs the theme first, screenshots to header bars, and discount codes last', () => {
  const saved = ['content', 'form', 'header', 'features_menu', 'appstoreScreenshots', 'discount_codes'].map((type) => ({
    id: type,
    type: kind(type),
  }));
  // The three theme lists come out reversed, with the header last among them. Records keep their
  // order, and discount codes follow because their path isn't the theme's.
  assert.deepEqual(wholeApp(saved), ['appstoreScreenshots', 'features_menu', 'header', 'content', 'form', 'discount_codes']);
});

test('a package asks for what it lacks, and loses what the library has lost', () => {
  const rule = { id: 'r', name: 'Boxing' };
  const library: PlatformAssetRecord[] = [
    newAsset(now, { id: 'plain', type: 'form' }),
    newAsset(now, { id: 'question', type: 'form', mergeFields: [newMergeField()] }),
    newAsset(now, { id: 'membership', type: 'subscribable' }),
    newAsset(now, { id: 'classes', type: 'bookable', asset: { type: 'recurring', recurranceConfigs: [rule] } }),
    newAsset(now, { id: 'emptyClass', type: 'bookable', asset: { type: 'recurring' } }),
    newAsset(now, { id: 'folder', type: 'content', quickContent: true }),
  ];
  // The id "gone" has no match and drops out. The others keep the order of ids, not of the
  // library, which is why the folder leads below.
  const made = resolved(newPackage({ ids: ['folder', 'gone', 'plain', 'question', 'membership', 'classes', 'emptyClass'] }), library);
  const assets = made.assets.map(toSetUp);
  assert.deepEqual(
    needSetUp(assets).map(({ id }) => id),
    ['folder', 'question', 'membership', 'emptyClass'],
  );
  // newAsset gives an empty list, so toSetUp copies the one rule into it. emptyClass has no rules
  // and gets null, which counts as open.
  assert.deepEqual(assets.find(({ id }) => id === 'classes')!.bookableConfigs, [rule]);

  const asks = (type: AssetMergeField['type'], value: unknown) => ({ ...newMergeField(), type, value });
  const answered = (...mergeFields: AssetMergeField[]) => !needSetUp([newAsset(now, { type: 'form', mergeFields })].map(toSetUp)).length;
  // A switch still at null is open. asAsked turns it into false, which is an answer, as 0 is.
  assert.deepEqual([answered(asks('boolean', null)), answered(...asAsked([asks('boolean', null)]), asks('number', 0))], [false, true]);
});

test('an asset is left out together with those that name it, and theirs', () => {
  const own = newAsset(now, { id: 'a', mutualAssetSkipIds: ['b'] });
  const others = [newAsset(now, { id: 'c', mutualAssetSkipIds: ['a', 'd'] }), newAsset(now, { id: 'e', mutualAssetSkipIds: ['f'] })];
  // c names a, so its list of a and d joins a's own b; e names only f and adds nothing.
  assert.deepEqual(skipGroup(own, [own, ...others]), ['b', 'a', 'd']);
});

test('who leaves an asset out leaves out what goes with it', () => {
  const asset = (id: string, skip = false, ...mutualAssetSkipIds: string[]) => newAsset(now, { id, name: id, skip, mutualAssetSkipIds });
  const unanswered = { ...asset('a', false, 'b'), mergeFields: [newMergeField()] };
  const cases: [assets: PlatformAssetRecord[], left: string][] = [
    [[asset('a', false, 'b'), asset('b'), asset('c')], ''],
    [[asset('a', true, 'b'), asset('b'), asset('c')], 'ab'],
    [[unanswered, asset('b'), asset('c')], 'ab'],
    // One group takes the next one along, wherever they stand
    [[asset('c', false, 'b'), asset('d', true, 'c'), asset('b'), asset('e')], 'cdb'],
    [[asset('a', false, 'gone'), asset('c')], ''],
    // Of three copies one is skipped, then all
    [[asset('a', true, 'b'), asset('a', false, 'b'), asset('b')], 'a'],
    [[asset('a', true, 'b'), asset('a', true, 'b'), asset('b')], 'aab'],
  ];
  // leftOut returns the records themselves, not their ids, so one copy can be out while another
  // stays. In the fourth case d is out first and takes c along, and the next round takes b.
  for (const [assets, left] of cases) {
    const out = leftOut(assets);
    assert.equal(assets.flatMap((one) => (out.has(one) ? one.id : [])).join(''), left);
  }
});
