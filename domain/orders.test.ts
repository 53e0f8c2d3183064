/*
 * Checks the money in a cart and the choices around it: line prices, order totals, card fees,
 * shipping methods and the address for the next order. Small builders make records with plain
 * defaults, and a case overrides only what it is about. Line prices are worked out from the
 * product, while order totals take the price already on a line, so the two are tested apart.
 * Amounts are chosen to land on half cents, limits and hurdles, where rounding and comparisons
 * matter.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cardFees, newCheckoutSettings } from './checkout.ts';
import { newDiscountCode } from './discounts.ts';
import { type CartLineRecord, type OrderChoices, type OrderTotals, type SoldProduct, linePrice, lineTax, orderTotals } from './orders.ts';
import { type ShippingMethodRecord, addressNow, newShippingAddress, newShippingMethod, offeredShipping, unreached } from './shipping.ts';

/**
 * The price goes to both the product and the line. `linePrice` reads the product's, `lineTax` and
 * `orderTotals` the line's, so a larger quantity alone doesn't raise an order's total.
 */
const line = (price: number, own: Partial<CartLineRecord> = {}, product: Partial<SoldProduct> = {}): CartLineRecord => ({
  id: null,
  product: { id: 'mat', title: 'Mat', price, gst: 'inclusive', ...product },
  quantity: 1,
  price,
  rewardEligible: null,
  rewardActive: null,
  discountActive: null,
  discount: 0,
  tax: 0,
  done: false,
  ...own,
});
/**
 * The id has to match the one in the adaptive rows below. An expected shipping of 8 means that the
 * method's own price was used.
 */
const method = (own: Partial<ShippingMethodRecord>): ShippingMethodRecord => ({
  ...newShippingMethod(['here']),
  id: 'post',
  price: 8,
  ...own,
});
/**
 * One line per price. The quantity of 3 shows that such a price is for the line and not for each
 * piece: 4 and 6 make 10, not 30.
 */
const shippedFor = (...prices: number[]) =>
  prices.map((price) => line(10, { quantity: 3 }, { adaptiveShipping: [{ locationId: '', shippingMethodId: 'post', price }] }));
/**
 * A single line with several rows, to test which location's row is picked.
 */
const shippedFrom = (...rows: [locationId: string, price: number][]) => [
  line(10, {}, { adaptiveShipping: rows.map(([locationId, price]) => ({ locationId, shippingMethodId: 'post', price })) }),
];

test('a line costs its quantity less its code or its reward', () => {
  const fixed = newDiscountCode({ type: 'fixed', fixedDiscount: 15 });
  const [all, half] = [{ rewardPercentageDiscount: 100 }, { rewardPercentageDiscount: 50 }];
  // The discount is rounded first and then subtracted, so both parts add up to the full price: 33%
  // of 19.99 is 6.5967, rounded to 6.60, which leaves 13.39. A fixed code counts once per line,
  // not per piece (20 - 15 = 5), and takes off no more than the line costs (10 of the 15).
  const cases: [CartLineRecord, { price: number; discount: number }][] = [
    [line(0.1, { quantity: 3 }), { price: 0.3, discount: 0 }],
    [line(9.99, { quantity: 1.5 }), { price: 14.99, discount: 0 }],
    [line(19.99, { rewardActive: 'visits' }, { rewardPercentageDiscount: 33 }), { price: 13.39, discount: 6.6 }],
    [line(10, { discountActive: newDiscountCode({ type: 'fixed', fixedDiscount: 3.335 }) }), { price: 6.66, discount: 3.34 }],
    [line(10, { discountActive: fixed }), { price: 0, discount: 10 }],
    [line(10, { quantity: 2, discountActive: fixed }), { price: 5, discount: 15 }],
    [line(10, { quantity: 3, rewardActive: 'visits' }, all), { price: 0, discount: 30 }],
    [line(10, { quantity: 3, rewardActive: 'visits' }, half), { price: 15, discount: 15 }],
    [line(10, { quantity: 0.5, rewardActive: 'visits' }, half), { price: 2.5, discount: 2.5 }],
  ];
  for (const [one, price] of cases) assert.deepEqual(linePrice(one), price);
  // The tax is inside the price: 55 holds 50 plus 10% of it, so 5 and not 5.50.
  assert.equal(lineTax(line(55), 10), 5);
  assert.equal(lineTax(line(55, {}, { gst: 'notApplicable' }), 10), 0);
});

