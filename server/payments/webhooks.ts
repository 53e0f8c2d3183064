/** Webhooks of the card provider, with a checked signature (HMAC) and protection against replays. */

import Stripe from 'stripe';
import { newId } from '#domain/documents';
import { type StripeHook, type StripeHookRecord, stripeHooks, stripeHooksPath, stripePublishablePath } from '#domain/integrations';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import type { Cards } from './cards.ts';
import { areReal, eachDay } from './each-day.ts';
import type { InvoiceEvent } from './invoice-events.ts';

/** Older events are refused, in seconds: somebody may have recorded them (replay attack). */
const longestWay = 300;

const addressOf = ({ url }: Pick<Business, 'url'>, hook: StripeHook) => `${url}/functions/stripeExpressApp${hook.url}`;

const enabled = ({ documents }: Pick<Business, 'documents'>, { url }: StripeHook) =>
  documents.query({ collection: stripeHooksPath, where: [{ field: 'url', op: '==', value: url }], order: [] }) as StripeHookRecord[];

/**
 * Has the provider call this business where it can be reached, and doesn't yet: at first, with the keys of another account, and after a
 * move. Webhooks of other addresses stay, and so do their secrets, as an old address may still lead here.
 */
export const enableWebhooks = (business: Business, { provider }: Pick<Cards, 'provider'>) =>
  eachDay(business, 'webhooks of the card service', async () => {
    const { documents, settings } = business;
    if (!settings.publicUrl || !areReal(documents.read(stripePublishablePath))) return;
    const there = await provider().webhooks();
    for (const hook of stripeHooks) {
      const address = addressOf(business, hook);
      const known = enabled(business, hook).map(({ endpoint }) => endpoint);
      // Of one that staff have enabled only the secret was kept. If the answer to the backend was lost, nobody knows the secret.
      const isHeard = there.some(({ id, url, by }) => url === address && known.includes(by === 'staff' ? undefined : id));
      if (isHeard) continue;
      const { id: endpoint, secret } = await provider().addWebhook(address, hook.enabledEvents, 'backend');
      const record: Omit<StripeHookRecord, 'id'> = { ...hook, secret, endpoint };
      await documents.write([{ type: 'set', path: `${stripeHooksPath}/${newId()}`, data: record }]);
    }
  });

/** Receives events about payments that the provider made by itself. */
export function webhookFunctions(
  business: Business,
  { provider }: Cards,
  receive: (event: InvoiceEvent) => Promise<void>,
): CloudFunction[] {
  const { clock } = business;

  function eventIn(hook: StripeHook, text: string, signature: unknown): InvoiceEvent {
    for (const { secret } of enabled(business, hook)) {
      try {
        return Stripe.webhooks.constructEvent(text, String(signature), secret, longestWay, undefined, clock.now().getTime()) as never;
      } catch {
        // try the next secret
      }
    }
    throw new CallError(400, 'This is not signed by the card service.');
  }

  return [
    {
      path: 'stripeExpressApp/webhook/add',
      who: 'staff',
      async run({ body: { url, enabled_events: events } }) {
        const hook = stripeHooks.find((one) => String(url).endsWith(`/stripeExpressApp${one.url}`));
        if (!hook || String(events) !== String(hook.enabledEvents)) throw new CallError(400, 'There is no such webhook.');
        const { secret } = await provider().addWebhook(addressOf(business, hook), hook.enabledEvents);
        return { secret };
      },
    },
    ...stripeHooks.map((hook): CloudFunction => ({
      path: `stripeExpressApp${hook.url}`,
      who: 'anyone',
      mostOfGuest: 1024 * 1024,
      async run({ text, headers }) {
        const event = eventIn(hook, text, headers['stripe-signature']);
        if (hook.enabledEvents.includes(event.type)) await receive(event);
        return { received: true };
      },
    })),
  ];
}
