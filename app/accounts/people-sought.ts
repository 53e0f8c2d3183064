/*
 * Applies conditions to a query of people and adds a fallback to a search: when it finds nobody, a
 * second live query by the beginning of names supplies the result.
 */
import { type Signal, computed, inject } from '@angular/core';
import type { Condition } from '#domain/documents';
import { type PersonSought, whoBeginsWith } from '#domain/people-search';
import type { UserRecord } from '#domain/user-records';
import { type Live, live } from '../core/live';
import type { Query } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';

/** Those among them who fit all conditions. */
export const fitting = (people: Query<UserRecord>, conditions: readonly Condition[]): Query<UserRecord> =>
  conditions.reduce((query, { field, op, value }) => query.where(field, op, value), people);

/** Who was found, or where nobody is called exactly what was typed, whose names begin with it. */
export function orWhoBeginsWith(found: Live<UserRecord[]>, sought: Signal<PersonSought | null>, limit: () => number): Live<UserRecord[]> {
  // `inject()` ties this function to an injection context, such as a field initialiser.
  const database = inject(DATABASE);
  const halves = computed(() => whoBeginsWith(sought() ?? {}));
  const begun = live(() => {
    // The fallback already runs while the first search loads. Null means no query: there are no
    // conditions, or somebody was found.
    const isNeeded = halves().length && (found.loading() || !found().length);
    return isNeeded ? fitting(database.collection<UserRecord>('users').limit(limit()), halves()) : null;
  }, []);
  // With `loading` and `error` attached, callers can use the result like any other live value.
  return Object.assign(
    computed(() => (found().length ? found() : begun())),
    {
      loading: computed(() => found.loading() || (!found().length && begun.loading())),
      error: computed(() => found.error() ?? begun.error()),
    },
  );
}
