import { afterAccountDeleted } from '../accounts/after-account-deleted.ts';
import { type Business, CallError } from '../business.ts';
import type { Cards } from './cards.ts';
import { CardProviderError } from './provider.ts';

/** Of a long import, so that others who need the provider have their turn. */
const atOnce = 4;

/** What only a person can put right, as an address that the provider won't take. Whoever pays by card asks again. */
function unlessFinal(error: unknown) {
  const isFinal =
    (error instanceof CallError && [404, 503].includes(error.status)) ||
    (error instanceof CardProviderError && [400, 404].includes(error.status));
  if (!isFinal) throw error;
}

/** By then, what they have paid in vain is back on their card. */
const looseEnds = 2 * 60 * 60 * 1000;

/**
 * Whoever was added by staff becomes a customer of the card provider by themselves. Somebody at the till doesn't wait for an import.
 * Nobody stays a customer there who has deleted their account.
 */
export function followPeople(business: Business, { provider, ensureCustomer }: Cards) {
  const { clock, documents, jobs } = business;
  documents.react('customer for somebody new', 'users/{uid}', async ({ before, after, params }) => {
    const { source, stripeCustomerId } = after ?? {};
    if (before || !source || stripeCustomerId) return;
    const at = source === 'pos' ? new Date(0) : clock.now();
    await jobs.schedule({ kind: 'new customer', key: params['uid']!, at, data: { uid: params['uid'] } });
  });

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

  jobs.handle('customer who has left', async ({ id }) => {
    try {
      await provider(id).deleteCustomer(id);
    } catch (error) {
      unlessFinal(error);
    }
  });
}
