import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import type { StripeSubscription } from '#domain/payments';
import type { Business, Documents } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import type { Cards } from './cards.ts';
import { unlessGone } from './provider.ts';

/**
 * `cardSubscriptions/{id}`: recurring payments at the card provider. Guards can't wait for the provider, so what it said is kept here,
 * readable by the backend alone.
 */
interface CardSubscription extends Data {
  uid: string;
  customerId: string;
  planId: string;
  madeAt: Date;
  /** It was refunded, because no record ever named it. */
  givenBack: boolean;
}

const collection = 'cardSubscriptions';
const hour = 60 * 60 * 1000;
const givenBack = 'subscription given back';

type Reader = Pick<Documents, 'read' | 'query'>;

export const cardSubscription = (documents: Reader, id: unknown) => find(documents, collection, id) as CardSubscription | null;

/** The records of a subscription. */
export const recordsOf = (documents: Reader, subscriptionId: string): Data[] =>
  documents.query({ collection: 'subscriptions', where: [{ field: 'subscriptionId', op: '==', value: subscriptionId }], order: [] });

/** Ends those that are still active, and what they open to the member. */
export async function noteEnd({ clock, documents }: Pick<Business, 'clock' | 'documents'>, records: Data[], reasonWhyCancelled: string) {
  const ended = { status: 'cancelled', cancelledDate: clock.now(), reasonWhyCancelled };
  const left = records.filter(({ id }) => documents.read(`subscriptions/${id}`)?.['status'] === 'active');
  await documents.write(left.flatMap((record) => changeCopies(documents, 'subscriptions', record as Owned, ended)));
}

/** Checks that each subscription gets a record. After an hour without one it is ended and refunded. */
export function watchSubscriptions(business: Business, { provider }: Pick<Cards, 'provider'>) {
  const { clock, documents, jobs } = business;
  jobs.handle('unused subscription', async ({ uid, customer, key }) => {
    const id = await provider(customer).findSubscription(customer, key);
    if (!id || recordsOf(documents, id).length) return;
    await documents.write([{ type: 'merge', path: `${collection}/${id}`, data: { givenBack: true } }], () => {
      void jobs.schedule({ kind: givenBack, key: id, at: clock.now(), data: { id, uid } });
    });
  });

  // Ended first, or it could be paid for once more in between
  jobs.handle(givenBack, async ({ id, uid }) => {
    await provider(id).endSubscription(id).catch(unlessGone);
    await provider(id).refundSubscription(id).catch(unlessGone);
    const payments = documents
      .query({ collection: 'subscriptionPayments', where: [{ field: 'uid', op: '==', value: uid }], order: [] })
      .filter(({ subscription }) => subscription?.subscriptionId === id);
    await documents.write(payments.map((payment) => ({ type: 'delete', path: `subscriptionPayments/${payment['id']}` })));
  });

  // the record opened things for the member; without it nobody should go on paying
  documents.react('subscriptions whose record is deleted', 'subscriptions/{id}', async ({ before, after }) => {
    const id: unknown = before?.['status'] === 'active' && before['subscriptionId'];
    if (after || typeof id !== 'string' || !id || recordsOf(documents, id).length) return;
    await provider(id).endSubscription(id).catch(unlessGone);
  });

  // The provider ends a subscription after several failed payments. Then the records have to end as well, or nobody could subscribe
  // again.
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
    /** A subscription that has no record yet: the app may have lost the answer. */
    waiting(uid: string, planId: string): StripeSubscription | null {
      const own = documents.query({ collection, where: [{ field: 'uid', op: '==', value: uid }], order: [] }) as CardSubscription[];
      const since = new Date(clock.now().getTime() - hour);
      const found = own.find(
        (one) => one.planId === planId && one.madeAt > since && !one.givenBack && !recordsOf(documents, one['id']).length,
      );
      return found ? { id: found['id'], status: 'active', customer: found.customerId } : null;
    },

    /** `key` is the idempotency key, by which a subscription is found again if its id never arrived. */
    begun: (uid: string, customer: string, key: string) =>
      jobs.schedule({ kind: 'unused subscription', key, at: new Date(clock.now().getTime() + hour), data: { uid, customer, key } }),

    async made(uid: string, planId: string, { id, customer: customerId }: StripeSubscription) {
      const data: CardSubscription = { uid, customerId, planId, madeAt: clock.now(), givenBack: false };
      await documents.write([{ type: 'set', path: `${collection}/${id}`, data }]);
    },
  };
}
