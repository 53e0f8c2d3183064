import type { Data } from '#domain/documents';
import type { SubscriptionRecord } from '#domain/subscriptions';
import type { Documents } from '../business.ts';

/** What was charged for a subscription, or tried to be, the latest first. */
export function paymentsFor(documents: Pick<Documents, 'query'>, { uid, subscriptionId }: SubscriptionRecord): Data[] {
  const where = [{ field: 'uid', op: '==' as const, value: uid }];
  return ['subscriptionPayments', 'subscriptionPaymentsArchive']
    .flatMap((collection) => documents.query({ collection, where, order: [] }))
    .filter(({ subscription }) => subscriptionId && subscription.subscriptionId === subscriptionId)
    .toSorted((a, b) => b['date'] - a['date']);
}
