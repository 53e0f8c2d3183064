/** Assets and packages of the library. */

import type { BookableRule } from '../bookables.ts';
import type { Data } from '../documents.ts';
import type { BillingInterval } from '../subscriptions.ts';
import { webhooksPath } from '../webhooks.ts';
import type { AssetMethod, AssetType } from './asset-types.ts';
import type { QuickFolderFile } from './quick-folders.ts';

/** A question that is asked when the asset is installed, for what differs between businesses. */
export interface AssetMergeField {
  /** The question. */
  name: string | null;
  description: string | null;
  mandatory: boolean;
  /** Where the answer goes in the asset, as "address.city". */
  key: string | null;
  type: 'string' | 'number' | 'boolean' | 'image' | 'select_radio' | 'select_checkbox' | 'date' | null;
  /** Empty in the library. */
  value: unknown;
  options: { name: string; description: string; value: string }[];
}

export const newMergeField = (): AssetMergeField => ({
  name: null,
  description: null,
  mandatory: false,
  key: null,
  type: null,
  value: null,
  options: [],
});

export interface SubscribableAssetConfig {
  interval: BillingInterval;
  price: number;
}

/** `users/{agent}/assets/{id}` in the maker's database: something that was built in one app, to be installed in others. */
export interface PlatformAssetRecord {
  /** Where it is in the library. */
  id: string | null;
  name: string | null;
  description: string | null;
  /** The app that it comes from. */
  appOriginId: string | null;
  type: string | null;
  firestorePath: string | null;
  method: AssetMethod | null;
  setValue: string | null;
  asset: unknown;
  /** Under which id it is installed, so that it stays the same record in every app. */
  assetId: string | null;
  mergeFields: AssetMergeField[];
  /** It stands for a folder of files, which whoever installs it picks. */
  quickProduct?: boolean;
  quickProductConfig?: QuickFolderFile[];
  quickContent?: boolean;
  quickContentConfig?: QuickFolderFile[];
  latestUpdate: Date;
  image: string | null;
  /** Installed with a package, but not asked about. */
  invisibleInPackage: boolean;
  /** Ids of assets that are skipped together with this one. */
  mutualAssetSkipIds: string[];
  /** How many copies may be installed at once. */
  allowMultiplesUpTo: number | null;
  // Only known while a package is installed; empty in the library
  skip: boolean;
  installed: boolean;
  installFailed: boolean;
  subscribableConfig: SubscribableAssetConfig | null;
  /** The weekly classes. Without a list, nobody has thought of them yet. */
  bookableConfigs?: BookableRule[] | null;
  // Stored for others; nothing here reads them
  price: number;
  rating: number;
  customPageMerges: never[];
  duplicate: boolean;
}

export const newAsset = (now: Date, own: Partial<PlatformAssetRecord> = {}): PlatformAssetRecord => ({
  id: null,
  name: null,
  description: null,
  appOriginId: null,
  type: null,
  firestorePath: null,
  method: null,
  setValue: null,
  asset: null,
  assetId: null,
  price: 0,
  mergeFields: [],
  customPageMerges: [],
  quickProduct: false,
  quickProductConfig: [],
  quickContent: false,
  quickContentConfig: [],
  latestUpdate: now,
  rating: 0,
  image: null,
  skip: false,
  installed: false,
  installFailed: false,
  duplicate: false,
  subscribableConfig: null,
  bookableConfigs: [],
  invisibleInPackage: false,
  mutualAssetSkipIds: [],
  allowMultiplesUpTo: 0,
  ...own,
});

/** Passwords of webhooks aren't shared: who knows that of an endpoint brings in data as staff do. */
export const withoutPassword = ({ password: _, ...rest }: Data): Data => rest;

/** What is kept of a record or a setting. */
export const builtAsset = ({ type, path, method, field }: AssetType, value: unknown) => ({
  type,
  firestorePath: path,
  method,
  setValue: field,
  asset: path === webhooksPath ? withoutPassword(value as Data) : value,
  assetId: method === 'add' ? ((value as Data)['id'] as string) : null,
});

/** The same as part of a whole app. Of most things there is nothing to ask whoever installs it. */
export const packagedAsset = (type: AssetType, value: unknown, image: string | null, now: Date) =>
  newAsset(now, {
    ...builtAsset(type, value),
    name: type.type.replace('_', ' '),
    image,
    invisibleInPackage: type.type !== 'bookable' && type.type !== 'subscribable',
  });

/** `users/{agent}/packages/{id}`: assets that make an app together. */
export interface PlatformPackageRecord {
  id: string | null;
  /** In the library, in the order in which they are installed. */
  ids: string[];
  /** Stored empty. */
  assets: PlatformAssetRecord[];
  name: string | null;
  /** The line of business, and after a blank the name of its icon. */
  industry: string | null;
  appOriginId: string | null;
  description: string | null;
  image: string | null;
  /** Stored for others; nothing here reads it. */
  rating: number;
  type: string | null;
  index: number;
  icon: string | null;
}

