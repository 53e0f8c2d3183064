import { type SubscriptionRecord, type SubscribableRecord, sells } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import type { Raised } from '../matters.ts';

/** How the card service differs: with the plan that is paid there, or, in version 6.2, the uid of who pays though the record was deleted. */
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

const firstOf = (names: readonly string[], most: number) =>
  [...names.slice(0, most), ...(names.length > most ? [`${names.length - most} more`] : [])].join(', ');

/** Who pays for something though no record names it, and since when. */
export interface Unrecorded {
  name: string;
  day: string;
  /** When they subscribe again. An account that was lost, too, is another one by then. */
  isFoundAgain: boolean;
}

export const allUnrecorded = 'all';

/** By subscription, all in one: after a restore there may be many. */
export function unrecordedOnes(found: readonly (readonly [id: string, Unrecorded])[]): Raised {
  const all = found.map(([, one]) => one);
  const isOne = all.length === 1;
  const others = all.filter(({ isFoundAgain }) => !isFoundAgain).map(({ name }) => name);
  const names = all.map(({ name, day }) => `${name} since ${day}`);
  const line = [
    `${firstOf(names, 5)}: deleted here, or lost with a restore.`,
    ...(others.length < all.length ? ['Who subscribes again doesn’t pay twice.'] : []),
    ...(others.length ? [`Before ${others.join(' or ')} subscribes again, end it here.`] : []),
  ];
  return {
    about: allUnrecorded,
    heading: isOne ? `${all[0]!.name} pays for a missing membership` : `${all.length} memberships are paid for, but missing here`,
    line: line.join(' '),
    answers: [
      ...found.map(([id, { name, day }]) => ({
        id,
        label: isOne ? 'End it' : `End: ${name}, ${day}`,
        sure: `${name} isn’t charged for it any more. This can’t be undone.`,
      })),
      isOne ? stay : { ...stay, label: 'Leave them as they are' },
    ],
  };
}

/** All in one: after keys of another account there are many. */
export const unknownOnes = 'unknown';

export function unknownThere(records: readonly SubscriptionRecord[]): Raised {
  return {
    about: unknownOnes,
    heading:
      records.length > 1 ? `Your card service doesn’t know ${records.length} memberships` : 'Your card service doesn’t know a membership',
    line: `${firstOf(records.map(nameOf), 2)}: the account that is connected now doesn’t charge for them. They stay active until you end them.`,
    route: '/subscriptions/manager',
    answers: [{ id: 'stay', label: 'Leave them as they are' }],
  };
}
