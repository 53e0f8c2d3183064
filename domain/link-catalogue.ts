import { type CollectionFeature, type CollectionKind, byIndex, features } from './collections.ts';
import type { Data } from './documents.ts';
import type { VisibilityRule } from './visibility.ts';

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

/** A group of pages: those that always exist, or one for each record of a collection. */
export interface CatalogueRow {
  /** The page with all of them. */
  link: RouteLink & { title: string };
  records?: Pick<CollectionKind, 'path' | 'name'>;
  /** Which of the records have a page of this kind. */
  shows?: (record: Data) => boolean;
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
  ...{ title, route, icon, image: null },
  ...own,
});

const row = ({ path, name, route, subroute }: CollectionKind, icon: string, singular: string, plural: string): CatalogueRow => ({
  link: page(plural, route, icon, { singular, plural, ...(subroute && { subroute }) }),
  records: { path, name },
});

const rowsOf = ({ singular, plural, icon, collections, items }: CollectionFeature) =>
  [row(collections, icon, `${singular} Collection`, `${singular} Collections`), row(items, icon, singular, plural)] as const;

/** The same row with another kind of page for its records. */
const variant = (of: CatalogueRow, link: Partial<CatalogueRow['link']>, more: Partial<CatalogueRow> = {}): CatalogueRow => ({
  ...of,
  ...more,
  link: { ...of.link, ...link },
});

const [productCollections, products] = rowsOf(features.products);
const [bookableCollections, bookables] = rowsOf(features.bookables);
const [subscribableCollections, subscribables] = rowsOf(features.subscribables);
const [formCollections, forms] = rowsOf(features.forms);
const [sequenceCollections, sequences] = rowsOf(features.sequences);
const [pageCollections, pages] = rowsOf(features.pages);
const [notebookCollections, notebooks] = rowsOf(features.notebooks);

const only = (groupFilterProperty: string, groupFilterPropertyRequiredValue: boolean) => ({
  groupFilterProperty,
  groupFilterPropertyRequiredValue,
});
const entities = { singular: 'Entity', plural: 'Entities', route: '/objects', icon: 'apps', ...only('object', true) };
const guests = { authStates: ['unauthenticated'] };

export const catalogue: readonly CatalogueRow[] = [
  {
    link: page('Profile', '/profile', 'person'),
    staticPages: [
      page('Support', '/support', 'chatbubbles'),
      page('Notifications', '/notifications', 'notifications'),
      page('Media', '/mymedia', 'images'),
      page('Reminders', '/myreminders', 'alarm'),
      page('Locations', '/location', 'map'),
      page('Sign', '/sign', 'person'),
      page('Signup', '/signup', 'person-add', guests),
      page('Login', '/signin', 'log-in', guests),
    ],
  },
  productCollections,
  { ...products, adds: [page('Orders', '/purchases', 'basket'), page('Addresses', '/users/myaddresses', 'cube')] },
  bookableCollections,
  { ...bookables, adds: [page('Bookings', '/bookings', 'calendar')] },
  subscribableCollections,
  { ...subscribables, adds: [page('Subscriptions', '/subscriptions', 'repeat')] },
  formCollections,
  variant(forms, only('object', false), { adds: [page('Forms', '/myforms', 'checkbox')] }),
  variant(forms, { ...entities, title: 'Entities (List)' }),
  variant(forms, { ...entities, title: 'Entities (Add)', nobase: true, appendAddToRoute: true }),
  sequenceCollections,
  { ...sequences, adds: [page('Completions', '/mysequencecompletions', 'timer')] },
  row({ path: 'relators', name: 'name', route: '/relators' }, 'globe', 'Relator', 'Relators'),
  {
    link: page('Page Collections (Stacks) ', '/contentdetail/stack?home=', 'documents', {
      ...{ singular: 'Page', plural: 'Pages', nobase: true, queryModifier: true },
    }),
    records: pageCollections.records,
    shows: ({ displayProperty }) => displayProperty === 'stack',
  },
  {
    link: page('Page Collections (Indexes) ', '/content', 'documents', {
      ...{ singular: 'Page Collection', plural: 'Page Collections', nobase: true },
    }),
    records: pageCollections.records,
    shows: ({ displayProperty }) => displayProperty === 'index' || displayProperty == null,
  },
  pages,
  ...rowsOf(features.counters),
  notebookCollections,
  variant(notebooks, only('staff', false)),
  variant(row({ path: 'pages', name: 'title', route: '/pages' }, 'code', 'Code', 'Code'), { nobase: true }),
  ...rowsOf(features.segments),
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
export function linkTo({ link, records }: CatalogueRow, record: Data, options: LinkOptions): RouteLink {
  const { id, image, photo, coverImage, imageUrls, description } = record;
  const route = link.queryModifier ? (link.route + id).replace('stack', id) : `${link.subroute ?? link.route}/${id}`;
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

/** A link as it is handed on. Its page can be made to show the menu button or the back button. */
export function pickedLink(link: RouteLink, { forceMenu, forceBack }: LinkOptions): RouteLink {
  const option = forceMenu ? 'forceMenu=true' : forceBack ? 'forceBack=true' : '';
  const { title, route } = link;
  return {
    ...link,
    title: title && title[0]!.toUpperCase() + title.slice(1),
    route: option ? `${route}${route.includes('?') ? '&' : '?'}${option}` : route,
  };
}
