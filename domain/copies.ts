import type { BookingRecord } from './bookings.ts';
import type { FormSubmissionRecord } from './forms/form.ts';
import type { OrderRecord } from './orders.ts';
import type { SubscriptionPaymentRecord, SubscriptionRecord } from './subscriptions.ts';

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

interface Records {
  bookings: BookingRecord;
  orders: OrderRecord;
  formSubmissions: FormSubmissionRecord;
  subscriptions: SubscriptionRecord;
  subscriptionPayments: SubscriptionPaymentRecord;
}

export type RecordOf<K extends Copied> = Records[K];
type Named<R> = { [F in keyof R]?: unknown };
/** Some of its fields. Only their names are checked: others' records hold what they like. */
export type FieldsOf<K extends Copied> = Named<Records[K]>;

/** What is needed to find a record's copies. Customers without an account have no `uid`, and no copy. */
export interface Owned {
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
