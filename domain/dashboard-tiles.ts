/** The tiles of the staff dashboard, and who sees each. */

import { features } from './collections.ts';
import type { Data } from './documents.ts';
import type { MenuEntry } from './menu.ts';
import { entryAt } from './routes.ts';

/** What a business must have before a tile makes sense. */
export type Presence = 'products' | 'bookables' | 'subscribables' | 'submissions' | 'entities' | 'agent';

/**
 * What a tile does when it has no address to open. In the lists below the tiles with an action
 * have null as their address, and the ones with an address have no action.
 */
export type ControlAction = 'terms' | 'package' | 'delete';

/** A tile of the back office. It opens an address, or does something itself. */
export interface StaffControl {
  name: string;
  icon: string;
  /**
   * The address up to its question mark: toControl moves the rest into queryParams, so
   * "/pages/manager?mode=tabs" leaves "/pages/manager" here. It is null for a tile that does
   * something itself.
   */
  route: string | null;
  /**
   * Holds one value for each key: if an address repeats a key, the last value stays. Without a
   * query this is an empty object, never undefined.
   */
  queryParams: Record<string, string>;
  action?: ControlAction;
  badge?: string;
  /** Below its name. */
  note?: string;
  /**
   * Missing counts as false. This and managerOnly are separate conditions in tilesFor, and a tile
   * with both would need a viewer who is both.
   */
  developerOnly?: boolean;
  /**
   * Not the only thing that keeps a tile for managers, as tilesFor also asks the guard of its
   * route. The flag is for tiles without a route to look up, such as DELETE ALL DATA.
   */
  managerOnly?: boolean;
  /** Hidden until the business has it. */
  when?: Presence;
}

/**
 * A tile as the lists write it, short enough for one line; toControl makes a StaffControl of it.
 * The fourth element is spread into the result, so its keys have to be fields of StaffControl.
 * `note` isn't among them, so these lists can't set one.
 */
type Tile = [
  name: string,
  icon: string,
  address: string | null,
  more?: Pick<StaffControl, 'action' | 'badge' | 'developerOnly' | 'managerOnly' | 'when'>,
];

/** All features but those that have a tile written out below. */
const { products, bookables, subscribables, forms, pages: content, counters, notebooks, segments, ...tools } = features;

/**
 * Shared by several tiles. toControl copies its keys into each control, so no control holds this
 * object itself.
 */
const beta = { badge: 'Beta' };

/** The two halves of the dashboard. */
const halves: Record<string, Tile[]> = {
  manager: [
    ['USERS', 'people', '/controls/users'],
    ['TASKS', 'checkbox', '/controls/crm'],
    ['POS', 'pricetags', '/pos'],
    ['CHATS', 'chatbubbles', '/supportStaffIndex'],
    ['MARKETING', 'send', '/controls/marketing'],
    ['ORDERS', 'cart', '/purchases/manager', { when: 'products' }],
    ['BOOKINGS', 'calendar', '/bookings/summary', { when: 'bookables' }],
    ['SUBSCRIPTIONS', 'repeat', '/subscriptions/manager', { when: 'subscribables' }],
    ['SUBMISSIONS', 'checkbox', '/form-review', { when: 'submissions' }],
    ['ENTITIES', 'server', '/controls/entities', { when: 'entities' }],
    ['REPORTS', 'trending-up', '/controls/reports'],
    ['ANNOUNCEMENTS', 'notifications', '/announcements'],
    ['SUPPORT', 'information-circle', '/controls/help'],
  ],
  editor: [
    ['SEGMENTS', 'pie-chart', '/user-group-collection-manager'],
    ['STORE', 'basket', '/collection/manager'],
    ['BOOKABLES', 'repeat', '/bookableGroupsManager'],
    ['SUBSCRIBABLES', 'bookmark', '/subscribablegroups/manager'],
    ['FORMS', 'clipboard', '/form-collection-manager?type=submittable'],
    ['PAGES', 'document', '/contentContainerManager'],
    ['TOOLS', 'hammer', '/controls/tools'],
    ['AUTOMATIONS', 'funnel', '/controls/autoprocess-manager'],
    ['CODE', 'code-working', '/pages-manager'],
    ['INTEGRATIONS', 'cloud-upload', '/controls/integrations'],
    ['NAVIGATION', 'menu', '/controls/navigation'],
    ['THEME', 'color-palette', '/controls/theme'],
    ['LOCATIONS', 'pin', '/location/manager'],
    ['SETTINGS', 'settings', '/controls/settings'],
  ],
};

