import { type Signal, computed, inject } from '@angular/core';
import { asInCollection, features } from '#domain/collections';
import type { SegmentRule } from '#domain/visibility';
import { DATABASE } from '../platform/hosts';
import { AuthService } from './auth.service';
import { type Live, live } from './live';

type Source<T> = Signal<T> & Pick<Live<T>, 'loading' | 'error'>;

/**
 * Gives records the rule that this person meets, which is that of their collection where they have no "Only show segment" of their own.
 * Until `loading` is over nobody can say whom it is for. `all` does it for a list.
 *
 *     private readonly asMet = asMet('sequences');
 *     protected readonly sequences = this.asMet.all(live(() => …));
 */
export function asMet(feature: keyof typeof features, when = () => true) {
  const auth = inject(AuthService);
  const database = inject(DATABASE);
  const kind = features[feature];
  const collections = live(() => (when() ? database.collection<SegmentRule & { id: string }>(kind.collections.path) : null), []);
  const loading = collections.loading;
  const find = (id: string) => collections().find((one) => one.id === id);
  const one = <T extends SegmentRule>(record: T): T => asInCollection(kind, record, auth.mygroups(), find);
  const all = <T extends SegmentRule>(source: Source<readonly T[] | undefined>) =>
    Object.assign(
      computed(() => (loading() ? [] : (source() ?? []).map(one))),
      { loading: computed(() => loading() || source.loading()), error: computed(() => source.error() ?? collections.error()) },
    );
  return Object.assign(one, { loading, all });
}
