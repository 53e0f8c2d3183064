import { type Write, newId } from '#domain/documents';
import { stripeHooks, stripeHooksPath } from '#domain/integrations';
import type { Documents } from '../business.ts';

const hooksIn = (documents: Documents) => documents.query({ collection: stripeHooksPath, where: [], order: [] });

/** The rehearsal tells of its payments without being asked to, and the app shows them where it finds the records of both. */
export const rehearsedHooks = (documents: Documents): Write[] =>
  hooksIn(documents).length
    ? []
    : stripeHooks.map((hook) => ({
        type: 'set',
        path: `${stripeHooksPath}/${newId()}`,
        // nobody is told, so nobody can sign with it
        data: { ...hook, secret: newId() + newId() },
      }));

export const withoutHooks = (documents: Documents): Write[] =>
  hooksIn(documents).map(({ id }) => ({ type: 'delete', path: `${stripeHooksPath}/${id}` }));
