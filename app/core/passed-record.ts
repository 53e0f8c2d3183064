import { type Signal, computed, signal } from '@angular/core';
import type { Data } from '#domain/documents';
import { decode, encode } from '#domain/encoding';

interface PassedRecord<T> extends Signal<T | null> {
  set(record: T | null): void;
}

/** Passes a record from a list to its detail page. Survives a reload, for the same person in the same tab. */
export function passedRecord<T = Data>(name: string, uid: Signal<string | null>, storage: Storage): PassedRecord<T> {
  const place = () => `${name} for ${uid()}`;
  const latest = signal<{ place: string; record: T | null } | null>(null);
  const kept = computed(() => decode(storage.getItem(place()) ?? 'null') as T | null);
  return Object.assign(
    computed(() => (latest()?.place === place() ? latest()!.record : kept())),
    {
      set(record: T | null) {
        latest.set({ place: place(), record });
        try {
          storage.setItem(place(), encode(record));
        } catch (error) {
          // Too large for the storage. Remove the old one, which is another record.
          storage.removeItem(place());
          console.warn(error);
        }
      },
    },
  );
}
