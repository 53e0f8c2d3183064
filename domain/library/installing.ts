/** Installing an asset safely: what it may change in this business, and what stays. */

import { checkoutSettingsPath } from '../checkout.ts';
import type { Data } from '../documents.ts';
import { asRead } from '../records.ts';
import { isRole } from '../roles.ts';
import { copy, isMap, put, textOf } from '../encoding.ts';
import { webhooksPath } from '../webhooks.ts';
import { assetType } from './asset-types.ts';
import { type AssetMergeField, type PlatformAssetRecord, isAnswered, isClass, withoutPassword } from './assets.ts';

/** What became of an asset that was to be installed. */
export interface Installed {
  outcome: 'written' | 'skipped' | 'failed';
  /** Why it isn't there, in a sentence. */
  reason?: string;
  /** There was no connection, so nothing else would come through either. */
  offline?: boolean;
}

export type MergeValue = Pick<AssetMergeField, 'key' | 'value'>;

/** The record or setting that it becomes. */
export const targetOf = ({ firestorePath, assetId }: Pick<PlatformAssetRecord, 'firestorePath' | 'assetId'>) =>
  [firestorePath, assetId].filter((part) => part != null && part !== '').join('/');

/** Whether it becomes a record of this collection, however its address is divided between the two. */
export const becomesOne = (collection: string, asset: Pick<PlatformAssetRecord, 'firestorePath' | 'assetId'>) =>
  `${targetOf(asset)}/`.startsWith(`${collection}/`);

/** Bank and business details are never installed: payments would go to somebody else. */
const payee = ['abn', 'businessName', 'tradingName', 'staffContactEmail', 'bsb', 'accountNumber'];

type Judged = Pick<PlatformAssetRecord, 'firestorePath' | 'assetId' | 'asset'> & Partial<Pick<PlatformAssetRecord, 'method' | 'setValue'>>;

/** Security: an asset can't give anybody a role or replace a key. Says why it can't be installed, or null. */
export function refusal(asset: Judged): string | null {
  const { method = 'add', setValue } = asset;
  const target = targetOf(asset);
  const parts = target.split('/');
  if (parts.length % 2 || parts.some((part) => !part)) return 'It doesn’t say where it belongs.';
  if (parts[0] === 'users') return 'It would change somebody’s account.';
  // A webhook comes as a whole: what changes one could turn it to another address
  const isHook = becomesOne(webhooksPath, asset) && parts.length === webhooksPath.split('/').length + 1 && method === 'add';
  if (parts[0] === 'config' && !isHook) return 'It would replace a key.';
  if (target === checkoutSettingsPath && (setValue ? payee.includes(setValue) : method === 'add')) return 'It would change who is paid.';
  const grants = target.startsWith('groups/') && isRole(parts.at(-1));
  return grants || makesStaff({ [setValue ?? '']: asset.asset }) ? 'It would make somebody staff.' : null;
}

/** Fields that name the groups into which people are taken for what they do. */
const joining = /addToGroup|grouperUserGroupId/i;

const makesStaff = (value: unknown): boolean =>
  Array.isArray(value)
    ? value.some(makesStaff)
    : isMap(value) && Object.entries(value).some(([key, held]) => (joining.test(key) && [held].flat().some(isRole)) || makesStaff(held));

const keysOf = (key: string | null) => (key ? key.split('.') : []);

const valueAt = (data: unknown, key: string | null): unknown =>
  keysOf(key).reduce((held: unknown, part) => (isMap(held) && Object.hasOwn(held, part) ? held[part] : undefined), data);

/** Changes the data in place. Missing levels are made; without a value, the key goes. */
function putAt(data: Data, key: string | null, value: unknown) {
  const keys = keysOf(key);
  const last = keys.pop();
  if (last === undefined) return;
  let holder = data;
  for (const part of keys) {
    if (!Object.hasOwn(holder, part) || !isMap(holder[part])) put(holder, part, {});
    holder = holder[part];
  }
  if (value === undefined) delete holder[last];
  else put(holder, last, value);
}

/** With the answers of whoever installs it. What they left open stays as it was built. */
export function withMergeValues(data: unknown, values: readonly MergeValue[] | null | undefined): unknown {
  if (!isMap(data)) return data;
  const merged = copy(data);
  for (const answer of values ?? []) if (isAnswered(answer)) putAt(merged, answer.key, answer.value);
  return merged;
}

/** What a business has in place of another one's. */
export interface Here {
  /** The installer's own location. */
  location: string | null;
  locations: readonly string[];
}

const knownHere = (ids: unknown, { locations }: Here) => (Array.isArray(ids) ? ids.filter((id) => locations.includes(id)) : ids);

/** Removes locations of other businesses from a visibility rule. Otherwise nobody would see the record. */
function placed<T>(value: T, here: Here): T {
  if (Array.isArray(value)) return value.map((item) => placed(item, here)) as T;
  if (!isMap(value)) return value;
  const entries = Object.entries(value).map(([key, held]) => {
    if (key !== 'availableAt' || !Array.isArray(held)) return [key, placed(held, here)];
    const known = knownHere(held, here) as string[];
    return [key, held.length && !known.length ? [...here.locations] : known];
  });
  return Object.fromEntries(entries) as T;
}

