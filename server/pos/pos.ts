import { posMode } from '#domain/pos';
import type { Business } from '../business.ts';
import { refuse } from '../documents/guards.ts';

/** The till: only staff may store records with its `mode`, as rewards have special rules there. */
export function addPos({ documents }: Business) {
  for (const pattern of ['orders/{id}', 'users/{uid}/forms/{id}']) {
    documents.guard(pattern, ({ before, after, trusted }) => {
      if (!trusted && after?.['mode'] === posMode && before?.['mode'] !== posMode) refuse('Only staff sell at the point of sale.');
    });
  }
}
