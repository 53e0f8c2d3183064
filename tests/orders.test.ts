/*
 * Takes members through the shop in a browser, from addresses and cart to payment, thanks page and
 * invoice, and compares the screens with the stored orders, carts and charges. The helpers at the
 * top write settings, products and cart lines straight into the documents, so a test can change
 * things behind an open page as staff, another device or a rival buyer would. Many journeys first
 * wait for a sign that the page has loaded, and then make such a change and expect the page to
 * follow. Amounts on screen and in orders are in dollars, those of the card charges in cents.
 */
import assert from 'node:assert/strict';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { cartPath, newLine } from '#domain/cart';
import type { OrderRecord } from '#domain/orders';
import { type ProductRecord, newProduct, newTracker, productsPath } from '#domain/products';
import { balancesPath, newRewardProgram, programsPath } from '#domain/rewards';
import { newShippingAddress, newShippingAddressConfig, newShippingMethod, shippingMethodsPath } from '#domain/shipping';
import { type Start, journey } from './browser.ts';
import { until } from './person.ts';

const set = (path: string, data: Data) => ({ type: 'set', path, data }) as const;
/**
 * The business a journey receives holds another one under the same name, which the helpers unpack.
 * The settings are merged, so a later call changes the fields it names and keeps the rest.
 */
const sell = ({ business }: Start['business'], data: Partial<CheckoutSettings>) =>
  business.documents.write([{ type: 'merge', path: checkoutSettingsPath, data }]);
/**
 * No order is asked for, so tests that expect several records sort them or don't depend on their
 * sequence.
 */
const all = ({ business }: Start['business'], collection: string) => business.documents.query({ collection, where: [], order: [] });
/** Puts products on sale, of some only so many. */
const offer = async ({ business }: Start['business'], products: { id: string; price: number; left?: number }[]) => {
  const [location] = business.documents.query({ collection: 'location/location/locations', where: [], order: [] });
  const made = products.map(({ id, price, left }): ProductRecord => {
    // Without left a product has no tracker and can't run out. With left 0 it has one that stands
    // at nothing, which means sold out.
    const inventoryTrackers = left === undefined ? [] : [{ ...newTracker(id, location!['id']), number: left }];
    return { ...newProduct(), id, title: id, price, basePrice: price, inventoryTrackers };
  });
  // Writing with set replaces a product of the same id. Tests use that to change the stock under
  // an open cart by offering the product again.
  await business.documents.write(made.map((product) => set(`${productsPath}/${product.id}`, product)));
  return made;
};
/**
 * The product id is also the id of the cart line, so a test can delete a line by the path of its
 * product. Putting the same product in again replaces its line.
 */
const putIntoCart = ({ business }: Start['business'], uid: string, products: ProductRecord[], quantity = 1) =>
  business.documents.write(
    products.map((product) => set(`${cartPath(uid)}/${product.id}`, { ...newLine(product as never, quantity), id: product.id })),
  );
/**
 * Reads the card records straight from the database and keeps the payments that succeeded. Refused
 * or unfinished attempts don't show up, and $51.50 is returned as 5150.
 */
const charged = ({ business }: Start['business']) =>
  business.db
    .prepare("SELECT record ->> 'amount' AS amount FROM local_cards WHERE kind = 'intent' AND record ->> 'status' = 'succeeded'")
    .all()
    .map(({ amount }) => amount);
/**
 * The journeys count on the first member they open being member1, whose uid this is.
 */
const member = ({ business }: Start['business']) => business.accounts.find('member1@example.com')!.uid;

