import { type Signal, computed, effect, inject, linkedSignal, untracked } from '@angular/core';
import type { Live } from '../../core/live';
import type { ScrollPosition } from './keep-place';
import { SendingService } from './sending.service';

/** The messages of a chat with those that this person is sending below. Sending one scrolls to the newest. */
export function withSending<T extends { id: string | null }>(
  chat: () => string | null,
  stored: Live<readonly T[]>,
  place: ScrollPosition,
): Signal<(T & { waits?: boolean })[]> {
  const sending = inject(SendingService);
  const sent = linkedSignal<{ to: string | null; now: readonly T[]; loading: boolean }, readonly T[]>({
    source: () => ({ to: chat(), now: sending.underWay<T>(chat()), loading: stored.loading() }),
    computation({ to, now, loading }, before) {
      if (!loading || before?.source.to !== to) return now;
      // What arrives before the chat is there would be gone for a moment
      const ids = new Set(now.map(({ id }) => id));
      return [...before.value.filter(({ id }) => !ids.has(id)), ...now];
    },
  });
  const underWay = computed(() => {
    const there = new Set(stored().map(({ id }) => id));
    return sent().filter(({ id }) => !there.has(id));
  });
  effect(() => {
    if (underWay().length) untracked(place.toNewest);
  });
  return computed(() => [...stored(), ...underWay().map((message) => ({ ...message, waits: true }))]);
}
