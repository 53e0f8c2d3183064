/** Header bars (toolbars) that staff design. */

import type { WithElementId } from './element-ids.ts';
import { escape } from './markup.ts';
import type { ColorFamily } from './theme.ts';
import { isOpenToGroups } from './visibility.ts';
import { type Named, shownName } from './user-records.ts';

/** Where in a bar each type of element sits. "slot": on the side that the element itself names. */
const elementPlaces = {
  'lh-menu': 'start',
  back: 'start',
  'rh-menu': 'end',
  'utility-button': 'slot',
  'cart-button': 'slot',
  'controls-button': 'slot',
  'option-button': 'slot',
  brand: 'title',
  title: 'title',
  text: 'start',
  heading: 'title',
  'slotted-buttons': 'slot',
  'scrollable-buttons': 'middle',
  'scrollable-chips': 'middle',
  segment: 'middle',
  searchbar: 'middle',
  breadcrumbs: 'middle',
  'split-toggle': 'end',
  avatar: 'slot',
} as const;

export type ToolbarElementType = keyof typeof elementPlaces;

export const areas = ['start', 'title', 'middle', 'end'] as const;
export type ToolbarArea = (typeof areas)[number];

interface Conditions extends WithElementId {
  /** Whole addresses, query included. */
  showRoutes?: string[] | null;
  hideRoutes?: string[] | null;
  requiredGroups?: string[] | null;
  restrictedGroups?: string[] | null;
}

export interface NavbarToolbar extends Conditions {
  name: string | null;
  color: ColorFamily | null;
  elements: ToolbarElement[];
  /** Takes the place of the colour. */
  backgroundOverride: string | null;
  minHeightOverride: string | null;
  noBorderOverride: boolean;
  /** A strip along the lower edge, so that the content below looks like a card that begins under the bar. */
  emulatedContentCardOverlayHeight: string | null;
  emulatedContentCardOverlayBorderRadius: string | null;
  emulatedContentCardOverlayColor: string | null;
  showTop: boolean;
  showScroll: boolean;
  showLhSidemenuOnly: boolean;
  showRhSidemenuOnly: boolean;
}

export interface ToolbarElement extends Conditions {
  type: ToolbarElementType | null;
  subelements: ToolbarSubelement[];
  color: ColorFamily | null;
  /** Without a side, an element whose place is "slot" goes to the middle. */
  slot: 'start' | 'end' | null;
  searchQueryParam: string | null;
  searchRoute: string | null;
  backTextSupress: boolean;
  backgroundOverride: string | null;
  /** The address at which the trail starts. */
  breadcrumbHome: string | null;
  text: string | null;
  /** Stored with every element and read by nothing: the group lists decide. */
  showSegment: string[];
  hideSegment: string[];
}

export interface ToolbarSubelement extends WithElementId {
  title: string | null;
  icon: string | null;
  route: string | null;
  iconPosition: 'start' | 'end' | 'icon-only' | 'icon-start' | 'icon-end' | 'icon-top' | 'icon-bottom' | null;
  color: ColorFamily | null;
  image: string | null;
}

export const newToolbar = (): NavbarToolbar => ({
  name: null,
  color: null,
  elements: [],
  showRoutes: [],
  hideRoutes: [],
  backgroundOverride: null,
  minHeightOverride: null,
  noBorderOverride: false,
  emulatedContentCardOverlayHeight: null,
  emulatedContentCardOverlayBorderRadius: null,
  emulatedContentCardOverlayColor: null,
  showTop: true,
  showScroll: true,
  showLhSidemenuOnly: false,
  showRhSidemenuOnly: false,
  requiredGroups: [],
  restrictedGroups: [],
});

export const newToolbarElement = (): ToolbarElement => ({
  type: null,
  subelements: [],
  color: null,
  slot: 'end',
  searchQueryParam: null,
  searchRoute: null,
  backTextSupress: false,
  backgroundOverride: null,
  breadcrumbHome: null,
  text: null,
  showRoutes: [],
  hideRoutes: [],
  requiredGroups: [],
  restrictedGroups: [],
  showSegment: [],
  hideSegment: [],
});

export const newToolbarSubelement = (): ToolbarSubelement => ({
  title: null,
  icon: null,
  route: null,
  iconPosition: 'start',
  color: null,
  image: null,
});

export const hasElement = ({ elements }: NavbarToolbar, type: ToolbarElementType): boolean =>
  !!elements?.some((element) => element?.type === type);

/** Undefined for an element that draws nothing. */
export function elementArea({ type, slot }: ToolbarElement): ToolbarArea | undefined {
  const place = type ? elementPlaces[type] : undefined;
  return place === 'slot' ? (slot ?? 'middle') : place;
}

export type NavbarMode = 'content' | 'lh-sidemenu' | 'rh-sidemenu';

/** What a page's content last reported about its scrolling. */
export interface ToolbarScroll {
  detail: { currentY: number };
  target?: object | null;
}

/** Where a header stands, and for whom. */
interface HeaderPlace {
  address: string;
  groups: readonly string[];
}

export function showToolbar(bar: NavbarToolbar, place: HeaderPlace & { mode: NavbarMode; scroll: ToolbarScroll | null }): boolean {
  if (place.mode === 'lh-sidemenu') return !!bar.showLhSidemenuOnly;
  if (place.mode === 'rh-sidemenu') return !!bar.showRhSidemenuOnly;
  return shouldShowForScroll(bar, place.scroll) && showElement(bar, place);
}

/** The route and group tests, which bars and their elements share. */
export const showElement = (item: Conditions, { address, groups }: HeaderPlace): boolean =>
  shouldShowForRoute(item, address) && isOpenToGroups(item, groups, { allIsEveryone: true });

function shouldShowForScroll({ showTop, showScroll }: NavbarToolbar, scroll: ToolbarScroll | null): boolean {
  const offset = scroll?.detail.currentY ?? 0;
  return (showTop && offset < 1) || (showScroll && offset > 0);
}

/** A row that staff have added and left empty asks for nothing. */
function shouldShowForRoute({ showRoutes, hideRoutes }: Conditions, address: string): boolean {
  const only = showRoutes?.filter((route) => route?.trim());
  return !hideRoutes?.includes(address) && (!only?.length || only.includes(address));
}

/** Whether a page shows the menu button or the back button, unless staff have set one. */
export function raisesForceMenu(
  address: string,
  { homeRoute, entry, intervalRoute }: { homeRoute: string | null; entry: { forceMenu?: boolean } | null; intervalRoute?: string | null },
): boolean {
  return address === homeRoute || !!entry?.forceMenu || address.includes('forceMenu') || address === intervalRoute;
}

export const menuOrBack = (page: { hasEntry: boolean; forceMenu: boolean; forceBack: boolean }): 'menu' | 'back' =>
  (page.hasEntry || page.forceMenu) && !page.forceBack ? 'menu' : 'back';

/** Fills names into staff's markup. The names are escaped, as members typed them. */
export function returnAdjustedText(text: string | null, user: Named | null, appName = ''): string {
  return (text ?? '')
    .replace('{{firstName}}', () => escape(shownName(user, 'firstName')))
    .replace('{{lastName}}', () => escape(shownName(user, 'lastName')))
    .replace('{{appName}}', () => escape(appName));
}

/** Where Enter in a search box leads: to the first entry with this text in its title, else to the last one. */
export const searchTarget = (entries: readonly ToolbarSubelement[], text: string): string | null =>
  (entries.find(({ title }) => title?.includes(text)) ?? entries.at(-1))?.route ?? null;