journey('a member keeps addresses, with what the business asks for', async ({ business, person }) => {
  await sell(business, {
    shippingAddressConfig: { ...newShippingAddressConfig(), name: true, cityDefault: 'Perth', postcodeDefault: '6000' },
  });
  const anna = await person('member', { at: '#/users/myaddresses' });
  await anna.see('None');
  await anna.tap('Add address');
  // The form names all that is missing before anything has been typed. City and postcode aren't
  // among it, since the settings above give defaults for them.
  await anna.see('Name is required. Address is required.');
  await anna.fill('Name', 'Anna Berg');
  // What staff change meanwhile takes nothing of what was typed
  await sell(business, { invoiceTerms: 'Thanks' });
  await anna.fill('Address', '12 Long Road');
  await anna.tap('Add');
  await anna.see('12 Long Road, Perth');
  const book = `users/${member(business)}/shippingAddresses`;
  const [added] = all(business, book);
  const { recipientName, postcode, country } = added!;
  // Neither the postcode nor the country was typed: 6000 is the default set above, and Australia
  // comes without any setting here.
  assert.deepEqual({ recipientName, postcode, country }, { recipientName: 'Anna Berg', postcode: '6000', country: 'Australia' });

  await anna.tap('Anna Berg');
  await anna.fill('City', '');
  await anna.tap('Save');
  await anna.seeNoMore('12 Long Road, Perth');
  // Comparing with the record from before shows that clearing the city changed nothing else, and
  // that saving made no second address.
  assert.deepEqual(all(business, book), [{ ...added, city: '' }]);
  await anna.tap('Anna Berg');
  await anna.tap('Delete');
  // The first tap asks for the deletion and the second confirms it.
  await anna.tap('Delete');
  await anna.see('None');
});

journey('an address that somebody has begun is there at once, also on a silent line', async ({ person }) => {
  const anna = await person('member', { at: '#/users/myaddresses' });
  await anna.tap('Add address');
  await anna.fill('Address', '12 Long Road');
  await anna.keeps('typed', '12 Long Road');
  anna.page.on('dialog', (dialog) => void dialog.accept());
  // From here on the page hears nothing about addresses, so the form has to show what was begun
  // without waiting for an answer.
  await anna.losesAnswersTo('shippingAddresses/');
  await anna.tap('Add address');
  // The value is read once and not polled. The two seconds leave time for anything that would
  // still overwrite the street.
  await anna.page.waitForTimeout(2000);
  assert.equal(await (await anna.field('Address')).inputValue(), '12 Long Road');
});

journey('an address whose answer was lost is stored once, and the next one beside it', async ({ business, person }) => {
  await sell(business, { shippingAddressConfig: { ...newShippingAddressConfig(), cityDefault: 'Perth', postcodeDefault: '6000' } });
  const anna = await person('member', { at: '#/users/myaddresses' });
  // Both addresses carry the default city Perth, so this matches the request that stores one,
  // though the test types nothing but the street.
  const hearAgain = await anna.losesAnswersTo('Perth');
  const streets = () =>
    all(business, `users/${member(business)}/shippingAddresses`)
      .map(({ streetAddress }) => streetAddress)
      .sort();
  // Checks that the form starts empty before typing. For the second address this proves that the
  // first, whose answer was lost, isn't offered again as unfinished.
  const add = async (street: string) => {
    await anna.tap('Add address');
    assert.equal(await (await anna.field('Address')).inputValue(), '');
    await anna.fill('Address', street);
    await anna.keeps('typed', street);
    await anna.tap('Add');
  };
  await add('12 Long Road');
  // The address is stored, but the page hasn't heard so. Reloading at this moment is what could
  // lead to a second copy.
  await until(() => streets().length === 1);
  anna.page.on('dialog', (dialog) => void dialog.accept());
  await anna.page.reload();
  hearAgain();
  await anna.see('12 Long Road, Perth');
  await add('3 Short Lane');
  await anna.see('3 Short Lane, Perth');
  // The streets are sorted as text, so 12 comes before 3.
  assert.deepEqual(streets(), ['12 Long Road', '3 Short Lane']);
});

