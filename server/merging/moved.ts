import type { Data, Write } from '#domain/documents';
import { type MergedRecord, mergedPath } from './successor.ts';

type Merged = Pick<MergedRecord, 'collection' | 'from'>;

export const movedBelow = ({ collection, from }: Merged) => `${mergedPath(collection, from)}/moved`;

/** Where it is noted what a step of a merge has made of a record. */
export const movedPath = (merged: Merged, step: string, path: string) => `${movedBelow(merged)}/${`${step}/${path}`.replaceAll('/', '|')}`;

/** Written together with the change itself, so that all of it, and nothing else, can go back. */
export const moved = (merged: Merged, step: string, path: string, more: Data = {}): Write => ({
  type: 'merge',
  path: movedPath(merged, step, path),
  data: { ...more, step, path },
});
