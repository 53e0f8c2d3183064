import type { CatalogueGroup } from '#domain/groups';
import type { Database } from '../platform/documents/database';

/** Somebody belongs to a group by holding a copy of it. Only groups of members can be joined like this, never a role. */
export async function joinGroups(database: Database, uid: string, ids: readonly string[]): Promise<void> {
  const groups = await Promise.all(ids.map((id) => database.doc<CatalogueGroup>(`groups/groups/groups/${id}`).get()));
  const batch = database.batch();
  for (const group of groups) if (group) batch.set(`users/${uid}/groups/${group.id}`, { ...group, type: 'group' });
  await batch.commit();
}
