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

export const engagementPath = (uid: string, id: string) => `users/${uid}/contentEngagement/${id}`;

/**
 * Keeps for staff, and for the tick in lists, how long the person has been on this page and what they did here. While there is no `id`,
 * nothing is kept.
 */
export function engagement(id: () => string | null, title: () => string | null | undefined) {
  const auth = inject(AuthService);
  const database = inject(DATABASE);
  const shown = onScreen();
  const gone = new AbortController();
  inject(DestroyRef).onDestroy(() => gone.abort());

  let visit: { id: string; since: number } | null = null;
  let clicked: string | null = null;
  /** The whole seconds that aren't stored yet. */
  const takeSeconds = () => {
    if (!visit) return 0;
    const seconds = Math.floor((performance.now() - visit.since) / 1000);
    visit.since += seconds * 1000;
    return seconds;
  };

  /** One after the other, so that what was pressed last counts on a slow line, too. */
  let storing: Promise<void> = Promise.resolve();
  /** Other devices add to the same record. */
  const store = async (complete?: boolean) => {
    const uid = auth.uid();
    const seconds = takeSeconds();
    const of = visit?.id ?? id();
    if (!uid || !of) return;
    const path = engagementPath(uid, of);
    const keep = () =>
      database.transaction(async (transaction) => {
        const stored = await transaction.get<ContentEngagementRecord>(path);
        transaction.set(path, {
          id: of,
          title: title() ?? stored?.title ?? null,
          time: (stored?.time ?? 0) + seconds,
          complete: complete ?? !!stored?.complete,
          ctaClicked: clicked ?? stored?.ctaClicked ?? null,
          date: new Date(),
        });
      });
    await (storing = storing.then(keep, keep));
  };

  const start = () => {
    const of = id();
    visit = of ? { id: of, since: performance.now() } : null;
  };
  const stop = () => {
    if (!visit) return;
    store().catch((error: unknown) => console.error(error));
    visit = null;
  };
  effect((onCleanup) => {
    if (!shown()) return;
    start();
    onCleanup(() => untracked(stop));
  });
  // Phones close apps without leaving the page
  document.addEventListener('visibilitychange', () => shown() && (document.hidden ? stop() : start()), { signal: gone.signal });

  return { complete: (is = true) => store(is), click: (route: string | null) => (clicked = route) };
}
