import { decode, encode } from '#domain/encoding';
import type { DeviceStore } from './device-store';

/** The stores that have left something out, until another one makes room for it. */
const lacking = new Set<() => void>();

/**
 * Lasts as long as the browser's tab, through reloads, and is nobody's who uses the device later. Where not all of it has room there, the
 * largest records last until a reload: `leavesOut` hears which.
 */
export function tabStore<T>(kind: string, leavesOut?: (names: string[]) => void): DeviceStore<T> {
  const records = new Map(Object.entries(decode(sessionStorage.getItem(kind) ?? '{}') as Record<string, T>));
  const keep = () => {
    const kept = new Map(records);
    while (!fits(kind, kept)) kept.delete(largest(kept));
    const out = [...records.keys()].filter((name) => !kept.has(name));
    if (out.length) lacking.add(keep);
    else lacking.delete(keep);
    leavesOut?.(out);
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
      if (records.delete(name)) {
        keep();
        for (const again of lacking) again();
      }
      return Promise.resolve();
    },
  };
}

function fits(kind: string, records: Map<string, unknown>): boolean {
  if (!records.size) {
    sessionStorage.removeItem(kind);
    return true;
  }
  try {
    sessionStorage.setItem(kind, encode(Object.fromEntries(records)));
    return true;
  } catch {
    return false;
  }
}

function largest(records: Map<string, unknown>): string {
  const sizes = [...records].map(([name, record]) => ({ name, size: encode(record).length }));
  return sizes.reduce((most, one) => (one.size > most.size ? one : most)).name;
}
