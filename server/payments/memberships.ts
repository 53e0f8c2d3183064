import type { Data, Write } from '#domain/documents';
import { stripePublishablePath } from '#domain/integrations';
import { isTestPayment } from '#domain/payments';
import { type SubscribableRecord, type SubscriptionRecord, sells, subscribablesPath } from '#domain/subscriptions';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { inBatches } from '../in-batches.ts';
import { successorOf } from '../merging/successor.ts';
import type { watchArrears } from './arrears.ts';
import { endLater, recordsOf } from './card-subscriptions.ts';
import { type Cards, atOnce } from './cards.ts';
import { areReal, eachDay } from './each-day.ts';
import { type Difference, changedThere, endedThere, unknownOnes, unknownThere } from './membership-questions.ts';
import { type CardMembership, hasEnded, ifKnown } from './provider.ts';
import { listUnrecorded } from './unrecorded.ts';

/** `cardEvents/memberships`, from the first look on. */
interface Looked extends Data {
  /** Each could be asked about. Until then staff decide about all that is found. */
  isComplete: boolean;
  /** By subscription, what is for staff to decide, or stays because they have said so. What is found there next is for them, too. */
  asked: Record<string, Difference>;
}

const path = 'cardEvents/memberships';
const minute = 60 * 1000;
const hour = 60 * minute;

function differenceOf({ planId }: SubscriptionRecord, theirs: CardMembership | null): Difference | null {
  if (!theirs) return 'unknown';
  if (hasEnded(theirs)) return 'ended';
  const [plan] = theirs.plans;
  return plan && !theirs.plans.includes(planId) ? `plan ${plan}` : null;
}

const planIn = (found: Difference) => found.replace('plan ', '');
const payerIn = (found: Difference) => found.replace('deleted ', '');

