/** Sales keep the tax rate of their day and the tax in them, whoever makes them. */

import type { BookingRecord } from '#domain/bookings';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import type { OrderRecord } from '#domain/orders';
import { taxInBooking, taxInOrder, taxRateOf } from '#domain/tax';
import type { Business } from '../business.ts';
import { locationOf } from '../locations/location-of.ts';
import { type Sold, correctCopies } from './guard-copies.ts';

const taxIn: Record<Sold, (sale: Data, taxRate: number | null) => number> = {
  orders: (order, taxRate) => taxInOrder(order as OrderRecord, taxRate),
  bookings: (booking, taxRate) => taxInBooking(booking as BookingRecord, taxRate),
};

export async function keepTaxes({ clock, documents }: Pick<Business, 'clock' | 'documents'>) {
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

  for (const kind of ['orders', 'bookings'] as const) {
    documents.guardLast(`${kind}/{id}`, (change) => {
      const { after } = change;
      if (!after) return;
      const location = locationOf(documents, after);
      const taxRate = taxRateOf(after, location ? documents.read(`${locationsPath}/${location}`) : null);
      const taxIncluded = taxIn[kind](after, taxRate);
      if (after['taxRate'] === taxRate && after['taxIncluded'] === taxIncluded) return;
      correctCopies(documents, change, kind, after['uid'], { taxRate, taxIncluded });
    });
  }
}
