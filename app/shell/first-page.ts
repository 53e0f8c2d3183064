import { entryAt } from '#domain/routes';
import { isDoor } from '../core/address';
import { loadPage } from './pages';

const key = 'home';

/** What this device opens at its door, most likely. The page is for `first-page.js`, which `server/building/first-page.ts` makes. */
export function rememberHome(route: string | null): void {
  if (!route) return;
  localStorage.setItem(key, route);
  const entry = entryAt(route);
  localStorage.setItem('homePage', entry && 'page' in entry ? entry.page : '');
}

/** Fetches the page that will be opened first while the theme is still on its way. A wrong guess costs nothing but the fetching. */
export function fetchFirstPage(): void {
  const address = location.hash.slice(1);
  const entry = entryAt((isDoor(address || '/') ? localStorage.getItem(key) : address) ?? '');
  // Whoever opens the page hears of a failure
  if (entry && 'page' in entry) loadPage(entry.page)().catch(() => undefined);
}

/** "Login" is the first thing that people press who were never here. Its files come while the first page is drawn, when the line is free. */
export function fetchLogin(): void {
  if (localStorage.getItem(key) === null) void globalThis.fetchPage?.('login');
}