journey('a member follows an order, and reads its invoice', async ({ business, person }) => {
  await sell(business, { instorePaymentMethods: ['bank transfer'], bsb: '012', accountNumber: '4711' });
  const anna = await person('member', { at: '#/purchases' });
  await anna.see('None');
  const uid = member(business);
  const [location] = all(business, 'location/location/locations');
  // The price of a line covers its whole quantity: two shirts for 60 together. Less the discount
  // of 4 the order comes to 56, and the tax contained in that is 56 / 11 = 5.09.
  const cart = [{ quantity: 2, price: 60, product: { title: 'linen shirt', options: [{ name: 'large', active: true }] } }];
  const order = {
    uid,
    cart,
    firstName: 'anna',
    status: 'received',
    price: 56,
    taxIncluded: 5.09,
    discountApplied: 4,
    location: location!['id'],
    time: new Date(),
  };
  await business.documents.write([set(`users/${uid}/orders/abcdefgh`, order)]);
  await anna.tap('Order: Received');
  await anna.see('large');
  // The status changes while the order is open, and the page has to show it without being loaded
  // again.
  await business.documents.write([{ type: 'update', path: `users/${uid}/orders/abcdefgh`, changes: [['status', 'packed']] }]);
  await anna.see('Packed');
  await anna.tap('Invoice');
  // The invoice capitalises the title, adds the quantity, and shortens the order id to its first
  // five letters.
  for (const text of ['Linen Shirt (2)', '-$4', '$5.09', '$56', 'Invoice ID: abcde', 'bsb: 012. account number: 4711.']) {
    await anna.see(text);
  }
  await anna.page.goBack();
  await anna.seeNoMore('Invoice ID: abcde');
  // Going back has to stay on the order. The pause would reveal a page that jumps on by itself,
  // and the second step back must lead straight to the purchases.
  await anna.page.waitForTimeout(500);
  await anna.see('Packed');
  await anna.isAt('#/order-detail?id=abcdefgh');
  await anna.page.goBack();
  await anna.isAt('#/purchases');
});

journey('who has never bought here pays by card, and has the order', async ({ business, person }) => {
  const method = { ...newShippingMethod(all(business, 'location/location/locations').map(({ id }) => id)), id: 'post', name: 'post' };
  await business.documents.write([set(`${shippingMethodsPath}/post`, method)]);
  // The fees come on top of the price: 2 percent of 50 is 1.00, and with the fixed 0.50 that makes
  // 1.50, so 51.50 is to be paid. The tax contained in it is 51.50 / 11 = 4.68.
  await sell(business, {
    applyPaymentPercentage: true,
    percentage: 2,
    applyPaymentSurchage: true,
    surchage: 0.5,
    allowedPaidOrderingGroups: ['all'],
    requireShippingSelection: true,
    shippingAddressConfig: { ...newShippingAddressConfig(), cityDefault: 'Perth', postcodeDefault: '6000' },
  });
  // There is a single shirt, so the refused attempt below mustn't use it up, or the second one
  // would find it sold out.
  await offer(business, [{ id: 'shirt', price: 50, left: 1 }]);
  const anna = await person('member', { at: '#/products/shirt' });
  await anna.tap('Add to cart');
  await anna.tap('Checkout');
  await anna.tap('Post');
  await anna.tap('Add address');
  await anna.fill('Address', '12 Long Road');
  await anna.tap('Add');
  await anna.see('$51.50');

  await anna.tap('Pay $51.50');
  await anna.tap('Refused');
  await anna.tap('Pay $51.50');
  await anna.see('Your card was declined.');
  await anna.expectProblem(/402/);
  await anna.tap('Works');
  await anna.tap('Pay $51.50');
  await anna.isAt('#/thanks?mode=product');
  const uid = member(business);
  // One charge, in cents. The refused attempt isn't in the list.
  assert.deepEqual(charged(business), [5150]);
  const [order] = all(business, 'orders') as OrderRecord[];
  const { price, inappFeesApplied, paid, shippingAddress, taxIncluded, stockTaken } = order!;
  assert.deepEqual(
    { price, inappFeesApplied, paid, street: shippingAddress?.streetAddress, taxIncluded, stockTaken },
    { price: 51.5, inappFeesApplied: 1.5, paid: true, street: '12 Long Road', taxIncluded: 4.68, stockTaken: true },
  );
  // The order is kept twice, for the business and below the member, and both records must be
  // equal. The cart is empty afterwards.
  assert.deepEqual(all(business, `users/${uid}/orders`), [order]);
  assert.deepEqual(all(business, cartPath(uid)), []);
});

