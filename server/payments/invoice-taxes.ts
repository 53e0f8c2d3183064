/** What the business's books say of an invoice of the card provider: who has sold it, and which tax it holds. */

import type { Data } from '#domain/documents';
import { type LocationRecord, defaultOf, locationsPath } from '#domain/locations';
import { fromCents, payable, taxIn } from '#domain/money';
import type { BookedPayment, StripeCharge } from '#domain/payments';
import {
  type SubscribableRecord,
  type SubscriptionPaymentRecord,
  type SubscriptionRecord,
  planPaid,
  sells,
  subscribablesPath,
} from '#domain/subscriptions';
import { taxRateOf, taxRateOn } from '#domain/tax';
import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { allLocations } from '../locations/location-of.ts';

type Reader = Pick<Documents, 'read' | 'query'>;
export type Sold = Pick<SubscriptionPaymentRecord, 'subscription' | 'subscribable'>;

/** The place that sold the subscription, wherever that is offered and its member is at home by now. */
export function sellerOf(documents: Reader, { subscription, subscribable }: Sold): LocationRecord | null {
  const places = [subscription.subscribable?.availableAt, subscribable?.availableAt];
  const found = places.map((id) => find(documents, locationsPath, id)).find(Boolean) as LocationRecord | undefined;
  return found ?? defaultOf(allLocations(documents));
}

const taxIncludedIn = ({ subscribable }: Sold, cents: number, taxRate: number | null) =>
  subscribable?.gst === 'inclusive' ? payable(taxIn(fromCents(cents), taxRate)) : 0;

/** The tax in an amount in cents that was paid on this day. */
export function taxesIn(documents: Reader, sold: Sold, cents: number, date: Date) {
  const taxRate = taxRateOn(sellerOf(documents, sold), date);
  return { taxRate, taxIncluded: taxIncludedIn(sold, cents, taxRate) };
}

export const sellerOfPlans = (documents: Reader, plans: readonly unknown[]): Data | null =>
  documents.query({ collection: subscribablesPath, where: [], order: [] }).find((one) => plans.some((plan) => sells(one, plan))) ?? null;

/** What a customer has subscribed to with one of these plans, as it was then. */
export function heldWith(documents: Reader, customer: string | null, plans: readonly unknown[]): SubscribableRecord | null {
  const where = [{ field: 'customerId', op: '==' as const, value: customer }];
  const held = documents.query({ collection: 'subscriptions', where, order: [] }) as SubscriptionRecord[];
  return held.find(({ planId, subscribable }) => plans.some((plan) => plan === planId || sells(subscribable, plan)))?.subscribable ?? null;
}

/** What was stored when the provider told of this invoice. It may have been refused before it was paid. */
export function paymentOf(documents: Reader, invoiceId: string): SubscriptionPaymentRecord | null {
  const where = [{ field: 'invoice.data.object.id', op: '==' as const, value: invoiceId }];
  const told = ['subscriptionPayments', 'subscriptionPaymentsArchive'].flatMap((collection) =>
    documents.query({ collection, where, order: [] }),
  ) as (Data & SubscriptionPaymentRecord)[];
  return told.find(({ invoice }) => invoice['type'] !== 'invoice.payment_failed') ?? told[0] ?? null;
}

/** The tax that a payment keeps. Older ones have kept none, or only its rate. */
export function taxesOf(documents: Reader, payment: SubscriptionPaymentRecord) {
  const taxRate = taxRateOf(payment, sellerOf(documents, payment));
  return { taxRate, taxIncluded: payment.taxIncluded ?? taxIncludedIn(payment, payment.invoice.data.object.amount_paid, taxRate) };
}

/** "Gym - Silver": what was paid for. */
export function titleOf(payment: SubscriptionPaymentRecord): string | null {
  const { subscription, subscribable } = payment;
  const title = subscribable?.title ?? subscription.subscribableTitle;
  const names = [title, planPaid(payment)?.name].filter(Boolean);
  return [...new Set(names)].join(' - ') || null;
}

/** Who has paid a charge, and for what. */
export function bookedFor(documents: Reader, { invoice }: StripeCharge): BookedPayment | null {
  const payment = invoice && paymentOf(documents, invoice);
  if (!payment) return null;
  const { firstName = null, lastName = null } = payment.subscription;
  return { firstName, lastName, title: titleOf(payment), ...taxesOf(documents, payment) };
}
