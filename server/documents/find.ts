import type { Data } from '#domain/documents';
import type { Documents } from '../business.ts';

/** The record that another one names. What members wrote there may be anything. */
export const find = (documents: Pick<Documents, 'read'>, collection: string, id: unknown): Data | null =>
  typeof id === 'string' && id && !id.includes('/') ? documents.read(`${collection}/${id}`) : null;
