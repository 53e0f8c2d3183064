import { computed, inject } from '@angular/core';
import { features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { live } from '../../core/live';
import { DATABASE } from '../../platform/hosts';
import type { PageName } from './page-name';

/**
 * What a list is called: as the collection whose records it shows, or, if it shows those of all, what is given. Its `collection` has what
 * staff say where there is nothing.
 */
export function collectionName(feature: keyof typeof features, id: () => string | undefined, all: PageName) {
  const database = inject(DATABASE);
  const { collections, icon } = features[feature];
  const collection = live(() => (id() ? database.doc<Data>(`${collections.path}/${id()}`) : null));
  const name = computed((): PageName | null => {
    if (!id()) return all;
    const its = collection();
    if (!its) return null;
    const image = its['photo'] ?? its['coverImage'];
    return { name: its[collections.name] ?? '', description: its['description'], icon: its['icon'] || icon, image };
  });
  return Object.assign(name, { collection });
}
