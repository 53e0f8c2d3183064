import { DestroyRef, effect, inject, untracked } from '@angular/core';
import { AuthService } from '../core/auth.service';
import { onScreen } from '../core/live';
import { DATABASE } from '../platform/hosts';

/** `users/{uid}/contentEngagement/{id}`: what a member made of a page. */
export interface ContentEngagementRecord {
  id: string;
  title: string | null;
  /** In seconds, over all visits. */
  time: number;
  complete: boolean;
  /** The address that was followed last. */
  ctaClicked: string | null;
  /** When the member was last here. */
  date: Date;
}

/** Keeps for staff, and for the tick in lists, how long the person has been on this page and what they did here. */
export function engagement(id: string, title: () => string | null | undefined) {
  const auth = inject(AuthService);
  const database = inject(DATABASE);
  const shown = onScreen();
  const gone = new AbortController();
  inject(DestroyRef).onDestroy(() => gone.abort());

  let since: number | null = null;
  let clicked: string | null = null;
  /** The whole seconds that aren't stored yet. */
  const takeSeconds = () => {
    if (since === null) return 0;
    const seconds = Math.floor((performance.now() - since) / 1000);
    since += seconds * 1000;
    return seconds;
  };

  /** Other devices add to the same record. */
  const store = (complete = false) => {
    const uid = auth.uid();
    const seconds = takeSeconds();
    if (!uid) return;
    const path = `users/${uid}/contentEngagement/${id}`;
    database
      .transaction(async (transaction) => {
        const stored = await transaction.get<ContentEngagementRecord>(path);
        transaction.set(path, {
          id,
          title: title() ?? stored?.title ?? null,
          time: (stored?.time ?? 0) + seconds,
          complete: complete || !!stored?.complete,
          ctaClicked: clicked ?? stored?.ctaClicked ?? null,
          date: new Date(),
        });
      })
      .catch((error: unknown) => console.error(error));
  };

  const start = () => (since = performance.now());
  const stop = () => {
    if (since === null) return;
    store();
    since = null;
  };
  effect((onCleanup) => {
    if (!shown()) return;
    start();
    onCleanup(() => untracked(stop));
  });
  // Phones close apps without leaving the page
  document.addEventListener('visibilitychange', () => shown() && (document.hidden ? stop() : start()), { signal: gone.signal });

  return { complete: () => store(true), click: (route: string | null) => (clicked = route) };
}
