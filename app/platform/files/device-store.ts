import { createStore, del, entries, get, set } from 'idb-keyval';

/** Storage on this device (IndexedDB). Browsers may clear it, and some keep nothing. */
export interface DeviceStore<T> {
  all(): Promise<[name: string, record: T][]>;
  get(name: string): Promise<T | undefined>;
  set(name: string, record: T): Promise<void>;
  delete(name: string): Promise<void>;
}

export function deviceStore<T>(kind: string): DeviceStore<T> {
  const store = createStore(kind, 'records');
  const attempt = <R>(work: Promise<R>, otherwise: R) =>
    work.catch((error: unknown) => {
      console.warn(error);
      return otherwise;
    });
  return {
    all: () => attempt(entries<string, T>(store), []),
    get: (name) => attempt(get<T>(name, store), undefined),
    set: (name, record) => attempt(set(name, record, store), undefined),
    delete: (name) => attempt(del(name, store), undefined),
  };
}
