import type { Data, Write } from '#domain/documents';
import { defaultOf, locationsPath } from '#domain/locations';
import { type ProductRecord, productsPath, trackersOfNewLocation } from '#domain/products';
import { shippingMethodsPath } from '#domain/shipping';
import type { Documents } from '../business.ts';
import { allLocations } from './location-of.ts';

/**
 * What holds at all the other locations holds at a new one, too: how orders are shipped, what can't be bought, and what is counted. In the
 * same transaction, or people could buy there meanwhile what is sold out, though everybody waits a moment for a thousand products. One that
 * "Revert" brings back is as it was: what names it stayed, and what doesn't is only elsewhere on purpose.
 */
export function setUpLikeOthers(documents: Documents) {
  const all = (collection: string) => documents.query({ collection, where: [], order: [] });

  const wasThere = (path: string) =>
    documents.paths({ collection: 'trackedChanges', where: [{ field: 'path', op: '==', value: path }], order: [], limit: 1 }).length > 0;

  documents.guard(`${locationsPath}/{id}`, ({ params, before, after, write }) => {
    const id = params['id']!;
    if (before || !after || wasThere(`${locationsPath}/${id}`)) return;
    const known = allLocations(documents).filter((one) => one.id !== id);
    const first = defaultOf(known)?.id;
    if (!first) return;
    const others = [first, ...known.map((one) => one.id)];

    const joining = (record: Data, field: string): [string, unknown][] => {
      const named: unknown = record[field];
      const joins = Array.isArray(named) && !named.includes(id) && others.every((one) => named.includes(one));
      return joins ? [[field, [...named, id]]] : [];
    };
    const counting = (product: Data): [string, unknown][] => {
      const fresh = trackersOfNewLocation(product as ProductRecord, others, id);
      return fresh.length ? [['inventoryTrackers', [...product['inventoryTrackers'], ...fresh]]] : [];
    };
    const change = (collection: string, record: Data, changes: [string, unknown][]): Write[] =>
      changes.length ? [{ type: 'update', path: `${collection}/${record['id']}`, changes }] : [];
    write(
      ...all(shippingMethodsPath).flatMap((method) => change(shippingMethodsPath, method, joining(method, 'availableAt'))),
      ...all(productsPath).flatMap((product) =>
        change(productsPath, product, [...joining(product, 'currentlyUnavailable'), ...counting(product)]),
      ),
    );
  });
}
