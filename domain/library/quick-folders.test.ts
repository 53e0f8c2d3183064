import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Data } from '../documents.ts';
import { quickContent } from './quick-content.ts';
import {
  type QuickFolderFile,
  fetchContentIndex,
  fetchContentNameWithoutIndex,
  returnContainerPaymentConfig,
  returnHydratedContainers,
} from './quick-folders.ts';
import { quickProducts } from './quick-products.ts';

const file = (webkitRelativePath: string, own: Partial<QuickFolderFile> = {}): QuickFolderFile => ({
  name: webkitRelativePath.split('/').at(-1)!,
  type: 'image/png',
  webkitRelativePath,
  ...(own.text === undefined && { url: `https://files.example/${webkitRelativePath.length}` }),
  ...own,
});

const under = (records: Record<string, Data>, collection: string) =>
  Object.entries(records).flatMap(([path, record]) => (path.startsWith(`${collection}/`) ? [record] : []));

test('names tell the order, the heading and the price', () => {
  const entries: [name: string, index: number | null, heading: string][] = [
    ['1 Intro', 1, 'Intro'],
    ['10Intro', 10, 'Intro'],
    ['001Intro', 1, '1Intro'],
    ['Intro', null, 'tro'],
  ];
  for (const [name, index, heading] of entries) {
    const one = file(`Content/Yoga/${name}/a.png`);
    assert.deepEqual([fetchContentIndex(one), fetchContentNameWithoutIndex(one)], [index, heading]);
  }
  const prices: [folder: string, ...config: unknown[]][] = [
    ['Yoga', false, 'Yoga', null, null, null],
    ['Yoga$20.90', true, 'Yoga', 20, null, null],
    ['Yoga$15-month', true, 'Yoga', null, 15, 'month'],
    ['Yoga$soon', true, 'Yoga', null, null, null],
  ];
  for (const [folder, ...config] of prices) assert.deepEqual(Object.values(returnContainerPaymentConfig(folder)), config, folder);
});

test('a folder has its own files only, and a price puts them behind a purchase', () => {
  const files = [
    file('Content/Yoga/02Stretch/stretch.mp4', { type: 'video/mp4' }),
    file('Content/Yoga/01Welcome/welcome.txt', { type: 'text/plain', text: 'Mind < matter\nand so on' }),
    file('Content/Yoga/01Welcome.png'),
    file('Content/Yoga$20/01Secret.png'),
  ];
  assert.deepEqual(
    returnHydratedContainers(files).map(({ name, content }) => [name, content.length]),
    [
      ['Yoga', 2],
      ['Yoga$20', 1],
    ],
  );

  const free = quickContent('Yoga', files, 'perth');
  const [welcome, stretch] = under(free.records, 'content');
  assert.deepEqual([welcome!['heading'], stretch!['heading'], welcome!['requiredGroups']], ['Welcome', 'Stretch', []]);
  assert.match(welcome!['content'][0].markdown, /Mind &lt; matter<br>and so on\n +<img src=" https/);
  assert.deepEqual([welcome!['ctas'][0].route, stretch!['ctas'][0].cta], [`/contentdetail/${stretch!['id']}`, 'Finish']);
  assert.deepEqual([free.features.length, under(free.records, 'groups'), under(free.records, 'media').length], [0, [], 2]);

  const paid = quickContent('Yoga$20', files, 'perth');
  const [[product], [segment], [secret], [container]] = ['products', 'groups', 'content', 'contentContainers'].map((path) =>
    under(paid.records, path),
  );
  assert.deepEqual([segment!['name'], product!['price'], product!['addToGroup']], ['Yoga-purchased', 20, [segment!['id']]]);
  for (const record of [secret!, container!, paid.utilities[0]!]) assert.deepEqual(record['requiredGroups'], [segment!['id']]);
  assert.deepEqual([paid.features[0]!.icon, paid.features[0]!.restrictedGroups], ['cart', [segment!['id']]]);

  const monthly = quickContent('Yoga$15-month', [file('Content/Yoga$15-month/01A.png')], 'perth');
  assert.deepEqual(
    [monthly.subscribable!.amount, monthly.subscribable!.interval, monthly.subscribable!.availableAt],
    [15, 'month', 'perth'],
  );
  assert.equal(monthly.features[0]!.icon, 'repeat');
});

test('a picture of a product names its price and its options', () => {
  const records = quickProducts('Shirts', [file('Shop/Shirts/Tee$25_Small(Size)$0_Large(Size)$5.png'), file('Shop/Shirts/Cap.png')]);
  const [tee, cap] = under(records, 'products');
  assert.deepEqual([tee!['title'], tee!['price'], tee!['options'].length], ['Tee', 25, 2]);
  assert.deepEqual(
    under(records, 'productOptions').map(({ name, category, categoryGroup, price }) => [name, category, categoryGroup, price]),
    [
      ['Small', 'Size', 'Tee', 0],
      ['Large', 'Size', 'Tee', 5],
    ],
  );
  // Without a price it isn't given away
  assert.equal(cap!['type'], 'display');
});
