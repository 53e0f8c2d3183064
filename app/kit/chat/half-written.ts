import { type Signal, type WritableSignal, computed, effect, inject, signal, untracked } from '@angular/core';
import type { Data } from '#domain/documents';
import { AuthService } from '../../core/auth.service';
import { deviceStore } from '../../platform/files/device-store';

const store = deviceStore<Data>('half-written');

/**
 * What somebody has begun to write in a chat waits on this device until they send it or take it out, whatever happens to the page.
 * `goOn` gets what was there before.
 */
export function halfWritten<T extends Data>(chat: Signal<string | null>, written: () => T | null, goOn: (kept: T) => void): void {
  const { uid } = inject(AuthService);
  const place = computed(() => (uid() && chat() ? `${uid()} ${chat()}` : null));
  const ready = signal<string | null>(null);

  effect(() => {
    const name = place();
    if (name) untracked(() => void open(name));
  });
  const open = async (name: string) => {
    for (const [other] of await store.all()) if (!other.startsWith(`${uid()} `)) await store.delete(other);
    const kept = await store.get(name);
    if (kept) goOn(kept as T);
    ready.set(name);
  };
  effect(() => {
    const [name, now] = [place(), written()];
    if (name && ready() === name) void (now ? store.set(name, now) : store.delete(name));
  });
}

/** For a chat of words alone. What a link has put there isn't theirs yet. */
export function halfWrittenText(chat: () => string | null, text: WritableSignal<string>, given: () => string | null = () => null): void {
  halfWritten<{ text: string }>(
    computed(chat),
    () => (text() && text() !== given() ? { text: text() } : null),
    (kept) => text.update((now) => [kept.text, now].filter(Boolean).join('\n')),
  );
}
