/*
 * Follows the money of a sale from single lines over the total to the records that are stored.
 * Lines are built with a price, then a code or a claim changes them and has them priced again. The
 * total adds shipping and the card fee, and the records split that fee among the lines. Exact
 * cents are compared throughout, so the moment at which something is rounded matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newBookable, newClassItem } from './bookables.ts';
import { newCheckoutSettings } from './checkout.ts';
import { bookingLine, duesOf, orderSums, priced, productLine, totalOf, withClaim, withCode, withoutClaim, withoutCustomer } from './pos.ts';
import { recordsOf } from './pos-records.ts';
import { newDiscountCode } from './discounts.ts';
import { bookingInvoice, orderInvoice } from './invoice.ts';
import { newLocation } from './new-location.ts';
import { sum } from './money.ts';
import { newProduct, newProductOption } from './products.ts';
import { newRule } from './rewards.ts';
import { type ShippingMethodRecord, newShippingMethod } from './shipping.ts';

/**
 * Only the first two are chosen; `gold` shows that an option without `active` stays on the product
 * but isn't charged.
 */
const options = [
  { ...newProductOption(), id: 'large', price: 2, active: true },
  { ...newProductOption(), id: 'lid', price: 3, active: true },
  { ...newProductOption(), id: 'gold', price: 50 },
];
/**
 * The `price` of 99 must never show up in a result: a line works out its own from `basePrice` and
 * the chosen options.
 */
const product = (basePrice: number) => ({ ...newProduct(), id: 'mug', basePrice, price: 99, options });
const mugs = (basePrice: number, quantity = 1) => productLine({ ...product(basePrice), options: [] }, quantity, 10);
const tonight = (price: number) => bookingLine({ ...newBookable(), type: 'recurring' }, { ...newClassItem('tonight'), price }, null);

test('a line costs what was chosen, less a code or a claim, in whole cents, and its tax is a part of that', () => {
  const line = productLine(product(10), 2, 10);
  // Two at 10 + 2 + 3 make 30. The tax of 10% is contained in that: 30 × 10 / 110 = 2.73.
  assert.deepEqual([line.price, line.tax, line.product.options?.length], [30, 2.73, 3]);

  const coded = withCode(mugs(19.99), newDiscountCode({ percentage: 15 }));
  // 15% of 19.99 is 2.9985, taken off as 3. The tax is then that of the reduced price, 16.99 / 11
  // = 1.54.
  assert.deepEqual([coded.price, coded.discount, coded.tax], [16.99, 3, 1.54]);
  // A fixed discount stops at the price, so 30 off 20 takes off 20.
  assert.equal(withCode(tonight(20), newDiscountCode({ type: 'fixed', fixedDiscount: 30 })).discount, 20);

  // The percentage is cut to whole numbers, so 50.7 counts as 50 and takes 15 off 30.
  const rule = { ...newRule('claimer'), claimCost: 2, claimDiscount: 50.7 };
  for (const whole of [mugs(10, 3), tonight(30)]) {
    const claimed = withClaim(priced({ ...whole, rewardEligible: 'stamps', rewardEligibleClaimer: rule }));
    assert.deepEqual([claimed.price, claimed.discount, claimed.rewardActive], [15, 15, 'stamps']);
    assert.deepEqual([withoutClaim(claimed).price, withoutCustomer(claimed).price], [30, 30]);
  }
});

test('with a customer goes what came with them, and a code for everybody that staff picked stays', () => {
  const code = newDiscountCode({ percentage: 50 });
  // The third argument marks a code as automatic, and such a code goes whoever it is for. One that
  // staff picked goes only if it is personal, as the one for `members` is.
  assert.equal(withoutCustomer(withCode(tonight(20), code, true)).price, 20);
  assert.equal(withoutCustomer(withCode(tonight(20), code)).price, 10);
  assert.equal(withoutCustomer(withCode(tonight(20), { ...code, onlyGroup: 'all' })).price, 10);
  assert.equal(withoutCustomer(withCode(tonight(20), { ...code, onlyGroup: 'members' })).price, 20);
});

test('a sale costs its lines, its shipping and fees for paying by card', () => {
  const settings = { ...newCheckoutSettings(), percentage: 2.9, surchage: 0.3 };
  const basket = { cart: [mugs(10.37)], bookingCart: [tonight(20)], shippingMethod: null };
  // The lines make 30.37; 2.9% of that is 0.88, and with 0.30 on top the fee is 1.18.
  assert.deepEqual(totalOf(basket, settings), { price: 31.55, inappFee: 1.18 });
  assert.deepEqual(totalOf(basket, null), { price: 30.37, inappFee: 0 });
  // Where nothing is to be paid, the fixed part of the fee is left out too.
  assert.equal(totalOf({ ...basket, cart: [], bookingCart: [tonight(0)] }, settings).price, 0);

  const shippingMethod: ShippingMethodRecord = { ...newShippingMethod([]), price: 7.7, gst: 'inclusive' };
  // Tax is rounded once, at the end: three times 1.8173 and 0.70 for shipping make 6.15. Adding up
  // rounded lines of 1.82 would give 6.16.
  assert.deepEqual(orderSums({ cart: [mugs(19.99), mugs(19.99), mugs(19.99)], shippingMethod }), { price: 67.67, tax: 6.15, discount: 0 });
});

