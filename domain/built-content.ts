import type { Data } from './documents.ts';
import { webhooksPath } from './webhooks.ts';

/** Everything that staff build, and what each item is called in the library of assets. Items are installed in this order. */
export const builtCollections: readonly (readonly [path: string, assetType: string])[] = [
  ['contentContainers', 'content_container'],
  ['content', 'content'],
  ['pages', 'page'],
  [webhooksPath, 'webhooks'],
  ['autoprocessors', 'automations'],
  ['interactorConfigs', 'interactors'],
  ['engagers', 'engagers'],
  ['relators', 'relators'],
  ['groups/groups/groups', 'user_group'],
  ['groups/groups/collections', 'user_group_collection'],
  ['noteCollectionGroups', 'note_collection_group'],
  ['noteCollections/noteCollections/noteCollections', 'note_collection'],
  ['shipping/shipping/shippingMethods', 'shipping_method'],
  ['sequenceGroups', 'sequence_group'],
  ['sequences', 'sequence'],
  ['bookables/bookables/bookables', 'bookable'],
  ['formCollections', 'form_collection'],
  ['forms/forms/forms', 'form'],
  ['subscribableGroups', 'subscribable_group'],
  ['subscribables/subscribables/subscribables', 'subscribable'],
  ['products', 'product'],
  ['productOptions/productOptions/productOptions', 'product_option'],
  ['collections/collections/collections', 'collection'],
  ['bookableGroups/bookableGroups/bookableGroups', 'bookable_group'],
  ['rewardProgramGroups', 'reward_program_group'],
  ['rewardPrograms/rewardPrograms/programs', 'reward_program'],
  ['buildConfigs', 'build_configs'],
];

export const assetTypeOf = (path: string) => builtCollections.find(([built]) => built === path)![1];

/** A reset also empties what older apps kept above the catalogue of groups. */
export const resetCollections = [...builtCollections, ['groups', 'user_group'] as const];

/** Lists that are part of a settings document: a reset empties them, and each is an asset as a whole. */
export interface BuiltList {
  document: 'theme/theme' | 'checkoutSettings/checkoutSettings';
  field: string;
  assetType: string;
  /** What staff are told while it is saved. */
  label: string;
}

const themeList = (field: string, assetType: string, label: string): BuiltList => ({ document: 'theme/theme', field, assetType, label });

export const themeLists: readonly BuiltList[] = [
  themeList('toolbars', 'header', 'header'),
  themeList('pages', 'features_menu', 'lh menu'),
  themeList('utilities', 'utilities_menu', 'rh menu'),
  themeList('tabs', 'tabs', 'tabs'),
  themeList('homepages', 'homepages', 'homepages'),
  themeList('appstoreScreenshots', 'appstoreScreenshots', 'appstore sreenshots'),
];

export const discountCodesList: BuiltList = {
  document: 'checkoutSettings/checkoutSettings',
  field: 'discountCodes',
  assetType: 'discount_codes',
  label: 'discount codes',
};

/** How far the set-up wizard has come; a reset starts it again. */
export const wizardFlags = [
  ...['wizardIntro', 'wizardTheme', 'wizardLogo', 'wizardLocation', 'wizardOpening', 'wizardStripe', 'wizardBase', 'wizardLessons'],
  ...['wizardAppLink', 'wizardEnableNotifications', 'wizardPasswordReset', 'wizardSubmitBuild'],
];

/** How it is installed: a document is added; a list goes behind what its field holds, or takes its place. */
export type AssetMethod = 'add' | 'update' | 'set';

/** An asset of the library: a document to add, or a list to put into a field of one. */
export interface PlatformAssetRecord extends Data {
  name: string;
  description: string | null;
  type: string;
  firestorePath: string;
  method: AssetMethod;
  setValue: string | null;
  asset: unknown;
  assetId: string | null;
  /** Installed with a package, but not listed in it. */
  invisibleInPackage: boolean;
}

/** Between this business and those whom it calls. */
const withoutPassword = ({ password: _, ...rest }: Data): Data => rest;

export const documentAsset = (path: string, type: string, document: Data, image: string | null, now: Date): PlatformAssetRecord => ({
  ...newAsset(type, image, now),
  firestorePath: path,
  method: 'add',
  setValue: null,
  asset: path === webhooksPath ? withoutPassword(document) : document,
  assetId: document.id,
  invisibleInPackage: type !== 'bookable' && type !== 'subscribable',
});

export const listAsset = (
  { document, field, assetType }: BuiltList,
  list: unknown[],
  image: string | null,
  now: Date,
): PlatformAssetRecord => ({
  ...newAsset(assetType, image, now),
  firestorePath: document,
  method: 'update',
  setValue: field,
  asset: list,
  assetId: null,
  invisibleInPackage: true,
});

const newAsset = (type: string, image: string | null, now: Date) => ({
  name: type.replace('_', ' '),
  description: null,
  type,
  image,
  latestUpdate: now,
  id: null,
  appOriginId: null,
  price: 0,
  rating: 0,
  allowMultiplesUpTo: 0,
  mergeFields: [],
  customPageMerges: [],
  bookableConfigs: [],
  subscribableConfig: null,
  mutualAssetSkipIds: [],
  skip: false,
  installed: false,
  installFailed: false,
  duplicate: false,
});

/** The theme's lists go in first, the last one before the others; discount codes go in last. */
export const newPackage = (assets: { themeLists: string[]; documents: string[]; discountCodes: string[] }) => ({
  ids: [...assets.themeLists.toReversed(), ...assets.documents, ...assets.discountCodes],
  assets: [],
  name: 'New Package',
  industry: null,
  id: null,
  appOriginId: null,
  description: null,
  image: null,
  type: null,
  rating: 0,
  index: 999,
});
