import type { Data } from '#domain/documents';
import type { Documents } from '../business.ts';

/** Safe lookup of a record by an id from another record. A member could have written anything there, a path for example. */
export const find = (documents: Pick<Documents, 'read'>, collection: string, id: unknown): Data | null =>
  typeof id === 'string' && id && !id.includes('/') ? documents.read(`${collection}/${id}`) : null;
