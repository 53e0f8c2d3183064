/*
 * Runs takeIn and changeTracker against a test business that has one product, products/shirt, with
 * two staff members connected to it. The calls overlap on purpose, and the tests then compare the
 * stored trackers and log entries with sums that must hold in whatever order the transactions
 * finish. Each test sets up its own business and releases it at the end through await using.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newId } from '#domain/documents';
import { type InventoryTracker, type ProductRecord, newProduct, newTracker } from '#domain/products';
import { testBusiness } from '../../../tests/business.ts';
import { changeTracker, stockLogPath, takeIn } from './inventory.ts';

/**
 * Each call makes a new id, and takeIn uses that id for the log entry. To repeat an intake, a test
 * must pass the same object again.
 */
const intake = (number: number | null, ...trackerIds: string[]) => ({
  id: newId(),
  type: 'stock' as const,
  number,
  trackerIds,
  date: new Date(),
  name: 'Anna Berg',
  uid: 'anna',
});

async function shop(...trackers: InventoryTracker[]) {
  const business = await testBusiness();
  await business.documents.write([{ type: 'set', path: 'products/shirt', data: { ...newProduct(), inventoryTrackers: trackers } }]);
  return {
    ...business,
    anna: business.connect(await business.member('staff')).business,
    ben: business.connect(await business.member('staff')).business,
    // Reads the stored product anew at each call, so it shows the state after the writes that were
    // awaited.
    trackers: () => (business.documents.read('products/shirt') as ProductRecord).inventoryTrackers,
    logs: () => business.documents.query({ collection: stockLogPath('shirt'), where: [], order: [] }),
  };
}

test('whatever staff take in and change at the same time is counted', async () => {
  const [small, large] = [newTracker('s', 'main'), { ...newTracker('l', 'main'), number: 10 }];
  await using its = await shop(small, large);
  const { anna, ben } = its;
  await Promise.all([
    ...Array.from({ length: 2 }, () => takeIn(anna, 'shirt', intake(3, 's', 'l'))),
    ...Array.from({ length: 2 }, () => takeIn(ben, 'shirt', intake(-1, 's'))),
    // Both have opened their tracker before anything came
    changeTracker(ben, 'shirt', large, { ...large, name: 'Large', allowNegative: true }),
    changeTracker(anna, 'shirt', null, newTracker('xl', 'main')),
  ]);
  // For s: 3 + 3 - 1 - 1 = 4. For l: 10 + 3 + 3 = 16, although the edit was made from a copy that
  // still said 10; its new name and allowNegative are kept as well.
  assert.deepEqual(
    its.trackers().map(({ id, name, number, allowNegative }) => [id, name, number, allowNegative]),
    [
      ['s', '', 4, false],
      ['l', 'Large', 16, true],
      ['xl', '', 0, false],
    ],
  );
  // One entry for each of the four intakes; changing a tracker logs nothing.
  assert.equal(its.logs().length, 4);

  // The copy passed here is outdated in name and number, and the tracker must go all the same.
  await changeTracker(anna, 'shirt', large, null);
  assert.deepEqual(
    its.trackers().map(({ id, number }) => [id, number]),
    [
      ['s', 4],
      ['xl', 0],
    ],
  );
});

test('an intake and its entry in the log are stored together, once or not at all', async () => {
  await using its = await shop(newTracker('s', 'main'));
  // One of the two ids names no tracker. The intake still goes through, because a single match is
  // enough.
  const three = intake(3, 's', 'gone');
  await takeIn(its.anna, 'shirt', three);
  // As after a lost answer
  await takeIn(its.anna, 'shirt', three);
  // A null number adds 0 but is logged.
  await takeIn(its.anna, 'shirt', intake(null, 's'));
  await assert.rejects(takeIn(its.anna, 'shirt', intake(5, 'gone')), /deleted this tracker/);
  assert.deepEqual(
    its.trackers().map(({ number }) => number),
    [3],
  );
  // The rejected intake of 5 must leave no entry. Sorting without a comparator goes by text, so 3
  // comes before null.
  assert.deepEqual(
    its
      .logs()
      .map(({ number }) => number)
      .sort(),
    [3, null],
  );
});

test('trackers that count the same become one, whoever moves them and whatever is sold meanwhile', async () => {
  const [shelf, gone] = [
    { ...newTracker('s', 'main'), number: 4 },
    { ...newTracker('g', 'deleted'), number: 3 },
  ];
  await using its = await shop(shelf, gone);
  const moved = { ...gone, location: 'main' };
  // One of the two moves is bound to be rejected, so allSettled is needed to wait for all three.
  const answers = await Promise.allSettled([
    changeTracker(its.anna, 'shirt', gone, moved),
    changeTracker(its.ben, 'shirt', gone, moved),
    takeIn(its.ben, 'shirt', intake(2, 's')),
  ]);
  // 4 on the shelf, 3 moved there and 2 taken in make 9, with the moved stock added just once.
  assert.deepEqual(its.trackers(), [{ ...shelf, number: 9 }]);
  assert.equal(answers.filter(({ status }) => status === 'rejected').length, 1, 'the second reads that it is gone');
});
