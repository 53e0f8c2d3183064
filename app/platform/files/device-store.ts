import { createStore, del, entries, get, set } from 'idb-keyval';

/**
 * Storage on this device (IndexedDB). Browsers may clear it, and some keep nothing, as where it is full: what can't be written lasts as
 * long as the app is open.
 */
export interface DeviceStore<T> {
  all(): Promise<[name: string, record: T][]>;
  get(name: string): Promise<T | undefined>;
  set(name: string, record: T): Promise<void>;
  delete(name: string): Promise<void>;
}

export function deviceStore<T>(kind: string): DeviceStore<T> {
  const store = createStore(kind, 'records');
  const unwritten = new Map<string, T>();
  const attempt = async <R>(work: () => Promise<R>, otherwise: R): Promise<R> => {
    try {
      return await work();
    } catch (error) {
      console.warn(error);
      return otherwise;
    }
  };
  return {
    all: async () => [...new Map([...(await attempt(() => entries<string, T>(store), [])), ...unwritten])],
    async get(name) {
      const written = await attempt(() => get<T>(name, store), undefined);
      return unwritten.get(name) ?? written;
    },
    async set(name, record) {
      unwritten.set(name, record);
      const isWritten = await attempt(() => set(name, record, store).then(() => true), false);
      if (isWritten && unwritten.get(name) === record) unwritten.delete(name);
    },
    async delete(name) {
      unwritten.delete(name);
      await attempt(() => del(name, store), undefined);
    },
  };
}
