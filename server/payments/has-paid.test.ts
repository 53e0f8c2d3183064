/*
 * Checks `hasPaid` against stored records. The first test writes one record at a time for Anna and
 * expects the answer from its row, while Ben, who has none, must get false. The second makes sure
 * that a payment isn't missed behind many records that don't count.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { put, testBusiness } from '../../tests/business.ts';
import { hasPaid } from './has-paid.ts';

const [sentAt, later] = [new Date('2030-01-07T09:00:00Z'), new Date('2030-01-07T10:00:00Z')];
/**
 * As it stands, this is a class paid on the member's word: `paidAt` equals `sentAt`, and no card
 * payment is named. Rows that should count change one of these, or lie in the archive without
 * being cancelled.
 */
const booking = { mode: 'user', paid: true, paidAt: sentAt, sentAt, bookableItem: { price: 20 }, paymentAmount: 20, refundedAmount: 0 };
/**
 * In cents, unlike the prices above.
 */
const invoice = (amount_paid: number) => ({ invoice: { data: { object: { amount_paid } } } });

const records: [what: string, collection: string, record: object, hasPaid: boolean][] = [
  ['an unpaid order', 'orders', { paid: false, price: 20 }, false],
  ['an order that staff have noted as paid', 'orders', { paid: true, price: 20, paymentType: 'cash' }, true],
  ['an order that went back', 'ordersArchive', { paid: true, price: 20, refundedAmount: 20 }, false],
  ['an order of which a part went back', 'ordersArchive', { paid: true, price: 20, refundedAmount: 5 }, true],
  ['a class paid by card', 'bookings', { ...booking, paymentIntentId: 'pi_1' }, true],
  ['a class paid on their own word', 'bookings', { ...booking, paymentMethod: 'cash' }, false],
  ['a class paid at the counter', 'bookingsArchive', { ...booking, paymentMethod: 'cash', paidAt: later }, true],
  ['the same after it was over', 'bookingsArchive', { ...booking, status: 'confirmed', paymentMethod: 'cash' }, true],
  ['the same, cancelled', 'bookingsArchive', { ...booking, status: 'cancelled', paymentMethod: 'cash' }, false],
  ['a free class', 'bookings', { ...booking, paidAt: later, bookableItem: { price: 0 }, paymentAmount: 0 }, false],
  ['a membership', 'subscriptionPayments', invoice(2000), true],
  ['a membership whose card was refused', 'subscriptionPayments', invoice(0), false],
  ['an earlier membership', 'subscriptionPaymentsArchive', invoice(2000), true],
];

test('only money that has come in counts as paid', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  for (const [what, collection, record, expected] of records) {
    await documents.write([put(`${collection}/one`, { uid: 'anna', ...record })]);
    assert.deepEqual([hasPaid(documents, 'anna'), hasPaid(documents, 'ben')], [expected, false], what);
    // Without this, a record that counts would still answer for the following rows in other
    // collections.
    await documents.write([{ type: 'delete', path: `${collection}/one` }]);
  }
});

test('one payment is found among many free classes', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  // Each has a price of 20 and is marked as paid, so the query finds it, but it rests on the
  // member's word.
  const word = (id: number) => put(`bookings/${id}`, { ...booking, uid: 'anna' });
  // Twelve are more than the five that `hasPaid` looks at first, so it has to go on and fetch them
  // all.
  await documents.write(Array.from({ length: 12 }, (_, id) => word(id)));
  assert.equal(hasPaid(documents, 'anna'), false);
  // The id sorts behind the digits, which puts it last wherever ids give the order.
  await documents.write([put('bookings/zz', { ...booking, uid: 'anna', paidAt: later })]);
  assert.equal(hasPaid(documents, 'anna'), true);
});
