/*
 * Follows a guest's cart from the choice of options to the account they sign in to. Products,
 * options and carts are written straight into the documents, the app is used like a customer
 * would, and the account's cart is read back from the server. The journeys also cover a sign-in
 * whose cart writes get lost and a product whose picture is missing.
 */
import assert from 'node:assert/strict';
import type { Data } from '#domain/documents';
import { newProduct, newProductCollection, newProductOption, newTracker, productOptionsPath } from '#domain/products';
import { firstLocation } from '../server/seed/documents.ts';
import { journey } from './browser.ts';
import { until } from './person.ts';

/**
 * `as const` keeps `type` the literal `'set'` instead of any string.
 */
const set = (path: string, data: Data) => ({ type: 'set', path, data }) as const;
const option = (id: string, category: string, price: number) =>
  set(`${productOptionsPath}/${id}`, { ...newProductOption(), id, name: id, category, price });

journey('a guest chooses a shirt, and finds it in the cart of the account they sign in to', async ({ business, person }) => {
  // Two sizes and an extra, with one size required and no more than one allowed. The tracker holds
  // 2 shirts, which sets the limit met below.
  const shirt = {
    ...newProduct(),
    title: 'shirt',
    price: 40,
    basePrice: 40,
    collection: 'clothes',
    options: ['small', 'large', 'bag'],
    mandatoryCategorySelect: true,
    disallowMultiInCategorySelect: true,
    addToOrderCta: 'Add #quantity now',
    inventoryTrackers: [{ ...newTracker('all', firstLocation), number: 2 }],
  };
  await business.documents.write([
    set('collections/collections/collections/clothes', { ...newProductCollection(), name: 'clothes' }),
    ...[option('small', 'size', 0), option('large', 'size', 5), option('bag', 'extras', 2.5)],
    set('products/shirt', shirt),
    // the end of a markdown
    set('products/cap', {
      ...newProduct(),
      showMarkdownAsPercentage: true,
      title: 'cap',
      price: 10,
      basePrice: 10,
      collection: 'clothes',
      options: ['large'],
    }),
  ]);
  const { email, password, uid } = await business.member();
  // The account already has a cap in its cart, so signing in has to merge two carts instead of
  // replacing one.
  await business.documents.write([
    set(`users/${uid}/cart/old`, { id: 'old', product: { id: 'cap', title: 'cap', price: 10, options: [] }, quantity: 1, price: 10 }),
  ]);

  const anna = await person('guest', { at: '#/collections' });
  await anna.tap('clothes');
  await anna.see('$10');
  await anna.tap('shirt');
  // Pages left behind can stay in the DOM, so this takes a visible button.
  const add = (name: string) => anna.page.getByRole('button', { name }).and(anna.page.locator(':visible')).first();
  await anna.see("must select from 'size'");
  // The label comes from `addToOrderCta`: one shirt gives "Add now", two give "Add 2 now".
  await anna.tap('Add now');
  await anna.see('Please select from size.');
  await anna.tap('large');
  await anna.see("select from 'size' complete");
  // With large chosen, the other size is locked.
  await anna.seeDisabled('small', 'checkbox');
  await anna.tap('bag');
  // 40 for the shirt, 5 for large and 2.50 for the bag make 47.50, and two of them 95.
  await anna.see('$47.50');
  await anna.tap('More');
  await anna.see('$95');
  await anna.tap('More');
  // A third shirt is more than the tracker has. "Less" goes back to two.
  await anna.seeDisabled('Currently unavailable');
  await anna.tap('Less');
  // in a hurry
  await add('Add 2 now').dblclick();
  // The double click counts once: 2 shirts, not 4.
  await anna.see('Quantity: 2');
  await anna.see('large, bag,');
  await anna.tap('Close');
  await anna.tap('Add now');
  // The same shirt with the same options joins the line in the cart: 3 × 47.50 = 142.50.
  await anna.see('Quantity: 3');
  await anna.see('$142.50');
  await anna.tap('Close');
  // The guest's cart has to outlast this, as the next total, 142.50 + 10, still includes the
  // shirts.
  await anna.page.reload();

  // what is ticked is ticked for the shirt alone
  await anna.open('#/collections/clothes/cap');
  await anna.see('$10');
  assert.equal(await anna.page.getByRole('checkbox', { name: 'large' }).last().isChecked(), false);
  await anna.tap('Add to cart');
  await anna.see('$152.50');
  await anna.tap('Checkout');
  await anna.see('To order what is in your cart, please sign in or sign up.');
  await anna.tap('Sign in');
  await anna.fill('Email', email);
  await anna.fill('Password', password);
  await anna.page.keyboard.press('Enter');
  await anna.isAt('#/checkout');

  await anna.open('#/products');
  await anna.tap('Cart');
  // The guest's cap joins the one in the account: 142.50 + 2 × 10 = 162.50.
  await anna.see('$162.50');
  const cart = business.documents.query({ collection: `users/${uid}/cart`, where: [], order: [] });
  assert.deepEqual(cart.map(({ quantity, price, product }) => [product.title, quantity, price]).sort(), [
    ['cap', 2, 20],
    ['shirt', 3, 142.5],
  ]);
});

journey(
  'what a guest has chosen is in their cart after the sign-in, though the app is opened anew before it has arrived',
  async ({ business, person }) => {
    await business.documents.write([
      set('products/cap', { ...newProduct(), title: 'cap', price: 10, basePrice: 10, collection: 'clothes' }),
    ]);
    const { email, password, uid } = await business.member();
    const cart = () => business.documents.query({ collection: `users/${uid}/cart`, where: [], order: [] });

    const anna = await person('guest');
    const tried: unknown[] = [];
    let isSlow = true;
    // While `isSlow` holds, messages about the cart are noted in `tried` and never reach the
    // server; others pass. The route covers sockets opened after it, hence the reload.
    await anna.page.routeWebSocket(/documents$/, (app) => {
      const backend = app.connectToServer();
      app.onMessage((message) => void (isSlow && String(message).includes('/cart/') ? tried.push(message) : backend.send(message)));
    });
    await anna.page.reload();
    await anna.open('#/collections/clothes/cap');
    await anna.tap('Add to cart');
    await anna.see('Quantity: 1');
    await anna.tap('Close');
    await anna.open('#/sign');
    await anna.tap('Sign in');
    await anna.fill('Email', email);
    await anna.fill('Password', password);
    await anna.page.keyboard.press('Enter');
    // Reloading before the app has tried to save would not test a lost write.
    await until(() => tried.length > 0);
    // Has to change before the reload, so that the next attempt gets through.
    isSlow = false;
    await anna.page.reload();
    await until(() => cart().length > 0);
    // One cap: neither lost with the dropped message nor added twice.
    assert.deepEqual(
      cart().map(({ product, quantity }) => [product.title, quantity]),
      [['cap', 1]],
    );
  },
);

journey('where the picture of a product is gone stands the icon of the business', async ({ business, person }) => {
  // No file stands behind this address, so the request ends in the 404 expected below.
  const mat = { ...newProduct(), title: 'mat', price: 10, basePrice: 10, imageUrls: ['/files/gone.png'] };
  await business.documents.write([set('products/mat', mat)]);
  const anna = await person('member', { at: '#/products' });
  await anna.page.locator('app-list-row img.stands-in').waitFor();
  await anna.expectProblem(/404/);
});
