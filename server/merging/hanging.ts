import type { Condition, Data, Write } from '#domain/documents';
import { assetTypes } from '#domain/library/asset-types';
import { newsPath } from '#domain/notifications';
import { keysOf, valueAt } from '#domain/queries';
import { isRolePath } from '#domain/roles';
import type { Documents } from '../business.ts';
import { inBatches } from '../in-batches.ts';
import type { Held } from './kinds.ts';

/** So many records are written together. */
const batchSize = 100;
export const staffTilesPath = 'staffDisplay';

export const fieldOf = (data: Data, field: string) => valueAt({ path: '', id: data['id'], data }, keysOf(field));

/** Finds and changes what hangs on a record, wherever it lies. */
export function hanging(documents: Documents) {
  const all = (collection: string, group = false, where: Condition[] = []) => documents.seek({ collection, group, where, order: [] });

  /** Each of them changes by itself, from what it is by then. Roles don't: staff choose ids, so one may be named like a role. */
  async function changeAll(paths: readonly string[], change: (record: Data, path: string) => Write[]) {
    for (let at = 0; at < paths.length; at += batchSize) {
      const written: Promise<void>[] = [];
      const failures: unknown[] = [];
      await inBatches(paths.slice(at, at + batchSize), (path) => {
        const record = documents.read(path);
        const writes = record ? change(record, path) : [];
        const isLeft = !writes.length || writes.some((write) => isRolePath(write.path));
        if (!isLeft) written.push(documents.write(writes).catch((failure: unknown) => void failures.push(failure)));
      });
      await Promise.all(written);
      if (failures.length) throw failures[0];
    }
  }

  /** Where whatever staff have built lies. */
  async function built(): Promise<string[]> {
    const [records, settings] = [assetTypes.filter(({ method }) => method === 'add'), assetTypes.filter(({ method }) => method !== 'add')];
    const collections = new Set([...records.map(({ path }) => path), newsPath, staffTilesPath].filter((path) => path && path !== 'media'));
    const found = await Promise.all([...collections].map((path) => all(path)));
    return [...found.flat(), ...new Set(settings.map(({ path }) => path).filter((path) => !path.includes('{')))];
  }

  return { all, built, changeAll };
}

/** Has a record name `now` in place of the one with the id `from`. On the way back, a list may go on naming that one, too. */
export function pointTo({ field, list, more }: Held, path: string, record: Data, from: string, now: Data, isBack = false): Write[] {
  const value = fieldOf(record, field);
  if (list ? !(value as unknown[] | undefined)?.includes(from) : value !== from) return [];
  const isIt = (id: unknown, place: number, ids: unknown[]) => id === from && (!isBack || ids.indexOf(id) === place);
  const named = list ? (value as unknown[]).map((id, place, ids) => (isIt(id, place, ids) ? now['id'] : id)) : now['id'];
  return [{ type: 'update', path, changes: Object.entries({ ...more?.(now, record, from), [field]: named }) }];
}
