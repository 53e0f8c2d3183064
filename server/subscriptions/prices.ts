/*
 * Keeps with each subscription the price and currency that its owner pays, whatever becomes of the
 * membership. A guard compares each stored record with its terms and corrects both copies where
 * they differ; a job fills in the price of records that have none. Both get new terms from
 * `termsNow`, which looks through the membership, the record and the payments.
 */
import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { compareValues } from '#domain/queries';
import { type SubscriptionPrice, type SubscriptionRecord, priceIn, priceOf, subscribablesPath } from '#domain/subscriptions';
import type { Business, Documents } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { inBatches } from '../in-batches.ts';
import { currencyOf, locationOf } from '../locations/location-of.ts';
import { correctCopies } from '../sales/guard-copies.ts';
import { paymentsFor } from './payments-for.ts';

const kind = 'prices of earlier subscriptions';

/** Plans keep price and currency at the card provider. So does whoever pays them, whatever staff make of the membership later. */
export async function keepPrices(business: Business) {
  const { clock, documents, jobs } = business;
  documents.guardLast('subscriptions/{id}', (change) => {
    const { before, after } = change;
    if (!after) return;
    const former: SubscriptionPrice | null = before?.['price'] ?? null;
    // As long as the plan is the same, the former price wins over whatever is being written. A new
    // plan, or a record without a price, has its terms worked out.
    const isKept = former && before!['planId'] === after['planId'];
    const terms = isKept ? { price: former } : termsNow(documents, after as SubscriptionRecord, former);
    // Copies are corrected only where a value differs, so a write that agrees with the terms
    // causes no further one.
    if (Object.entries(terms).some(([field, value]) => compareValues(after[field], value) !== 0))
      correctCopies(documents, change, 'subscriptions', after['uid'], terms);
  });

  jobs.handle(kind, async () => {
    const paths = await documents.seek({ collection: 'subscriptions', where: [], order: [] });
    const without: (Owned & SubscriptionRecord)[] = [];
    await inBatches(paths, (path) => {
      const record = documents.read(path) as (Owned & SubscriptionRecord) | null;
      if (record && !record.price) without.push(record);
    });
    for (const record of without) await documents.write(changeCopies(documents, 'subscriptions', record, termsNow(documents, record)));
  });
  await changeDataOnce(business, 'subscriptions:prices', () => jobs.schedule({ kind, key: '', at: clock.now() }));
}

/** What names no place is sold at the default one, until staff choose another. */
function termsNow(documents: Documents, record: SubscriptionRecord, former?: SubscriptionPrice | null) {
  const { subscribable } = record;
  const price = priceNow(documents, record, former);
  if (!subscribable || subscribable.availableAt) return { price };
  return { price, subscribable: { ...subscribable, availableAt: locationOf(documents, {}) } };
}

function priceNow(documents: Documents, record: SubscriptionRecord, former?: SubscriptionPrice | null): SubscriptionPrice {
  const { planId, subscribable, subscribableId } = record;
  const payments = paymentsFor(documents, record);
  // Payments come latest first, so this is the currency of the last one that names any.
  const charged: unknown = payments.map(({ invoice }) => invoice.data.object.currency).find(Boolean);
  const place = { location: subscribable?.availableAt };
  // staff may have deleted the plan since, or have had it made anew in another currency
  const offers = [find(documents, subscribablesPath, subscribableId), subscribable, ...payments.map((payment) => payment['subscribable'])];
  // The first source that knows the plan wins: the membership as it is, then the copy in the
  // subscription, then the copies in its payments from the latest on. `priceOf` is left for when
  // none does.
  const its = offers.flatMap((one: Data | null) => (one && priceIn(one, planId)) || [])[0] ?? priceOf({ subscribable, planId });
  const { name, amount, interval } = its;
  // The former currency outlives a change of plan. After it comes what was charged, and last the
  // currency of the place of sale.
  return { name, amount, interval, currency: former?.currency ?? (charged as string | undefined) ?? currencyOf(documents, place) };
}
