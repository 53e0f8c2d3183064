import { dateText } from '#domain/dates';
import type { Data, Write } from '#domain/documents';
import { type SubscribableRecord, sells, subscribablesPath } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import type { Business } from '../business.ts';
import { find } from '../documents/find.ts';
import { zoneOf } from '../locations/location-of.ts';
import { endLater, isMadeHere, isUnrecorded } from './card-subscriptions.ts';
import type { Cards } from './cards.ts';
import { type Unrecorded, allUnrecorded, unrecordedOnes } from './membership-questions.ts';
import { type CardMembership, hasEnded, ifKnown } from './provider.ts';

/** By subscription. */
type Found = Record<string, Unrecorded & { /** Staff have said so. */ stays: boolean }>;

/** Its `found` is what was found last. */
const path = 'cardEvents/unrecorded';
const hour = 60 * 60 * 1000;

/** What somebody pays for though no record names it: a restore has lost that, or it was deleted. Staff end it, or leave it. */
export function listUnrecorded(business: Business, { provider }: Pick<Cards, 'provider'>) {
  const { clock, documents, matters } = business;
  const known = (): Found => documents.read(path)?.['found'] ?? {};

  const list = matters.kind('unrecorded memberships', async (answer) => {
    const ended = known()[answer];
    if (ended) await endLater(business, answer, { email: ended.name });
    await documents.write(ended ? without(answer) : keep(Object.entries(known()).map(([id, one]) => [id, { ...one, stays: true }])));
  });

  function keep(found: [id: string, Found[string]][]): Write[] {
    const listed = found.filter(([, { stays }]) => !stays);
    return [
      { type: 'set', path, data: { found: Object.fromEntries(found) } },
      listed.length ? list.raised(unrecordedOnes(listed)) : list.settled(allUnrecorded),
    ];
  }

  const without = (subscriptionId: string) => keep(Object.entries(known()).filter(([id]) => id !== subscriptionId));

  // Staff have taken a deletion back
  documents.guard('subscriptions/{id}', ({ before, after, write }) => {
    const id: unknown = !before && after?.['subscriptionId'];
    if (typeof id === 'string' && known()[id]) write(...without(id));
  });
  // Its member subscribes again right now: staff must not end it before the record is there
  documents.guard('cardSubscriptions/{id}', ({ params, after, write }) => {
    if (after && known()[params['id']!]) write(...without(params['id']!));
  });

  /** Null for what else the account is used for. `mayBeOld`: versions before 6.2 may have left it behind, with less to know it by. */
  function describe(theirs: CardMembership, mayBeOld: boolean): Unrecorded | null {
    const { plans, customer, created, payer } = theirs;
    const where = [{ field: 'stripeCustomerId', op: '==' as const, value: customer }];
    const person: Data | null =
      find(documents, 'users', payer.uid) ?? documents.query({ collection: 'users', where, order: [], limit: 1 })[0] ?? null;
    const subscribables = documents.query({ collection: subscribablesPath, where: [], order: [] }) as SubscribableRecord[];
    const isSold = subscribables.some((one) => plans.some((plan) => sells(one, plan)));
    const isMade = isMadeHere(documents, theirs);
    if (mayBeOld && person ? !isMade && !isSold : !isMade || !isSold) return null;
    const day = dateText(new Date(created * 1000), zoneOf(documents, person ?? {}), 'day', clock.now());
    const name = nameOf(person ?? { email: payer.name ?? payer.email });
    return { name, day, isFoundAgain: isMade && !!person };
  }

  /** `asked` is what staff were asked about one by one, in version 6.2, and whether they have left it as it is. */
  return async function look(open: readonly CardMembership[], isFirst: boolean, asked: ReadonlyMap<string, boolean>): Promise<void> {
    const before = known();
    const isNew = (id: string) => !before[id] && !asked.has(id);
    const found: [CardMembership, Found[string]][] = [];
    for (const theirs of open) {
      const { id, created } = theirs;
      // the first payment may be on its way, or on its way back
      if (created * 1000 > clock.now().getTime() - 2 * hour || !isUnrecorded(business, theirs)) continue;
      const described = describe(theirs, isFirst || !isNew(id));
      if (!described) continue;
      // It may have ended since all were asked for
      const now = isNew(id) ? await ifKnown(provider().subscription(id)) : theirs;
      if (now && !hasEnded(now)) found.push([theirs, { ...described, stays: asked.get(id) ?? false }]);
    }
    // Staff or members may have settled some meanwhile
    const now = known();
    const left = found.filter(([theirs]) => (now[theirs.id] || !before[theirs.id]) && isUnrecorded(business, theirs));
    if (!left.length && !Object.keys(now).length) return;
    await documents.write(keep(left.map(([{ id }, one]) => [id, { ...one, stays: now[id]?.stays ?? one.stays }])));
  };
}