journey(
  'where nothing can be sent, nobody is asked to choose how, and a parcel goes abroad by a way that gets there',
  async ({ business, person }) => {
    await sell(business, { allowedUnpaidOrderingGroups: ['all'], requireShippingSelection: true });
    const anna = await person('member', { at: '#/checkout' });
    await anna.see('Cart empty');
    const uid = member(business);
    await putIntoCart(business, uid, await offer(business, [{ id: 'shirt', price: 50 }]));
    // The wait for the toast starts before the tap and ends after it, so a toast that vanishes
    // quickly isn't missed.
    const told = anna.page.locator('ion-toast', { hasText: 'No shipping method is offered here right now. Please ask staff.' }).waitFor();
    await anna.tap('Order');
    await told;

    const locations = all(business, 'location/location/locations').map(({ id }) => id);
    // Neither way serves the countries of the other. The price is 9 plus the place in the list, so
    // Parcel costs 9 and Airmail 10.
    const ways = { Parcel: ['Australia'], Airmail: ['Norway', 'Sweden'] };
    await business.documents.write(
      Object.entries(ways).map(([name, restrictToCountries], index) =>
        set(`${shippingMethodsPath}/${name}`, {
          ...newShippingMethod(locations),
          id: name,
          name,
          index,
          price: 9 + index,
          restrictToCountries,
        }),
      ),
    );
    await anna.see('Norway, Sweden');
    // Parcel is chosen while there is no address. The default address in Norway that arrives next
    // makes that choice impossible, and the totals disappear until way and address fit together
    // again.
    await anna.tap('Parcel');
    const oslo = { ...newShippingAddress(), id: 'oslo', streetAddress: '1 Fjord Road', city: 'Oslo', country: 'Norway', default: true };
    await business.documents.write([set(`users/${uid}/shippingAddresses/oslo`, oslo)]);
    await anna.see("Doesn't go to Norway");
    await anna.seeNoMore('Totals');
    await anna.tap('Add address');
    await anna.fill('Address', '12 Long Road');
    await anna.fill('City', 'Perth');
    await anna.fill('Postcode', '6000');
    await anna.tap('Add');
    await anna.see('Totals');
    // Back to the address in Norway, this time with the way that goes there: 50 for the shirt and
    // 10 for Airmail make the $60 on the button.
    await anna.tap('Fjord Road');
    await anna.tap('Airmail');
    await anna.tap('Order, pay $60 later');
    await anna.isAt('#/thanks?mode=product');
    const [order] = all(business, 'orders');
    assert.partialDeepStrictEqual(order, { price: 60, shippingMethod: { name: 'Airmail' }, shippingAddress: { city: 'Oslo' } });
  },
);

journey('whose order could not be saved after paying hears that, and that the money comes back', async ({ business, person }) => {
  await sell(business, { allowedPaidOrderingGroups: ['all'] });
  const anna = await person('member', { at: '#/checkout' });
  await anna.see('Cart empty');
  const uid = member(business);
  await putIntoCart(business, uid, await offer(business, [{ id: 'shirt', price: 50 }]));
  await anna.tap('Pay $50');
  await anna.tap('Works');
  // The line disappears after the card has been entered and before the payment is confirmed. The
  // cart no longer matches what was paid, so no order is made and the page has to say that the
  // money goes back.
  await business.documents.write([{ type: 'delete', path: `${cartPath(uid)}/shirt` }]);
  await anna.tap('Pay $50');
  await anna.see('Your card was charged, but your order could not be saved.');
  // The s flag lets the pattern run across line breaks, as the message has several lines.
  await anna.see(/Your cart has changed meanwhile.*goes back to your card/s);
  await anna.expectProblem(/cart has changed/);
  assert.deepEqual(all(business, 'orders'), []);
});

