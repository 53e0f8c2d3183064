import { type WritableSignal, computed, linkedSignal, signal } from '@angular/core';
import { threeWayMerge } from '#domain/merge';
import { dataOfText, textOfData } from '#domain/library/asset-data';
import type { PlatformAssetRecord } from '#domain/library/assets';

interface Text {
  /** The data that it was made of. */
  of: unknown;
  before: string;
  now: string;
}

const textOf = (data: unknown): Text => {
  const text = textOfData(data);
  return { of: data, before: text, now: text };
};

/** What an asset installs, as a text beside its other fields. It counts once the asset is saved, and only while it is shown. */
export function dataText(record: WritableSignal<PlatformAssetRecord>) {
  const shown = signal(true);
  const text = linkedSignal<unknown, Text>({
    source: () => record().asset,
    computation: (data, last) => (last && last.value.now !== last.value.before ? last.value : textOf(data)),
  });
  const changed = computed(() => shown() && text().now !== text().before);

  return {
    shown,
    changed,
    text: computed(() => text().now),
    type: (now: string | null) => text.update((last) => ({ ...last, now: now ?? '' })),
    /** Why it can't be saved, or null. */
    problem: computed(() => {
      if (!changed() || !text().now.trim()) return null;
      try {
        JSON.parse(text().now);
        return null;
      } catch (error) {
        return `The data is no JSON: ${(error as Error).message}`;
      }
    }),
    /** Puts it into the asset, joined with what others have made of the data meanwhile. */
    keep() {
      if (!changed()) return;
      const { of, now } = text();
      const data = now.trim() ? threeWayMerge(of, dataOfText(now, of), record().asset) : record().asset;
      record.update((asset) => ({ ...asset, asset: data }));
      text.set(textOf(data));
    },
  };
}