/** Where a record of this kind shows once it is installed. */
function shownHere(type: string | null, data: Data, here: Here): Data {
  const shown = assetType(type)?.shown;
  if (!shown) return data;
  return { ...data, availableAt: shown === 'here' ? here.location : [] };
}

/** As it is stored by a business that hasn't had it. */
export function freshRecord(asset: PlatformAssetRecord, values: readonly MergeValue[] | null | undefined, here: Here): Data {
  const built = becomesOne(webhooksPath, asset) ? withoutPassword(asset.asset as Data) : asset.asset;
  const data = shownHere(asset.type, placed(withMergeValues(built, values) as Data, here), here);
  if (asset.type !== 'product') return data;
  // another business's stock doesn't count here
  const trackers = (data['inventoryTrackers'] ?? []).filter(({ location }: Data) => here.locations.includes(location));
  return { ...data, inventoryTrackers: trackers, currentlyUnavailable: knownHere(data['currentlyUnavailable'] ?? [], here) };
}

/** What the business has made of a record since it was installed. Nobody's classes, prices or stock go with a newer version. */
const ownOf = (asset: PlatformAssetRecord, existing: Data): readonly string[] => {
  // Who has booked a class would move along with it
  const place = 'availableAt' in existing ? ['availableAt'] : [];
  if (isClass(asset)) return [...place, 'recurringOptions.bookableItems', 'recurranceConfigs'];
  if (asset.type === 'subscribable') return [...place, 'amount', 'interval', 'stripeProductId', 'stripePlanId', 'plans'];
  if (asset.type === 'product') return [...place, 'inventoryTrackers', 'currentlyUnavailable'];
  // What comes from another app has no address: `withoutAddress`
  if (becomesOne(webhooksPath, asset)) return isMap(asset.asset) && 'url' in asset.asset ? ['password'] : ['password', 'url'];
  return place;
};

/** As it takes the place of the one that the business has. */
export function reinstalled(asset: PlatformAssetRecord, existing: Data, here: Here): Data {
  const data = shownHere(asset.type, placed(copy(asset.asset) as Data, here), here);
  for (const key of [...asset.mergeFields.map(({ key }) => key), ...ownOf(asset, existing)]) putAt(data, key, valueAt(existing, key));
  return data;
}

/** What an asset makes of a settings document: the fields that change, or all of it. Null where there is nothing to change. */
export function changedSettings(
  asset: PlatformAssetRecord,
  existing: Data,
  values: readonly MergeValue[] | null | undefined,
  here: Here,
): { whole: boolean; fields: Data } | null {
  const { method, setValue: field, type } = asset;
  const data = placed(method === 'set' ? withMergeValues(asset.asset, values) : asset.asset, here);
  if (!field) {
    if (method !== 'set' || !isMap(data)) return null;
    const own = targetOf(asset) === checkoutSettingsPath ? payee.filter((key) => key in existing) : [];
    return { whole: true, fields: { ...data, ...Object.fromEntries(own.map((key) => [key, existing[key]])) } };
  }
  const goesBehind = method === 'update' && assetType(type)?.appends;
  return { whole: false, fields: { [field]: goesBehind ? behind(existing[field] ?? [], (data as unknown[]) ?? [], type) : data } };
}

/**
 * An earlier try may have come through although its answer was lost, so what is all there already isn't added again. A discount code is never
 * there twice: it would still work after staff have removed it.
 */
function behind(list: readonly unknown[], more: readonly unknown[], type: string | null): unknown[] {
  const known = new Set(list.map(textOf));
  const lacking = more.filter((item) => !known.has(textOf(item)));
  return [...list, ...(type === 'discount_codes' || !lacking.length ? lacking : more)];
}

/** The free times of appointments are the backend's work. */
function asBuilt(record: Data): Data {
  const { bookableItems, ...options } = record['ongoingOptions'] ?? {};
  const items = bookableItems?.map(({ availableTimes: _, ...item }: Data) => item);
  return items ? { ...record, ongoingOptions: { ...options, bookableItems: items } } : record;
}

/** Whether something goes with it that staff have made of what is there. */
export function replacesOwn(asset: PlatformAssetRecord, existing: Data, here: Here): boolean {
  // Older records and assets lack what newer ones hold empty: that is nobody's change
  const read = (data: Data) => asRead(targetOf(asset), data);
  if (asset.method === 'add') {
    // Its place in a list comes from the backend
    const next = { index: existing['index'], ...reinstalled(asset, existing, here), id: asset.assetId };
    return textOf(asBuilt(read(next))) !== textOf(asBuilt(read(existing)));
  }
  return Object.entries(changedSettings(asset, existing, null, here)?.fields ?? {}).some(([field, value]) => {
    const own: unknown = existing[field];
    if (!Array.isArray(own)) return !!own && textOf(own) !== textOf(value ?? null);
    const next = Array.isArray(value) ? value.map(textOf) : [];
    return own.some((item) => !next.includes(textOf(item)));
  });
}
