import { entryAt } from '#domain/routes';
import { isDoor } from '../core/address';
import { loadPage } from './pages';

const key = 'home';

/** What this device opens at its door, most likely. */
export function rememberHome(route: string | null): void {
  if (route) localStorage.setItem(key, route);
}

/** Fetches the page that will be opened first while the theme is still on its way. A wrong guess costs nothing but the fetching. */
export function fetchFirstPage(): void {
  const address = location.hash.slice(1);
  const entry = entryAt((isDoor(address || '/') ? localStorage.getItem(key) : address) ?? '');
  // Whoever opens the page hears of a failure
  if (entry && 'page' in entry) loadPage(entry.page)().catch(() => undefined);
}
