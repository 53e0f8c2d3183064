import type { WithElementId } from './element-ids.ts';
import { entryAt } from './routes.ts';
import { type Viewer, type VisibilityRule, isVisible } from './visibility.ts';

/** Menus: an entry of the side menus, the tab bar, the profile's links or staff's own pages, in the order of its list. */
export interface MenuEntry extends VisibilityRule, WithElementId {
  icon?: string | null;
  title?: string | null;
  description?: string | null;
  /** An in-app address; tabs also know "toggle-lh-menu", "toggle-rh-menu" and "cart". */
  route?: string | null;
  image?: string | null;
  /** Whether the sub-entries are unfolded in the editor. */
  dropdownOpen?: boolean;
  dropdownPages?: MenuEntry[];
  hideHeadingbar?: boolean;
  /** These three are for the page that the entry leads to: show the tab bar, the back button or the menu button there. */
  useDefaultTabs?: boolean;
  forceBack?: boolean;
  forceMenu?: boolean;
  screenshot?: boolean;
}

/** A page of the app as staff pick it. Menus store it whole. */
export interface RouteLink extends VisibilityRule {
  title: string | null;
  route: string;
  icon: string | null;
  image: string | null;
  description?: string | null;
  singular?: string;
  plural?: string;
  /** What stands before a record's id, where it isn't `route`. */
  subroute?: string;
  /** There is no page with all the records. */
  nobase?: boolean;
  /** The record's id comes at the end of the route, and where it says "stack". */
  queryModifier?: boolean;
  appendAddToRoute?: boolean;
  /** Only records whose field has exactly this value. */
  groupFilterProperty?: string;
  groupFilterPropertyRequiredValue?: boolean;
}

export const newMenuEntry = (locationIds: readonly string[]): MenuEntry => ({
  icon: 'list',
  title: null,
  description: null,
  route: '/',
  image: null,
  requiredGroups: [],
  restrictedGroups: [],
  platforms: ['android', 'ios', 'desktop', 'mobile', 'tablet', 'ipad'],
  authStates: ['authenticated', 'unauthenticated'],
  availableAt: [...locationIds],
  dropdownOpen: false,
  dropdownPages: [],
  hideHeadingbar: false,
  useDefaultTabs: false,
  forceBack: false,
  forceMenu: false,
  screenshot: false,
});

/** What somebody sees of a menu: entries with their sub-pages, one level deep, each by its own rule. */
export function shownEntries(entries: readonly MenuEntry[], viewer: Viewer): MenuEntry[] {
  const shown = (all: readonly MenuEntry[] = []) => all.filter((entry) => isVisible(entry, viewer, { allIsEveryone: true }));
  return shown(entries).map((entry) => ({
    ...entry,
    dropdownPages: shown(entry.dropdownPages).map((page) => ({ ...page, dropdownPages: [] })),
  }));
}

const withDropdowns = (entries: readonly MenuEntry[] = []) => [...entries, ...entries.flatMap((entry) => entry.dropdownPages ?? [])];

/** All entries in which a page looks for its own, the first match winning: left menu, right menu, tabs. */
export function flatPages(theme: { pages?: MenuEntry[]; utilities?: MenuEntry[]; tabs?: MenuEntry[] }): MenuEntry[] {
  return [...withDropdowns(theme.pages), ...withDropdowns(theme.utilities), ...(theme.tabs ?? [])];
}

/** Every way that the business's own menus offer somebody, in the order in which they give pages their names. */
export function waysOf(menus: Record<'pages' | 'tabs' | 'profile' | 'utilities', readonly MenuEntry[]>, viewer: Viewer): MenuEntry[] {
  const shown = (menu: readonly MenuEntry[]) => shownEntries(menu, viewer);
  const all = [withDropdowns(shown(menus.pages)), shown(menus.tabs), shown(menus.profile), withDropdowns(shown(menus.utilities))];
  return all.flat().filter(({ title, route }) => title?.trim() && route);
}

/** These say how a page's header looks, and not which page it is. */
const headerOptions = ['forceMenu', 'forceBack'];

const partsOf = (address: string) => {
  const [path, query] = address.split('?');
  const all = [...new URLSearchParams(query)].filter(([name]) => !headerOptions.includes(name));
  return { path: path.replace(/^\/?/, '/'), query: all.map((pair) => pair.join('=')) };
};

/** The way to an address, also to one that says more: "/products?find=mat" is the shop, too. The one that says most wins, then the first. */
export function wayTo(ways: readonly MenuEntry[], address: string): MenuEntry | null {
  const { path, query } = partsOf(address);
  const fitting = ways.flatMap((way) => {
    const its = partsOf(way.route!);
    return its.path === path && its.query.every((pair) => query.includes(pair)) ? [{ way, says: its.query.length }] : [];
  });
  return fitting.toSorted((a, b) => b.says - a.says)[0]?.way ?? null;
}

const isForMembers = (address: string) => {
  const entry = entryAt(address);
  return !!entry && 'statusbarType' in entry && entry.statusbarType === 'user';
};

/** The way to one of these lists, else to something in them. The first list goes before the others. */
export function wayInto(ways: readonly MenuEntry[], lists: readonly string[]): MenuEntry | null {
  const paths = ways.filter(({ route }) => isForMembers(route!)).map((way) => ({ way, path: partsOf(way.route!).path }));
  const found = lists.flatMap((list) => paths.find(({ path }) => path === list) ?? []);
  const within = lists.flatMap((list) => paths.find(({ path }) => path.startsWith(`${list}/`)) ?? []);
  return [...found, ...within][0]?.way ?? null;
}

/** The whole address counts, query included. */
export const findPage = (flat: readonly MenuEntry[], route: string) => flat.find((entry) => entry.route === route) ?? null;

/** Under which entry an address falls: its own, else the closest one above it. */
export function currentEntry(entries: readonly MenuEntry[], address: string): MenuEntry | null {
  const [path] = address.split('?');
  const above = entries.filter(({ route }) => route && (route === path || path.startsWith(`${route}/`)));
  return findPage(entries, address) ?? above.toSorted((a, b) => b.route!.length - a.route!.length)[0] ?? null;
}
