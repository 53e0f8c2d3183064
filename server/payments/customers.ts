/** Customers at the card provider: made for each person, deleted with the account. */

import { afterAccountDeleted } from '../accounts/after-account-deleted.ts';
import { type Business, CallError } from '../business.ts';
import { type Cards, atOnce } from './cards.ts';
import { CardProviderError } from './provider.ts';

/** Ignores errors that a retry can't solve, such as an invalid email address. They show when the person pays by card. */
function unlessFinal(error: unknown) {
  const isFinal =
    (error instanceof CallError && [404, 503].includes(error.status)) ||
    (error instanceof CardProviderError && [400, 404].includes(error.status));
  if (!isFinal) throw error;
}

/** Payments that nothing came of have been refunded by then. */
const looseEnds = 2 * 60 * 60 * 1000;

/** People whom staff add become customers in the background. Deleted accounts are deleted at the provider, too. */
export function followPeople(business: Business, { provider, ensureCustomer }: Cards) {
  const { clock, documents, jobs } = business;
  documents.react(
    'customer for somebody new',
    'users/{uid}',
    async ({ after, params }) => {
      const at = after!['source'] === 'pos' ? new Date(0) : clock.now();
      await jobs.schedule({ kind: 'new customer', key: params['uid']!, at, data: { uid: params['uid'] } });
    },
    ({ before, after }) => !before && !!after?.['source'] && !after['stripeCustomerId'],
  );

  jobs.handle(
    'new customer',
    async ({ uid }) => {
      await ensureCustomer(uid).catch(unlessFinal);
    },
    atOnce,
  );

  afterAccountDeleted(business, 'customer who has left', async (uid, { stripeCustomerId: id }) => {
    if (typeof id !== 'string' || !id) return;
    await jobs.schedule({ kind: 'customer who has left', key: uid, at: new Date(clock.now().getTime() + looseEnds), data: { id } });
  });

  jobs.handle(
    'customer who has left',
    async ({ id }) => {
      try {
        await provider(id).deleteCustomer(id);
      } catch (error) {
        unlessFinal(error);
      }
    },
    atOnce,
  );
}
