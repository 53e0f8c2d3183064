import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { type StripeSubscription, isTestPayment } from '#domain/payments';
import { type SubscribableRecord, type SubscriptionRecord, sells, subscribablesPath } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import type { Business, Documents } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { successorOf } from '../merging/successor.ts';
import { whyNotBack } from './card-refunds.ts';
import { type Cards, atOnce } from './cards.ts';
import { type CardMembership, endIfKnown, hasEnded, isRefusal, unlessGone } from './provider.ts';
import { saleEntry } from './sale-history.ts';

/**
 * `cardSubscriptions/{id}`: recurring payments at the card provider. Guards can't wait for the provider, so what it said is kept here,
 * readable by the backend alone.
 */
interface CardSubscription extends Data {
  uid: string;
  customerId: string;
  planId: string;
  madeAt: Date;
  /** False until the first payment has come in. Older ones were only kept from then on. */
  isPaid?: boolean;
  /** With which its member has begun it; null for what staff sell, who can store it beside another one. */
  key?: string | null;
  /** It was refunded, because no record ever named it. */
  givenBack: boolean;
}

const collection = 'cardSubscriptions';
const hour = 60 * 60 * 1000;
/** A restore leaves these out. */
const unused = 'unused subscription';
const givenBack = 'subscription given back';
const ending = 'subscription without a record';

type Reader = Pick<Documents, 'read' | 'query'>;

export const cardSubscription = (documents: Reader, id: unknown) => find(documents, collection, id) as CardSubscription | null;

/** The records of a subscription. */
export const recordsOf = (documents: Reader, subscriptionId: string): Data[] =>
  documents.query({ collection: 'subscriptions', where: [{ field: 'subscriptionId', op: '==', value: subscriptionId }], order: [] });

/** Whether the app has made it. The account may be used for other sales, too. */
export const isMadeHere = (documents: Reader, { id, key }: CardMembership): boolean => key !== null || !!cardSubscription(documents, id);

/** Whether it goes on at the provider though no record names it, as after a restore, and nobody is ending it. */
export const isUnrecorded = ({ documents, jobs }: Pick<Business, 'documents' | 'jobs'>, { id, status, isLast }: CardMembership) =>
  !hasEnded({ status }) &&
  // these charge nobody
  !['incomplete', 'unpaid'].includes(status) &&
  !isLast &&
  !cardSubscription(documents, id)?.givenBack &&
  !recordsOf(documents, id).length &&
  ![givenBack, ending].some((kind) => jobs.waits(kind, id));

/** Ends those that are still active, and what they open to the member. */
export async function noteEnd(
  { clock, documents }: Pick<Business, 'clock' | 'documents'>,
  records: Data[],
  reasonWhyCancelled: string,
  alongside?: () => void,
  /** Who on the staff ends it. */
  by?: string,
) {
  const at = clock.now();
  const ended = { status: 'cancelled', cancelledDate: at, reasonWhyCancelled };
  const left = records.filter(({ id }) => documents.read(`subscriptions/${id}`)?.['status'] === 'active');
  await documents.write(
    left.flatMap((record) => [
      ...changeCopies(documents, 'subscriptions', record as Owned, ended),
      ...(by ? [saleEntry(documents, 'subscriptions', record as SubscriptionRecord, { by, at, operation: 'cancel' })] : []),
    ]),
    alongside,
  );
}

/** Ends one that nobody has here any more, as soon as the provider can be asked. Until then staff read of it. */
export const endLater = ({ clock, jobs }: Pick<Business, 'clock' | 'jobs'>, id: string, payer: Data | null) =>
  jobs.schedule({ kind: ending, key: id, at: clock.now(), data: { id, payer: nameOf(payer) } });

