import { stripeHooks } from '#domain/integrations';
import type { Business } from '../business.ts';
import type { Cards } from './cards.ts';
import { eachDay } from './each-day.ts';
import type { InvoiceEvent } from './invoice-events.ts';

/** Up to when all is known. */
const path = 'cardEvents/known';
const month = 30 * 24 * 60 * 60 * 1000;
const types = stripeHooks.flatMap(({ enabledEvents }) => enabledEvents);

/**
 * The provider repeats an event for some days, then gives up, and in the end tells nothing any more. Without webhooks it never does. So it is
 * asked what it has charged since the last time.
 */
export const fetchMissedEvents = (
  business: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  { provider }: Pick<Cards, 'provider'>,
  receive: (event: InvoiceEvent) => Promise<void>,
) =>
  eachDay(business, 'events of the card service', async () => {
    const { clock, documents } = business;
    const now = clock.now();
    const known: Date | undefined = documents.read(path)?.['at'];
    // The clock may have been wrong
    const since = known && known < now ? known : new Date(now.getTime() - month);
    for (const event of await provider().invoiceEvents(types, since, now)) await receive(event);
    await documents.write([{ type: 'set', path, data: { at: now } }]);
  });
