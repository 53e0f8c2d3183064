/** The link picker: all pages of the members' app that staff can link to. */

import { type CollectionFeature, type CollectionKind, byIndex, features } from './collections.ts';
import type { Data } from './documents.ts';
import { isMap } from './encoding.ts';
import { mediaKind } from './media.ts';
import type { RouteLink } from './menu.ts';
import { isOutside } from './outside.ts';
import { roomsRoute } from './rooms.ts';
import { capital } from './users.ts';

/** A group of pages: those that always exist, or one for each record of a collection. */
export interface CatalogueRow {
  /** The page with all of them. */
  link: RouteLink & { title: string };
  records?: Pick<CollectionKind, 'path' | 'name'>;
  /** Which of the records have a page of this kind. */
  shows?: (record: Data) => boolean;
  /** The field of a record with its address, where it has no page of its own. */
  address?: string;
  staticPages?: readonly RouteLink[];
  /** What the first row has more once this one has records. */
  adds?: readonly RouteLink[];
}

/** What the page of a link has in its header, and what the link takes from its record. */
export interface LinkOptions {
  forceBack: boolean;
  forceMenu: boolean;
  dismissWithImage: boolean;
  dismissWithDescription: boolean;
  dismissWithIcon: boolean;
  /** Who may see the record also decides who sees the link. */
  dismissWithRestrictions: boolean;
}

export const newLinkOptions = (own: Partial<LinkOptions> = {}): LinkOptions => ({
  forceBack: false,
  forceMenu: false,
  dismissWithImage: false,
  dismissWithDescription: false,
  dismissWithIcon: true,
  dismissWithRestrictions: true,
  ...own,
});

const page = (title: string, route: string, icon: string, own: Omit<Partial<RouteLink>, 'title'> = {}) => ({
  title,
  route,
  icon,
  image: null,
  ...own,
});

type Linked = Pick<CollectionKind, 'path' | 'name' | 'subroute' | 'links'> & { route: string };

const rowsOf = ({ path, name, route, subroute, links = [{}] }: Linked, icon: string, singular: string, plural: string) =>
  links.map(({ shows, adds, ...own }): CatalogueRow => ({
    link: { ...page(plural, route, icon, { singular, plural, ...(subroute && !own.route && { subroute }) }), ...own },
    records: { path, name },
    ...(shows && { shows }),
    ...(adds && { adds: adds.map((to) => page(to.title, to.route, to.icon)) }),
  }));

const featureRows = ({ singular, plural, icon, collections, items }: CollectionFeature) => [
  ...rowsOf(collections, icon, `${singular} collection`, `${singular} collections`),
  ...rowsOf(items, icon, singular, plural),
];

const { products, bookables, subscribables, forms, sequences, pages, counters, notebooks, ...newer } = features;
const assignments: Linked['links'] = [{ adds: [{ title: 'Assignments', route: '/relator/assignments', icon: 'list' }] }];
const guests = { authStates: ['unauthenticated'] };

/** In the order in which staff see them. */
export const catalogue: readonly CatalogueRow[] = [
  {
    link: page('Profile', '/profile', 'person'),
    staticPages: [
      page('Support', '/support', 'chatbubbles'),
      page('Notifications', '/notifications', 'notifications'),
      page('Media', '/mymedia', 'images'),
      page('Reminders', '/myreminders', 'alarm'),
      page('Chats', roomsRoute, 'chatbubbles'),
      page('Activity', '/engagement-index', 'time'),
      page('Locations', '/location', 'map'),
      page('Sign', '/sign', 'person'),
      page('Sign up', '/signup', 'person-add', guests),
      page('Sign in', '/signin', 'log-in', guests),
    ],
  },
  ...[products, bookables, subscribables, forms, sequences].flatMap(featureRows),
  ...rowsOf({ path: 'relators', name: 'name', route: '/relators', links: assignments }, 'globe', 'Relator', 'Relators'),
  ...[pages, counters, notebooks].flatMap(featureRows),
  ...rowsOf({ path: 'pages', name: 'title', route: '/pages', links: [{ nobase: true }] }, 'code', 'Code', 'Code'),
  ...Object.values(newer).flatMap(featureRows),
  {
    link: page('Documents', '', 'document', { singular: 'Document', plural: 'Documents', nobase: true }),
    records: { path: 'media', name: 'title' },
    shows: ({ type }) => mediaKind({ type }) === 'file',
    address: 'url',
  },
];

