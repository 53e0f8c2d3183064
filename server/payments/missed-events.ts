import { type StripeHookRecord, stripeHooksPath } from '#domain/integrations';
import type { Business } from '../business.ts';
import type { Cards } from './cards.ts';
import type { InvoiceEvent } from './invoice-events.ts';

const kind = 'events of the card service';
/** Up to when all is known. */
const path = 'cardEvents/known';
const day = 24 * 60 * 60 * 1000;

/**
 * The provider repeats an event for some days, then gives up, and in the end tells nothing any more. So at each start, and every day, it is
 * asked what it has charged since the last time.
 */
export async function fetchMissedEvents(
  { clock, documents, jobs }: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  { provider }: Pick<Cards, 'provider'>,
  receive: (event: InvoiceEvent) => Promise<void>,
) {
  await jobs.daily(kind, async () => {
    const now = clock.now();
    const hooks = documents.query({ collection: stripeHooksPath, where: [], order: [] }) as StripeHookRecord[];
    if (hooks.length) {
      const known: Date | undefined = documents.read(path)?.['at'];
      // The clock may have been wrong
      const since = known && known < now ? known : new Date(now.getTime() - 30 * day);
      const types = [...new Set(hooks.flatMap(({ enabledEvents }) => enabledEvents))];
      for (const event of await provider().invoiceEvents(types, since, now)) await receive(event);
      await documents.write([{ type: 'set', path, data: { at: now } }]);
    }
  });
}
