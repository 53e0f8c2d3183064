import { type Write, newId } from '#domain/documents';
import { stripeHooks, stripeHooksPath } from '#domain/integrations';
import type { Documents } from '../business.ts';

const hooksIn = (documents: Documents) => documents.query({ collection: stripeHooksPath, where: [], order: [] });

/** Webhooks of the test mode. The backend sends the events itself, but the app looks for the webhooks' records. */
export const testWebhooks = (documents: Documents): Write[] =>
  hooksIn(documents).length
    ? []
    : stripeHooks.map((hook) => ({
        type: 'set',
        path: `${stripeHooksPath}/${newId()}`,
        // nobody knows this secret, so nobody can sign with it
        data: { ...hook, secret: newId() + newId() },
      }));

export const withoutTestWebhooks = (documents: Documents): Write[] =>
  hooksIn(documents).map(({ id }) => ({ type: 'delete', path: `${stripeHooksPath}/${id}` }));