/** The pages behind it. Each list is a row of tiles. */
const pages: Record<string, Tile[][]> = {
  reports: [
    [
      ['USERS', 'people', '/controls/userreports'],
      ['ORDERS', 'cart', '/purchases/report'],
      ['BOOKINGS', 'calendar', '/bookings/report'],
      ['SUBSCRIPTIONS', 'repeat', '/subscriptions/report'],
      ['FORMS', 'checkmark', '/reports/forms'],
    ],
  ],
  userreports: [
    [
      ['ACQUISITION', 'people', '/reports/users'],
      ['SEGMENTS', 'people', '/usergroups/manager/members/search'],
      ['CART ITEMS', 'cart', '/cartItemAnalysis'],
      ['COUNTERS', 'star', '/rewardActivity/search'],
      ['CONTENT ENGAGEMENT', 'brush', '/contentEngagement/search'],
      ['TIME INACTIVE', 'timer', '/timeInactiveAnalysis'],
      ['LAST PURCHASE', 'time', '/lastPurchaseAnalysis'],
    ],
  ],
  settings: [
    [
      ['STORE', 'cart', '/controls/checkout'],
      ['BOOKINGS', 'calendar', '/controls/checkout_bookings'],
      ['SUBSCRIPTIONS', 'repeat', '/subscribables/manager/settings'],
      ['FORMS', 'checkbox', '/form-manager/settings'],
      ['IMPORT', 'cloud-upload', '/controls/datamanagement', { when: 'agent' }],
    ],
  ],
  checkout: [
    [
      ['SHIPPING', 'cube', '/controls/shipping'],
      ['DISCOUNT CODES', 'calculator', '/checkout/manager/discount?mode=store'],
      ['SURCHARGES', 'card', '/checkout/manager/surchages'],
      ['ORDER RESTRICT', 'close', '/checkout/manager/ordering'],
      ['ORDER STATUSES', 'apps', '/checkout/manager/order-status'],
      ['INVOICE', 'list', '/checkout/manager/invoice'],
      ['NOTES', 'brush', '/checkout/manager/notes'],
      ['IN-STORE PAYMENT', 'home', '/checkout/manager/instore-payment'],
    ],
  ],
  checkout_bookings: [
    [
      ['DISCOUNT CODES', 'calculator', '/checkout/manager/discount?mode=booking'],
      ['AUTOREMINDERS', 'funnel', '/controls/autoprocess-manager?marker=autoreminder'],
      ['SURCHARGES', 'card', '/checkout/manager/surchages'],
      ['INVOICE', 'list', '/checkout/manager/invoice'],
      ['IN-STORE PAYMENT', 'home', '/checkout/manager/instore-payment'],
    ],
  ],
  shipping: [
    [
      ['SETUP', 'options', '/checkout/manager/shipping-detail'],
      ['METHODS', 'cube', '/checkout/manager/shipping-methods'],
      ['ADDRESS CONFIG.', 'home', '/checkout/manager/shipping-config'],
    ],
  ],
  navigation: [
    [
      ['HOME', 'home', '/pages/manager?mode=homepages'],
      ['HEADER', 'remove', '/pages/header-elements'],
      ['LH menu', 'menu', '/pages/manager?mode=features'],
      ['RH menu', 'ellipsis-vertical', '/pages/manager?mode=utilities'],
      ['TABBAR', 'apps', '/pages/manager?mode=tabs'],
      ['PROFILE', 'person', '/profileSettingsManager'],
      ['STAFF', 'caret-down', '/pages/manager/staff', { developerOnly: true }],
    ],
  ],
  tools: [
    [
      ['COUNTERS', 'dice', '/reward-group-manager'],
      ['NOTE BOOKS', 'journal', '/note-collection-group-manager'],
      ...Object.values(tools).map(({ plural, icon, listRoute }): Tile => [plural.toUpperCase(), icon, listRoute]),
      ['RELATORS', 'earth', '/relators/manager', beta],
      ['INTERACTORS', 'chatbubbles', '/interactor/manager', beta],
      ['ENGAGERS', 'hammer', '/engager/manager', beta],
    ],
  ],
  marketing: [
    [
      ['PUSH', 'notifications', '/notifications/send/add?mode=push'],
      ['EMAIL', 'mail', '/notifications/send/add?mode=email'],
      ['SMS', 'chatbox-ellipses', '/notifications/send/add?mode=sms'],
    ],
    [
      ['SCHEDULED', 'alarm', '/notifications/manager?type=scheduled'],
      ['SENT', 'list', '/notifications/manager?type=sent'],
    ],
    [
      ['APPLINKS', 'open', '/controls/applink-manager'],
      ['IFRAMER', 'layers', '/controls/iframer'],
      ['BADGES', 'browsers', '/controls/integrations/embedding'],
    ],
  ],
  theme: [
    [
      ['MEDIA LIBRARY', 'images', '/mediaUploader'],
      ['THEME', 'options', '/theme/manager?mode=detail'],
      ['SCREENSHOTS', 'phone-portrait', '/pages/manager/screenshots'],
    ],
  ],
  integrations: [
    [
      ['ANALYTICS', 'analytics', '/setupAnalytics'],
      ['STRIPE', 'card', '/setupStripe'],
      ['SENDGRID', 'mail', '/setupEmail'],
      ['TWILIO', 'chatbox-ellipses', '/setupTwilio'],
      ['OPENAI', 'snow', '/setupOpenai'],
      ['WEBHOOKS', 'code', '/controls/integrations/webhooks?type=hook'],
      ['ENDPOINTS', 'golf', '/controls/integrations/webhooks?type=endpoint'],
      ['BUILD CUSTOMIZATIONS', 'build', '/buildcustomization/manager'],
    ],
  ],
  usertools: [[['IMPORT USERS', 'add-circle', '/controls/users/import']]],
  help: [
    [
      ['LESSONS', 'videocam', '/lessons/manager?folder=fundamentals'],
      ['CHAT', 'chatbubbles', '/staffSupport'],
      ['INVOICES', 'wallet', '/invoices/manager'],
      ["T&C'S", 'cloud-upload', null, { action: 'terms' }],
    ],
  ],
  datamanagement: [
    [
      ['PACKAGES', 'cloud-download', '/controls/import-packages'],
      ['ASSETS', 'code-download', '/controls/import-assets'],
      ['TRACKED CHANGES', 'git-pull-request', '/trackedChanges'],
      ['WIZARD', 'color-wand', '/wizard'],
      ['PACKAGE APP', 'cloud-upload', null, { action: 'package' }],
      ['DELETE ALL DATA', 'trash', null, { action: 'delete', managerOnly: true }],
    ],
  ],
};