test('an order costs its lines, less its code, and its shipping', () => {
  const adaptive = method({ overridePricingWithAdaptive: true });
  // The hurdle is compared with the total after the discount: a line of 100 reduced to 80 pays the
  // 8 for shipping again.
  const free = method({ makeFreeIfOverPriceHurdle: true, freeShippingPriceHurdle: 100, gst: 'inclusive' });
  // In "half off", the lines cost 210 and the code takes 105. The taxed 110 shrinks in the same
  // proportion to 55, shipping adds 7.70, and 62.70 at 10% holds 5.70 of tax. One product without
  // an adaptive price sends the whole order back to the plain 8, instead of 4 + 8. Rows are tried
  // in this order: the selling location's, the one with no location, the first.
  const cases: [what: string, CartLineRecord[], OrderChoices, Partial<OrderTotals>][] = [
    ['nothing', [], {}, { discount: 0, shipping: 0, tax: 0, total: 0 }],
    ['ten percent', [line(10.05)], { discountCode: newDiscountCode({ percentage: 10 }) }, { discount: 1.01, total: 9.04 }],
    ['more than it costs', [line(20)], { discountCode: newDiscountCode({ type: 'fixed', fixedDiscount: 30 }) }, { discount: 20, total: 0 }],
    [
      'half off, but not off the shipping',
      [line(110), line(100, {}, { gst: 'notApplicable' })],
      { discountCode: newDiscountCode({ percentage: 50 }), taxRate: 10, shippingMethod: method({ price: 7.7, gst: 'inclusive' }) },
      { discount: 105, tax: 5.7, total: 112.7 },
    ],
    ['tax in what has some', [line(110), line(50, {}, { gst: 'notApplicable' })], { taxRate: 10 }, { tax: 10, total: 160 }],
    ['taxed shipping', [line(110)], { taxRate: 10, shippingMethod: method({ price: 11, gst: 'inclusive' }) }, { tax: 11, total: 121 }],
    ['shipping just below the hurdle', [line(99.99)], { shippingMethod: free }, { shipping: 8 }],
    ['shipping at the hurdle', [line(110)], { shippingMethod: free, taxRate: 10 }, { shipping: 0, tax: 10, total: 110 }],
    [
      'a code that takes it below the hurdle',
      [line(100)],
      { shippingMethod: free, discountCode: newDiscountCode() },
      { shipping: 8, total: 88 },
    ],
    ['shipping by product', shippedFor(4, 6), { shippingMethod: adaptive }, { shipping: 10 }],
    ['a product without a price for it', [...shippedFor(4), line(10)], { shippingMethod: adaptive }, { shipping: 8 }],
    ['shipping at the lower bound', shippedFor(0), { shippingMethod: adaptive }, { shipping: 8 }],
    ['shipping at the upper bound', shippedFor(60, 40), { shippingMethod: adaptive }, { shipping: 100 }],
    ['shipping above it', shippedFor(45, 45, 45), { shippingMethod: adaptive }, { shipping: 100 }],
    ['a plain price above it', shippedFor(60, 60), { shippingMethod: { ...adaptive, price: 110 } }, { shipping: 110 }],
    ['no upper bound', shippedFor(4), { shippingMethod: { ...adaptive, adaptivePriceMax: null } }, { shipping: 8 }],
    [
      'the row of the shop',
      shippedFrom(['sydney', 24], ['', 9], ['london', 4]),
      { shippingMethod: adaptive, location: 'london' },
      { shipping: 4 },
    ],
    ['the row of no shop', shippedFrom(['sydney', 24], ['', 9]), { shippingMethod: adaptive, location: 'london' }, { shipping: 9 }],
    ['the first row', shippedFrom(['sydney', 24], ['perth', 9]), { shippingMethod: adaptive, location: 'london' }, { shipping: 24 }],
  ];
  for (const [what, lines, choices, totals] of cases) {
    const found = orderTotals(lines, choices);
    // Lays the expected fields over the result and compares that with the result itself, so a case
    // checks only the totals it names.
    assert.deepEqual({ ...found, ...totals }, found, what);
  }
});

