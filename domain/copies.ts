import type { Data } from './documents.ts';

/**
 * The copies of a record. Bookings, orders and the like exist twice under one id: the business works with one, the member keeps the
 * other. Finished ones move to the archive; the member's copy stays, marked as `archived`.
 */
const places = {
  bookings: { business: 'bookings', member: 'bookings', archive: 'bookingsArchive' },
  orders: { business: 'orders', member: 'orders', archive: 'ordersArchive' },
  formSubmissions: { business: 'formSubmissions', member: 'forms', archive: 'formSubmissionArchive' },
  subscriptions: { business: 'subscriptions', member: 'subscriptions', archive: null },
  subscriptionPayments: { business: 'subscriptionPayments', member: null, archive: 'subscriptionPaymentsArchive' },
} as const;

export type Copied = keyof typeof places;

/** What is needed to find a record's copies. Customers without an account have no `uid`, and no copy. */
export interface Owned extends Data {
  id: string;
  uid?: string | null;
}

export function copiesOf(kind: Copied, { id, uid }: Owned) {
  const { business, member, archive } = places[kind];
  return {
    business: `${business}/${id}`,
    member: member && uid ? `users/${uid}/${member}/${id}` : null,
    archive: archive && `${archive}/${id}`,
  };
}
