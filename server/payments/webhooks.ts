/** Webhooks of the card provider, with a checked signature (HMAC) and protection against replays. */

import Stripe from 'stripe';
import { type StripeHook, stripeHooks, stripeHooksPath } from '#domain/integrations';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import type { Cards } from './cards.ts';
import type { InvoiceEvent } from './invoice-events.ts';

/** Older events are refused, in seconds: somebody may have recorded them (replay attack). */
const longestWay = 300;

/** Receives events about payments that the provider made by itself. */
export function webhookFunctions(
  business: Business,
  { provider }: Cards,
  receive: (event: InvoiceEvent) => Promise<void>,
): CloudFunction[] {
  const { clock, documents } = business;

  function eventIn(hook: StripeHook, text: string, signature: unknown): InvoiceEvent {
    const records = documents.query({ collection: stripeHooksPath, where: [{ field: 'url', op: '==', value: hook.url }], order: [] });
    for (const { secret } of records) {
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
        return provider().addWebhook(`${business.url}/functions/stripeExpressApp${hook.url}`, hook.enabledEvents);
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
