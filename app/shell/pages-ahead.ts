import { type Injector, effect, signal } from '@angular/core';
import type { PageModule } from '#domain/routes';
import { AuthService } from '../core/auth.service';
import { connection } from '../platform/hosts';

/** In milliseconds, after what people need next. */
const pause = 4000;

/** Where people go from their first page, in the order in which it is fetched. On a weak line its scripts are most of the wait. */
const next: Record<'members' | 'staff', PageModule[][]> = {
  members: [
    ['BookableGroupsIndexModule', 'BookableSelectItemModule', 'BookingsIndexModule', 'ContentContainerIndexPageModule'],
    ['ProductsIndexModule', 'ProductDetailModule', 'OrdersIndexModule', 'SubscribablesIndexModule', 'ProfileModule', 'SupportModule'],
  ],
  staff: [
    ['ControlsModule', 'BookablesCrudModule'],
    ['ProductCrudModule', 'ContentCrudModule', 'BookingsSummaryCalendarPageModule'],
    ['PosPageModule'],
  ],
};

/** Puts the pages on the device that this person will open: members' most used ones, and for staff all. Whoever only looks in gets none. */
export function fetchPagesAhead(injector: Injector): void {
  const { signedIn, mygroupsloaded, entersControls } = injector.get(AuthService);
  const connected = signal(false);
  connection.followConnected((now) => connected.set(now));
  const done = new Set<string>();
  effect(
    () => {
      const here = { members: signedIn(), staff: entersControls() };
      if (!connected() || !mygroupsloaded()) return;
      for (const who of ['members', 'staff'] as const) {
        if (!here[who] || done.has(who)) continue;
        done.add(who);
        // What a broken connection has left out comes with the next one
        fetchFor(who, who === 'members' && here.staff ? [] : next[who]).catch(() => done.delete(who));
      }
    },
    { injector },
  );
}

async function fetchFor(who: 'members' | 'staff', soon: PageModule[][]): Promise<void> {
  const list = globalThis.pagesAhead?.[who];
  if (!list) return;
  const pages = (await (await fetch(list)).json()) as { ahead: string[] };
  if (who === 'staff') globalThis.addPages?.(pages);
  // what they open meanwhile waits for a few of them, not for all
  for (const few of soon) await Promise.all(few.map(async (page) => globalThis.fetchPage?.(page)));
  await new Promise((resolve) => setTimeout(resolve, pause));
  await kept();
  for (const file of pages.ahead) await fetch(file, { priority: 'low' });
}

/** Waits for the service worker: without it nothing would keep them. On a first visit it comes late. */
async function kept(): Promise<void> {
  const { serviceWorker } = globalThis.navigator;
  if (!serviceWorker?.controller)
    await new Promise((resolve) => serviceWorker?.addEventListener('controllerchange', resolve, { once: true }));
}
