/*
 * Wraps a draft for an editor of library records: it turns endless loading into an error when the
 * library is away, and tells whether the record may be changed, both for the page and before a
 * save.
 */
import { type Signal, computed, inject } from '@angular/core';
import type { PlatformAssetRecord } from '#domain/library/assets';
import { AssetLibrary } from '../core/asset-library.service';
import type { AnyDraft } from '../kit/draft';
import { libraryIsAway } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

export const goneForAll = (several = false) => `${several ? 'They are' : 'It is'} gone for every app that uses this library.`;

/** What the editors of the library have in common: it may be somewhere else, and some of it is others'. */
export function offeredRecord<D extends AnyDraft>(draft: D, record: Signal<Pick<PlatformAssetRecord, 'appOriginId'>>) {
  // `inject` works only while a class is being set up, so call this from a field or constructor.
  const library = inject(AssetLibrary);
  const overlays = inject(Overlays);
  // Only a loading draft is overruled; one that is already there stays usable.
  const isAway = computed(() => draft.state() === 'loading' && library.away());
  // A draft without an id is new, and so open.
  const isOpen = computed(() => !draft.id() || library.mayChange(record()));
  return {
    isOpen,
    editor: {
      ...draft,
      state: computed(() => (isAway() ? ('failed' as const) : draft.state())),
      error: computed(() => (isAway() ? new Error(libraryIsAway) : draft.error())),
    },
    asksToDelete: computed(() => (library.isShared() ? goneForAll() : 'Are you sure?')),
    beforeSave: async () => {
      if (!isOpen())
        await overlays.tell({
          header: 'Offered by another app',
          message: 'Only that app can change it. Duplicate it to have one of your own.',
        });
      return isOpen();
    },
  };
}
