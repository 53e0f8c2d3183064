import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';

export interface MergedRecord {
  collection: string;
  from: string;
  to: string;
  /** Both are missing in notes of earlier versions. */
  time?: Date;
  gained?: readonly Gained[];
}

/** What a merge has made of a field of the other one. */
export interface Gained {
  field: string;
  was?: unknown;
  got?: unknown;
}

/** Where it is noted that a record was merged into another one. */
export const mergedPath = (collection: string, id: string) => `merged/${collection.replaceAll('/', '-')}-${id}`;

/** Remembers which record has taken the place of another. */
export const noteOfMerge = (merged: MergedRecord) =>
  ({ type: 'set', path: mergedPath(merged.collection, merged.from), data: { ...merged } }) as const;

/** The id of the record that has taken the place of this one by now; its own as long as it is there. */
export const successorOf = (documents: Pick<Documents, 'read'>, collection: string, id: unknown): string =>
  successorsOf(documents, collection, id).at(-1)!;

/** The same with all that went on the way there, beginning with this one. */
export function successorsOf(documents: Pick<Documents, 'read'>, collection: string, id: unknown): string[] {
  const ids = [String(id)];
  while (new Set(ids).size === ids.length) {
    const last = ids.at(-1)!;
    const next: unknown =
      find(documents, collection, last) || last.includes('/') ? null : documents.read(mergedPath(collection, last))?.['to'];
    if (typeof next !== 'string') break;
    ids.push(next);
  }
  return ids;
}
