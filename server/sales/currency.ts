/** The currency of a sale. */

import { copiesOf } from '#domain/copies';
import type { Data, Write } from '#domain/documents';
import type { Business, Documents, Guarded } from '../business.ts';
import { inBatches } from '../in-batches.ts';
import { currencyOf } from '../locations/location-of.ts';

/** Says that all older sales have theirs. */
const donePath = 'upgrades/saleCurrencies';
/**
 * Ties the handler to the scheduled job, so both have to use the same text.
 */
const job = 'currencies of older sales';
const atOnce = 100;

/** Only staff and the backend may choose another than the location's. */
export function currencyOfSale(documents: Documents, { before, after, trusted }: Guarded): string {
  // Without trust, the currency that was sent is dropped before currencyOf looks at the sale.
  const { currency: _, ...sale } = after!;
  // A currency once stored stays, even if the location changes its own.
  return before?.['currency'] ?? currencyOf(documents, trusted ? after! : sale);
}

/** Gives older sales theirs. */
export async function keepCurrencies({ clock, documents, jobs }: Pick<Business, 'clock' | 'documents' | 'jobs'>) {
  jobs.handle(job, async () => {
    for (const kind of ['orders', 'bookings'] as const) {
      for (const collection of [kind, `${kind}Archive`]) {
        // Only paths are collected; the sales are read again when their batch is due.
        const without: string[] = [];
        await inBatches(await documents.seek({ collection, where: [], order: [] }), (path) => {
          if (!documents.read(path)?.['currency']) without.push(path);
        });
        // 250 sales make batches of 100, 100 and 50, each with up to two copies per sale.
        for (let at = 0; at < without.length; at += atOnce) {
          const writes = without.slice(at, at + atOnce).flatMap((path): Write[] => {
            const sale = documents.read(path) as Data & { id: string; uid: string | null };
            const changes: [string, unknown][] = [['currency', currencyOf(documents, sale)]];
            const { member } = copiesOf(kind, sale);
            // A sale may have no member's copy, and an update is made only where a document
            // exists.
            return [path, member].flatMap((copy) =>
              copy && documents.read(copy) ? [{ type: 'update' as const, path: copy, changes }] : [],
            );
          });
          await documents.write(writes);
        }
      }
    }
    // Marked last, so a run that breaks off is repeated; sales already done are skipped then.
    await documents.write([{ type: 'set', path: donePath, data: { done: true } }]);
  });
  if (!documents.read(donePath)) await jobs.schedule({ kind: job, key: 'all', at: clock.now(), data: {} });
}
