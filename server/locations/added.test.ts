/*
 * Tests the guard that sets up a new location like the others. Each test stores shipping methods
 * and products that name the known locations, writes a location and compares what those records
 * hold then. The guard writes in the same transaction, so the tests read at once and wait for no
 * jobs. Deleting a location leaves its id in these records, which is what the cases of bringing
 * one back rest on.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { newProduct, newTracker, productsPath } from '#domain/products';
import { newShippingMethod, shippingMethodsPath } from '#domain/shipping';
import { put, testBusiness } from '../../tests/business.ts';
import { firstLocation } from '../seed/documents.ts';

const place = (id: string) => put(`${locationsPath}/${id}`, { ...newLocation(), name: id });
/**
 * `changes` comes last, so it wins over both the fresh tracker and `number`.
 */
const counted = (location: string, number: number, changes = {}) => ({
  ...newTracker(`${location}${number}`, location),
  number,
  ...changes,
});

test('a new location ships, withholds and counts what all the others do, and leaves the rest alone', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const product = (id: string, data: object) => put(`${productsPath}/${id}`, { ...newProduct(), ...data });
  const method = (id: string, ...at: string[]) => put(`${shippingMethodsPath}/${id}`, newShippingMethod(at));
  await documents.write([place('dover')]);
  const large = { type: 'option', options: ['l'], name: 'Large', allowNegative: true };
  // `calais` may join only where both `dover` and `firstLocation` are named, in whichever order.
  // `parcel` and the withheld list of `mat` name both, `van` and that of `shirt` only `dover`, and
  // `nobody` and `gift` none. An empty list must stay empty: it names no location, not all of
  // them.
  await documents.write([
    method('parcel', firstLocation, 'dover'),
    method('van', 'dover'),
    method('nobody'),
    product('mat', { currentlyUnavailable: ['dover', firstLocation], inventoryTrackers: [counted(firstLocation, 7), counted('dover', 2)] }),
    product('shirt', { currentlyUnavailable: ['dover'], inventoryTrackers: [counted('dover', 3), counted(firstLocation, 4, large)] }),
    product('towel', { inventoryTrackers: [counted('dover', 3)] }),
    product('gift', {}),
  ]);
  await documents.write([place('calais')]);

  const methods = ['parcel', 'van', 'nobody'].map((id) => documents.read(`${shippingMethodsPath}/${id}`)!['availableAt']);
  assert.deepEqual(methods, [[firstLocation, 'dover', 'calais'], ['dover'], []]);
  const read = (id: string) => documents.read(`${productsPath}/${id}`)!;
  const withheld = ['mat', 'shirt', 'gift'].map((id) => read(id)['currentlyUnavailable']);
  assert.deepEqual(withheld, [['dover', firstLocation, 'calais'], ['dover'], []]);
  const there = (id: string) => read(id)['inventoryTrackers'].filter(({ location }: { location: string }) => location === 'calais');
  // The id of a tracker is its own, so it is left out before comparing. The rest has to equal a
  // fresh tracker: `mat` doesn't take over the 7 or 2 counted elsewhere. `shirt` gets the option
  // that only its tracker at `firstLocation` has, not the plain one of `dover`, and `towel` gets
  // none, as it is counted at `dover` alone.
  const { id: _mat, ...mat } = there('mat')[0];
  const { id: _shirt, ...shirt } = there('shirt')[0];
  const { id: _, ...fresh } = newTracker('', 'calais');
  assert.deepEqual([mat, shirt], [fresh, { ...fresh, ...large }]);
  assert.deepEqual([there('towel'), there('gift')], [[], []]);

  // Every tracker is set to 5, so a tracker for `calais` that was added twice or started afresh
  // would show in the comparison below.
  const stock = read('mat')['inventoryTrackers'].map((one: object) => ({ ...one, number: 5 }));
  await documents.write([{ type: 'merge', path: `${productsPath}/mat`, data: { inventoryTrackers: stock } }]);
  await documents.write([{ type: 'delete', path: `${locationsPath}/calais` }]);
  await documents.write([place('calais')]);
  assert.deepEqual(read('mat')['inventoryTrackers'], stock, 'what was counted is there when it is brought back');
});

test('a location that is brought back from the history is as it was, though only one other is left', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  await documents.write([place('dover')]);
  // With one other location, naming that one is the same as naming all. If `dover` counted as new,
  // `availableAt` and `currentlyUnavailable` would both grow from one entry to two.
  const [only, path] = [[firstLocation], `${locationsPath}/dover`];
  await documents.write([
    put(`${shippingMethodsPath}/van`, newShippingMethod(only)),
    put(`${productsPath}/mat`, { ...newProduct(), currentlyUnavailable: only, inventoryTrackers: [counted(firstLocation, 7)] }),
  ]);
  const stored = () => [documents.read(`${shippingMethodsPath}/van`), documents.read(`${productsPath}/mat`)];
  const before = stored();
  await documents.write([{ type: 'delete', path }]);
  // The guard looks for an entry with this path in `trackedChanges` and then leaves everything
  // alone. The test puts the entry there itself, before the location is written again.
  await documents.write([put('trackedChanges/deleted', { type: 'locations', operation: 'delete', path, old: newLocation(), new: null })]);
  await documents.write([place('dover')]);
  assert.deepEqual(stored(), before);
});