journey('who is cut off right after paying orders with that payment, and pays for nothing that has gone', async ({ business, person }) => {
  await sell(business, { allowedPaidOrderingGroups: ['all'] });
  const anna = await person('member', { at: '#/checkout' });
  await anna.see('Cart empty');
  const uid = member(business);
  const { page } = anna;
  const [shirt, cap] = await offer(business, [
    { id: 'shirt', price: 50 },
    { id: 'cap', price: 60 },
  ]);
  await putIntoCart(business, uid, [shirt!]);

  // As the service worker answers without a connection
  await page.route('**/functions/**', (route) => route.fulfill({ status: 504 }));
  await anna.tap('Pay $50');
  await anna.see('No connection. Please check it and try again.');
  await anna.tap('OK');
  // The connection has to be back before the next attempt, which would otherwise meet the same
  // 504.
  await page.unroute('**/functions/**');
  await anna.expectProblem(/504/);
  await anna.expectProblem(/No connection/);

  await anna.tap('Pay $50');
  await anna.tap('Works');
  await business.documents.write([{ type: 'delete', path: `${cartPath(uid)}/shirt` }]);
  // The page's clock jumps two minutes ahead between entering the card and paying. In the journey
  // before, without the jump, the same deletion came to light after the charge; here the page
  // notices it first and nothing is charged. The original now is kept aside, as calling Date.now
  // inside its replacement would never end.
  await page.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() + 120_000;
  });
  await anna.tap('Pay $50');
  await anna.see(/Your cart has changed meanwhile/);
  assert.deepEqual(charged(business), []);
  await anna.tap('OK');

  await putIntoCart(business, uid, [cap!]);
  await anna.tap('Pay $60');
  await anna.tap('Works');
  const { promise: isAsked, resolve: asks } = Promise.withResolvers<void>();
  let isCut = false;
  // The first request is neither answered nor passed on, so the page has paid but can't finish its
  // order. It also settles isAsked, which tells the test that this point has been reached. Once
  // isCut is set, requests go through.
  await page.route('**/intents/made', (route) => (isCut ? route.continue() : asks()));
  await anna.tap('Pay $60');
  await isAsked;
  // Set before the reload, so that the request of the newly loaded page reaches the business.
  isCut = true;
  await page.reload();
  await anna.see(/You paid \$60 at .* It pays for this\./);
  await anna.tap('Pay $60');
  await anna.tap('Use it');
  await anna.isAt('#/thanks?mode=product');
  // Still a single charge of $60: the order used the payment made before the cut, and the card
  // wasn't charged again.
  assert.deepEqual(charged(business), [6000]);
  assert.deepEqual(
    all(business, 'orders').map(({ price, paid }) => ({ price, paid })),
    [{ price: 60, paid: true }],
  );
});

