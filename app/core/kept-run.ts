import { type Signal, computed, effect, signal } from '@angular/core';
import type { CustomerNoteRecord } from '#domain/notes';
import type { SequenceRun } from '#domain/sequence-run';
import { deviceStore } from '../platform/files/device-store';

interface Kept {
  run: SequenceRun;
  note: CustomerNoteRecord | null;
}

const store = deviceStore<Kept>('running');
/** In milliseconds. What happens between is worked out by the clock. */
const pause = 5000;

/** In the place of an id. */
const guest = 'guest';

/** Keeps somebody's run on this device until it ends, for an app that is closed in the middle. Without an id they are a guest. */
export class KeptRun {
  private readonly owner = signal<string | null>(null);
  private release: (() => void) | null = null;

  constructor(run: Signal<SequenceRun | null>, note: Signal<CustomerNoteRecord | null>) {
    const latest = computed(() => (run()?.end ? null : run()), {
      equal: (a, b) => a === b || (!!a && !!b && a.start === b.start && a.index === b.index && b.ticked - a.ticked < pause),
    });
    effect(() => {
      const [uid, now] = [this.owner(), latest()];
      if (!uid) return;
      if (now) return void store.set(uid, { run: now, note: note() });
      void store.delete(uid);
      this.owner.set(null);
      this.release?.();
      this.release = null;
    });
  }

  async keep(uid: string | null): Promise<void> {
    if (await this.claim()) this.owner.set(uid ?? guest);
  }

  /** What was kept, unless it still runs in another window. Nobody else's stays on the device. */
  async find(id: string | null): Promise<Kept | undefined> {
    const uid = id ?? guest;
    const all = await store.all();
    for (const [other] of all) if (other !== uid) await store.delete(other);
    const isHere = all.some(([name]) => name === uid) && (await this.claim());
    return isHere ? store.get(uid) : undefined;
  }

  /** One window at a time keeps its run, so that none goes on twice. The browser knows when that window is gone. */
  private claim(): Promise<boolean> {
    return new Promise((claimed) => {
      if (this.release || !navigator.locks) return claimed(!!this.release);
      void navigator.locks.request('running', { ifAvailable: true }, (lock) => {
        claimed(!!lock);
        return lock ? new Promise<void>((release) => (this.release = release)) : undefined;
      });
    });
  }
}
