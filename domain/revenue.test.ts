/*
 * Checks how payments become rows of revenue. Bookings and orders go through their own function
 * into `paymentMethodTable`, which groups them by way of paying and adds them up; charges of
 * subscriptions are checked one by one and then as cells of an export. Gross is what was paid, net
 * what is left after refunds, and tax follows net.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { presetFor } from './export/presets.ts';
import { valueOf } from './export/values.ts';
import type { StripeCharge } from './payments.ts';
import { type PaymentMethodRow, paymentMethodTable, revenueOfBooking, revenueOfCharge, revenueOfOrder } from './revenue.ts';

/**
 * Flattens each row to its count followed by gross, net and tax, so one sum gives four numbers.
 * Currency and country are left out, which is why the test with two currencies compares `sums`
 * itself.
 */
const figures = (rows: readonly PaymentMethodRow<unknown>[]) =>
  Object.fromEntries(rows.map(({ name, number, sums }) => [name, [number, ...sums.flatMap(({ gross, net, gst }) => [gross, net, gst])]]));

test('bookings count with what was kept of their price, by the way of paying', () => {
  const booking = (own: object) => ({
    paid: true,
    paymentMethod: 'stripe',
    paymentIntentId: 'pi_1',
    refundedAmount: 0,
    bookableItem: { price: 20 },
    bookable: {},
    ...own,
  });
  // Without a `paymentAmount`, a paid booking counts with the price of its item: three times 20 is
  // 60, and with the 110 that makes 170 for stripe.
  const bookings = [
    booking({ paymentAmount: 110, refundedAmount: 10, bookable: { gst: 'inclusive' } }),
    ...Array.from({ length: 3 }, () => booking({ paymentAmount: null })),
    ...Array.from({ length: 3 }, () => booking({ paymentAmount: 0.1, paymentMethod: 'cash' })),
    booking({ paymentAmount: 5, paymentMethod: 'cheque' }),
    booking({ paymentAmount: 7, paymentIntentId: '' }),
    booking({ paid: false, paymentAmount: null, paymentMethod: null }),
    ...['cancelled', 'request'].map((status) => booking({ paid: false, paymentAmount: null, paymentMethod: null, status })),
    booking({ paymentAmount: 70, paymentIntentId: 'pi_local_test_1' }),
  ];
  const table = (real: boolean) =>
    figures(paymentMethodTable(bookings, ['cash', 'stripe'], (one) => revenueOfBooking(one as never, 10, real)));
  // The total has 13 bookings but the other rows only 12: `cheque` isn't among the listed ways, so
  // its 5 shows in the total alone. The tax is a part of the 100 that was kept: 100 × 10 / 110 =
  // 9.09.
  assert.deepEqual(table(true), {
    total: [13, 182.3, 172.3, 9.09],
    stripe: [5, 170, 160, 9.09],
    cash: [3, 0.3, 0.3, 0],
    'stripe (in-store)': [1, 7, 7, 0],
    unpaid: [1, 0, 0, 0],
    cancelled: [2, 0, 0, 0],
  });
  // The booking with the local test payment is counted either way, but its 70 is added only when
  // `real` is false: 170 + 70 = 240.
  assert.deepEqual(table(false)['stripe'], [5, 240, 230, 9.09]);
});

test('orders count with what was paid, less the tax of what was given back', () => {
  const order = { paid: true, paymentType: 'cash', price: 44, taxIncluded: 4, refundedAmount: 11 };
  const unpaid = { ...order, paid: false, paymentType: null, refundedAmount: 0 };
  const orders = [order, { paymentType: 'cash', price: 0 }, unpaid, { ...unpaid, stockTaken: false }];
  // Of 44 paid, 11 went back, so 33 is kept and the tax shrinks with it: 4 × 33 / 44 = 3. The
  // order for 0 still counts under cash, though nothing marks it as paid.
  const rows = figures(paymentMethodTable(orders, ['cash'], (one) => revenueOfOrder(one as never, 10, true)));
  assert.deepEqual(
    [rows['total'], rows['cash'], rows['unpaid'], rows['cancelled']],
    [
      [4, 44, 33, 3],
      [2, 44, 33, 3],
      [1, 0, 0, 0],
      [1, 0, 0, 0],
    ],
  );
});

test('two currencies are never added up, nor the taxes of two countries', () => {
  const order = (currency: string | null, price: number, country: string) => ({ paid: true, price, taxIncluded: 1, currency, country });
  const orders = [order('eur', 10, 'Ireland'), order('aud', 7, 'Australia'), order('eur', 5, 'Germany'), order('eur', 4, 'Ireland')];
  // The total is the first row even when no ways are listed. Only the two Irish orders share both
  // currency and country, so 10 and 4 become 14.
  const [total] = paymentMethodTable(orders, [], (one) => ({ ...revenueOfOrder(one as never, null, true), country: one.country }));
  assert.deepEqual(total!.sums, [
    { currency: 'aud', country: 'Australia', gross: 7, net: 7, gst: 1 },
    { currency: 'eur', country: 'Germany', gross: 5, net: 5, gst: 1 },
    { currency: 'eur', country: 'Ireland', gross: 14, net: 14, gst: 2 },
  ]);
});

test('the file of what subscriptions have paid holds the tax that the books have, on the part that was kept', () => {
  const booked = { firstName: 'Anna', lastName: 'Lee', title: 'Gold', taxRate: 10, taxIncluded: 2 };
  const charge = { amount: 2200, amount_refunded: 0, paid: true, booked } as unknown as StripeCharge;
  // Amounts come in cents and leave in whole units. Half of 2200 refunded halves the tax from 2 to
  // 1; with nothing paid or nothing booked, the tax is null, not 0.
  const cases: [Partial<StripeCharge>, paid: number, refunded: number, tax: number | null][] = [
    [{}, 22, 0, 2],
    [{ amount_refunded: 1100 }, 22, 11, 1],
    // it may have been paid by another charge
    [{ paid: false }, 0, 0, null],
    [{ booked: null }, 22, 0, null],
  ];
  for (const [change, paid, refunded, tax] of cases) {
    assert.deepEqual(revenueOfCharge({ ...charge, ...change }), { amount: 22, paid, refunded, tax });
  }
  const { columns } = presetFor('subscription_payments', [])!;
  const cells = columns.map(([, key]) => valueOf({ ...revenueOfCharge(charge), booked }, key));
  assert.deepEqual(cells.slice(-5), ['Anna', 'Lee', 'Gold', 2, 10]);
});
