import { DestroyRef, ElementRef, type Signal, afterNextRender, computed, effect, inject, signal, untracked } from '@angular/core';
import { DocumentError } from '#domain/documents';
import type { Followable } from '../platform/documents/database';

export interface Live<T> extends Signal<T> {
  /** True until the newest query has answered. */
  readonly loading: Signal<boolean>;
  readonly error: Signal<Error | null>;
}

/**
 * A live query as a signal, followed while its owner exists. When a signal inside `query` changes, the new query is followed. Old
 * results stay until the new ones have come, except those of another person, record or collection, and those that may no longer be
 * seen. In a page it pauses while the page is covered. Null follows nothing.
 *
 *     readonly orders = live(() => this.database.collection<Order>('orders').where('uid', '==', this.auth.uid()), []);
 */
export function live<T>(query: () => Followable<T> | null): Live<T | undefined>;
export function live<T, S>(query: () => Followable<T> | null, start: S): Live<T | S>;
export function live<T>(query: () => Followable<T> | null, start?: T): Live<T | undefined> {
  const source = computed(query, { equal: (a, b) => a === b || (!!a?.key && a.key === b?.key) });
  const state = signal<{ of: Followable<T> | null; value: T | undefined; loading: boolean; error: Error | null } | null>(null);
  /** The state of the newest query. */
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
 * Whether the surrounding page is visible. The control kit keeps earlier pages underneath, and shows them again when somebody goes back.
 * An effect that works while this is true has to stop in its `onCleanup`.
 */
export const onScreen = (): Signal<boolean> => ofPage().shown;

/** Changes whenever a link, a tab or the menu leads to the page once more. Who goes back finds it as it was left. */
export const openings = (): Signal<number> => ofPage().openings;

/** Tells a page that it was opened once more. */
export const openedAgain = 'openedAgain';

/** What becomes of the page around the caller. */
export function ofPage() {
  const shown = signal(true);
  const entries = signal(1);
  const openings = signal(1);
  const host = inject<ElementRef<HTMLElement>>(ElementRef, { optional: true })?.nativeElement;
  if (host) {
    const gone = new AbortController();
    inject(DestroyRef).onDestroy(() => gone.abort());
    afterNextRender(() => {
      const page = host.closest('ion-router-outlet > *');
      const enter = () => {
        if (!shown()) entries.update((all) => all + 1);
        shown.set(true);
      };
      page?.addEventListener('ionViewWillEnter', enter, { signal: gone.signal });
      page?.addEventListener('ionViewDidLeave', () => shown.set(false), { signal: gone.signal });
      page?.addEventListener(openedAgain, () => openings.update((all) => all + 1), { signal: gone.signal });
    });
  }
  return { shown: shown.asReadonly(), entries: entries.asReadonly(), openings: openings.asReadonly() };
}
