import { computed, inject } from '@angular/core';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import type { Query } from '../platform/documents/database';

/**
 * How many wait at each of the locations but `here`, as "City: 1". Perhaps nobody works there today. `waiting` finds them at all locations,
 * and is null until it is known how.
 */
export function waitingElsewhere<T>(
  here: () => string | null | undefined,
  waiting: () => Query<T> | null,
  isAt: (record: T, location: string) => boolean,
) {
  const locations = inject(LocationService);
  const others = computed(() => (here() ? locations.locations().filter(({ id }) => id !== here()) : []));
  const everywhere = live(() => (others().length ? waiting() : null), []);
  return computed(() =>
    others()
      .map(({ id, name }) => ({ name, count: everywhere().filter((record) => isAt(record, id)).length }))
      .filter(({ count }) => count > 0)
      .map(({ name, count }) => `${name}: ${count}`),
  );
}
