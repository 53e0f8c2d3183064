import { DestroyRef, type Signal, inject, signal } from '@angular/core';

/** How many pixels at the foot of the page lie below the phone's keyboard. Where the page gets smaller instead, there are none. */
export function coveredByKeyboard(): Signal<number> {
  const covered = signal(0);
  const screen = window.visualViewport;
  if (!screen) return covered;
  const measure = () => {
    // Who has zoomed in sees a part of the page, too
    const hidden = screen.scale > 1.01 ? 0 : innerHeight - screen.height - screen.offsetTop;
    covered.set(hidden > 60 ? Math.round(hidden) : 0);
  };
  const left = new AbortController();
  inject(DestroyRef).onDestroy(() => left.abort());
  for (const event of ['resize', 'scroll']) screen.addEventListener(event, measure, { signal: left.signal });
  return covered.asReadonly();
}
