/*
 * Turns ids into writes that put somebody into groups or take them out, and leaves it to the
 * caller to carry them out. Both ways get their paths from `membershipsAt`, and both read first,
 * so a membership that is there isn't overwritten and one that isn't there isn't deleted.
 */
import { features } from '#domain/collections';
import type { Data, Write } from '#domain/documents';
import { isRole } from '#domain/roles';
import { segmentsPath } from '#domain/segments';
import type { Documents } from '../business.ts';

/** Writes that add somebody to segments and subscribables. Never to roles. */
export function joining(documents: Pick<Documents, 'read'>, uid: string, ids: readonly unknown[]): Write[] {
  // A segment wins over a subscribable with the same id. Null, for an id that is neither, leads to
  // no write.
  const membership = (id: string): Data | null => {
    const segment = documents.read(`${segmentsPath}/${id}`);
    if (segment) return { ...segment, type: 'group' };
    const subscribable = documents.read(`${features.subscribables.items.path}/${id}`);
    return subscribable && { id, name: subscribable['title'] ?? null, index: 0, type: 'subscription' };
  };
  return membershipsAt(uid, ids).flatMap(([path, id]): Write[] => {
    const data = documents.read(path) ? null : membership(id);
    return data ? [{ type: 'set', path, data }] : [];
  });
}

/** Writes that remove them. */
export const leaving = (documents: Pick<Documents, 'read'>, uid: string, ids: readonly unknown[]): Write[] =>
  membershipsAt(uid, ids).flatMap(([path]): Write[] => (documents.read(path) ? [{ type: 'delete', path }] : []));

/**
 * A slash would make the path lead elsewhere, and a repeated id would write twice.
 */
const membershipsAt = (uid: string, ids: readonly unknown[]) =>
  [...new Set(ids)].flatMap((id): [path: string, id: string][] =>
    typeof id !== 'string' || !id || id.includes('/') || isRole(id) ? [] : [[`users/${uid}/groups/${id}`, id]],
  );
