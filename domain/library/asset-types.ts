/** The library: everything that one business can share with others, and how it is installed. */

import { checkoutSettingsPath } from '../checkout.ts';
import { autoprocessorsPath } from '../automations.ts';
import { type CollectionKind, features, kindsOf } from '../collections.ts';
import { productOptionsPath } from '../products.ts';
import { shippingMethodsPath } from '../shipping.ts';
import { webhooksPath } from '../webhooks.ts';

/** How an asset is installed: a record is added; a setting takes the place of what is there, or goes behind it. */
export type AssetMethod = 'add' | 'update' | 'set';

/** A kind of thing that staff build, and that the library can hold. */
export interface AssetType {
  type: string;
  /** The collection of a record, the document of a setting. */
  path: string;
  method: AssetMethod;
  /** Which field of the document it is. Without one, it is all of it. */
  field: string | null;
  /** An update goes behind what the field holds, instead of taking its place. */
  appends?: boolean;
  /** Where an installed record shows: at all locations, or at the installer's alone. Without a word, where it says so itself. */
  shown?: 'everywhere' | 'here';
  /** A whole app is packaged with it, under this name or not at all. Editors may offer the same records under another one. */
  packaged: boolean;
  /** What staff are told while it is packaged. */
  label?: string;
}

type Row = Omit<AssetType, 'type'>;

const record = (path: string, shown?: AssetType['shown'], packaged = true): Row => ({
  path,
  shown,
  packaged,
  method: 'add',
  field: null,
});
const setting = (path: string, field: string | null, own: Partial<Row> = {}): Row => ({
  path,
  field,
  packaged: false,
  method: field ? 'update' : 'set',
  ...own,
});

const theme = 'theme/theme';
const profile = 'profileSettings/profileSettings';
const { pages, segments, notebooks, sequences, bookables, forms, subscribables, products, ...newer } = features;

/** The rows of these kinds. Typed without their names, so that `AssetName` has only those written out below. */
const kept = (...kinds: CollectionKind[]): object =>
  Object.fromEntries(kinds.map(({ path, asset, installedHere }) => [asset, record(path, installedHere ? 'here' : 'everywhere')]));

/** Everything that the library knows, by its type. A whole app is packaged in this order. */
const rows = {
  ...kept(pages.collections, pages.items),
  page: record('pages'),
  webhooks: record(webhooksPath),
  automations: record(autoprocessorsPath),
  interactors: record('interactorConfigs'),
  engagers: record('engagers'),
  relators: record('relators'),
  ...kept(segments.items, segments.collections, ...kindsOf(notebooks)),
  shipping_method: record(shippingMethodsPath),
  ...kept(...kindsOf(sequences), bookables.items, ...kindsOf(forms), ...kindsOf(subscribables), products.items),
  product_option: record(productOptionsPath),
  ...kept(products.collections, bookables.collections, ...Object.values(newer).flatMap(kindsOf)),
  build_configs: record('buildConfigs'),

  header: setting(theme, 'toolbars', { packaged: true, label: 'Header' }),
  features_menu: setting(theme, 'pages', { packaged: true, label: 'LH menu', appends: true }),
  utilities_menu: setting(theme, 'utilities', { packaged: true, label: 'RH menu', appends: true }),
  tabs: setting(theme, 'tabs', { packaged: true, label: 'Tabs' }),
  homepages: setting(theme, 'homepages', { packaged: true, label: 'Homepages' }),
  appstoreScreenshots: setting(theme, 'appstoreScreenshots', { packaged: true, label: 'Appstore screenshots' }),
  discount_codes: setting(checkoutSettingsPath, 'discountCodes', { packaged: true, label: 'Discount codes', appends: true }),

  product_collection: record(products.collections.path, undefined, false),
  buildConfigs: record('buildConfigs', undefined, false),
  media: record('media', undefined, false),
  notification_program: record('', 'everywhere', false),
  checkout_settings: setting(checkoutSettingsPath, null),
  profile_config: setting(profile, null),
  profile_links: setting(profile, 'customPages', { appends: true }),
  // Of a page that exists
  content_items: setting('content/{id}', 'content', { appends: true }),
  content_ctas: setting('content/{id}', 'ctas', { appends: true }),
};

export type AssetName = keyof typeof rows;

export const assetTypes: readonly AssetType[] = Object.entries<Row>(rows).map(([type, row]) => ({ type, ...row }));

export function assetType(type: AssetName): AssetType;
export function assetType(type: string | null | undefined): AssetType | undefined;
export function assetType(type: string | null | undefined) {
  return assetTypes.find((one) => one.type === type);
}

/** The type under which an editor offers a record of this kind. */
export const offeredType = ({ asset, offeredAs = asset, path }: CollectionKind): AssetType => ({ type: offeredAs, ...record(path) });

const packaged = assetTypes.filter((one) => one.packaged);
export const packagedRecords = packaged.filter(({ method }) => method === 'add');
export const packagedSettings = packaged.filter(({ method }) => method !== 'add');
export const themeLists = packagedSettings.filter(({ path }) => path === theme);
