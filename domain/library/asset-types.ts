import { checkoutSettingsPath } from '../checkout.ts';
import { autoprocessorsPath } from '../automations.ts';
import { features } from '../collections.ts';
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

const record = (type: string, path: string, shown?: AssetType['shown'], packaged = true): AssetType => ({
  ...{ type, path, shown, packaged },
  method: 'add',
  field: null,
});
const setting = (type: string, path: string, field: string | null, own: Partial<AssetType> = {}): AssetType => ({
  ...{ type, path, field, packaged: false },
  method: field ? 'update' : 'set',
  ...own,
});

const theme = 'theme/theme';
const profile = 'profileSettings/profileSettings';
const { bookables, counters, forms, notebooks, pages, products, segments, sequences, subscribables } = features;

/** Everything that the library knows. A whole app is packaged in this order. */
export const assetTypes: readonly AssetType[] = [
  record('content_container', pages.collections.path, 'everywhere'),
  record('content', pages.items.path, 'everywhere'),
  record('page', 'pages'),
  record('webhooks', webhooksPath),
  record('automations', autoprocessorsPath),
  record('interactors', 'interactorConfigs'),
  record('engagers', 'engagers'),
  record('relators', 'relators'),
  record('user_group', segments.items.path, 'everywhere'),
  record('user_group_collection', segments.collections.path, 'everywhere'),
  record('note_collection_group', notebooks.collections.path, 'everywhere'),
  record('note_collection', notebooks.items.path, 'everywhere'),
  record('shipping_method', shippingMethodsPath),
  record('sequence_group', sequences.collections.path, 'everywhere'),
  record('sequence', sequences.items.path, 'everywhere'),
  record('bookable', bookables.items.path, 'here'),
  record('form_collection', forms.collections.path, 'everywhere'),
  record('form', forms.items.path, 'everywhere'),
  record('subscribable_group', subscribables.collections.path, 'everywhere'),
  record('subscribable', subscribables.items.path, 'here'),
  record('product', products.items.path, 'everywhere'),
  record('product_option', productOptionsPath),
  record('collection', products.collections.path, 'everywhere'),
  record('bookable_group', bookables.collections.path, 'everywhere'),
  record('reward_program_group', counters.collections.path, 'everywhere'),
  record('reward_program', counters.items.path, 'everywhere'),
  record('build_configs', 'buildConfigs'),

  setting('header', theme, 'toolbars', { packaged: true, label: 'header' }),
  setting('features_menu', theme, 'pages', { packaged: true, label: 'lh menu', appends: true }),
  setting('utilities_menu', theme, 'utilities', { packaged: true, label: 'rh menu', appends: true }),
  setting('tabs', theme, 'tabs', { packaged: true, label: 'tabs' }),
  setting('homepages', theme, 'homepages', { packaged: true, label: 'homepages' }),
  setting('appstoreScreenshots', theme, 'appstoreScreenshots', { packaged: true, label: 'appstore sreenshots' }),
  setting('discount_codes', checkoutSettingsPath, 'discountCodes', { packaged: true, label: 'discount codes', appends: true }),

  record('product_collection', products.collections.path, undefined, false),
  record('buildConfigs', 'buildConfigs', undefined, false),
  record('media', 'media', undefined, false),
  record('notification_program', '', 'everywhere', false),
  setting('checkout_settings', checkoutSettingsPath, null),
  setting('profile_config', profile, null),
  setting('profile_links', profile, 'customPages', { appends: true }),
  // Of a page that exists
  setting('content_items', 'content/{id}', 'content', { appends: true }),
  setting('content_ctas', 'content/{id}', 'ctas', { appends: true }),
];

export const assetType = (type: string | null | undefined) => assetTypes.find((one) => one.type === type);

/** What editors call the records of this collection: a name of their own, where they have one. */
export const recordType = (path: string): AssetType => assetTypes.findLast((one) => one.method === 'add' && one.path === path)!;

const packaged = assetTypes.filter((one) => one.packaged);
export const packagedRecords = packaged.filter(({ method }) => method === 'add');
export const packagedSettings = packaged.filter(({ method }) => method !== 'add');
export const themeLists = packagedSettings.filter(({ path }) => path === theme);