/** Checks that each subscription gets a record. After an hour without one it is ended and refunded. */
export function watchSubscriptions(business: Business, { provider }: Pick<Cards, 'provider'>) {
  const { clock, documents, jobs, matters } = business;
  const paidBy = (uid: string) =>
    documents.query({ collection, where: [{ field: 'uid', op: '==', value: uid }], order: [] }) as (CardSubscription & { id: string })[];

  const findUnused = async ({ uid, customer, key }: Data) => {
    const id = await provider(customer).findSubscription(customer, key);
    if (!id || recordsOf(documents, id).length) return;
    await documents.write([{ type: 'merge', path: `${collection}/${id}`, data: { givenBack: true } }], () => {
      void jobs.schedule({ kind: givenBack, key: id, at: clock.now(), data: { id, uid } });
    });
  };
  jobs.handle(unused, findUnused, atOnce);

  // whoever reloads in the midst of subscribing may choose another plan, and pay for that, too
  documents.react('what was paid for before another plan', 'subscriptions/{id}', async ({ before, after }) => {
    const { uid, subscriptionId, subscribableId } = after ?? {};
    if (before || !uid || !subscriptionId) return;
    const subscribable = find(
      documents,
      subscribablesPath,
      successorOf(documents, subscribablesPath, subscribableId),
    ) as SubscribableRecord | null;
    for (const { id, planId, customerId: customer, key } of paidBy(uid)) {
      if (id === subscriptionId || !key || !jobs.waits(unused, key) || !subscribable || !sells(subscribable, planId)) continue;
      await jobs.schedule({ kind: unused, key, at: clock.now(), data: { uid, customer, key } });
    }
  });

  const kept = matters.kind('unrefunded membership', (_answer, id) => kept.settle(id));

  // Ended first, or it could be paid for once more in between
  const giveBack = async ({ id, uid }: Data) => {
    const person = find(documents, 'users', uid);
    if (!(await endIfKnown(provider(id), id))) await endLater(business, id, person);
    try {
      await provider(id).refundSubscription(id).catch(unlessGone);
    } catch (error) {
      if (!isRefusal(error)) throw error;
      // who gets it back from their bank must not have it twice
      const otherwise = error.raw.code === 'charge_disputed' ? '' : ' Please give it back otherwise.';
      return kept.raise({
        about: id,
        heading: `${nameOf(person)}’s payment for a membership has not gone back`,
        line: `They never got the membership. ${whyNotBack(error)}${otherwise}`,
        route: person && `/controls/users/${uid}`,
        answers: [{ id: 'done', label: 'Done' }],
      });
    }
    const payments = documents
      .query({ collection: 'subscriptionPayments', where: [{ field: 'uid', op: '==', value: uid }], order: [] })
      .filter(({ subscription }) => subscription?.subscriptionId === id);
    await documents.write(payments.map((payment) => ({ type: 'delete', path: `subscriptionPayments/${payment['id']}` })));
  };
  jobs.handle(givenBack, giveBack, atOnce);

  // the record opened things for the member; without it nobody should go on paying
  documents.react('subscriptions whose record is deleted', 'subscriptions/{id}', async ({ before, after }) => {
    const id: unknown = before?.['status'] === 'active' && before['subscriptionId'];
    if (after || typeof id !== 'string' || !id || recordsOf(documents, id).length) return;
    await endLater(business, id, before);
  });

  const unended = matters.kind('unended membership', async (_answer, id) => {
    // A try that is under way may still fail, and raise it again
    await jobs.schedule({ kind: ending, key: id, at: clock.now(), data: { id, isOver: true } });
    await unended.settle(id);
  });

  const endNow = async ({ id, payer, isOver }: Data) => {
    if (isOver) return unended.settle(id);
    // staff may have taken the deletion back
    const isHeld = recordsOf(documents, id).some(({ status }) => status === 'active');
    try {
      const isDone = isHeld || (await endIfKnown(provider(id), id)) || isTestPayment(id);
      // the keys of its account may come back
      if (!isDone) throw new Error('The card service does not know this subscription.');
    } catch (error) {
      await unended.raise({
        about: id,
        heading: `${payer}’s membership goes on at the card service`,
        line: 'It has ended here, but couldn’t be ended there yet. It is tried again by itself. If another account charges for it, end it there.',
        answers: [{ id: 'done', label: 'I have ended it there', sure: 'Then it isn’t tried again.' }],
      });
      throw error;
    }
    await unended.settle(id);
  };
  jobs.handle(ending, endNow, atOnce);

  return {
    /** A subscription that has no record yet: the app may have lost the answer, or the card's bank still waits for one. */
    waiting(uid: string, planId: string): StripeSubscription | null {
      const since = new Date(clock.now().getTime() - hour);
      const found = paidBy(uid).find(
        (one) => one.planId === planId && one.madeAt > since && !one.givenBack && !recordsOf(documents, one.id).length,
      );
      return found ? { id: found.id, status: found.isPaid === false ? 'incomplete' : 'active', customer: found.customerId } : null;
    },

    /** `key` is the idempotency key, by which a subscription is found again if its id never arrived. */
    begun: (uid: string, customer: string, key: string) =>
      jobs.schedule({ kind: unused, key, at: new Date(clock.now().getTime() + hour), data: { uid, customer, key } }),

    async made(uid: string, planId: string, { id, customer: customerId, status }: StripeSubscription, begunWith: string | null) {
      const { madeAt = clock.now(), key = begunWith } = cardSubscription(documents, id) ?? {};
      const data: CardSubscription = { uid, customerId, planId, madeAt, key, isPaid: status !== 'incomplete', givenBack: false };
      await documents.write([{ type: 'set', path: `${collection}/${id}`, data }]);
    },
  };
}
