/** Sales keep the currency in which they were made, whoever makes them. */

import { copiesOf } from '#domain/copies';
import type { Data, Write } from '#domain/documents';
import type { Business } from '../business.ts';
import { inBatches } from '../in-batches.ts';
import { currencyOf } from '../locations/location-of.ts';
import { correctCopies } from './guard-copies.ts';

/** Says that all older sales have theirs. */
const donePath = 'upgrades/saleCurrencies';
const job = 'currencies of older sales';
const atOnce = 100;

export async function keepCurrencies({ clock, documents, jobs }: Pick<Business, 'clock' | 'documents' | 'jobs'>) {
  for (const kind of ['orders', 'bookings'] as const) {
    documents.guardLast(`${kind}/{id}`, (change) => {
      const { before, after, trusted } = change;
      if (!after) return;
      const { currency: _, ...sale } = after;
      const currency: string = before?.['currency'] ?? currencyOf(documents, trusted ? after : sale);
      if (after['currency'] !== currency) correctCopies(documents, change, kind, after['uid'], { currency });
    });
  }

  jobs.handle(job, async () => {
    for (const kind of ['orders', 'bookings'] as const) {
      for (const collection of [kind, `${kind}Archive`]) {
        const without: string[] = [];
        await inBatches(await documents.seek({ collection, where: [], order: [] }), (path) => {
          if (!documents.read(path)?.['currency']) without.push(path);
        });
        for (let at = 0; at < without.length; at += atOnce) {
          const writes = without.slice(at, at + atOnce).flatMap((path): Write[] => {
            const sale = documents.read(path) as Data & { id: string; uid: string | null };
            const changes: [string, unknown][] = [['currency', currencyOf(documents, sale)]];
            const { member } = copiesOf(kind, sale);
            return [path, member].flatMap((copy) =>
              copy && documents.read(copy) ? [{ type: 'update' as const, path: copy, changes }] : [],
            );
          });
          await documents.write(writes);
        }
      }
    }
    await documents.write([{ type: 'set', path: donePath, data: { done: true } }]);
  });
  if (!documents.read(donePath)) await jobs.schedule({ kind: job, key: 'all', at: clock.now(), data: {} });
}
