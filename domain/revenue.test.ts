import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type PaymentMethodRow, paymentMethodTable, revenueOfBooking, revenueOfOrder } from './revenue.ts';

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
  assert.deepEqual(table(true), {
    total: [13, 182.3, 172.3, 9.09],
    stripe: [5, 170, 160, 9.09],
    cash: [3, 0.3, 0.3, 0],
    'stripe (in-store)': [1, 7, 7, 0],
    unpaid: [1, 0, 0, 0],
    cancelled: [2, 0, 0, 0],
  });
  assert.deepEqual(table(false)['stripe'], [5, 240, 230, 9.09]);
});

test('an order keeps the tax of what was not given back', () => {
  const order = { paymentType: 'cash', price: 44, taxIncluded: 4, refundedAmount: 11 };
  const rows = paymentMethodTable([order, { paymentType: 'cash', price: 0 }], ['cash'], (one) => revenueOfOrder(one as never, 10, true));
  assert.deepEqual(figures(rows)['cash'], [2, 44, 33, 3]);
});

test('two currencies are never added up', () => {
  const order = (currency: string | null, price: number) => ({ paymentType: 'cash', price, taxIncluded: 0, currency });
  const orders = [order('gbp', 10), order('aud', 7), order('gbp', 5)];
  const [total] = paymentMethodTable(orders, [], (one) => revenueOfOrder(one as never, null, true));
  assert.deepEqual(total!.sums, [
    { currency: 'aud', gross: 7, net: 7, gst: 0 },
    { currency: 'gbp', gross: 15, net: 15, gst: 0 },
  ]);
});
