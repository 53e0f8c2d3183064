/*
 * Builds a shop that tests can sell from. shop() opens a test business, writes its location,
 * products, shipping and settings, and connects as one member, through whose connection the cart
 * is filled. Everything it returns shares that one business, and disposing of the result closes
 * it. Cart lines have to be put before an order is built, since building one reads the cart at
 * that moment.
 */
import { checkoutSettingsPath } from '#domain/checkout';
import { newDiscountCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { weekOf } from '#domain/opening-hours';
import { newShippingMethod, shippingMethodsPath } from '#domain/shipping';
import { setCopies } from '../app/core/update-copies.ts';
import type { Database } from '../app/platform/documents/database.ts';
import type { Sold } from '../server/sales/guard-copies.ts';
import { firstLocation } from '../server/seed/documents.ts';
import { testBusiness } from './business.ts';

type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

export const set = (path: string, data: Data) => ({ type: 'merge', path, data }) as const;

/**
 * Merges, so a test can change one setting and keep the others that shop() wrote.
 */
export const settings = (business: TestBusiness, data: Data) => business.documents.write([set(checkoutSettingsPath, data)]);

/** Stores records in both copies, as the app does. Gives their ids. */
export async function store(database: Database, kind: Sold, ...records: Data[]): Promise<string[]> {
  // Each id is drawn before the commit because both copies have to carry it. One batch takes the
  // copies of all the records, so a single commit stores them.
  const batch = database.batch();
  const ids = records.map((record) => {
    const id = database.newId();
    setCopies(batch, kind, { ...record, id });
    return id;
  });
  await batch.commit();
  return ids;
}

/** A business that sells mats, with a member who has a cart. */
export async function shop() {
  const business = await testBusiness();
  const { documents } = business;
  const anna = await business.member();
  // Open from 00:01 to 23:59 UTC on each day of the week, so the hour at which a test runs hardly
  // matters.
  await documents.write([
    set(`${locationsPath}/${firstLocation}`, {
      taxRate: 10,
      openingHoursTz: 'UTC',
      openingHours: weekOf(null).map((day) => ({ ...day, open: '00:01', close: '23:59' })),
    }),
    set(`users/${anna.uid}`, { activeLocation: firstLocation }),
    set('products/mat', { title: 'mat', type: 'physical', basePrice: 20, price: 20, gst: 'inclusive', options: ['xl'], addToGroup: [] }),
    set('products/gold', { title: 'gold', type: 'physical', basePrice: 5, price: 5, options: [], requiredGroups: ['vip'] }),
    set('productOptions/productOptions/productOptions/xl', { name: 'xl', price: 5, active: false }),
    set(`${shippingMethodsPath}/post`, { ...newShippingMethod([firstLocation]), price: 7 }),
  ]);
  await settings(business, {
    orderStatus: [{ name: 'new' }],
    allowedPaidOrderingGroups: ['all'],
    allowedUnpaidOrderingGroups: ['vip'],
    applyPaymentSurchage: true,
    surchage: 0.5,
    applyPaymentPercentage: true,
    percentage: 2,
    discountCodes: [newDiscountCode({ code: 'TEN', percentage: 10 }), newDiscountCode({ code: 'MAT', percentage: 50, onlyProduct: 'mat' })],
  });
  const database = business.connect(anna).business;
  const cart = database.collection(`users/${anna.uid}/cart`);
  // The price follows the quantity: a product at 5 with quantity 3 gives a line at 15, and one
  // without a price counts as 20. The given line comes last, so it can override even the computed
  // price. The stored line is read back and gets its real id in place of null.
  const put = async (product: Data, line: Data = {}) => {
    const quantity = line['quantity'] ?? 1;
    const price = (product['price'] ?? 20) * quantity;
    const { id } = await cart.add({
      id: null,
      quantity,
      price,
      discountActive: null,
      rewardActive: null,
      discount: 0,
      tax: 0,
      product,
      ...line,
    });
    return { ...(await cart.doc(id).get()), id } as Data;
  };
  // The price stays 20, that of one mat, whatever is in the cart; a test with another cart passes
  // its own price in more.
  const order = async (more: Data = {}) => ({
    uid: anna.uid,
    cart: await cart.get(),
    status: 'new',
    location: firstLocation,
    price: 20,
    paid: false,
    paymentType: null,
    paymentIntentId: null,
    discountCode: null,
    shippingMethod: null,
    ...more,
  });
  return { business, documents, anna, database, cart, put, order, [Symbol.asyncDispose]: () => business[Symbol.asyncDispose]() };
}