journey('a member changes the quantity, uses codes and leaves a note', async ({ business, person }) => {
  const summer = newDiscountCode({ code: 'SUN', percentage: 10 });
  const shirts = newDiscountCode({ code: 'SHIRT', type: 'fixed', fixedDiscount: 5, onlyProduct: 'shirt' });
  await sell(business, {
    allowedUnpaidOrderingGroups: ['all'],
    allowDiscountCheckout: true,
    showCheckoutNote: true,
    discountCodes: [summer, shirts],
    reqCardOnAccountForSend: true,
    reqCardOnAccountMessage: 'A card has to be in your account first.',
  });
  const anna = await person('member', { at: '#/checkout' });
  await anna.see('Cart empty');
  await putIntoCart(business, member(business), await offer(business, [{ id: 'shirt', price: 50 }]));
  const alert = anna.page.locator('ion-alert');
  // Opens a row, types into the alert and confirms. It returns once the alert has left the page,
  // as the next call would otherwise type into the old one.
  const answer = async (row: string, text: string, yes: string) => {
    await anna.tap(row);
    await alert.locator('input, textarea').click();
    await anna.page.keyboard.type(text);
    await anna.tap(yes);
    await alert.waitFor({ state: 'detached' });
  };

  await anna.tap('Shirt');
  // A quantity of 0 is refused, and the line stays as it was.
  await answer('Change quantity', '0', 'Change');
  await anna.see('Invalid quantity entered. Please try again.');
  await anna.tap('Shirt');
  await answer('Change quantity', '2', 'Change');
  await anna.see('Shirt (2)');
  await anna.tap('Shirt (2)');
  // Entered on the line of the shirts, the code takes 5 off that line once and not for each piece:
  // 2 x 50 - 5 = 95.
  await answer('Enter a discount code', 'SHIRT', 'Claim');
  await anna.see('$95');
  await anna.tap('Shirt (2)');
  await anna.tap('Remove discount');
  // This time no line was opened first, so the code is meant for the whole cart. SHIRT belongs to
  // one product and is turned down, while SUN is accepted and takes 10 percent of 100.
  await answer('Enter a discount code', 'SHIRT', 'Claim');
  await anna.see(/for a single product/);
  await answer('Enter a discount code', 'SUN', 'Claim');
  await anna.see('-$10');
  await answer('Notes', 'Ring twice', 'Done');
  await anna.tap('Order, pay $90 later');
  // Paying later doesn't get round the rule that a card has to be in the account. The order goes
  // through once one is saved.
  await anna.see('A card has to be in your account first.');
  await anna.tap('Add card');
  await anna.tap('Works');
  await anna.tap('Save card');
  await anna.see('Your card is saved.');
  await anna.tap('Order, pay $90 later');
  await anna.isAt('#/thanks?mode=product');
  const [order] = all(business, 'orders') as OrderRecord[];
  const { price, notes, cart, discountCode } = order!;
  // The code for the whole cart is subtracted from the order and not from the line, which still
  // costs 100 while the order costs 90.
  assert.deepEqual(
    { price, notes, code: discountCode?.code, discountApplied: order!.discountApplied, line: cart[0]!.price },
    { price: 90, notes: 'Ring twice', code: 'SUN', discountApplied: 10, line: 100 },
  );

  // the next order has a note of its own, or none
  const fill = async () => putIntoCart(business, member(business), await offer(business, [{ id: 'cap', price: 10 }]));
  await fill();
  await anna.open('#/checkout');
  await anna.see('Cap');
  await anna.seeNoMore('Ring twice');
  await answer('Notes', 'Leave it outside', 'Done');
  // it was ordered, and nobody heard of it
  await business.documents.write([{ type: 'delete', path: `${cartPath(member(business))}/cap` }]);
  // The page has to see the cart empty before it is filled again, for that is when the note typed
  // for the lost order should go.
  await anna.see('Cart empty');
  await fill();
  await anna.tap('Order, pay $10 later');
  await anna.isAt('#/thanks?mode=product');
  // Sorting compares null as the text null, and a capital R comes before a small n, so the note
  // stands first.
  assert.deepEqual(all(business, 'orders').map((one) => one['notes']).sort(), ['Ring twice', null]); // prettier-ignore

  // nor does the next cap say what this one did
  await anna.open('#/products/cap');
  await answer('Add notes', 'For Ben', 'Done');
  await anna.tap('Add to cart');
  await anna.tap('Checkout');
  await anna.see('For Ben');
  await anna.tap('Order, pay $10 later');
  await anna.isAt('#/thanks?mode=product');
  await anna.open('#/products/cap');
  await anna.see('Add notes');
});

journey('a member reads what a membership pays for', async ({ business, person }) => {
  // The same terms apply by themselves to members of the group gold, here for the mat. GIFT also
  // takes off everything, but somebody has to type it.
  const free = { percentage: 100, onlyGroup: 'gold', autoApply: true };
  const gift = newDiscountCode({ code: 'GIFT', percentage: 100, onlyProduct: 'shirt' });
  await sell(business, { allowedUnpaidOrderingGroups: ['all'], discountCodes: [newDiscountCode({ ...free, onlyProduct: 'mat' }), gift] });
  await offer(business, [
    { id: 'mat', price: 20 },
    { id: 'shirt', price: 50 },
  ]);
  const anna = await person('member', { at: '#/products/mat' });
  // Anna joins the group while the product page is open, so the price has to turn into Included
  // without a reload.
  await business.business.documents.write([set(`users/${member(business)}/groups/gold`, { id: 'gold', name: 'gold members' })]);
  await anna.tap('Add to cart');
  await anna.see('Included');
  await anna.tap('Checkout');
  await anna.isAt('#/checkout');
  await anna.see('Included');
  await anna.see('Gold members');
  await anna.see('$0');
  await anna.seeNoMore('$20');

  // What they have typed a code for isn't the membership's
  await anna.open('#/products/shirt');
  await anna.tap('Add to cart');
  await anna.tap('Checkout');
  // The mat was never ordered and is still in the cart at 0, so the shirt alone makes up the $50.
  await anna.see('$50');
  await anna.seeNoMore('Gold members');
  await anna.tap('Shirt');
  await anna.tap('Enter a discount code');
  await anna.page.locator('ion-alert input').click();
  await anna.page.keyboard.type('GIFT');
  await anna.tap('Claim');
  await anna.seeNoMore('Pay');
  await anna.seeNoMore('Gold members');
  // Both lines are free now, but one of them says Included: the mat, paid for by the membership.
  // The shirt is free through the typed code and mustn't say so.
  assert.equal(await anna.page.locator('app-checkout').getByText('Included').count(), 1);
  await anna.tap('Order');
  await anna.isAt('#/thanks?mode=product');
  const [order] = all(business, 'orders') as OrderRecord[];
  assert.equal(order!.price, 0);
});

