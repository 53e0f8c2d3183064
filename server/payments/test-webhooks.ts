import { type Write, newId } from '#domain/documents';
import { stripeHooks, stripeHooksPath } from '#domain/integrations';
import type { Documents } from '../business.ts';

const hooksIn = (documents: Documents) => documents.query({ collection: stripeHooksPath, where: [], order: [] });

/** In test mode the backend itself tells of payments, as the card service's webhooks do, and the app shows them where it finds the records of both. */
export const testWebhooks = (documents: Documents): Write[] =>
  hooksIn(documents).length
    ? []
    : stripeHooks.map((hook) => ({
        type: 'set',
        path: `${stripeHooksPath}/${newId()}`,
        // nobody is told, so nobody can sign with it
        data: { ...hook, secret: newId() + newId() },
      }));

export const withoutTestWebhooks = (documents: Documents): Write[] =>
  hooksIn(documents).map(({ id }) => ({ type: 'delete', path: `${stripeHooksPath}/${id}` }));
