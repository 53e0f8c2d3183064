import { computed, effect, inject } from '@angular/core';
import { type Copied, type Owned, type RecordOf, copiesOf } from '#domain/copies';
import { decode, encode } from '#domain/encoding';
import type { Doc } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { pageQuery } from './address';
import { AuthService } from './auth.service';
import { type Live, live } from './live';
import { followCopies, formPlaces } from './update-copies';

/**
 * Follows a record on its own page. What a list has shown before is there at once, also without a connection, and stays where it can't be
 * read by itself.
 */
export function liveRecord<T>(find: () => Doc<T> | null): Live<T | null | undefined> {
  const stored = live(find);
  const known = computed(() => find()?.known() ?? undefined);
  return Object.assign(
    computed(() => [known(), stored()].findLast((record) => record !== undefined)),
    { loading: stored.loading, error: stored.error },
  );
}

/**
 * The same for staff's page of a record that has copies. The address names it, as `copyAddress` writes it. Of a walk-in's that was archived,
 * not all staff can read the only copy: what they saw of it stays, also after a reload.
 */
export function copyOfPage<K extends Copied>(kind: K): Live<(RecordOf<K> & { id: string }) | null> {
  const database = inject(DATABASE);
  const { uid } = inject(AuthService);
  const query = pageQuery();
  const named = computed(() => {
    const id = query.get('id');
    return id ? { id, uid: query.get('uid'), archived: query.get('archived') } : null;
  });
  const place = () => `${kind} ${named()?.id} for ${uid()}`;
  const known = computed(() => {
    const its = named();
    const paths = its ? (kind === 'formSubmissions' ? formPlaces(its) : Object.values(copiesOf(kind, its))) : [];
    return paths.map((path) => path && database.doc<RecordOf<K> & { id: string }>(path).known()).find((record) => !!record) || kept();
  });
  const kept = computed(() => decode(sessionStorage.getItem(place()) ?? 'null') as (RecordOf<K> & { id: string }) | null);
  const followed = live(() => named() && followCopies<RecordOf<K> & { id: string }>(database, kind, named()!));
  const shown = computed(() => {
    const [before, stored] = [known(), followed()];
    if (!before || stored === undefined) return stored ?? before;
    // no readable copy is left: it was archived, and the member has deleted theirs
    return stored ?? { ...before, archived: true };
  });
  effect(() => {
    const its = shown() as Owned | null;
    if (!its || its.uid || !('archived' in its) || !its.archived) return;
    try {
      sessionStorage.setItem(place(), encode(its));
    } catch (error) {
      console.warn(error);
    }
  });
  return Object.assign(
    computed(() => shown()),
    { loading: followed.loading, error: followed.error },
  );
}

/** Whose it is says where the member's copy lies, which outlasts the business's. */
export const copyAddress = (page: string, { id, uid }: Owned) => `${page}?id=${id}${uid ? `&uid=${uid}` : ''}`;