/**
 * What tilesFor has to know of the person and their business to choose the tiles. The caller hands
 * it in complete, and the functions here only read it.
 */
interface ControlsViewer {
  /**
   * Opens the developerOnly tiles and nothing more: a developer who isn't a manager still misses
   * the tiles for managers.
   */
  developer: boolean;
  /** Whether they run the business. */
  manager: boolean;
  /**
   * A tile with a `when` is left out unless its word is in this set. With an empty set the
   * manager's half loses ORDERS, BOOKINGS, SUBSCRIPTIONS, SUBMISSIONS and ENTITIES, while tiles
   * without a `when` aren't affected.
   */
  present: ReadonlySet<Presence>;
}

/**
 * The tiles of one half in their written order, or an empty list for an unknown mode.
 * Object.hasOwn matters because `halves` inherits names as well: for "toString", halves[mode]
 * would be a function, and tilesFor would fail on it.
 */
export const returnControlsByMode = (mode: string, viewer: ControlsViewer): StaffControl[] =>
  Object.hasOwn(halves, mode) ? tilesFor(viewer, halves[mode]) : [];

/** Unknown pages have no rows. */
export const returnStaffRows = (page: string, viewer: ControlsViewer): StaffControl[][] =>
  Object.hasOwn(pages, page) ? pages[page].map((row) => tilesFor(viewer, row)) : [];

