import type { Data } from '#domain/documents';
import { type SubscriptionRecord, type SubscribableRecord, sells } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import type { Raised } from '../matters.ts';

/** How the card service differs: with the plan that is paid there, or the uid of who pays though the record was deleted. */
export type Difference = 'ended' | 'unknown' | `plan ${string}` | `deleted ${string}`;

const stay = { id: 'stay', label: 'Leave it as it is' };
const pageOf = (uid: string) => `/controls/users/${uid}/subscriptions`;

export function endedThere(record: SubscriptionRecord): Raised {
  const [name, title] = [nameOf(record), record.subscribableTitle];
  return {
    about: record.subscriptionId,
    heading: `${name} no longer pays for “${title}”`,
    line: 'It has ended at the card service. Here it stays active until you decide.',
    route: pageOf(record.uid),
    answers: [{ id: 'follow', label: 'End it here, too', sure: `${name} loses what “${title}” opens.` }, stay],
  };
}

export function changedThere(record: SubscriptionRecord, planId: string, all: readonly SubscribableRecord[]): Raised {
  const titleOf = (id: string) => {
    const seller = all.find((one) => sells(one, id));
    const title = seller?.plans?.find(({ stripePlanId }) => stripePlanId === id)?.name ?? seller?.title;
    return title ? `“${title}”` : 'a plan that isn’t in your app';
  };
  return {
    about: record.subscriptionId,
    heading: `${nameOf(record)} pays for ${titleOf(planId)}`,
    line: `The plan was changed at the card service. Here it stays ${titleOf(record.planId)} until you decide.`,
    route: pageOf(record.uid),
    answers: [{ id: 'follow', label: 'Change it here, too' }, stay],
  };
}

export function deletedHere(about: string, payer: Data): Raised {
  return {
    about,
    heading: `${nameOf(payer)} still pays for a deleted membership`,
    line: 'The card service goes on charging for it until you decide.',
    route: pageOf(payer['id']),
    answers: [{ id: 'follow', label: 'End it', sure: `${nameOf(payer)} isn’t charged for it any more. This can’t be undone.` }, stay],
  };
}

/** All in one: after keys of another account there are many. */
export const unknownOnes = 'unknown';

export function unknownThere(records: readonly SubscriptionRecord[]): Raised {
  const [first, second] = records.map(nameOf);
  const more = records.length - 2;
  const names = [first, second, more > 0 && `${more} more`].filter(Boolean).join(', ');
  return {
    about: unknownOnes,
    heading:
      records.length > 1 ? `Your card service doesn’t know ${records.length} memberships` : 'Your card service doesn’t know a membership',
    line: `${names}: the account that is connected now doesn’t charge for them. They stay active until you end them.`,
    route: '/subscriptions/manager',
    answers: [{ id: 'stay', label: 'Leave them as they are' }],
  };
}
