import type { Data } from '#domain/documents';
import { posMode } from '#domain/pos';
import type { Business } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { correctCopies } from '../sales/guard-copies.ts';

/** What comes back from the archive. Stored sales have a currency, and orders say what became of their stock. */
const wasStored = ({ currency, stockTaken }: Data) => !!currency || stockTaken !== undefined;

/** The till: only staff may store records with its `mode`, as rewards have special rules there. */
export function addPos({ documents }: Business) {
  for (const kind of ['orders', 'bookings'] as const) {
    // tablets have wrong clocks; other systems have no `uid`, and tell of what they have sold before
    documents.guardFirst(`${kind}/{id}`, (change) => {
      const { before, after, caller, time } = change;
      if (before || after?.['mode'] !== posMode || !caller?.uid || wasStored(after)) return;
      correctCopies(documents, change, kind, after['uid'], {
        [kind === 'orders' ? 'time' : 'sentAt']: time,
        ...(after['paidAt'] && { paidAt: time }),
      });
    });
  }
  documents.guard('orders/{id}', ({ before, after, trusted }) => {
    if (!trusted && after?.['mode'] === posMode && before?.['mode'] !== posMode) refuse('Only staff sell at the point of sale.');
  });
}