/**
 * Converts first and filters after, because the question whether a route is for managers needs the
 * address without its query. A tile stays when it passes all three conditions, and the order is
 * kept. A row may end up empty, and returnStaffRows then still returns it, so the rows keep their
 * positions. As a const below the functions that use it, this exists only once the module has run
 * this far: they can't be called while it is loading.
 */
const tilesFor = ({ developer, manager, present }: ControlsViewer, row: Tile[]): StaffControl[] =>
  row
    .map(toControl)
    .filter(
      ({ developerOnly, managerOnly, route, when }) =>
        (developer || !developerOnly) && (manager || !(managerOnly || isForManagers(route))) && (!when || present.has(when)),
    );

/**
 * Reads the rule from the routes instead of repeating it in the lists: a page that gets the
 * ManagerGuard loses its tile for everybody else without a change here.
 */
function isForManagers(route: string | null): boolean {
  // The route comes from toControl and has no query any more. A null route isn't looked up, so for
  // such a tile managerOnly alone decides whether it is for managers.
  const entry = route && entryAt(route);
  // `in` narrows the entry to the kinds that have a guard, so that the next comparison can read
  // it. An address without an entry gives false, and its tile isn't held back for managers.
  return !!entry && 'guard' in entry && entry.guard === 'ManagerGuard';
}

/**
 * Makes a control of a tuple: ['TABBAR', 'apps', '/pages/manager?mode=tabs'] becomes route
 * "/pages/manager" with queryParams { mode: 'tabs' }. ownControls uses it too, with tuples of
 * three elements; `more` is then undefined, and spreading that adds nothing.
 */
function toControl([name, icon, address, more]: Tile): StaffControl {
  // A null address skips the split, and the empty list leaves `route` to its default, null. Only
  // the first two parts are taken, so an address may have one question mark at most.
  const [route = null, query] = address?.split('?') ?? [];
  // URLSearchParams decodes the values, and gives no pairs when `query` is undefined. `more` has
  // none of the four keys before it, by its type, so it adds to them and replaces nothing.
  return { name, icon, route, queryParams: Object.fromEntries(new URLSearchParams(query)), ...more };
}

/** Records of the business itself have a tile; those of its members and of relators are found with these. */
export const isEntityForm = (form: Data): boolean => form.object === true && !/user|relator/.test(form.object_type ?? '');

/** The one page that is made of what the business has built. */
export const entityControls = (forms: readonly Data[], relators: readonly Data[]): StaffControl[] => [
  ...forms.filter(isEntityForm).map(({ id, name, icon }) => ({ name, icon: icon || 'list', route: `/objects/${id}`, queryParams: {} })),
  ...relators.map(({ id, name, icon }) => ({ name, icon: icon || 'globe', route: `/relators/${id}`, queryParams: { type: 'staff' } })),
];

/** Staff's own pages that are shown on the dashboard. */
export const ownControls = (staffPages: readonly MenuEntry[]): StaffControl[] =>
  staffPages
    .filter(({ route }) => route?.includes('display=control'))
    .map(({ title, icon, route }) => toControl([title || route!, icon || 'list', route!]));

/** Staff's own pages about a member. "uid=uid" in their address is replaced by the member's id. */
export const memberPages = (staffPages: readonly MenuEntry[]) => staffPages.filter(({ route }) => route?.includes('uid=uid'));
