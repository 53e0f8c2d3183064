import type { Documents } from '../business.ts';
import { currencyOfSale } from './currency.ts';
import { correctCopies } from './guard-copies.ts';
import { taxOfSale } from './tax.ts';

/** Sales keep the currency, the tax rate and the tax of their day, whoever makes them. */
export function keepTerms(documents: Documents) {
  for (const kind of ['orders', 'bookings'] as const) {
    documents.guardLast(`${kind}/{id}`, (change) => {
      const { after } = change;
      if (!after) return;
      const terms = { currency: currencyOfSale(documents, change), ...taxOfSale(documents, kind, after) };
      // both copies in one go: each correction is a write of its own
      if (Object.entries(terms).some(([field, value]) => after[field] !== value))
        correctCopies(documents, change, kind, after['uid'], terms);
    });
  }
}
