import { inject } from '@angular/core';
import type { CollectionKind } from '#domain/collections';
import type { Data } from '#domain/documents';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { DATABASE } from '../platform/hosts';
import type { Choice } from './field-rows';

/**
 * The records of a kind by their names, for a row with choices, or those that are `offered`. Null until all are there. They are
 * fetched once they are `wanted`.
 */
export function recordChoices(
  { path, name }: Pick<CollectionKind, 'path' | 'name'>,
  wanted = () => true,
  offered: (record: Data) => boolean = () => true,
): () => Choice[] | null {
  const database = inject(DATABASE);
  const records = live(() => (wanted() ? database.collection(path) : null), []);
  return () => {
    if (records.loading()) return null;
    const choices = records()
      .filter(offered)
      .map(({ id, [name]: label }): Choice => ({ value: id, label: label || 'unnamed' }));
    return choices.sort((a, b) => a.label.localeCompare(b.label));
  };
}

/** Every location, for a row with choices. Null until all are there. What is `chosen` is among them also when it is deleted. */
export function locationChoices(chosen: () => string | null = () => null): () => Choice[] | null {
  const locations = inject(LocationService);
  return () => {
    if (locations.loading()) return null;
    const [all, id] = [locations.locations(), chosen()];
    const gone = id && !all.some((one) => one.id === id) ? [{ value: id, label: 'A deleted location' }] : [];
    return [...gone, ...all.map(({ id, name }) => ({ value: id, label: name }))];
  };
}
