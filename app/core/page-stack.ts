import { NavigationEnd, NavigationSkipped, NavigationStart, type Router } from '@angular/router';
import type { NavController } from '@ionic/angular/nav-controller';

interface StackedPage {
  id: number;
  url: string;
  element: HTMLElement;
}

/** What the control kit knows about its pages, and tells nobody. `tests/leaving.test.ts` notices when it has changed. */
interface Kit {
  direction: 'auto' | 'forward' | 'back' | 'root';
  guessDirection: 'forward' | 'back';
  guessAnimation: 'forward' | 'back';
  topOutlet?: { stackCtrl: { views: StackedPage[]; activeView?: StackedPage } };
}

const kit = (navigation: NavController) => navigation as unknown as Kit;
const pathOf = (address: string) => address.split(/[?#]/)[0];

/** The pages that won't be there any more once the navigation that has begun has opened `address`. All others go beneath it. */
export function pagesGivenUp(navigation: NavController, address: string, replacesPage: boolean): HTMLElement[] {
  const { direction, guessDirection, topOutlet } = kit(navigation);
  const pages = topOutlet?.stackCtrl.views ?? [];
  const way = direction === 'auto' ? guessDirection : direction;
  const there = pages.find(({ url }) => url === pathOf(address));
  const stays = (page: StackedPage) => {
    if (page === there) return true;
    if (replacesPage && page === pages.at(-1)) return false;
    return there && way !== 'root' ? page.id < there.id : way === 'forward';
  };
  return pages.filter((page) => !stays(page)).map(({ element }) => element);
}

/** The page on screen has another address from now on, by which Back finds it. */
export function renamePage(navigation: NavController, address: string): void {
  const page = kit(navigation).topOutlet?.stackCtrl.activeView;
  if (page) page.url = pathOf(address);
}

/** By these the router finds the way back to a page that somebody doesn't leave after all. */
const number = 'ɵrouterPageId';

/**
 * The router numbers the pages that it opens, but none that is opened by a typed address or a plain link. By these numbers the answered
 * function tells whether the navigation that has begun is the browser's own Back, also after a reload. So does the control kit, which would
 * go by the order of navigations: that begins anew with a reload, and counts those that didn't take place.
 */
export function numberTypedAddresses(router: Router, navigation: NavController): () => boolean {
  let last = 0;
  const isOwnBack = () => router.currentNavigation()?.trigger === 'popstate' && history.state?.[number] < last;
  router.events.subscribe((event) => {
    if (event instanceof NavigationStart) {
      const way = isOwnBack() ? 'back' : 'forward';
      Object.assign(kit(navigation), { guessDirection: way, guessAnimation: way });
    }
    // Skipped is the way back to a page that somebody doesn't leave after all
    if (event instanceof NavigationEnd || event instanceof NavigationSkipped) last = history.state?.[number] ?? last;
  });
  addEventListener('popstate', ({ state }) => {
    if (!state) history.replaceState({ [number]: ++last }, '');
  });
  return isOwnBack;
}