/** Memberships follow what becomes of them at the card service, whether it tells or not. */
export async function followMemberships(
  business: Business,
  { provider }: Pick<Cards, 'provider'>,
  arrears: ReturnType<typeof watchArrears>,
) {
  const { clock, documents, jobs, matters } = business;
  const looked = () => documents.read(path) as Looked | null;
  const isReal = () => areReal(documents.read(stripePublishablePath));
  const subscribables = () => documents.query({ collection: subscribablesPath, where: [], order: [] }) as SubscribableRecord[];
  const held = (id: string) => recordsOf(documents, id) as SubscriptionRecord[];

  const listOthers = listUnrecorded(business, { provider });

  const questions = matters.kind('membership', async (answer, id) => {
    const found = looked()?.asked[id];
    if (answer !== 'follow' || !found) return questions.settle(id);
    await follow(id, found);
    // as they are by now: more may have been found or answered meanwhile
    const { [id]: _, ...others } = looked()!.asked;
    await documents.write([questions.settled(id), { type: 'update', path, changes: [['asked', others]] }]);
  });

  async function follow(id: string, found: Difference, theirs?: CardMembership | null) {
    if (found === 'ended') await arrears.end(id, theirs?.endedUnpaid);
    else if (found.startsWith('deleted ')) await endLater(business, id, find(documents, 'users', payerIn(found)));
    else await documents.write(held(id).flatMap((record) => onPlan(record, planIn(found))));
  }

  /** The plan may belong to another subscribable. Then it is that one which is paid for. */
  function onPlan(record: SubscriptionRecord, planId: string): Write[] {
    const own = find(documents, subscribablesPath, successorOf(documents, subscribablesPath, record.subscribableId));
    const other = own && sells(own, planId) ? undefined : subscribables().find((one) => sells(one, planId));
    const paid = other && { subscribable: other, subscribableId: other.id, subscribableTitle: other.title };
    return changeCopies(documents, 'subscriptions', record, { ...paid, planId });
  }

  function questionAbout(id: string, found: Difference): Write[] {
    const [record] = held(id);
    if (!record) return [];
    return [questions.raised(found === 'ended' ? endedThere(record) : changedThere(record, planIn(found), subscribables()))];
  }

  async function activeOnes(): Promise<SubscriptionRecord[]> {
    const found: SubscriptionRecord[] = [];
    const where = [{ field: 'status', op: '==' as const, value: 'active' }];
    await inBatches(await documents.seek({ collection: 'subscriptions', where, order: [] }), (one) => {
      const record = documents.read(one) as SubscriptionRecord | null;
      // those that staff gave for free have no id
      if (record?.subscriptionId && !isTestPayment(record.subscriptionId)) found.push(record);
    });
    return found;
  }

  await eachDay(business, 'memberships at the card service', async () => {
    if (!isReal()) return;
    const before = looked();
    const asked: Looked['asked'] = {};
    const failures: unknown[] = [];
    // Read first: what the service says then is newer
    const active = await activeOnes();
    const open = new Map((await provider().openSubscriptions()).map((one) => [one.id, one]));

    for (const record of active) {
      const id = record.subscriptionId;
      try {
        const theirs = open.get(id) ?? (await ifKnown(provider().subscription(id)));
        const found = differenceOf(record, theirs);
        if (found !== 'ended' && (theirs?.unpaid || record.unpaid)) await lookIn(id, 0);
        const now = documents.read(`subscriptions/${record.id}`);
        if (!found || now?.['status'] !== 'active' || now['planId'] !== record.planId) continue;
        if (found === 'unknown' || !before?.isComplete || before.asked[id]) asked[id] = found;
        else await follow(id, found, theirs);
      } catch (error) {
        failures.push(error);
        if (before?.asked[id]) asked[id] = before.asked[id];
      }
    }
    for (const { subscriptionId } of active) open.delete(subscriptionId);
    const deleted = Object.entries(before?.asked ?? {}).filter(([, found]) => found.startsWith('deleted '));
    try {
      await listOthers([...open.values()], !before?.isComplete, new Map(deleted.map(([id]) => [id, !questions.stands(id)])));
    } catch (error) {
      failures.push(error);
      Object.assign(asked, Object.fromEntries(deleted));
    }
    await ask(before?.asked ?? {}, { asked, isComplete: !!before?.isComplete || !failures.length });
    if (failures.length) throw failures[0];
  });

  /** Staff are asked once about each, until something else is found. */
  async function ask(before: Looked['asked'], now: Looked) {
    const { asked } = now;
    const changed = Object.keys({ ...before, ...asked }).filter((id) => before[id] !== asked[id]);
    const unknown = Object.keys(asked).filter((id) => asked[id] === 'unknown');
    const about = changed.flatMap((id) => {
      const found = asked[id];
      return found && found !== 'unknown' ? questionAbout(id, found) : [questions.settled(id)];
    });
    if (!unknown.length) about.push(questions.settled(unknownOnes));
    else if (unknown.some((id) => changed.includes(id)) || questions.stands(unknownOnes))
      about.push(questions.raised(unknownThere(unknown.flatMap(held))));
    await documents.write([...about, { type: 'set', path, data: now }]);
  }

  // The provider ends a subscription after several failed payments. Then the records have to end as well, or nobody could subscribe
  // again.
  const lookIn = (id: string, time: number) =>
    jobs.schedule({ kind: 'subscription in arrears', key: id, at: new Date(clock.now().getTime() + time), data: { id } });

  documents.react('subscriptions in arrears', 'subscriptionPayments/{id}', async ({ before, after }) => {
    const id: unknown = after?.['subscription']?.subscriptionId;
    if (before || typeof id !== 'string') return;
    // the provider needs a moment to say when it tries again, and its owner may be paying right now
    if (after!['status'] === 'failed') await lookIn(id, 5 * minute);
    else if (held(id).some(({ unpaid }) => unpaid)) await lookIn(id, 0);
  });

  const lookAgain = async ({ id }: Data) => {
    const theirs = await ifKnown(provider(id).subscription(id));
    if (!theirs) return;
    const isFirst = hasEnded(theirs) && isReal() && !isTestPayment(id) && !looked()?.isComplete;
    if (isFirst) return lookIn(id, hour);
    if (hasEnded(theirs) && looked()?.asked[id]) return;
    if (await arrears.follow(theirs)) await lookIn(id, 24 * hour);
  };
  jobs.handle('subscription in arrears', lookAgain, atOnce);
}
