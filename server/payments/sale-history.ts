import { type BookingRecord, bookingTitle } from '#domain/bookings';
import { type RecordOf, copiesOf } from '#domain/copies';
import type { Write } from '#domain/documents';
import type { CartLineRecord, OrderRecord } from '#domain/orders';
import type { SubscriptionRecord } from '#domain/subscriptions';
import type { Documents } from '../business.ts';
import { type Done, historyEntry } from '../history.ts';
import { priceText } from '../locations/location-of.ts';

export type Sold = 'orders' | 'bookings' | 'subscriptions';

/** Records of other systems may lack any of it. */
const names = {
  orders: ({ cart }: Partial<OrderRecord>) =>
    (Array.isArray(cart) ? cart : []).map((line: Partial<CartLineRecord>) => line.product?.title).join(', '),
  bookings: (booking: BookingRecord) => bookingTitle(booking),
  subscriptions: ({ subscribable }: Partial<SubscriptionRecord>) => subscribable?.title,
};

/** Who on the staff has done what with something that was sold, and how much money it was. */
export function saleEntry<K extends Sold>(documents: Documents, kind: K, sale: RecordOf<K>, done: Done, amount?: number): Write {
  const name = (names[kind] as (sale: RecordOf<K>) => string | null | undefined)(sale) ?? null;
  const money = amount === undefined ? null : { amount: priceText(documents, amount, sale) };
  return historyEntry(copiesOf(kind, sale).business, done, { name, ...money, customer: sale.uid ?? null });
}
