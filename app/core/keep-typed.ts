import { DestroyRef, type Signal, effect, inject, signal, untracked } from '@angular/core';
import type { Data } from '#domain/documents';
import { decode, encode } from '#domain/encoding';
import { deviceStore } from '../platform/files/device-store';
import { ACCOUNTS } from '../platform/hosts';

interface Kept {
  typed: string;
  at: number;
}

const store = deviceStore<Kept>('typed');
/** In milliseconds. Nobody remembers what they began any longer ago. */
const longest = 7 * 86_400_000;
const pause = 300;

/**
 * Keeps what somebody types on this device until it is stored or taken out again, whatever becomes of the page, the line or the battery.
 * `place` says what it belongs to, and is null while there is nothing to type into; `typed` is null while there is nothing to keep.
 * `goOn` gets what was there before.
 */
export function keepTyped<T extends Data>(place: Signal<string | null>, typed: () => T | null, goOn: (kept: T) => void) {
  const accounts = inject(ACCOUNTS);
  const ready = signal<{ place: string; name: string } | null>(null);
  let writing: ReturnType<typeof setTimeout> | undefined;
  /** What is there, as far as this tab knows. */
  let known: string | undefined;

  effect(() => {
    const to = place();
    if (to) untracked(() => void open(to));
  });
  const open = async (to: string) => {
    await accounts.ready();
    const uid = accounts.current?.uid;
    // Nothing of a guest stays on the device
    if (!uid) return;
    for (const [name, { at }] of await store.all()) {
      if (!name.startsWith(`${uid} `) || at < Date.now() - longest) await store.delete(name);
    }
    const name = `${uid} ${to}`;
    const kept = await store.get(name);
    if (untracked(place) !== to) return;
    known = kept?.typed;
    if (kept && accounts.current?.uid === uid) goOn(decode(kept.typed) as T);
    ready.set({ place: to, name });
  };

  const write = async () => {
    clearTimeout(writing);
    writing = undefined;
    const its = untracked(ready);
    const now = untracked(typed);
    if (!its) return;
    if (now) {
      known = encode(now);
      return store.set(its.name, { typed: known, at: Date.now() });
    }
    // What another tab has noted since is to be found there
    const own = known;
    if (own && (await store.get(its.name))?.typed === own) await store.delete(its.name);
  };
  effect(() => {
    typed();
    if (ready()?.place !== place()) return;
    clearTimeout(writing);
    writing = setTimeout(() => void write(), pause);
  });
  // Whoever comes back at once finds it, too, or finds it gone: what changes just before the end reaches no effect
  inject(DestroyRef).onDestroy(() => {
    const its = ready();
    if (writing !== undefined || (its && its.place === place())) void write();
  });
  /** Writes it down at once, for a page that is being left. Nobody has to wait for it who doesn't need it there. */
  return write as () => unknown;
}
