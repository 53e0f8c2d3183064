import { type InventoryTracker, type ProductRecord, type StockLogRecord, productsPath, trackersAsOne } from '#domain/products';
import type { Database } from '../../platform/documents/database';

const deletedMeanwhile = 'Somebody has deleted this tracker meanwhile.';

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
    if (!trackers.some(counts)) throw new Error(deletedMeanwhile);
    const after = trackers.map((tracker) =>
      counts(tracker) ? { ...tracker, number: (tracker.number ?? 0) + (entry.number ?? 0) } : tracker,
    );
    transaction.update(path, { inventoryTrackers: after }).set(log, entry);
  });
}

/**
 * Stores what somebody has made of one tracker: null before it was there, and once it is gone. What it counts goes on meanwhile. Tells
 * whether it is one with another by now, which counts the same.
 */
export function changeTracker(
  database: Database,
  productId: string,
  was: InventoryTracker | null,
  now: InventoryTracker | null,
): Promise<boolean> {
  const path = `${productsPath}/${productId}`;
  return database.transaction(async (transaction) => {
    const stored = was && now ? ((await transaction.get<ProductRecord>(path))?.inventoryTrackers ?? []) : [];
    if (was && now && !stored.some(({ id }) => id === was.id)) throw new Error(deletedMeanwhile);
    const joined = was && now && trackersAsOne(stored, was, now);
    if (joined) transaction.update(path, { inventoryTrackers: joined });
    else transaction.edit(path, { inventoryTrackers: was ? [was] : [] }, { inventoryTrackers: now ? [now] : [] });
    return !!joined;
  });
}
