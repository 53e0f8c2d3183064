/*
 * Drives a browser as staff through the checkout settings and compares the outcome with the one
 * stored settings document. The first journey follows a single discount code from creation through
 * edits by others to deletion, so each step builds on the one before. The second changes payment,
 * invoice and shipping settings page by page. In both, the test writes to the same document while
 * a form is open, to show that a save keeps what others have changed.
 */
import assert from 'node:assert/strict';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { type DiscountCode, newDiscountCode } from '#domain/discounts';
import { journey, type Start } from './browser.ts';

const settings = ({ business }: Start['business']) => business.documents.read(checkoutSettingsPath) as CheckoutSettings;
/**
 * A merge leaves the fields alone that data doesn't name, but a list such as discountCodes is
 * replaced whole, so callers pass every code that should remain.
 */
const store = ({ business }: Start['business'], data: Partial<CheckoutSettings>) =>
  business.documents.write([{ type: 'merge', path: checkoutSettingsPath, data }]);

journey('staff make a discount code, and a member can use it', async ({ business, person }) => {
  const vip = { id: 'vip', name: 'vip', index: 0 };
  await business.documents.write([{ type: 'set', path: 'groups/groups/groups/vip', data: vip }]);
  const anna = await business.member();
  // Returns the body for a granted and a refused claim alike: the first carries code, the second
  // message.
  const claim = async (code: string) => (await business.call('stripeExpressApp/discounts/claim', { code, kind: 'order' }, anna)).body;

  const staff = await person('staff', { at: '#/checkout/manager/discount/add' });
  await staff.see('Members can’t type it anywhere yet');
  await staff.open('#/checkout/manager/discount?mode=store');
  await staff.tap('Enable store discounts');
  await staff.tap('Save');
  await staff.see('Saved');
  await staff.tap('Add');
  await staff.seeNoMore('Members can’t type it anywhere yet');
  await staff.fill('Name', 'Welcome');
  await staff.fill('Percentage discount (%)', '15');
  await staff.fill('Code', 'HELLO');
  await staff.tap('Limit usage');
  // A date this far off keeps the code valid whenever the test runs.
  await staff.fill('Expiry date', '2999-12-31');
  await staff.tap('First purchase');
  await staff.tap('Add');
  await staff.see('Saved discount');
  // The address holds the code's place in the list, 0. The list changes below, so the open form
  // has to follow the code and not the place.
  await staff.isAt('#/checkout/manager/discount/0');
  assert.equal((await claim('HELLO')).code.percentage, 15);

  // Somebody else works on the code and on the list meanwhile
  const [first] = settings(business).discountCodes as [DiscountCode];
  const welcome = { ...first, percentage: 25 };
  await staff.tap('Code');
  await store(business, { discountCodes: [welcome] });
  // The value of an input isn't part of the page's text, so the inputs are searched. Waiting here
  // also makes sure that 25 has arrived before the code is moved.
  await staff.page.waitForFunction(() => [...document.querySelectorAll('input')].some(({ value }) => value === '25'));
  const other = newDiscountCode({ name: 'Summer', code: 'SUN' });
  // SUN takes place 0 and HELLO moves to 1, while the address still says 0. A save that went by
  // place would overwrite SUN.
  await store(business, { discountCodes: [other, welcome] });
  await staff.tap('Limit users');
  await staff.tap('Only segment');
  await staff.tap('Vip');
  // The message of the first save has to be gone, or the wait after the next save would be met by
  // the old one.
  await staff.seeNoMore('Saved discount');
  await staff.tap('Save');
  await staff.see('Saved discount');
  assert.deepEqual(settings(business).discountCodes, [other, { ...welcome, onlyGroup: 'vip' }]);
  assert.equal(settings(business).allowDiscountCheckout, true);
  assert.match((await claim('HELLO')).message, /group that you are not in/);

  await staff.tap('Only segment');
  await staff.tap('none');
  const { firstName, lastName } = { firstName: 'anna', lastName: 'berg' };
  await business.documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { firstName, lastName } }]);
  // The stored name is in lower case and has no space at its end, so the search has to disregard
  // both.
  await staff.fill('first name', 'Anna ');
  await staff.tap('anna berg');
  await staff.see(`Limited to user ID: ${anna.uid}`);

  await store(business, { discountCodes: [other] });
  await staff.see('Somebody has deleted this meanwhile.');
  await staff.tap('Save');
  await staff.seeNoMore('Somebody has deleted this meanwhile.');
  await staff.tap('Delete');
  // The page has a "Delete" button too, so the one that confirms is looked up inside the dialog.
  await staff.page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await staff.see('Summer');
  assert.deepEqual(settings(business).discountCodes, [other]);
});

journey('staff say how the business sells, each on their own page', async ({ business, person }) => {
  // The expected result is built from this snapshot, so a field changed by accident fails the
  // comparison.
  const before = settings(business);
  const staff = await person('staff', { at: '#/checkout/manager/instore-payment' });
  await staff.fill('Add method', 'Bank Transfer');
  await staff.tap('Add Payment method');
  // Written after the form was filled and before it is saved: the save must not bring back the
  // list without this code.
  await store(business, { discountCodes: [newDiscountCode({ code: 'SUN' })] });
  await staff.tap('Save');
  await staff.see('Saved checkout settings.');
  await staff.open('#/checkout/manager/invoice');
  await staff.fill('BSB', '012');
  await staff.tap('Save');
  await staff.see('Saved checkout settings.');

  await staff.open('#/checkout/manager/shipping-config');
  await staff.fill('City default', 'Perth');
  await staff.tap('Choose on the map');
  await staff.fill('Find a town', 'Bendigo');
  await staff.tap('Bendigo, Australia');
  await staff.page.locator('app-map .leaflet-container').click({ position: { x: 150, y: 200 } });
  await staff.tap('Set');
  await staff.tap('Save');
  await staff.see('Saved shipping address config.');

  const { shippingAddressConfig, ...after } = settings(business);
  // Where the click lands depends on how the map is drawn, so only the range is checked: latitude
  // -30 to just above -40, longitude 140 to just below 150.
  assert.match(shippingAddressConfig!.locationDefault!, /^-3\d\.\d+,14\d\.\d+$/);
  // The location was checked by its pattern and is set to null here, which is also what it was
  // before.
  assert.deepEqual(
    { ...after, shippingAddressConfig: { ...shippingAddressConfig, locationDefault: null } },
    {
      ...before,
      instorePaymentMethods: [...before.instorePaymentMethods, 'bank transfer'],
      bsb: '012',
      discountCodes: [newDiscountCode({ code: 'SUN' })],
      shippingAddressConfig: { ...before.shippingAddressConfig, cityDefault: 'Perth' },
    },
  );

  await staff.open('#/checkout/manager/shipping-methods/add');
  await staff.fill('Name', 'Courier');
  await staff.fill('Price', '12.5');
  await staff.tap('Add');
  await staff.see('Added shipping');
  await staff.open('#/checkout/manager/shipping-methods');
  await staff.see('$12.50');
  const [method] = business.documents.query({ collection: 'shipping/shipping/shippingMethods', where: [], order: [] });
  // No place was chosen in the form, yet the saved method has one.
  assert.equal(method!['availableAt'].length, 1);
});
