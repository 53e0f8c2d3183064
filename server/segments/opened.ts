import type { Data } from '#domain/documents';
import { subscribablesPath } from '#domain/subscriptions';
import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';

type Reader = Pick<Documents, 'read' | 'query'>;

const idsIn = (list: unknown): string[] => (Array.isArray(list) ? list : [list]).filter((id) => typeof id === 'string' && id);

/** `users/{uid}/earned/{id}`: what has come of an order, a booking or the like. */
export const earnedPath = (uid: string) => `users/${uid}/earned`;

/** The groups that somebody's purchases keep open to them, without what one of them does. */
export const openedByPurchases = (documents: Reader, uid: string, except?: string): string[] =>
  documents
    .query({ collection: earnedPath(uid), where: [], order: [] })
    .flatMap(({ id, groups }) => (id === except ? [] : idsIn(groups ?? [])));

/** A subscription opens its subscribable, and the segment that this names. */
export function openedBySubscription(documents: Reader, record: Data | null): string[] {
  if (record?.['status'] !== 'active') return [];
  const { subscribableId, subscribable } = record;
  const { addToGroup } = find(documents, subscribablesPath, subscribableId) ?? subscribable ?? {};
  return idsIn([subscribableId, addToGroup]);
}

export const openedBySubscriptions = (documents: Reader, uid: string): string[] =>
  documents
    .query({ collection: 'subscriptions', where: [{ field: 'uid', op: '==', value: uid }], order: [] })
    .flatMap((record) => openedBySubscription(documents, record));
