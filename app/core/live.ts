import { DestroyRef, ElementRef, Signal, afterNextRender, computed, effect, inject, signal, untracked } from '@angular/core';
import type { Stop } from '../platform/documents/database';

/** A document or a query, or whatever else can be followed. */
export interface Followable<T> {
  follow(next: (value: T) => void, failed?: (error: Error) => void): Stop;
}

export interface Live<T> extends Signal<T> {
  /** True until the newest query has answered. */
  readonly loading: Signal<boolean>;
  readonly error: Signal<Error | null>;
}

/**
 * Follows what `query` gives for as long as its owner lives, and starts again when a signal that it reads changes.
 * In a page it rests while the page is not on screen. Null follows nothing.
 *
 *     readonly orders = live(() => this.database.collection<Order>('orders').where('uid', '==', this.auth.uid()), []);
 */
export function live<T>(query: () => Followable<T> | null): Live<T | undefined>;
export function live<T, S>(query: () => Followable<T> | null, start: S): Live<T | S>;
export function live<T>(query: () => Followable<T> | null, start?: T): Live<T | undefined> {
  const state = signal<{ value: T | undefined; loading: boolean; error: Error | null }>({ value: start, loading: true, error: null });
  const source = computed(query);
  const shown = onScreen();
  let followed: Followable<T> | null | undefined;

  effect((onCleanup) => {
    const next = source();
    if (!shown()) return;
    untracked(() => {
      // a page that comes back keeps what it showed until the new answer is there
      if (next !== followed) state.set({ value: start, loading: !!next, error: null });
      followed = next;
      if (!next) return;
      let current = true;
      const stop = next.follow(
        (value) => current && state.set({ value, loading: false, error: null }),
        (error) => current && state.update(({ value }) => ({ value, loading: false, error })),
      );
      onCleanup(() => {
        current = false;
        stop();
      });
    });
  });

  return Object.assign(
    computed(() => state().value),
    { loading: computed(() => state().loading), error: computed(() => state().error) },
  );
}

/** Whether the page around the caller is the one that people see. The control kit keeps earlier pages beneath it. */
export function onScreen(): Signal<boolean> {
  const shown = signal(true);
  const host = inject<ElementRef<HTMLElement>>(ElementRef, { optional: true })?.nativeElement;
  if (host) {
    const leaving = new AbortController();
    inject(DestroyRef).onDestroy(() => leaving.abort());
    afterNextRender(() => {
      const page = host.closest('.ion-page');
      page?.addEventListener('ionViewWillEnter', () => shown.set(true), { signal: leaving.signal });
      page?.addEventListener('ionViewDidLeave', () => shown.set(false), { signal: leaving.signal });
    });
  }
  return shown.asReadonly();
}
