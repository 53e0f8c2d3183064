import type { Data } from './documents.ts';

/**
 * Records that exist twice under one id: the copy that staff and the backend work with, and the member's own. What is done
 * goes from the first place into the archive; the member keeps theirs, marked as `archived`.
 */
const places = {
  bookings: { business: 'bookings', member: 'bookings', archive: 'bookingsArchive' },
  orders: { business: 'orders', member: 'orders', archive: 'ordersArchive' },
  formSubmissions: { business: 'formSubmissions', member: 'forms', archive: 'formSubmissionArchive' },
  subscriptions: { business: 'subscriptions', member: 'subscriptions', archive: null },
  subscriptionPayments: { business: 'subscriptionPayments', member: null, archive: 'subscriptionPaymentsArchive' },
} as const;

export type Copied = keyof typeof places;

/** What has to be known of a record to find its copies. Without a `uid`, as for somebody without an account, no member has one. */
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
