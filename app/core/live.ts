import { DestroyRef, ElementRef, type Signal, afterNextRender, computed, effect, inject, signal, untracked } from '@angular/core';
import { DocumentError } from '#domain/documents';
import type { Followable } from '../platform/documents/database';

export interface Live<T> extends Signal<T> {
  /** True until the newest query has answered. */
  readonly loading: Signal<boolean>;
  readonly error: Signal<Error | null>;
}

/**
 * Follows what `query` gives for as long as its owner lives. When a signal that it reads changes, it goes on with the new
 * query, if that asks for anything else. What it has found stays until the newest query has answered, but never what
 * belongs to another person, record or collection, nor what may not be seen any more.
 * In a page it rests while the page is not on screen. Null follows nothing.
 *
 *     readonly orders = live(() => this.database.collection<Order>('orders').where('uid', '==', this.auth.uid()), []);
 */
export function live<T>(query: () => Followable<T> | null): Live<T | undefined>;
export function live<T, S>(query: () => Followable<T> | null, start: S): Live<T | S>;
export function live<T>(query: () => Followable<T> | null, start?: T): Live<T | undefined> {
  const source = computed(query, { equal: (a, b) => a === b || (!!a?.key && a.key === b?.key) });
  const state = signal<{ of: Followable<T> | null; value: T | undefined; loading: boolean; error: Error | null } | null>(null);
  /** What is known of the newest query, from the moment at which it changes. */
  const known = computed(() => {
    const current = source();
    const latest = state();
    if (latest && latest.of === current) return latest;
    const stays = !!current?.subject && current.subject === latest?.of?.subject;
    return { of: current, value: stays ? latest.value : start, loading: !!current, error: null };
  });
  const shown = onScreen();

  effect((onCleanup) => {
    const of = source();
    if (!of || !shown()) return;
    let followed = true;
    const stop = untracked(() =>
      of.follow(
        (value) => followed && state.set({ of, value, loading: false, error: null }),
        (error) => {
          if (!followed) return;
          const { value } = untracked(known);
          const isHidden = error instanceof DocumentError && error.code === 'denied';
          state.set({ of, value: isHidden ? start : value, loading: false, error });
        },
      ),
    );
    onCleanup(() => {
      followed = false;
      stop();
    });
  });

  return Object.assign(
    computed(() => known().value),
    { loading: computed(() => known().loading), error: computed(() => known().error) },
  );
}

/**
 * Whether the page around the caller is the one that people see. The control kit keeps earlier pages beneath it, and takes them up
 * again when somebody comes back. What an effect does while this is true, it ends in its `onCleanup`.
 */
export function onScreen(): Signal<boolean> {
  const shown = signal(true);
  const host = inject<ElementRef<HTMLElement>>(ElementRef, { optional: true })?.nativeElement;
  if (host) {
    const leaving = new AbortController();
    inject(DestroyRef).onDestroy(() => leaving.abort());
    afterNextRender(() => {
      const page = host.closest('ion-router-outlet > *');
      page?.addEventListener('ionViewWillEnter', () => shown.set(true), { signal: leaving.signal });
      page?.addEventListener('ionViewDidLeave', () => shown.set(false), { signal: leaving.signal });
    });
  }
  return shown.asReadonly();
}
