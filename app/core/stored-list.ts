/*
 * Restores a list from the device once, puts what was added meanwhile behind the stored records,
 * and writes later changes back one record at a time.
 */
import { type WritableSignal, effect, signal, untracked } from '@angular/core';
import type { Data } from '#domain/documents';
import type { DeviceStore } from '../platform/files/device-store';

/** A signal of a list that is kept on the device. Each record has an `id`. */
export function storedList<T extends Data>(store: DeviceStore<T>): WritableSignal<T[]> {
  const list = signal<T[]>([]);
  let stored = new Map<string, T>();
  const restored = store.all().then((entries) => {
    stored = new Map(entries);
    list.update((added) => [...entries.map(([, record]) => record), ...added]);
  });
  const storeAll = () => {
    const now = new Map(untracked(list).map((record) => [record['id'] as string, record]));
    // Records are compared by identity: one that was changed in place counts as unchanged, so
    // replace it with a new object.
    for (const [id, record] of now) if (stored.get(id) !== record) void store.set(id, record);
    for (const id of stored.keys()) if (!now.has(id)) void store.delete(id);
    stored = now;
  };
  effect(() => {
    list();
    void restored.then(storeAll);
  });
  return list;
}
