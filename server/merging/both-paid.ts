/*
 * Words what staff are told about people who hold both of two merged memberships. Before the
 * merge, `toldOfBoth` matches the active subscriptions of both by `uid` and adds from the payments
 * until when each is paid. Afterwards, `endedBy` finds the same kind of people by the marks on
 * their cancelled subscriptions. Both functions only read.
 */
import { dateText } from '#domain/dates';
import type { Data } from '#domain/documents';
import { defaultOf } from '#domain/locations';
import { endedByMerge, paidUntil } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import type { Business } from '../business.ts';
import { allLocations } from '../locations/location-of.ts';

/** What staff read before they merge two memberships: who has both, until when each is paid, and what becomes of that. */
export function toldOfBoth({ clock, documents }: Pick<Business, 'clock' | 'documents'>, from: Data, into: Data): string[] {
  const all = (collection: string, field: string, value: unknown): Data[] =>
    documents.query({ collection, where: [{ field, op: '==', value }], order: [] });
  const activeTo = ({ id }: Data) => all('subscriptions', 'subscribableId', id).filter(({ status }) => status === 'active');
  const [going, staying] = [activeTo(from), activeTo(into)];
  const zone = defaultOf(allLocations(documents))?.openingHoursTz;
  // `held` must not be empty, since its first entry tells whose payments to look up. `ends` has
  // one because the uids come from `going`, and `stays` is checked before.
  const until = (held: readonly Data[], { title }: Data) => {
    // Without the filter, a subscription that has no id would match payments that name no
    // subscription.
    const paid = held.map(({ subscriptionId }) => subscriptionId).filter(Boolean);
    const payments = ['subscriptionPayments', 'subscriptionPaymentsArchive']
      .flatMap((collection) => all(collection, 'uid', held[0]!['uid']))
      .filter(({ subscription }) => paid.includes(subscription?.subscriptionId));
    const day = dateText(paidUntil(payments), zone, 'day', clock.now());
    return `"${title}" is paid until ${day || 'an unknown day'}`;
  };
  // Somebody with two active subscriptions to the old membership still gets one sentence.
  const both = [...new Set(going.map(({ uid }) => uid as string))].flatMap((uid) => {
    const [ends, stays] = [going, staying].map((held) => held.filter((one) => one['uid'] === uid)) as [Data[], Data[]];
    return stays.length ? [`${nameOf(stays[0] as never)}: ${until(ends, from)}, ${until(stays, into)}.`] : [];
  });
  if (!both.length) return [];
  const [old, kept] = [from, into].map(({ title }) => `"${title}"`);
  return [
    `Then who has both keeps ${kept}. They are told that ${old} ends, and it isn’t charged again:`,
    ...both,
    `Please give back at the card service what they have paid ahead for ${old}.`,
  ];
}

/** Whose membership has ended because it was merged with another one that they had, too. */
export function endedBy(documents: Pick<Business['documents'], 'query'>, from: string): string[] {
  const where = [
    { field: 'mergedFrom', op: '==' as const, value: from },
    { field: 'status', op: '==' as const, value: 'cancelled' },
  ];
  const ended = documents
    .query({ collection: 'subscriptions', where, order: [] })
    .filter((one) => one['reasonWhyCancelled']?.startsWith(endedByMerge));
  // Keyed by uid: two ended subscriptions of one person give one name, while two people of the
  // same name are both listed.
  return [...new Map(ended.map((one) => [one['uid'], nameOf(one as never)])).values()];
}
