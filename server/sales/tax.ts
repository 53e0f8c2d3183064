/** The tax in a sale, at the rate of its day. */

import type { BookingRecord } from '#domain/bookings';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import type { OrderRecord } from '#domain/orders';
import { compareValues } from '#domain/queries';
import { taxInBooking, taxInOrder, taxRateOf } from '#domain/tax';
import type { Business, Documents } from '../business.ts';
import { locationOf } from '../locations/location-of.ts';
import type { Sold } from './guard-copies.ts';

const taxIn: Record<Sold, (sale: Data, taxRate: number | null) => number> = {
  orders: (order, taxRate) => taxInOrder(order as OrderRecord, taxRate),
  bookings: (booking, taxRate) => taxInBooking(booking as BookingRecord, taxRate),
};

export async function keepTaxes({ clock, documents }: Pick<Business, 'clock' | 'documents'>) {
  documents.guard(`${locationsPath}/{id}`, ({ before, after, time, correct }) => {
    if (!before || !after) return;
    const { taxRate: rate = null, formerRates = [] } = before;
    // whoever has had the editor open for long would store the list of then
    const kept = rate === (after['taxRate'] ?? null) ? formerRates : [...(formerRates ?? []), { rate, until: time }];
    if (compareValues(kept, after['formerRates'] ?? []) !== 0) correct({ formerRates: kept });
  });

  // what was sold before sales kept a rate has the one of today for ever
  const until = clock.now();
  const locations = documents.query({ collection: locationsPath, where: [], order: [] });
  await documents.write(
    locations
      .filter(({ formerTax }) => !formerTax)
      .map(({ id, taxRate = null }) => ({
        type: 'merge',
        path: `${locationsPath}/${id}`,
        data: { formerTax: { rate: taxRate, until } },
      })),
  );
}

export function taxOfSale(documents: Documents, kind: Sold, sale: Data) {
  const location = locationOf(documents, sale);
  const taxRate = taxRateOf(sale, location ? documents.read(`${locationsPath}/${location}`) : null);
  return { taxRate, taxIncluded: taxIn[kind](sale, taxRate) };
}
