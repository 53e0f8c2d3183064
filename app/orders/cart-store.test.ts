/*
 * Runs `CartStore` against a test business and compares the cart that ends up stored with what it
 * should hold. The cases add the same choice one after another, all at once and from separate
 * stores, and send a guest's line twice. Each test sets up its own business, writes the products
 * before anything is added, connects as a person and reads the lines back.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newLine } from '#domain/cart';
import { checkoutSettingsPath } from '#domain/checkout';
import { newDiscountCode } from '#domain/discounts';
import type { CartLineRecord } from '#domain/orders';
import { type Person, testBusiness } from '../../tests/business.ts';
import { CartStore } from './cart-store.ts';

const options = ['red', 'xl'].map((id) => ({ id, name: id, price: 5, active: false }));
/**
 * Each chosen option adds 5 to the base of 20, so a mat with both costs 30. Filtering `options`
 * keeps their order fixed, so 'xl', 'red' and 'red', 'xl' give the same product.
 */
const mat = (...chosen: string[]) => ({
  id: 'mat',
  title: 'mat',
  price: 20 + 5 * chosen.length,
  options: options.filter(({ id }) => chosen.includes(id)).map((option) => ({ ...option, active: true })),
});

test('things that are put together keep what is said about each, once', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  await business.documents.write([{ type: 'set', path: 'products/cake', data: { title: 'cake', basePrice: 20 } }]);
  const { business: database } = business.connect(anna);
  // A new store each time remembers no earlier adds. Without `known` it reads the cart itself.
  const add = (orderNotes: string | null, known?: CartLineRecord[]) =>
    new CartStore(database).add(anna.uid, newLine({ id: 'cake', title: 'cake', price: 20, options: [], orderNotes }, 1), known);
  // Four adds make a quantity of 4, but the second 'Ben' and the null leave the notes alone.
  for (const note of ['Anna\nin red', 'Ben\nin red', null, 'Ben\nin red']) await add(note);
  // a device that doesn't know of the line yet has the backend put them together
  await add('Cleo', []);
  // Already in the notes, so it raises the quantity to 6 and adds no text.
  await add('Anna\nin red', []);
  // Compared as a whole: 'Cleo' is there but this text isn't, so all of it is appended and 'Cleo'
  // stands there twice.
  await add('Dora\n\nCleo');
  const lines = await database.collection<CartLineRecord>(`users/${anna.uid}/cart`).get();
  assert.deepEqual(
    lines.map(({ quantity, product }) => [quantity, product.orderNotes]),
    [[7, 'Anna\nin red\n\nBen\nin red\n\nCleo\n\nDora\n\nCleo']],
  );
});

test('whoever adds the same again in a hurry has one line, at the price of all of them', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  // Takes 30 off the line as a whole, not off each mat, which the expected prices below depend on.
  const half = newDiscountCode({ type: 'fixed', fixedDiscount: 30, onlyProduct: 'mat', onlyGroup: 'all', autoApply: true });
  await business.documents.write([
    { type: 'set', path: 'products/mat', data: { title: 'mat', basePrice: 20, options: ['red', 'xl'] } },
    ...options.map((data) => ({ type: 'set' as const, path: `productOptions/productOptions/productOptions/${data.id}`, data })),
    { type: 'merge', path: checkoutSettingsPath, data: { discountCodes: [half] } },
  ]);

  const addAll = async (person: Person, more: Partial<CartLineRecord>) => {
    const { business: database } = business.connect(person);
    const cart = database.collection<CartLineRecord>(`users/${person.uid}/cart`);
    const store = new CartStore(database);
    const add = (known: CartLineRecord[] | null, ...chosen: string[]) =>
      store.add(person.uid, { ...newLine(mat(...chosen), 1), ...more }, known);
    // One store gets all four before any has finished. Three are plain mats and one has both
    // options, so two lines should come out.
    await Promise.all([add([]), add([]), add(null), add([], 'xl', 'red')]);
    // another device doesn't know what this one is about to add
    await new CartStore(database).add(person.uid, newLine({ ...mat('red', 'xl'), orderNotes: 'as a gift' }, 2));
    // Sorted by product price to make the order certain: plain at 20, then the one with options at
    // 30.
    const lines = (await cart.get()).sort((a, b) => a.product.price - b.product.price);
    await store.setQuantity(person.uid, lines[0]!, 4);
    // `lines` was read before the quantity changed, so the first row still shows 3. The last row
    // is read anew and shows 4.
    return [...lines, (await cart.doc(lines[0]!.id!).get())!].map(({ quantity, price, discount, product }) => [
      quantity,
      price,
      discount,
      product.orderNotes,
    ]);
  };
  // nobody puts right what staff write
  for (const person of [anna, await business.member('staff')]) {
    const [plain, chosen, four] = await addAll(person, { discountActive: half });
    // 3 × 20 = 60, less 30, is 30.
    assert.deepEqual(plain, [3, 30, 30, null]);
    // One from the first device and two from the other: 3 × 30 = 90, less 30, is 60.
    assert.deepEqual(chosen, [3, 60, 30, 'as a gift']);
    // 4 × 20 = 80, less 30, is 50, so the price was worked out again with the new quantity.
    assert.deepEqual(four, [4, 50, 30, null]);
  }
});

test('what a guest has chosen is in their cart once, though the first answer was lost', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  await business.documents.write([{ type: 'set', path: 'products/mat', data: { title: 'mat', basePrice: 20 } }]);
  const { business: database } = business.connect(anna);
  const line = { ...newLine(mat(), 2), id: 'guests' };
  // The app has been opened anew in between
  for (const known of [[], null]) await new CartStore(database).add(anna.uid, line, known);
  // The line sent twice counted once, with 2. This one has the same choice, so it joins that line
  // and makes 3.
  await new CartStore(database).add(anna.uid, newLine(mat(), 1));
  const lines = await database.collection<CartLineRecord>(`users/${anna.uid}/cart`).get();
  assert.deepEqual(
    lines.map(({ id, quantity }) => [id, quantity]),
    [['guests', 3]],
  );
});
