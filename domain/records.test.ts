/*
 * Checks how stored records are read and how an edit is written back. asRead gets a path and raw
 * data, and its result is compared with expected fields, with the very same object, or with a
 * reading that was told the earlier version. The last test joins reading and writing: it changes
 * what was read and applies the edit to the stored data, which must otherwise keep its old form.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newBookable } from './bookables.ts';
import type { Data } from './documents.ts';
import { withElementIds } from './element-ids.ts';
import { newProduct, newTracker } from './products.ts';
import { asRead } from './records.ts';
import { applyWrite } from './writes.ts';

const day = new Date('2030-01-07T09:00Z');

test('what a record lacks is empty, and what is of another kind is put right', () => {
  const cases: [path: string, stored: Data, read: Data][] = [
    ['products/a', { title: 'Mat' }, { title: 'Mat', imageUrls: [], description: '', requireOptionChoice: false, preMarkdownPrice: null }],
    // "on" in a new one
    ['products/a', {}, { allowQuantitySelect: undefined }],
    ['products/a', { price: 40 }, { price: 40, basePrice: 40 }],
    ['products/a', { title: 'Mat' }, { price: null, basePrice: null }],
    ['products/a', { price: '40', basePrice: null, title: null }, { price: 40, basePrice: null, title: '' }],
    ['products/a', { requiredGroups: 'gold', imageUrls: { 0: 'a' }, title: 7 }, { requiredGroups: ['gold'], imageUrls: [], title: '7' }],
    ['products/a', { inventoryTrackers: ['shelf', { id: 's' }] }, { inventoryTrackers: [{ id: 's', number: 0, options: [] }] }],
    ['products/a', { colour: 'blue', instantPurchase: 'false' }, { colour: 'blue', instantPurchase: false }],
    ['bookables/bookables/bookables/a', {}, { eventOptions: { startTime: null, bookableItems: [] } }],
    ['bookables/bookables/bookables/a', { eventOptions: { startTime: day.toISOString() } }, { eventOptions: { startTime: day } }],
    ['users/a/bookings/b', { startTime: 'soon' }, { startTime: null, bookable: { name: '' } }],
    ['users/a', { phone: 412345678 }, { phone: '412345678' }],
    ['custom/display/pets/a', { age: '7' }, { age: '7' }],
  ];
  for (const [path, stored, expected] of cases) {
    const found = asRead(path, stored);
    // Just the fields named in a case are compared. One with the value undefined counts too, since
    // Object.entries lists it: allowQuantitySelect must not be filled with the value of a new
    // product.
    for (const [key, value] of Object.entries(expected)) {
      // typeof null is 'object', so null needs its own check; it and dates are compared whole,
      // while maps and lists may hold more than the case names.
      if (typeof value === 'object' && value && !(value instanceof Date))
        assert.partialDeepStrictEqual(found[key], value, `${path} ${key}`);
      else assert.deepEqual(found[key], value, `${path} ${key}`);
    }
  }
});

test('a whole record is read as it is, so that long lists cost nothing', () => {
  // With a tracker in it, the entries of a list must come through uncopied as well.
  const product = { ...newProduct(), inventoryTrackers: [newTracker('s', 'harbour')] };
  // The strict equal compares objects by identity, so an equal copy would fail.
  assert.equal(asRead('products/a', product), product);
  const bookable = newBookable();
  assert.equal(asRead('bookables/bookables/bookables/a', bookable), bookable);
});

test('a changed record reads the same, whether or not its earlier version is known', () => {
  const cases: [path: string, stored: Data, changes: Data][] = [
    ['products/a', { price: '40', inventoryTrackers: [{ id: 's' }] }, { price: 50 }],
    ['products/a', { basePrice: 40 }, { basePrice: 50, title: 7 }],
    ['bookings/a', { startTime: 'soon', bookable: { name: 7 } }, { bookable: { name: 'Yoga' } }],
    ['bookings/a', { bookable: { name: 7 }, number: '2' }, { number: null, paid: 'yes' }],
  ];
  for (const [path, stored, changes] of cases) {
    const now = { ...stored, ...changes };
    // The second case shows what could go wrong: basePrice 40 had also given price 40, and after
    // the change to 50 both must be 50, not the price read earlier.
    assert.deepEqual(asRead(path, now, { stored, read: asRead(path, stored) }), asRead(path, now), path);
  }
});

test('an edit changes what was edited, and keeps the rest as it is stored', () => {
  const stored = { name: 7, orderStatus: [{ name: 'new' }, { name: 'sent' }], tipSuggestions: '5' };
  const path = 'checkoutSettings/checkoutSettings';
  const edit = (read: Data, change: (steps: Data[]) => Data[]) => {
    const steps = withElementIds(read['orderStatus'] as Data[]);
    // The edit carries the list as it was read and as it is now, and nothing of name or
    // tipSuggestions.
    return applyWrite(stored, { type: 'edit', path, read: { orderStatus: steps }, now: { orderStatus: change(steps) } })!;
  };
  const advance = ([first, ...others]: Data[]) => [{ ...first, notify: true }, ...others];
  // the second one is an app that was opened before
  for (const read of [asRead(path, stored), stored]) {
    const { orderStatus, ...others } = edit(read, advance);
    assert.deepEqual(others, { name: 7, tipSuggestions: '5' });
    assert.partialDeepStrictEqual(orderStatus, [{ name: 'new', notify: true }, { name: 'sent' }]);
    // Needed because the partial comparison would let an extra step pass.
    assert.equal(orderStatus.length, 2);
  }
});