journey('a member pays with what they have collected', async ({ business, person }) => {
  await sell(business, { allowedUnpaidOrderingGroups: ['all'] });
  const anna = await person('member', { at: '#/checkout' });
  await anna.see('Cart empty');
  const uid = member(business);
  const [shirt] = await offer(business, [{ id: 'shirt', price: 50 }]);
  const opens = { addToGroup: ['runners'], onPurchaseRoute: '/rewards' };
  // One shirt costs 2 points and becomes half price. Two take 4 of the 5 points, which leaves 1,
  // and bring the 100 down to 50.
  const claimable = { ...shirt!, ...opens, rewardPrograms: ['visits'], rewardClaimable: true, rewardCost: 2, rewardPercentageDiscount: 50 };
  await business.documents.write([
    set(`${productsPath}/shirt`, claimable),
    set(`${programsPath}/visits`, { ...newRewardProgram({ name: 'visits' }), id: 'visits' }),
    set(balancesPath(uid), { visits: 5 }),
  ]);
  await putIntoCart(business, uid, [claimable], 2);
  await anna.see('use 4 points');
  await anna.tap('Shirt (2)');
  await anna.tap('Use reward');
  await anna.see('using 4 points');
  await anna.tap('Order');
  // The order hasn't been paid, so the group and the page that the product opens are promised and
  // not yet given.
  await anna.see('What it opens is yours as soon as it has been paid.');
  assert.equal(all(business, 'orders')[0]!['price'], 50);
  assert.equal(business.business.documents.read(balancesPath(uid))!['visits'], 1);
});

journey('what has sold out leaves the cart, and the rest can be ordered', async ({ business, person }) => {
  // With both lists of groups empty nobody can order online, and the page says where to buy
  // instead. Allowing unpaid orders below has to remove that text while the cart is open.
  await sell(business, { allowedPaidOrderingGroups: [], allowedUnpaidOrderingGroups: [] });
  const anna = await person('member', { at: '#/checkout' });
  await anna.see('Cart empty');
  const products = await offer(business, [
    { id: 'shirt', price: 50, left: 1 },
    { id: 'mat', price: 20 },
    { id: 'towel', price: 10, left: 1 },
  ]);
  await putIntoCart(business, member(business), products.slice(0, 2));
  // Two towels are wanted but one is left. The cart comes to 50 + 20 + 2 x 10 = 90.
  await putIntoCart(business, member(business), products.slice(2), 2);
  await anna.see('$90');
  await anna.see(/You can buy this at/);
  await sell(business, { allowedUnpaidOrderingGroups: ['all'] });
  await anna.seeNoMore('You can buy this at');
  await offer(business, [{ id: 'shirt', price: 50, left: 0 }]);
  await anna.tap('Order, pay $90 later');
  await anna.expectProblem(/sold out/);
  // Just the shirt counts as sold out. Of the towels some are left, if too few, so they are
  // reported on the next attempt, after the shirt has been removed and the total is 40.
  await anna.see(/Someone beat you to it!\s+1\/3 items in your cart have now sold out/);
  await anna.tap('Remove unavailable');
  await anna.see('$40');
  await anna.tap('Order, pay $40 later');
  await anna.expectProblem(/only 1 is left/);
  await anna.see('Of "towel", only 1 is left.');
  await anna.tap('OK');
  // Two towels are enough for the line as it stands, so the same order succeeds without any change
  // to the cart.
  await offer(business, [{ id: 'towel', price: 10, left: 2 }]);
  await anna.tap('Order, pay $40 later');
  await anna.isAt('#/thanks?mode=product');
  assert.deepEqual(
    all(business, 'orders').map(({ price, paid }) => ({ price, paid })),
    [{ price: 40, paid: false }],
  );
});

