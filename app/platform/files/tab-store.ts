import { decode, encode } from '#domain/encoding';
import type { DeviceStore } from './device-store';

/** Lasts as long as the browser's tab, through reloads, and is nobody's who uses the device later. What is too large for it lasts until a reload. */
export function tabStore<T>(kind: string): DeviceStore<T> {
  const records = new Map(Object.entries(decode(sessionStorage.getItem(kind) ?? '{}') as Record<string, T>));
  const keep = () => {
    try {
      sessionStorage.setItem(kind, encode(Object.fromEntries(records)));
    } catch (error) {
      sessionStorage.removeItem(kind);
      console.warn(error);
    }
  };
  return {
    all: () => Promise.resolve([...records]),
    get: (name) => Promise.resolve(records.get(name)),
    set(name, record) {
      records.set(name, record);
      keep();
      return Promise.resolve();
    },
    delete(name) {
      if (records.delete(name)) keep();
      return Promise.resolve();
    },
  };
}
