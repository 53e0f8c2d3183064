import type { Data } from '#domain/documents';
import { type DeviceStore, deviceStore } from '../platform/files/device-store';
import { tabStore } from '../platform/files/tab-store';

export const hasOwner = ({ uid }: Data) => !!uid;

/** Keeps on the device what belongs to somebody (`uid`). A guest's goes with their tab, since others may use the device after them. */
export function ownedStore(kind: string, leavesOut?: (names: string[]) => void): DeviceStore<Data> {
  const [device, tab] = [deviceStore<Data>(kind), tabStore<Data>(kind, leavesOut)];
  return {
    async all() {
      const kept = await device.all();
      for (const [name, record] of kept) if (!hasOwner(record)) await device.delete(name);
      return [...kept.filter(([, record]) => hasOwner(record)), ...(await tab.all())];
    },
    get: async (name) => (await tab.get(name)) ?? device.get(name),
    async set(name, record) {
      const [its, other] = hasOwner(record) ? [device, tab] : [tab, device];
      await its.set(name, record);
      await other.delete(name);
    },
    async delete(name) {
      await device.delete(name);
      await tab.delete(name);
    },
  };
}
