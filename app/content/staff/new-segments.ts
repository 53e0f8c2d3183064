import { inject } from '@angular/core';
import type { ContentPageRecord } from '#domain/content';
import { newSegment } from '#domain/segments';
import { DATABASE } from '../../platform/hosts';
import type { Draft } from '../../kit/draft';

/**
 * Makes the segments that staff have named on elements which aren't stored yet, and lets the elements take people into them.
 * A page is stored only after this has worked, so that nobody presses an element whose segment is missing.
 */
export function newSegments() {
  const database = inject(DATABASE);

  return async ({ record, stored }: Draft<ContentPageRecord>): Promise<void> => {
    const known = new Set(stored()?.ctas?.map(({ id }) => id));
    const { ctas, heading } = record();
    const naming = ctas.filter(({ id, newUserGroupName, addToGroup }) => newUserGroupName && !addToGroup && !known.has(id));
    if (!naming.length) return;

    const segments = new Map(naming.map(({ id, newUserGroupName }) => [id, { id: database.newId(), name: newUserGroupName }]));
    const batch = database.batch();
    for (const { id, name } of segments.values()) {
      const description = `Group to manage users who complete content. (${heading ?? ''})`;
      batch.set(`groups/groups/groups/${id}`, newSegment({ id, name, description, publiclyVisible: false }));
    }
    await batch.commit();
    record.update((page) => ({
      ...page,
      ctas: page.ctas.map((cta) => (segments.has(cta.id) && !cta.addToGroup ? { ...cta, addToGroup: segments.get(cta.id)!.id } : cta)),
    }));
  };
}
