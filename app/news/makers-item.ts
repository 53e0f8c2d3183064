/*
 * Builds the state behind a page that shows one record of the maker. The id comes from the query,
 * the record from the maker's database, and the completion mark from the person's engagement
 * document in the other database. It calls inject, so it must run in an injection context such as
 * a field initialiser.
 */
import { type Signal, computed, inject, linkedSignal } from '@angular/core';
import type { Data } from '#domain/documents';
import { type ContentEngagementRecord, engagement, engagementPath } from '../content/engagement';
import { pageQuery } from '../core/address';
import { AuthService } from '../core/auth.service';
import { live, type Live } from '../core/live';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE, MAKER_DATABASE } from '../platform/hosts';

export interface MakersItem<T = unknown> {
  record: Live<T | null>;
  /** What the person says of it. */
  isComplete: Signal<boolean>;
  toggleComplete(): Promise<void>;
}

/** The lesson, release or announcement whose id the address names. The time on its page counts. */
export function makersItem<T extends Data>(collection: string, titleOf: (item: T) => string): MakersItem<T> {
  const auth = inject(AuthService);
  const database = inject(DATABASE);
  const maker = inject(MAKER_DATABASE);
  const feedback = inject(UiFeedbackService);
  const query = pageQuery();

  const id = computed(() => query.get('id'));
  const record = live(() => (id() ? maker.doc<T>(`${collection}/${id()}`) : null), null);
  const visit = engagement(
    () => (record() ? id() : null),
    () => record() && titleOf(record()!),
  );
  const stored = live(() => {
    const uid = auth.uid();
    return uid && id() ? database.doc<ContentEngagementRecord>(engagementPath(uid, id()!)) : null;
  }, null);
  // Writable, so that a press shows at once. It follows stored again when that changes, and is
  // false without a document.
  const isComplete = linkedSignal(() => !!stored()?.complete);

  return {
    record,
    isComplete,
    async toggleComplete() {
      isComplete.update((is) => !is);
      // If saving fails, a mark pressed from false to true falls back to the stored false.
      if (!(await feedback.saved(visit.complete(isComplete())))) isComplete.set(!!stored()?.complete);
    },
  };
}