test('paying by card costs what is switched on', () => {
  // Both amounts are filled in but only the percentage is switched on: 2% of 50 is 1. With the
  // other one on too, its 1.50 is added.
  const settings = { ...newCheckoutSettings(), surchage: 1.5, percentage: 2, applyPaymentPercentage: true };
  assert.equal(cardFees(50, settings), 1);
  assert.equal(cardFees(50, { ...settings, applyPaymentSurchage: true }), 2.5);
  assert.equal(cardFees(50, { ...settings, applyPaymentSurchage: true, surchage: null, percentage: null }), 0);
});

test('people choose from the shipping methods for them and their location', () => {
  const here = { groups: ['vip'], locationId: 'here', country: 'Australia' };
  // One shared group is enough, while an empty list of locations means nowhere. A country outside
  // the restriction rules a method out here only if it needs no address; otherwise the address may
  // still lead elsewhere. A disabled method stays in the list.
  const cases: [Partial<ShippingMethodRecord>, offered: boolean][] = [
    [{}, true],
    [{ disabled: true }, true],
    [{ requiredGroups: ['team', 'vip'] }, true],
    [{ requiredGroups: ['team'] }, false],
    [{ availableAt: ['there'] }, false],
    [{ availableAt: [] }, false],
    [{ restrictToCountries: ['Austria', 'Australia'] }, true],
    [{ restrictToCountries: ['Austria'] }, true],
    [{ restrictToCountries: ['Austria'], requiresAddress: false }, false],
  ];
  // `+offered` turns true into 1 and false into 0, the length of a list made from one method.
  for (const [own, offered] of cases) assert.equal(offeredShipping([method(own)], here).length, +offered, JSON.stringify(own));
});

test('a parcel goes to the country of its address, and else stays in that of the shop', () => {
  const [norway, nowhere] = [{ country: 'Norway' }, { country: '' }];
  // The last value is the country that can't be reached, or null if there is no obstacle. An empty
  // country counts as the shop's, and a method without an address is not held to its countries.
  const cases: [Partial<ShippingMethodRecord>, { country: string } | null, string | null][] = [
    [{}, norway, null],
    [{ restrictToCountries: ['Norway'] }, norway, null],
    [{ restrictToCountries: ['Australia'] }, norway, 'Norway'],
    [{ restrictToCountries: ['Australia'], requiresAddress: false }, norway, null],
    [{ restrictToCountries: ['Australia'] }, nowhere, null],
    [{ restrictToCountries: ['Norway'] }, null, 'Australia'],
  ];
  for (const [own, address, country] of cases) assert.equal(unreached(method(own), address, 'Australia'), country, JSON.stringify(own));
});

test('the next order goes to the chosen address as long as there is one, and else to the default one', () => {
  // `default` is a reserved word and can't name a parameter, hence `isDefault`.
  const at = (id: string, city: string, isDefault = false) => ({ ...newShippingAddress(), id, city, default: isDefault });
  const [home, work] = [at('home', 'Perth'), at('work', 'Sydney', true)];
  assert.equal(addressNow([home, work], null, []), work);
  // The third argument is a list to compare with. It lacks `work`, so the new default wins over
  // the chosen `home`. In the next case it holds both, and the choice is kept, with the city from
  // the first list.
  assert.equal(addressNow([home, work], home, [home]), work, 'it has become the default');
  assert.equal(addressNow([{ ...home, city: 'Darwin' }, work], home, [home, work])?.city, 'Darwin', 'a mistake in it was mended');
  assert.equal(addressNow([work], home, [home, work]), work);
  // With no choice and no default the answer is null, even if there is an address.
  assert.deepEqual([addressNow([], home, [home]), addressNow([home], null, [])], [null, null]);
});
