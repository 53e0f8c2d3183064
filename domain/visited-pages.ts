/** What was visited in this run: page titles and breadcrumbs. */

/** A page that was visited in this run. The header bar takes its title and its trail from these. */
export interface PageMeta {
  name: string;
  description: string | null;
  icon: string | null;
  image: string | null;
  route: string;
}

/**
 * The title of the page at an address, from the pages visited in this run. An exact match comes first, then the same page with another
 * query.
 */
export function visitedName(log: readonly PageMeta[], address: string): string | undefined {
  const path = (route: string) => route.split('?')[0];
  const visit = log.findLast(({ route }) => route === address) ?? log.findLast(({ route }) => path(route) === path(address));
  return visit?.name;
}

/** Breadcrumbs: the pages since the last visit of `home`, with loops removed. */
export function returnCrumbs(log: readonly PageMeta[], home: string | null, address: string): PageMeta[] {
  const first = log.findLastIndex(({ route }) => route === home);
  const last = home === address ? first : log.findIndex(({ route }, i) => i > first && route === address);
  if (first < 0 || last < 0) return [];

  const trail = log.slice(first, last + 1);
  const start = (i: number) => trail.findIndex(({ route }) => route === trail[i].route);
  const loopEnd = trail.findLastIndex((_, i) => start(i) < i);
  return loopEnd < 0 ? trail : [...trail.slice(0, start(loopEnd)), ...trail.slice(loopEnd)];
}

export function returnResponsiveMaxCrumbNumber(windowWidth: number): number {
  if (windowWidth < 400) return 2;
  if (windowWidth < 900) return 4;
  return windowWidth < 1500 ? 5 : 6;
}

export const crumbName = (name: string) => (name.length < 9 ? name : `${name.slice(0, 8)}...`);
