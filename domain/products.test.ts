/*
 * Checks who is offered a product, how its stock runs down, what a copy does to that stock, and
 * how prices add up. Most tests are tables of small changes to a plain product with the expected
 * result beside them. Stock is kept in an object for one location that remembers what earlier
 * lines took, so the order of calls matters there.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Stock, isForSale, markdownPercent, newProduct, newTracker, priceWith, trackersOfCopy } from './products.ts';

const tracker = (id: string, number: number, more = {}) => ({ ...newTracker(id, 'north'), number, ...more });

test('a product is for sale where and to whom staff offer it', () => {
  const viewer = { platforms: ['ios'], signedIn: true, locationId: 'north', groups: ['vip'] };
  // A `basePrice` of null takes a product without options off sale, but undefined doesn't. One
  // matching group out of `requiredGroups` is enough.
  const cases: [offered: object, expected: boolean][] = [
    [{}, true],
    [{ type: 'display' }, false],
    [{ basePrice: null, price: null }, false],
    [{ basePrice: null, price: null, options: ['small'] }, true],
    [{ basePrice: undefined, price: null }, true],
    [{ currentlyUnavailable: ['north'] }, false],
    [{ currentlyUnavailable: ['south'] }, true],
    [{ availableAt: ['south'] }, false],
    [{ requiredGroups: ['staff', 'vip'] }, true],
    [{ restrictedGroups: ['all'] }, false],
  ];
  for (const [offered, expected] of cases) {
    assert.equal(isForSale({ ...newProduct(), ...offered }, viewer), expected, JSON.stringify(offered));
  }
});

test('what is counted runs out, for all that one sale takes together', () => {
  const option = (id: string, number: number, ...options: string[]) => tracker(id, number, { type: 'option', options });
  // Only the first tracker at this location counts here: neither the empty `second` nor the one in
  // the south makes three shirts short.
  const all = {
    id: 'shirt',
    inventoryTrackers: [tracker('all', 3), tracker('second', 0), tracker('south', 0, { location: 'south' })],
  };
  const sizes = { id: 'shirt', inventoryTrackers: [option('xl red', 1, 'xl', 'red'), { ...option('s', 0, 's'), allowNegative: true }] };
  // The flag tells whether the last line is short after those before it were taken. Options match
  // in any order, and extra ones such as gift wrap still draw on `xl red`, unless a tracker names
  // them as well. A tracker with no options counts only a product sold without any.
  const cases: [product: typeof all, lines: [options: string[], quantity: number][], short: boolean][] = [
    [{ id: 'shirt', inventoryTrackers: [] }, [[[], 99]], false],
    [all, [[[], 3]], false],
    [all, [[['xl'], 4]], true],
    [all, [[['xl'], 2], [['s'], 2]], true], // prettier-ignore
    [{ ...all, inventoryTrackers: [tracker('all', 0, { allowNegative: true })] }, [[[], 1]], true],
    [sizes, [[['red', 'xl'], 1]], false],
    [sizes, [[['red', 'xl'], 2]], true],
    [sizes, [[['xl'], 9]], false],
    [sizes, [[['red', 'xl', 'gift wrap'], 1]], false],
    [sizes, [[['red', 'xl', 'gift wrap'], 2]], true],
    [sizes, [[['red', 'xl'], 1], [['red', 'xl', 'gift wrap'], 1]], true], // prettier-ignore
    [{ id: 'shirt', inventoryTrackers: [option('xl', 0, 'xl'), option('xl wrapped', 5, 'xl', 'gift wrap')] }, [[['xl', 'gift wrap'], 5]], false], // prettier-ignore
    [{ id: 'shirt', inventoryTrackers: [option('plain', 0)] }, [[['xl'], 1]], false],
    [{ id: 'shirt', inventoryTrackers: [option('plain', 0)] }, [[[], 1]], true],
    [sizes, [[['s'], 9]], false],
  ];
  for (const [product, lines, short] of cases) {
    const stock = new Stock('north');
    const found = lines.map(([options, quantity]) => {
      // Ask before taking, or a line would be measured against stock that it has already used up
      // itself.
      const isShort = stock.isShort(product, options, quantity);
      stock.take(product, options, quantity);
      return isShort;
    });
    assert.equal(found.at(-1), short, JSON.stringify([product, lines]));
  }

  const stock = new Stock('north');
  stock.take(all, [], 2);
  stock.take(all, ['xl'], 2);
  // Taking doesn't stop at zero: 3 - 2 - 2 leaves -1, and the other trackers stay as they were.
  // The count starts at 3 although earlier cases took from `all`, so the product itself must not
  // be changed.
  assert.deepEqual(
    stock.trackers(all).map(({ number }) => number),
    [-1, 0, 0],
  );
});

test('copying a product puts nothing on the shelf, and merging loses nothing', () => {
  const [north, south] = [tracker('a', 3), tracker('b', 5, { location: 'south' })];
  const draft = { id: 'draft', inventoryTrackers: [north, south] };
  const shirt = { id: 'shirt', inventoryTrackers: [tracker('c', 2)] };
  const counted = (target: typeof shirt | null, moves = false) =>
    trackersOfCopy(draft, target, moves).map(({ id, number }) => [id, number]);
  assert.deepEqual(
    counted(null).map(([, number]) => number),
    [0, 0],
  );
  assert.deepEqual(counted(shirt), [['c', 2]]);
  // Only a move adds the draft's stock: 3 and 2 in the north become 5 under the shirt's own
  // tracker, and the southern one comes along whole.
  assert.deepEqual(counted(shirt, true), [
    ['c', 5],
    ['b', 5],
  ]);
});

test('prices add up, also those that older records hold as text', () => {
  // The base price counts and the 9 is ignored: 12.5 + 0.1 + 0.2, with null as nothing, is 12.8.
  assert.equal(priceWith({ basePrice: '12.5', price: 9 }, [{ price: 0.1 }, { price: '0.2' }, { price: null }]), 12.8);
  const off = [
    [100, 80],
    [15, 10],
    [100, 93],
    [null, 10],
  ].map(([preMarkdownPrice, basePrice]) => markdownPercent({ preMarkdownPrice: preMarkdownPrice!, basePrice: basePrice! }));
  // From 15 to 10 is 33.3% off, rounded up to 34. Without an earlier price there is no markdown,
  // so the result is 0.
  assert.deepEqual(off, [20, 34, 7, 0]);
});
