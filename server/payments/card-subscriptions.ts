import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import type { StripeSubscription } from '#domain/payments';
import type { Business, Documents } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import type { Cards } from './cards.ts';
import { unlessGone } from './provider.ts';

/**
 * `cardSubscriptions/{id}`: what people pay for at the card provider, by its id there. Guards can't ask the provider, so what they have to
 * know is kept here, where only the backend looks.
 */
interface CardSubscription extends Data {
  uid: string;
  customerId: string;
  planId: string;
  madeAt: Date;
  /** Nothing came of it, so the money went back. */
  givenBack: boolean;
}

const collection = 'cardSubscriptions';
const hour = 60 * 60 * 1000;

type Reader = Pick<Documents, 'read' | 'query'>;

export const cardSubscription = (documents: Reader, id: unknown) => find(documents, collection, id) as CardSubscription | null;

/** The member's records that name it. */
export const recordsOf = (documents: Reader, subscriptionId: string): Data[] =>
  documents.query({ collection: 'subscriptions', where: [{ field: 'subscriptionId', op: '==', value: subscriptionId }], order: [] });

/** Ends those that are still active, and with them what they open. */
export async function noteEnd({ clock, documents }: Pick<Business, 'clock' | 'documents'>, records: Data[], reasonWhyCancelled: string) {
  const ended = { status: 'cancelled', cancelledDate: clock.now(), reasonWhyCancelled };
  const left = records.filter(({ id }) => documents.read(`subscriptions/${id}`)?.['status'] === 'active');
  await documents.write(left.flatMap((record) => changeCopies(documents, 'subscriptions', record as Owned, ended)));
}

/** Follows each subscription until a record names it. One that none names for an hour ends, and what was paid for it goes back. */
export function watchSubscriptions(business: Business, { provider }: Pick<Cards, 'provider'>) {
  const { clock, documents, jobs } = business;
  jobs.handle('unused subscription', async ({ uid, customer, key }) => {
    const cards = provider(customer);
    const id = await cards.findSubscription(customer, key);
    if (!id || recordsOf(documents, id).length) return;
    const payments = documents
      .query({ collection: 'subscriptionPayments', where: [{ field: 'uid', op: '==', value: uid }], order: [] })
      .filter(({ subscription }) => subscription?.subscriptionId === id);
    await documents.write([
      { type: 'merge', path: `${collection}/${id}`, data: { givenBack: true } },
      ...payments.map((payment) => ({ type: 'delete' as const, path: `subscriptionPayments/${payment['id']}` })),
    ]);
    await cards.refundSubscription(id).catch(unlessGone);
    await cards.endSubscription(id).catch(unlessGone);
  });

  // with the record goes what it opened, so nobody pays for that any longer
  documents.react('subscriptions whose record is deleted', 'subscriptions/{id}', async ({ before, after }) => {
    const id: unknown = before?.['status'] === 'active' && before['subscriptionId'];
    if (after || typeof id !== 'string' || !id || recordsOf(documents, id).length) return;
    await provider(id).endSubscription(id).catch(unlessGone);
  });

  // A failed payment takes nothing away, but after some of them the provider ends the subscription. Nobody could subscribe again.
  const lookIn = (id: string, time: number) =>
    jobs.schedule({ kind: 'subscription in arrears', key: id, at: new Date(clock.now().getTime() + time), data: { id } });

  documents.react('subscriptions in arrears', 'subscriptionPayments/{id}', async ({ before, after }) => {
    const id: unknown = after?.['subscription']?.subscriptionId;
    if (!before && after?.['status'] === 'failed' && typeof id === 'string') await lookIn(id, hour);
  });

  jobs.handle('subscription in arrears', async ({ id }) => {
    const { status } = (await provider(id).subscription(id).catch(unlessGone)) ?? { status: 'canceled' };
    if (['canceled', 'incomplete_expired'].includes(status))
      await noteEnd(business, recordsOf(documents, id), 'It was not paid for any more');
    else if (status !== 'active') await lookIn(id, 24 * hour);
  });

  return {
    /** What was made before, and waits for its record: the app may have lost the answer. */
    waiting(uid: string, planId: string): StripeSubscription | null {
      const own = documents.query({ collection, where: [{ field: 'uid', op: '==', value: uid }], order: [] }) as CardSubscription[];
      const since = new Date(clock.now().getTime() - hour);
      const found = own.find(
        (one) => one.planId === planId && one.madeAt > since && !one.givenBack && !recordsOf(documents, one['id']).length,
      );
      return found ? { id: found['id'], status: 'active', customer: found.customerId } : null;
    },

    /** `key` is known to the provider, so that a subscription is found again whose id has never arrived. */
    begun: (uid: string, customer: string, key: string) =>
      jobs.schedule({ kind: 'unused subscription', key, at: new Date(clock.now().getTime() + hour), data: { uid, customer, key } }),

    async made(uid: string, planId: string, { id, customer: customerId }: StripeSubscription) {
      const data: CardSubscription = { uid, customerId, planId, madeAt: clock.now(), givenBack: false };
      await documents.write([{ type: 'set', path: `${collection}/${id}`, data }]);
    },
  };
}
