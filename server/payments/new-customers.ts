import { type Business, CallError } from '../business.ts';
import type { Cards } from './cards.ts';
import { CardProviderError } from './provider.ts';

/** Of a long import, so that others who need the provider have their turn. */
const atOnce = 4;

/** What only a person can put right, as an address that the provider won't take. Whoever pays by card asks again. */
const isFinal = (error: unknown) =>
  (error instanceof CallError && [404, 503].includes(error.status)) || (error instanceof CardProviderError && error.status === 400);

/** Whoever was added by staff becomes a customer of the card provider by themselves. Somebody at the counter doesn't wait for an import. */
export function followNewPeople({ clock, documents, jobs }: Business, { ensureCustomer }: Cards) {
  documents.react('customer for somebody new', 'users/{uid}', async ({ before, after, params }) => {
    const { source, stripeCustomerId } = after ?? {};
    if (before || !source || stripeCustomerId) return;
    const at = source === 'pos' ? new Date(0) : clock.now();
    await jobs.schedule({ kind: 'new customer', key: params['uid']!, at, data: { uid: params['uid'] } });
  });

  jobs.handle(
    'new customer',
    async ({ uid }) => {
      await ensureCustomer(uid).catch((error: unknown) => {
        if (!isFinal(error)) throw error;
      });
    },
    atOnce,
  );
}