export const newPackage = (own: Partial<PlatformPackageRecord> = {}): PlatformPackageRecord => ({
  id: null,
  ids: [],
  assets: [],
  name: null,
  industry: null,
  appOriginId: null,
  description: null,
  rating: 0,
  image: null,
  type: null,
  index: 0,
  icon: null,
  ...own,
});

/** The theme's lists go in first, the last one before the others; discount codes go in last. */
export function wholeApp(assets: readonly { id: string; type: AssetType }[]): string[] {
  const [lists, records] = [true, false].map((isList) => assets.filter(({ type }) => (type.method !== 'add') === isList));
  const isTheme = ({ type }: { type: AssetType }) => type.path === 'theme/theme';
  return [...lists!.filter(isTheme).toReversed(), ...records!, ...lists!.filter((one) => !isTheme(one))].map(({ id }) => id);
}

export const industryName = (industry: string | null | undefined) => industry?.split(' ')[0] ?? '';
export const industryIcon = (industry: string | null | undefined) => industry?.split(' ')[1];

/** With its assets, as far as they are still in the library. */
export const resolved = (one: PlatformPackageRecord, library: readonly PlatformAssetRecord[]): PlatformPackageRecord => ({
  ...one,
  assets: one.ids.flatMap((id) => library.find((asset) => asset.id === id) ?? []),
});

export const isClass = ({ type, asset }: Pick<PlatformAssetRecord, 'type' | 'asset'>) =>
  type === 'bookable' && (asset as Data | null)?.['type'] === 'recurring';

/**
 * What somebody who installs it begins with. The classes of whoever built it are a start; where there are none, they have to
 * be thought of.
 */
export function toSetUp(asset: PlatformAssetRecord): PlatformAssetRecord {
  if (!isClass(asset) || asset.bookableConfigs?.length) return asset;
  const rules = (asset.asset as Data)['recurranceConfigs'] as BookableRule[] | undefined;
  return { ...asset, bookableConfigs: rules?.length ? structuredClone(rules) : null };
}

/** Whoever has a question before them, and leaves its switch off, says no. */
export const asAsked = (fields: readonly AssetMergeField[]): AssetMergeField[] =>
  fields.map((field) => (field.type === 'boolean' ? { ...field, value: !!field.value } : field));

/** What still has to be asked before it can be installed. */
export const isIncomplete = (asset: PlatformAssetRecord): boolean =>
  !asset.mergeFields.every(isAnswered) ||
  (asset.type === 'subscribable' && !asset.subscribableConfig?.price) ||
  (isClass(asset) && !asset.bookableConfigs) ||
  (asset.type === 'content' && !!asset.quickContent && !asset.quickContentConfig?.length) ||
  (asset.type === 'product' && !!asset.quickProduct && !asset.quickProductConfig?.length);

/** No and 0 are answers. */
export const isAnswered = ({ value }: Pick<AssetMergeField, 'value'>): boolean =>
  value != null && value !== '' && !Number.isNaN(value) && !(Array.isArray(value) && !value.length);

export const needSetUp = (assets: readonly PlatformAssetRecord[]) => assets.filter((asset) => !asset.skip && isIncomplete(asset));

/** With whom an asset is left out, as it says itself and as others say that name it. */
export function skipGroup({ id, mutualAssetSkipIds }: PlatformAssetRecord, library: readonly PlatformAssetRecord[]): string[] {
  const others = library.filter((other) => other.id !== id && other.mutualAssetSkipIds?.includes(id!));
  return [...new Set([...(mutualAssetSkipIds ?? []), ...others.flatMap((other) => other.mutualAssetSkipIds)])];
}

/**
 * Those that aren't installed: what was skipped, what still lacks something, and what goes with them. Copies of one asset are skipped
 * one by one, and take along nothing while another copy stays.
 */
export function leftOut(assets: readonly PlatformAssetRecord[]): Set<PlatformAssetRecord> {
  const groups: Set<string>[] = [];
  for (const { id, mutualAssetSkipIds: others } of assets) {
    if (id && others?.length && !groups.some((group) => group.has(id))) groups.push(new Set([...others, id]));
  }
  const out = new Set(assets.filter((asset) => asset.skip || isIncomplete(asset)));
  const isGone = (id: string) => assets.some((asset) => asset.id === id) && assets.every((asset) => asset.id !== id || out.has(asset));
  for (let before = -1; before !== out.size;) {
    before = out.size;
    for (const group of groups.filter((group) => [...group].some(isGone))) {
      for (const asset of assets) if (asset.id && group.has(asset.id)) out.add(asset);
    }
  }
  return out;
}
