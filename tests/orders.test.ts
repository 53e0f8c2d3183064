import assert from 'node:assert/strict';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import type { Data } from '#domain/documents';
import { newShippingAddressConfig } from '#domain/shipping';
import { type Start, journey } from './browser.ts';

const set = (path: string, data: Data) => ({ type: 'set', path, data }) as const;
const sell = ({ business }: Start['business'], data: Partial<CheckoutSettings>) =>
  business.documents.write([{ type: 'merge', path: checkoutSettingsPath, data }]);
const all = ({ business }: Start['business'], collection: string) => business.documents.query({ collection, where: [], order: [] });
const member = ({ business }: Start['business']) => business.accounts.find('member1@example.com')!.uid;

journey('a member keeps addresses, with what the business asks for', async ({ business, person }) => {
  await sell(business, {
    shippingAddressConfig: { ...newShippingAddressConfig(), name: true, cityDefault: 'Perth', postcodeDefault: '6000' },
  });
  const anna = await person('member', { at: '#/users/myaddresses' });
  await anna.see('None');
  await anna.tap('Add address');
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
  assert.deepEqual({ recipientName, postcode, country }, { recipientName: 'Anna Berg', postcode: '6000', country: 'Australia' });

  await anna.tap('Anna Berg');
  await anna.fill('City', '');
  await anna.tap('Save');
  await anna.seeNoMore('12 Long Road, Perth');
  assert.deepEqual(all(business, book), [{ ...added, city: '' }]);
  await anna.tap('Anna Berg');
  await anna.tap('Delete');
  await anna.see('None');
});

journey('a member follows an order, and reads its invoice', async ({ business, person }) => {
  await sell(business, { instorePaymentMethods: ['bank transfer'], bsb: '012', accountNumber: '4711' });
  const anna = await person('member', { at: '#/purchases' });
  await anna.see('None');
  const uid = member(business);
  const [location] = all(business, 'location/location/locations');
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
  await business.documents.write([{ type: 'update', path: `users/${uid}/orders/abcdefgh`, changes: [['status', 'packed']] }]);
  await anna.see('status: packed');
  await anna.tap('Invoice');
  for (const text of ['Linen Shirt (2)', '-$4', '$5.09', '$56', 'Invoice Id: "abcde"', 'bsb: 012. account number: 4711.']) {
    await anna.see(text);
  }
});
