import { type Signal, computed, linkedSignal } from '@angular/core';

/** Tabs for all of a list, and for each kind of what is in it. Once the last one of the chosen kind is gone, all are shown again. */
export function kindTabs(kinds: Signal<string[]>, label: (kind: string) => string) {
  return {
    tabs: computed(() => [{ value: '', label: 'All' }, ...kinds().map((value) => ({ value, label: label(value) }))]),
    chosen: linkedSignal<string[], string | undefined>({
      source: kinds,
      computation: (known, before) => (known.includes(before?.value ?? '') ? before!.value : ''),
    }),
  };
}
