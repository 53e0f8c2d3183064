import type { WithElementId } from './element-ids.ts';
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

/** All entries in which a page looks for its own, the first match winning: left menu, right menu, tabs. */
export function flatPages(theme: { pages?: MenuEntry[]; utilities?: MenuEntry[]; tabs?: MenuEntry[] }): MenuEntry[] {
  const withDropdowns = (entries: MenuEntry[] = []) => [...entries, ...entries.flatMap((entry) => entry.dropdownPages ?? [])];
  return [...withDropdowns(theme.pages), ...withDropdowns(theme.utilities), ...(theme.tabs ?? [])];
}

/** The whole address counts, query included. */
export const findPage = (flat: readonly MenuEntry[], route: string) => flat.find((entry) => entry.route === route) ?? null;

/** Under which entry an address falls: its own, else the closest one above it. */
export function currentEntry(entries: readonly MenuEntry[], address: string): MenuEntry | null {
  const [path] = address.split('?');
  const above = entries.filter(({ route }) => route && (route === path || path.startsWith(`${route}/`)));
  return findPage(entries, address) ?? above.toSorted((a, b) => b.route!.length - a.route!.length)[0] ?? null;
}
