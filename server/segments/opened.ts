import type { Data } from '#domain/documents';
import { subscribablesPath } from '#domain/subscriptions';
import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';

type Reader = Pick<Documents, 'read' | 'query'>;

const idsIn = (list: unknown): string[] => (Array.isArray(list) ? list : [list]).filter((id) => typeof id === 'string' && id);

/** `users/{uid}/earned/{id}`: what has come of an order, a booking, a subscription or the like. */
export const earnedPath = (uid: string) => `users/${uid}/earned`;

/** A subscription opens its subscribable, and the segment that this names. */
export function openedBySubscription(documents: Reader, record: Data | null): string[] {
  if (record?.['status'] !== 'active') return [];
  const { subscribableId, subscribable } = record;
  const { addToGroup } = find(documents, subscribablesPath, subscribableId) ?? subscribable ?? {};
  return idsIn([subscribableId, addToGroup]);
}

/** The same with the segment that it gave when it began. Staff may have chosen another one since. */
export const heldBySubscription = (documents: Reader, record: Data | null): string[] => {
  const opened = openedBySubscription(documents, record);
  return opened.length ? [...new Set([...opened, ...idsIn(record!['subscribable']?.addToGroup)])] : [];
};

/** The name of a subscription's note in `earned`. */
export const noteOfSubscription = (id: string) => `subscriptions-${id}`;

/** The groups that somebody is in by a subscription, and loses with it. Those of earlier versions have no note of whom staff had let in before. */
export function givenBySubscription(documents: Reader, record: Data | null): string[] {
  const held = heldBySubscription(documents, record);
  const note = held.length ? documents.read(`${earnedPath(record!['uid'])}/${noteOfSubscription(record!['id'])}`) : null;
  return note ? [...new Set([...held, ...idsIn(note['groups'])])].filter((id) => !idsIn(note['before']).includes(id)) : held;
}

/** Those of these groups that something other than the note `except` opens to somebody by now: a subscription, or a purchase. */
export function stillOpen(documents: Reader, uid: string, groups: readonly string[], except?: string): string[] {
  if (!groups.length) return [];
  const isOther = ({ id }: Data) => id !== except;
  const own = [{ field: 'uid', op: '==' as const, value: uid }];
  const subscriptions = documents
    .query({ collection: 'subscriptions', where: own, order: [] })
    .filter(({ id }) => noteOfSubscription(id) !== except);
  const where = [{ field: 'groups', op: 'array-contains-any' as const, value: groups }];
  const purchases = documents.query({ collection: earnedPath(uid), where, order: [] }).filter(isOther);
  const opened = new Set([
    ...subscriptions.flatMap((record) => givenBySubscription(documents, record)),
    ...purchases.flatMap((note) => idsIn(note['groups'])),
  ]);
  return groups.filter((id) => opened.has(id));
}