test('a membership is paid now and again, each currency by itself', () => {
  const each = (interval: 'month' | 'year', amount: number, currency = 'aud') => ({ interval, amount, currency });
  const sale = { amount: 10.97, currency: 'aud' };
  const memberships = [each('month', 49), each('month', 0.1), each('year', 30), each('month', 20, 'eur'), each('year', 0, 'eur')];
  // The sale counts only towards `now`: 10.97 + 49 + 0.10 + 30 = 90.07. The free yearly membership
  // in euros doesn't appear under `again`.
  assert.deepEqual(duesOf(sale, memberships), {
    now: [
      { currency: 'aud', amount: 90.07 },
      { currency: 'eur', amount: 20 },
    ],
    again: [
      {
        interval: 'month',
        sums: [
          { currency: 'aud', amount: 49.1 },
          { currency: 'eur', amount: 20 },
        ],
      },
      { interval: 'year', sums: [{ currency: 'aud', amount: 30 }] },
    ],
  });
  // A free membership still gives a sum of 0 to take now, but nothing that recurs.
  assert.deepEqual(duesOf(null, [each('month', 0)]), { now: [{ currency: 'aud', amount: 0 }], again: [] });
});

test("a sale's records add up to what the card paid, invoices included", () => {
  const code = newDiscountCode({ percentage: 15 });
  const rule = { ...newRule('claimer'), claimCost: 2, claimDiscount: 50 };
  const claimed = withClaim(priced({ ...tonight(20), rewardEligible: 'stamps', rewardEligibleClaimer: rule }));
  const [cart, bookingCart] = [[withCode(mugs(19.99), code)], [withCode(tonight(20), code), claimed]];
  const sale = {
    id: 'sale',
    cart,
    bookingCart,
    shippingMethod: { ...newShippingMethod([]), price: 5 },
    shippingAddress: null,
    customer: { uid: 'ann', email: null, firstName: 'ann', lastName: null, phone: null, photo: null },
    payment: { method: 'stripe', paid: true, stripePaymentIntentId: 'pi' },
    inappFee: 1,
    note: null,
    location: 'here',
    locations: [{ ...newLocation('Australia/Perth'), id: 'here' }],
    settings: null,
  };
  const { order, bookings } = recordsOf(sale);
  // The fee of 1 is split over three lines as 0.33, 0.34 and 0.33. The order is 16.99 + 5 + 0.33,
  // and the bookings are 17 + 0.34 and 10 + 0.33, together 49.99.
  assert.deepEqual([order!.price, ...bookings.map(({ paymentAmount }) => paymentAmount)], [22.32, 17.34, 10.33]);
  assert.deepEqual(['automatic' in order!.cart[0]!, order!.inappFeesApplied, order!.discountApplied], [false, 0.33, 3]);
  // A code lowers the item's own price to 17, while a claim leaves it at 20 and is recorded beside
  // it with its cost.
  assert.deepEqual(
    bookings.map(({ itemSinglePrice, claimableRewardProgram, bookable }) => [itemSinglePrice, claimableRewardProgram, bookable.rewardCost]),
    [[17, null, null], [20, 'stamps', 2]], // prettier-ignore
  );
  assert.partialDeepStrictEqual(bookings[0], { id: bookingCart[0]!.id, location: 'here', locationTimezone: 'Australia/Perth' });
  const taxes = { taxName: 'GST', taxRate: 10 };
  for (const { rows, total } of [orderInvoice(order!, taxes), ...bookings.map((booking) => bookingInvoice(booking, taxes))]) {
    assert.equal(sum(rows.map(({ amount }) => amount)), total);
  }

  const waiting = { ...bookingCart[0]!, waits: true };
  // Without a payment intent no fee is shared out, though the sale still names one, so the booking
  // is paid with just 17.
  const payment = { method: 'cash', paid: true, stripePaymentIntentId: null };
  const cash = recordsOf({ ...sale, bookingCart: [waiting, claimed], payment, anyway: new Set([claimed.id]) });
  assert.deepEqual([cash.order!.inappFeesApplied, cash.bookings[0]!.paymentAmount], [null, 17]);
  // Only the booking listed in `anyway` goes without `onlyIfFree`; the other is stored as a
  // request because it waits.
  assert.deepEqual(
    cash.bookings.map(({ status, onlyIfFree }) => [status, onlyIfFree]),
    [['request', true], ['confirmed', undefined]], // prettier-ignore
  );
});