journey('a code that staff change or remove leaves the cart, and the order goes through without it', async ({ business, person }) => {
  const anna = await person('member', { at: '#/checkout' });
  const own = ['mat', 'towel'].map((onlyProduct) =>
    newDiscountCode({ percentage: 50, onlyProduct, onlyUid: member(business), autoApply: true }),
  );
  const ten = newDiscountCode({ code: 'TEN', percentage: 10 });
  await sell(business, { allowedUnpaidOrderingGroups: ['all'], allowDiscountCheckout: true, discountCodes: [...own, ten] });
  const products = await offer(business, [
    { id: 'mat', price: 20 },
    { id: 'towel', price: 10 },
  ]);
  await business.business.documents.write(
    products.map((product, place) => {
      // The line is written as if its code had already been applied: the mat costs 10 and the
      // towel 5, together 15. At 50 percent the part taken off equals the part left to pay, so one
      // number serves for both.
      const line = { ...newLine(product as never, 1), id: product.id, discountActive: own[place]!, price: product.price! / 2 };
      return set(`${cartPath(member(business))}/${product.id}`, { ...line, discount: line.price });
    }),
  );
  await anna.see('$15');
  // The new list replaces the old one: the code for the mat is gone and the one for the towel
  // gives 20 percent. Ordering at the old price is refused, and the cart then comes to 20 + 8 =
  // 28.
  await sell(business, { discountCodes: [{ ...own[1]!, percentage: 20 }, ten] });
  await anna.tap('Order, pay $15 later');
  await anna.expectProblem(/discount on "mat" has ended/);
  await anna.see('The discount on "mat" has ended. It was taken out: please look at the new price.');
  await anna.tap('OK');
  await anna.see('$28');

  await business.business.documents.write([{ type: 'delete', path: `${cartPath(member(business))}/towel` }]);
  await anna.tap('Enter a discount code');
  await anna.page.locator('ion-alert input').fill('TEN');
  await anna.tap('Claim');
  await anna.see('$18');
  // TEN still exists but gives 5 percent instead of 10. The cart doesn't quietly go from 18 to 19:
  // the code is taken out, the price returns to 20, and the order is stored without a code.
  await sell(business, { discountCodes: [{ ...ten, percentage: 5 }] });
  await anna.tap('Order, pay $18 later');
  await anna.expectProblem(/code has changed/);
  await anna.see('This discount code has changed or ended. It was taken out: please look at the new price.');
  await anna.tap('OK');
  await anna.tap('Order, pay $20 later');
  await anna.isAt('#/thanks?mode=product');
  assert.deepEqual(
    all(business, 'orders').map(({ price, discountCode }) => [price, discountCode]),
    [[20, null]],
  );
});

journey('two members want the last ones at the same moment, and one is charged', async ({ business, person }) => {
  await sell(business, { allowedPaidOrderingGroups: ['all'] });
  const people = [await person('member', { at: '#/checkout' }), await person('member', { at: '#/checkout' })];
  // Each of the two wants 2 of 3, so one can be served and 1 is left for the other. Either would
  // succeed alone.
  const shirts = await offer(business, [{ id: 'shirt', price: 50, left: 3 }]);
  const both = ['member1', 'member2'].map((name) => ({ uid: business.accounts.find(`${name}@example.com`)!.uid }));
  await business.paidBefore(...both);
  for (const { uid } of both) await putIntoCart(business, uid, shirts, 2);
  await Promise.all(people.map((one) => one.see('Shirt (2)')));
  // Both tap before either result is awaited, so the requests compete for the same shirts.
  await Promise.all(people.map((one) => one.tap('Pay $100')));
  // Either may lose, so this takes whoever first reads that 1 is left. The winner enters a card
  // after that, which means the shirts are held from the first tap on and not from the payment.
  const late = await Promise.race(people.map((one) => one.see('only 1 is left').then(() => one)));
  const first = people.find((one) => one !== late)!;
  await first.tap('Works');
  await first.tap('Pay $100');
  await first.isAt('#/thanks?mode=product');
  // One charge of $100, two shirts at 50. Whoever came too late paid nothing.
  assert.deepEqual(charged(business), [10000]);
  assert.equal(all(business, 'orders').length, 1);
});
