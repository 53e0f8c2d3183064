/*
 * Checks the three kinds of invoice against figures worked out by hand. Orders and bookings go
 * through a table of cases, each with the rows, tax and total it must give, and the rows are then
 * added up separately. The other tests cover the note on an order, and the period, number and rate
 * on a subscription payment. The last one sets the time zone of the whole process and puts it back
 * afterwards.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { BookingRecord } from './bookings.ts';
import type { FieldsOf } from './copies.ts';
import { type Invoice, bookingInvoice, orderInvoice, subscriptionInvoice } from './invoice.ts';
import { sum } from './money.ts';
import type { OrderRecord } from './orders.ts';

/**
 * Prices include the tax, so at 10 percent it is one eleventh of an amount: 40 holds 3.64, and 44
 * holds 4.
 */
const taxes = { taxName: 'GST', taxRate: 10 };
/**
 * Joins each label and amount into one text, which keeps the expected rows short.
 */
const figures = ({ rows, tax, total }: Invoice) => ({ rows: rows.map(({ label, amount }) => `${label} ${amount}`), tax, total });

test('the lines of an invoice add up to its total, and its tax is a part of that', () => {
  const line = (title: string, quantity: number, price: number) => ({ product: { title }, quantity, price });
  // The price of a line is for its whole quantity: two mats come to 44, not 88. The rows give 44 +
  // 22 - 11 + 1.1 + 11 = 67.1. The expected tax of 6.1 is the 6 stored here and 0.1 for the fees.
  // The tip of 0 gets no row.
  const order = {
    cart: [line('mat', 2, 44), line('shirt', 1, 22)],
    discountApplied: 11,
    taxIncluded: 6,
    shippingPrice: 11,
    inappFeesApplied: 1.1,
    tipIncluded: 0,
    price: 67.1,
    paid: true,
    paymentType: 'stripe',
  } satisfies FieldsOf<'orders'> as unknown as OrderRecord;
  // The price is what is left after the discount, so the first row shows 40 + 10 = 50 and the
  // discount is taken off below it.
  const booking = {
    bookable: { gst: 'inclusive' },
    bookableItem: { price: 40 },
    bookableName: 'yoga',
    discountApplied: 10,
    paid: false,
  } satisfies FieldsOf<'bookings'> as unknown as BookingRecord;
  // The amount paid has the fees in it: 50 + 4 - 10 = 44.
  const paid = { ...booking, paid: true, paymentAmount: 44, inappFeesApplied: 4 } as BookingRecord;
  // Paid, but with no amount of its own, so the total is the price again.
  const shared = { ...booking, paid: true, paymentAmount: null } as BookingRecord;
  // The price of 40 is for all three places, so the number shows in the label and multiplies
  // nothing.
  const pilates = {
    ...booking,
    number: 3,
    bookableName: 'classes',
    bookableItem: { name: 'pilates', price: 40 },
  } satisfies FieldsOf<'bookings'> as unknown as BookingRecord;

  const cases: [Invoice, rows: string[], tax: number, total: number][] = [
    [orderInvoice(order, taxes), ['mat (2) 44', 'shirt (1) 22', 'Discounted -11', 'Fees 1.1', 'Shipping 11'], 6.1, 67.1],
    [
      orderInvoice(
        { ...order, cart: [line('mat', 1, 67.1)], discountApplied: 0, shippingPrice: 0, inappFeesApplied: 0, taxIncluded: 0 } as never,
        taxes,
      ),
      ['mat (1) 67.1'],
      0,
      67.1,
    ],
    [bookingInvoice(booking, taxes), ['yoga 50', 'Discounted -10'], 3.64, 40],
    [bookingInvoice(paid, taxes), ['yoga 50', 'Fees 4', 'Discounted -10'], 4, 44],
    [bookingInvoice(shared, taxes), ['yoga 50', 'Discounted -10'], 3.64, 40],
    [bookingInvoice(pilates, taxes), ['classes - pilates (3) 50', 'Discounted -10'], 3.64, 40],
  ];
  for (const [invoice, rows, tax, total] of cases) {
    assert.deepEqual(figures(invoice), { rows, tax, total });
    // Catches a case whose expected rows and total don't agree with each other.
    assert.equal(sum(invoice.rows.map(({ amount }) => amount)), total);
  }
});

test('what staff have written for the invoice at the till stands on it, and what a buyer tells the shop does not', () => {
  const order = { cart: [], price: 0, notes: 'a gift' } satisfies FieldsOf<'orders'> as unknown as OrderRecord;
  assert.deepEqual([orderInvoice({ ...order, mode: 'pos' }, taxes).note, orderInvoice(order, taxes).note], ['a gift', null]);
});

test('the invoice of a subscription says what was paid, and for which time, as the books have it', (context) => {
  const before = process.env['TZ'];
  // Has to come before the dates below are made, since they are read as local time.
  process.env['TZ'] = 'Australia/Sydney';
  // Assigning undefined would store the text "undefined", so a variable that wasn't set is
  // deleted.
  context.after(() => void (before === undefined ? delete process.env['TZ'] : (process.env['TZ'] = before)));
  // Year, month counted from 0, day and hour, as seconds like those of the card provider.
  const seconds = (...at: [number, number, number, number]) => new Date(...at).getTime() / 1000;
  const period = { start: seconds(2030, 0, 7, 9), end: seconds(2030, 1, 7, 21) };
  // a change of plan is charged with the next month
  const change = { start: seconds(2030, 0, 1, 9), end: period.start };
  // The change stands first, so taking simply the first line would give the wrong period. The one
  // that ends last counts.
  const lines = { data: [change, period].map((one) => ({ description: '', period: one })) };
  // The amount is in cents: 2200 is 22.
  const paid = { date: period.start, amount_paid: 2200, lines, title: 'Gym - Gold', taxRate: 10, taxIncluded: 2 };
  const invoice = subscriptionInvoice({ id: 'ch_longAndAlike12345' }, paid, {}, undefined);
  assert.deepEqual(figures(invoice), { rows: ['Gym - Gold: Mon 7 Jan 2030, 9:00 AM - Thu 7 Feb 2030, 9:00 PM 22'], tax: 2, total: 22 });
  // The number is the end of the id, as the beginnings are alike.
  assert.deepEqual([invoice.number, invoice.taxRate], ['12345', 10]);
});
