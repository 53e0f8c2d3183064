/*
 * Carries a subscription through the merging of two memberships, and ends it if its owner has the
 * remaining one already. `endIfMerged` works on a change to a subscription, corrects both copies
 * and has the charges stopped; `tellMerged` reacts to the records that ended this way and writes
 * to their owner.
 */
import { endedByMerge, endsMerged, subscribablesPath } from '#domain/subscriptions';
import type { Business, Change, Guarded } from '../business.ts';
import { messageTo } from '../messages/member-message.ts';
import { successorOf } from '../merging/successor.ts';
import { endLater } from '../payments/card-subscriptions.ts';
import { correctCopies } from '../sales/guard-copies.ts';

/**
 * Subscriptions move along when staff merge what they are for. Whoever has had the other one, too, keeps that: this one ends, and is never
 * charged again.
 */
export function endIfMerged(business: Business, change: Guarded) {
  const { documents } = business;
  const { params, before, after, time } = change;
  const [from, to] = [before!['subscribableId'], after!['subscribableId']];
  // Only an active subscription whose new membership is the successor of its old one goes on from
  // here. Any other change of membership is left alone.
  if (from === to || after!['status'] !== 'active' || successorOf(documents, subscribablesPath, from) !== to) return;
  const { uid, subscriptionId, subscribableTitle } = after!;
  // who has had one of them twice goes on having that
  const where = [{ field: 'uid', op: '==' as const, value: uid }];
  // Somebody with two subscriptions to the old membership has both moved. The second has the same
  // `mergedFrom`, so neither ends because of the other.
  const hasOther = documents
    .query({ collection: 'subscriptions', where, order: [] })
    .some((one) => one['id'] !== params['id'] && one['status'] === 'active' && one['subscribableId'] === to && one['mergedFrom'] !== from);
  const ended = { status: 'cancelled', cancelledDate: time, reasonWhyCancelled: `${endedByMerge} "${subscribableTitle}"` };
  correctCopies(documents, change, 'subscriptions', uid, { mergedFrom: from, ...(hasOther && ended) });
  // A record without `subscriptionId` has nothing at the card provider that would have to end.
  if (hasOther && subscriptionId) void endLater(business, subscriptionId, after);
}

export function tellMerged(business: Business) {
  const { documents, outbox } = business;
  const tell = async ({ before, after }: Change) => {
    const [old, kept] = [before, after].map((record) => `"${record!['subscribableTitle']}"`);
    const text = `${old} and ${kept} are one membership now. You had both, so ${old} has ended and isn’t charged again. You keep ${kept}.`;
    const message = messageTo(business, after!['uid'], text, '/subscriptions');
    if (message) await outbox.send(message);
  };
  const isMerged = ({ before, after }: Change) => endsMerged(before, after);
  documents.react('memberships that ended by merging', 'subscriptions/{id}', tell, isMerged);
}
