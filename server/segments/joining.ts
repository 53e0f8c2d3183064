import { features } from '#domain/collections';
import type { Data, Write } from '#domain/documents';
import { roleIds } from '#domain/roles';
import { segmentsPath } from '#domain/segments';
import type { Documents } from '../business.ts';

/** What takes somebody into segments and subscribables. They stay in those that they are in, and nobody gets a role like this. */
export function joining(documents: Pick<Documents, 'read'>, uid: string, ids: readonly unknown[]): Write[] {
  const membership = (id: string): Data | null => {
    const segment = documents.read(`${segmentsPath}/${id}`);
    if (segment) return { ...segment, type: 'group' };
    const subscribable = documents.read(`${features.subscribables.items.path}/${id}`);
    return subscribable && { id, name: subscribable['title'] ?? null, index: 0, type: 'subscription' };
  };
  return [...new Set(ids)].flatMap((id): Write[] => {
    if (typeof id !== 'string' || !id || id.includes('/') || roleIds.some((role) => role === id)) return [];
    const path = `users/${uid}/groups/${id}`;
    const data = documents.read(path) ? null : membership(id);
    return data ? [{ type: 'set', path, data }] : [];
  });
}