/** The records of a row's collection that belong to the row, in the order that staff gave them. */
export function recordsOf({ link }: CatalogueRow, records: readonly Data[]): Data[] {
  const { groupFilterProperty: field, groupFilterPropertyRequiredValue: value } = link;
  return records.filter((record) => !field || record[field] === value).toSorted(byIndex);
}

const ruleLists = ['availableAt', 'requiredGroups', 'restrictedGroups', 'authStates', 'platforms'] as const;

/** Some records hold a single location where a list belongs. */
const listOf = (value: unknown): string[] => (Array.isArray(value) ? value : value ? [value as string] : []);

/** The page of one record. */
export function linkTo({ link, records, address }: CatalogueRow, record: Data, options: LinkOptions): RouteLink {
  const { id, image, photo, coverImage, imageUrls, description } = record;
  const route = address
    ? record[address]
    : link.queryModifier
      ? (link.route + id).replace('stack', id)
      : `${link.subroute ?? link.route}/${id}`;
  return {
    ...link,
    title: record[records!.name] ?? null,
    route: link.appendAddToRoute ? `${route}/add` : route,
    icon: options.dismissWithIcon ? record['icon'] || link.icon : null,
    image: (options.dismissWithImage && (image || photo || coverImage || imageUrls?.[0])) || null,
    ...(options.dismissWithDescription ? description && { description } : { description: null }),
    ...Object.fromEntries(ruleLists.map((list) => [list, options.dismissWithRestrictions ? listOf(record[list]) : []])),
  };
}

/** Which page of a record an address opens, whatever else it says. A collection that is stacked into one page is named by `home`. */
function pageAt(address: string): string {
  const [path, query] = address.split('?');
  const home = new URLSearchParams(query).get('home');
  return home ? `?home=${home}` : path!.replace(/^\/?/, '/');
}

const isSame = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((entry) => other.includes(entry));

/** Whether links may have taken a rule from the record that isn't its own any more. */
export const changesLinks = (before: Data, after: Data): boolean =>
  ruleLists.some((list) => listOf(before[list]).length) && !ruleLists.every((list) => isSame(listOf(before[list]), listOf(after[list])));

/**
 * What staff have built, with the new rule of a record in all links that took over the old one. Lists that they have set themselves stay, and
 * so do links that were open to everybody.
 */
export function withNewRule(collection: string, before: Data, after: Data): (built: Data) => Data {
  const rows = catalogue.filter(({ records }) => records?.path === collection);
  const pages = new Set(rows.map((row) => pageAt(linkTo(row, before, newLinkOptions()).route ?? '')));
  const old = (list: string) => listOf(before[list]);
  const ruleOf = (link: Data): Data => {
    const kept = ruleLists.filter((list) => isSame(listOf(link[list]), old(list)));
    const taken = kept.length === ruleLists.length ? kept : kept.filter((list) => old(list).length);
    return Object.fromEntries(taken.map((list) => [list, listOf(after[list])]));
  };
  const renewed = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(renewed);
    if (!isMap(value)) return value;
    const record = Object.fromEntries(Object.entries(value).map(([field, its]) => [field, renewed(its)]));
    const { route } = value as Data;
    return typeof route === 'string' && pages.has(pageAt(route)) ? { ...record, ...ruleOf(value) } : record;
  };
  return (built) => renewed(built) as Data;
}

const outsideTitles: Record<string, [title: string, icon: string]> = {
  mailto: ['Write to us', 'mail'],
  tel: ['Call us', 'call'],
  sms: ['Text us', 'chatbubble'],
  geo: ['Find us', 'map'],
};

/** A link to a website, phone or mailbox, called what most would call it. */
export function linkOutside(address: string): RouteLink {
  const [title, icon] =
    outsideTitles[address.split(':')[0]!.toLowerCase()] ?? (isOutside(address) ? ['Website', 'globe'] : ['Page', 'document']);
  return page(title, address, icon);
}

/** A link as it is handed on. Its page can be made to show the menu button or the back button. */
export function pickedLink(link: RouteLink, { forceMenu, forceBack }: LinkOptions): RouteLink {
  const { title, route } = link;
  const option = isOutside(route) ? '' : forceMenu ? 'forceMenu=true' : forceBack ? 'forceBack=true' : '';
  return {
    ...link,
    title: title && capital(title),
    route: option ? `${route}${route.includes('?') ? '&' : '?'}${option}` : route,
  };
}
