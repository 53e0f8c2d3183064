import { type InventoryTracker, type ProductRecord, type StockLogRecord, productsPath } from '#domain/products';
import type { Database } from '../../platform/documents/database';

export const stockLogPath = (productId: string) => `${productsPath}/${productId}/inventory`;

/** Adds to the trackers that the entry names what has come, and logs it with them or not at all. */
export function takeIn(database: Database, productId: string, { id, ...entry }: StockLogRecord & { id: string }): Promise<void> {
  const path = `${productsPath}/${productId}`;
  const log = `${stockLogPath(productId)}/${id}`;
  return database.transaction(async (transaction) => {
    // The answer to an earlier try may have been lost
    if (await transaction.get(log)) return;
    const product = await transaction.get<ProductRecord>(path);
    const trackers = product?.inventoryTrackers ?? [];
    const counts = (tracker: InventoryTracker) => entry.trackerIds.includes(tracker.id);
    if (!trackers.some(counts)) throw new Error('Somebody has deleted this tracker meanwhile.');
    const after = trackers.map((tracker) =>
      counts(tracker) ? { ...tracker, number: (tracker.number ?? 0) + (entry.number ?? 0) } : tracker,
    );
    transaction.update(path, { inventoryTrackers: after }).set(log, entry);
  });
}

/** Stores what somebody has made of one tracker: null before it was there, and once it is gone. What it counts goes on meanwhile. */
export const changeTracker = (database: Database, productId: string, was: InventoryTracker | null, now: InventoryTracker | null) =>
  database.doc(`${productsPath}/${productId}`).edit({ inventoryTrackers: was ? [was] : [] }, { inventoryTrackers: now ? [now] : [] });
