/*
 * Guards every change to a document under subscriptions. A new record goes through begin, an
 * untrusted change to an existing one through giveReason, and a trusted one through endIfMerged.
 * After that, followAccess compares the groups that the record held before and after, writes what
 * the member gains or loses, and passes the lost groups on to the bookings made ahead. A note for
 * each subscription, kept under the member's earned path, remembers which groups came from it and
 * which the member had anyway, so the order in which notes are written and read matters.
 */
import { type Data, DocumentError, type Write } from '#domain/documents';
import { type SubscribablePlan, type SubscribableRecord, type SubscriptionRecord, sells, subscribablesPath } from '#domain/subscriptions';
import { isMap, textOf } from '#domain/encoding';
import type { Business, Documents, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { successorOf } from '../merging/successor.ts';
import { locationOf } from '../locations/location-of.ts';
import { countUnseen } from '../locations/unseen-counts.ts';
import { cardSubscription, recordsOf } from '../payments/card-subscriptions.ts';
import { changedFields, guardOwnCopies, correctCopies } from '../sales/guard-copies.ts';
import { joining, leaving } from '../segments/joining.ts';
import {
  earnedPath,
  givenBySubscription,
  heldBySubscription,
  noteOfSubscription,
  openedBySubscription,
  stillOpen,
} from '../segments/opened.ts';
import { followBookedAhead } from './booked-ahead.ts';
import { addressOf, keepAddresses } from './delivery.ts';
import { endIfMerged, tellMerged } from './merged.ts';
import { keepPrices } from './prices.ts';
import { tellWhatEnds } from './what-ends.ts';

/** Members' subscription records: checked against the payment. What they open is added and removed with the record. */
export async function addSubscriptions(business: Business) {
  const { documents } = business;
  const followBookings = followBookedAhead(business);
  documents.guard('subscriptions/{id}', (change) => {
    const { before, after, trusted } = change;
    // A deletion matches none of these branches, but still reaches followAccess below, which takes
    // the access away.
    if (after && !before) begin(documents, change, after as SubscriptionRecord);
    else if (after && !trusted) giveReason(documents, change, after);
    else if (after) endIfMerged(business, change);
    // The argument is worked out first: access is settled before the bookings learn which groups
    // were lost.
    followBookings(change, followAccess(documents, change));
  });
  guardOwnCopies(documents, 'subscriptions');
  tellMerged(business);
  tellWhatEnds(business);
  await keepPrices(business);
  await keepAddresses(business);
}

const heldByNow =
  'This customer has got this membership a moment ago. Press "Submit" to sell it all the same, or else what was paid now goes back within the hour.';

/**
 * Returns records of any status, so callers have to filter for active ones themselves.
 */
const subscriptionsOf = (documents: Documents, uid: unknown): Data[] =>
  documents.query({ collection: 'subscriptions', where: [{ field: 'uid', op: '==', value: uid }], order: [] });

function begin(documents: Documents, change: Guarded, record: SubscriptionRecord) {
  const { uid, planId, subscriptionId } = record;
  const person = find(documents, 'users', uid);
  const paid = cardSubscription(documents, subscriptionId);
  const location = locationOf(documents, record);
  change.write(...countUnseen(documents, location, 'newSubscriptions'));
  // An empty customerId falls through as well: first the record's own, then the payment's, then
  // the one stored with the user. For an untrusted record the payment's id replaces this further
  // down.
  const settled = {
    location,
    customerId: record.customerId || paid?.customerId || person?.['stripeCustomerId'] || null,
  };
  // staff may have merged it while somebody was paying
  const by = (subscription: Data) => successorOf(documents, subscribablesPath, subscription['subscribableId']);
  // Both sides are compared by successor. If A was merged into B, an active subscription to either
  // one counts as already having B.
  const subscribableId = by(record);
  // Leaves out the record being added, which would otherwise count as its own duplicate.
  const isSame = (one: Data) => one['id'] !== change.params['id'] && one['status'] === 'active' && by(one) === subscribableId;
  const isHeld = () => subscriptionsOf(documents, uid).some(isSame);
  // Trusted writers skip all payment checks below. They are stopped only if they asked for
  // onlyIfNew and the member already has an active one.
  if (change.trusted) {
    if (record.onlyIfNew && isHeld()) throw new DocumentError('taken', heldByNow);
    const moved = movedTo(documents, subscribableId, record);
    return correctCopies(documents, change, 'subscriptions', uid, {
      ...settled,
      ...moved,
      shippingAddress: addressOf(documents, record),
      // from the till, whose clock may be wrong
      ...(record.onlyIfNew && { onlyIfNew: false, created: change.time }),
    });
  }

  if (!person || paid?.uid !== uid || paid.planId !== planId) refuse('Nobody pays for this subscription yet. Please subscribe again.');
  if (paid.isPaid === false) refuse('The first payment has not come in yet. Please subscribe again.');
  // One record is let through, since the one being added counts too. A second with the same
  // subscriptionId means that the payment was used before.
  if (recordsOf(documents, subscriptionId).length > 1) refuse('This subscription has been stored already.');
  if (isHeld()) refuse('You are already subscribed to this. What you paid now is given back within the hour.');
  if (paid.givenBack) refuse('This payment has been given back, since nothing came of it for an hour. Please subscribe again.');
  const subscribable = find(documents, subscribablesPath, subscribableId) as SubscribableRecord | null;
  if (!subscribable || !sells(subscribable, planId)) refuse('This is no longer offered. Please contact staff.');
  if (subscribable.subscriptionRequresDelivery && !isMap(record.shippingAddress)) {
    refuse("Please choose an address to which this is delivered, and subscribe again. You don't pay twice.");
  }
  const { email, firstName = null, lastName = null, typedNames = null, photo = null } = person;
  const shown: readonly SubscribablePlan[] = record.subscribable?.plans ?? [];
  // The member's copy only decides which plans are kept; their contents come from the stored
  // subscribable. If p1 and p2 are stored and the member sends p2 with another price, the record
  // gets p2 at the stored price.
  const plans = subscribable.plans?.filter((plan) => shown.some((one) => one?.stripePlanId === plan.stripePlanId)) ?? null;
  correctCopies(documents, change, 'subscriptions', uid, {
    ...settled,
    email,
    firstName,
    lastName,
    typedNames,
    photo,
    customerId: paid.customerId,
    status: 'active',
    created: change.time,
    manualPause: false,
    subscribable: { ...subscribable, plans },
    subscribableId,
    subscribableTitle: subscribable.title,
  });
}

/** What the till has sold while somebody else merged it. */
function movedTo(
  documents: Documents,
  id: string,
  { subscribableId, subscribable }: SubscriptionRecord,
): Partial<SubscriptionRecord> | null {
  // Null if nothing was merged or the successor can't be found; spreading null then changes
  // nothing in the record.
  const now = id === subscribableId ? null : (find(documents, subscribablesPath, id) as SubscribableRecord | null);
  if (!now) return null;
  const { title } = now;
  // Only id and title follow the merge. Everything else, such as the plans, stays as it was sold.
  return { subscribableId: id, subscribableTitle: title ?? '', subscribable: { ...subscribable, id, title } };
}

/** A member may only add the reason for cancelling. Plan and end are written by the backend. */
function giveReason(documents: Documents, change: Guarded, after: Data) {
  const { before } = change;
  const others = changedFields(before, after).filter((field) => !['reasonWhyCancelled', 'cancelledDate'].includes(field));
  if (others.length || before!['status'] !== 'cancelled') refuse('Only staff can change your subscription like this.');
  // A member may send cancelledDate along without being refused, but the date from before is put
  // back.
  correctCopies(documents, change, 'subscriptions', after['uid'], { cancelledDate: before!['cancelledDate'] });
}

/**
 * Adds the member to the subscribable's group and segment, and removes them once nothing that they pay for gives them that. Returns the
 * groups that they have lost.
 */
function followAccess(documents: Documents, { params, before, write }: Guarded): string[] {
  // Read again instead of taken from the change, because the checks before may have corrected the
  // record.
  const after = documents.read(`subscriptions/${params['id']}`);
  const [had, has] = [before, after].map((record) => heldBySubscription(documents, record)) as [string[], string[]];
  // False for a new record and for a deleted one too, as one side then has no uid.
  const isSamePerson = before?.['uid'] === after?.['uid'];
  if (isSamePerson && textOf(had) === textOf(has)) return [];
  const given = givenBySubscription(documents, before);
  if (find(documents, 'users', after?.['uid'])) write(...letIn(documents, after!, has, isSamePerson ? given : []));
  const uid: string | null = before?.['uid'] ?? null;
  if (!had.length || !uid) return [];
  // The note lies under the previous member, so it must go when the record passes to somebody
  // else, even if it still opens groups.
  if (!has.length || !isSamePerson) write({ type: 'delete', path: noteFor(before!) });
  // Has to come after the writes above, or this subscription's old note could still hold its
  // groups open. If it gave a and b, and another purchase opens b, only a is lost.
  const stays = stillOpen(documents, uid, given);
  const lost = given.filter((id) => !stays.includes(id));
  write(...leaving(documents, uid, lost));
  return lost;
}

const noteFor = ({ uid, id }: Data) => `${earnedPath(uid)}/${noteOfSubscription(id)}`;

/** Notes in which groups somebody was before, by nothing that they pay for: there staff have put them for good. */
function letIn(documents: Documents, record: Data, has: readonly string[], given: readonly string[]): Write[] {
  const { uid, id } = record;
  const joined = joining(documents, uid, openedBySubscription(documents, record));
  const note = documents.read(noteFor(record));
  // nobody knows that any more of a subscription that began in an earlier version
  if (!has.length || (given.length && !note)) return joined;
  // The joining writes are only returned, not yet made, so this still sees whether the member was
  // in the group beforehand.
  const added = has.filter((group) => !given.includes(group) && find(documents, `users/${uid}/groups`, group));
  // Groups that another purchase opens are not permanent, so they must not end up in before. This
  // subscription's own note is left out of the question.
  const bought = stillOpen(documents, uid, added, noteOfSubscription(id));
  // Say a new record gives a, b and c, the member is already in a and b, and another purchase
  // opens b. Then before is a, and groups is b and c. Earlier entries of before are carried over.
  const before = [...new Set([...(note?.['before'] ?? []), ...added.filter((group) => !bought.includes(group))])];
  return [...joined, { type: 'set', path: noteFor(record), data: { groups: has.filter((group) => !before.includes(group)), before } }];
}
