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
export function successorOf(documents: Pick<Documents, 'read'>, collection: string, id: unknown): string {
  const seen = new Set<string>();
  let last = String(id);
  while (!seen.has(last) && !find(documents, collection, last)) {
    seen.add(last);
    const next: unknown = last.includes('/') ? null : documents.read(mergedPath(collection, last))?.['to'];
    if (typeof next !== 'string') return last;
    last = next;
  }
  return last;
}
