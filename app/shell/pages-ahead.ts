import { type Injector, effect } from '@angular/core';
import { AuthService } from '../core/auth.service';

/** After what the page on screen still fetches. */
const pause = 5000;

/** Puts the pages on the device that this person will open: members' most used ones, and for staff all. Whoever only looks in gets none. */
export function fetchPagesAhead(injector: Injector): void {
  const { signedIn, entersControls } = injector.get(AuthService);
  const done = new Set<string>();
  effect(
    () => {
      for (const [who, isHere] of Object.entries({ members: signedIn(), staff: entersControls() })) {
        if (!isHere || done.has(who)) continue;
        done.add(who);
        if (who === 'staff') void nameStaffPages().catch(() => undefined);
        setTimeout(() => void fetchAll(who).catch(() => done.delete(who)), pause);
      }
    },
    { injector },
  );
}

async function nameStaffPages(): Promise<void> {
  globalThis.addPages?.(await (await fetch('staff-pages.json')).json());
}

async function fetchAll(who: string): Promise<void> {
  // Without the service worker nothing would keep them
  if (!globalThis.navigator.serviceWorker?.controller) return;
  const files = ((await (await fetch('pages-ahead.json')).json()) as Record<string, string[]>)[who];
  for (const file of files ?? []) await fetch(file, { priority: 'low' });
}
