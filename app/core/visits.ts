import { type Signal, type WritableSignal, computed, effect, linkedSignal, signal, untracked } from '@angular/core';
import { textOf } from '#domain/encoding';
import { everyMinute } from './clock';
import { ofPage } from './live';

/** Who was away for so long, in milliseconds, comes to the page on screen once more. */
const away = 10 * 60_000;
const returns = signal(0);
let hiddenAt = Infinity;
document.addEventListener('visibilitychange', () => {
  if (!document.hidden && Date.now() - hiddenAt > away) returns.update((all) => all + 1);
  hiddenAt = document.hidden ? Date.now() : Infinity;
});

/**
 * Changes whenever somebody comes back to the page around the caller, from another page or to the app, and with each new day: what is
 * on screen on a phone may have been there since Monday.
 */
export function visits(): Signal<string> {
  const { entries } = ofPage();
  return computed(() => `${entries()} ${returns()} ${everyMinute().toDateString()}`);
}

/** Runs with each visit but the first: for what is read once, as what the card service knows. */
export function onReturn(read: () => unknown) {
  const visit = visits();
  let latest = visit();
  effect(() => {
    if (visit() === latest) return;
    latest = visit();
    untracked(read);
  });
}

/**
 * What somebody fills in on a page. It begins anew with each visit, since days may have passed and the address may name something
 * else, unless something typed there waits to be sent.
 */
export function perVisit<T>(fresh: () => T): WritableSignal<T> & { begin(value: T): void; changed(): boolean; reset(): void } {
  const visit = visits();
  let start = '';
  const begun = (value: T) => {
    start = textOf(value);
    return value;
  };
  const filled = linkedSignal<string, T>({
    source: visit,
    computation: (_, before) => (before && textOf(before.value) !== start ? before.value : begun(fresh())),
  });
  return Object.assign(filled, {
    /** Whether something typed there waits to be sent. */
    changed: () => textOf(filled()) !== start,
    /** Once it is sent, or dropped. */
    reset: () => filled.set(begun(fresh())),
    /** Another start, as from a template, unless something was typed. */
    begin: (value: T) => {
      if (textOf(untracked(filled)) === start) filled.set(begun(value));
    },
  });
}
