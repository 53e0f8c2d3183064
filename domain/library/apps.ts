/** Apps that share a library: which of its records come from whom. */

import { autoprocessorsPath } from '../automations.ts';
import type { Data } from '../documents.ts';
import { isMap } from '../encoding.ts';
import { webhooksPath } from '../webhooks.ts';
import { type PlatformAssetRecord, type PlatformPackageRecord, newAsset, newMergeField, newPackage, withoutPassword } from './assets.ts';
import { assetTypes } from './asset-types.ts';
import { becomesOne, targetOf } from './installing.ts';

/** The ids of apps of other installations begin with it. Those of people can't. */
export const appMark = 'app-';

export const isOtherApp = (id: unknown): id is string => typeof id === 'string' && id.startsWith(appMark);

/** `users/{appId}` in the maker's database has what staff's apps have to know of the library. */
export interface LibraryPlace {
  /** Under which id another installation knows this app, whose library it uses. Null while it uses its own. */
  libraryApp?: string | null;
  /** How many apps of other installations use the library here. */
  libraryGuests?: number;
}

export const hasOtherApps = ({ libraryApp, libraryGuests }: LibraryPlace) => !!libraryApp || !!libraryGuests;

/** Whether it was offered by the app with this place. What names no app comes from where the library is. */
export const isOwnOffer = ({ appOriginId }: Pick<PlatformAssetRecord, 'appOriginId'>, { libraryApp }: LibraryPlace) =>
  libraryApp ? appOriginId === libraryApp : !isOtherApp(appOriginId);

const built = new Set(assetTypes.map(({ path }) => path.split('/')[0]!));

/** Apps share what staff build. Any other record could send news to all members as soon as it is there, or be somebody's booking. */
export const isBuilt = (asset: Pick<PlatformAssetRecord, 'firestorePath' | 'assetId'>) => built.has(targetOf(asset).split('/')[0]!);

/** What does something by itself once it is installed, as staff know it. Null for everything else. */
export function actsByItself(
  asset: Pick<PlatformAssetRecord, 'firestorePath' | 'assetId' | 'setValue' | 'asset' | 'mergeFields'>,
): string | null {
  if (becomesOne(webhooksPath, asset)) return 'webhook';
  if (becomesOne(autoprocessorsPath, asset)) return 'automation';
  return hasScript({ [asset.setValue ?? '']: asset.asset }) || hasScript(asset.mergeFields) ? 'scripts of' : null;
}

/** In a list of scripts, or in markup. */
function hasScript(value: unknown): boolean {
  if (typeof value === 'string') return runs(value);
  if (Array.isArray(value)) return value.some(hasScript);
  return isMap(value) && Object.entries(value).some(([key, held]) => (key === 'scripts' && held?.length > 0) || hasScript(held));
}

/** Browsers take whatever stands between the attributes, and an address with breaks in it or with numbers for its letters. */
function runs(text: string): boolean {
  const isMarkup = /<[a-z]/i.test(text);
  if (isMarkup && /<script|[\s"'/](on[a-z]+|srcdoc)\s*=/i.test(text)) return true;
  const address = text
    .replace(/&#(?:x([\da-f]+)|(\d+));?/gi, (_, hex, number) => String.fromCharCode(hex ? parseInt(hex, 16) : Number(number)))
    .replace(/&(tab|newline);|[\s\p{Cc}]/giu, '')
    .replace(/&colon;/gi, ':');
  return isMarkup ? /[="';]javascript:/i.test(address) : /^javascript:/i.test(address);
}

/** Nobody sends the names of members to another business by installing its webhook, nor lets it in by its password. */
export function withoutAddress<A extends Pick<PlatformAssetRecord, 'firestorePath' | 'assetId' | 'asset'>>(offered: A): A {
  if (!becomesOne(webhooksPath, offered) || !isMap(offered.asset)) return offered;
  const { url: _, ...asset } = withoutPassword(offered.asset);
  return { ...offered, asset };
}

/** The same fields as the usual record has, with its values where the given one has none of their kind. */
function alike<T extends object>(given: Data, usual: T): T {
  const fits = (value: unknown, one: unknown) => {
    if (Array.isArray(one)) return Array.isArray(value);
    if (one instanceof Date) return value instanceof Date;
    return value === null || typeof value === typeof (one ?? '');
  };
  return Object.fromEntries(Object.entries(usual).map(([key, one]) => [key, fits(given[key], one) ? given[key] : one])) as T;
}

const texts = (values: readonly unknown[]) => values.filter((value) => typeof value === 'string');

/**
 * What another app writes into the library, as all others can read it: their pages show everything at once, and one odd record would close
 * them to everybody. Nor does it bring answers to what is asked at its installation.
 */
export const readable = {
  assets(given: Data, now: Date): Partial<PlatformAssetRecord> {
    const { id: _, appOriginId: _origin, asset: _asset, ...usual } = newAsset(now);
    const made = alike(given, usual);
    return {
      ...made,
      mergeFields: made.mergeFields.filter(isMap).map((field) => ({ ...alike(field, newMergeField()), value: null })),
      mutualAssetSkipIds: texts(made.mutualAssetSkipIds),
      bookableConfigs: made.bookableConfigs?.filter(isMap),
      ...{ skip: false, installed: false, installFailed: false, subscribableConfig: null },
    };
  },
  packages(given: Data): Partial<PlatformPackageRecord> {
    const { id: _, appOriginId: _origin, ...usual } = newPackage();
    const made = alike(given, usual);
    return { ...made, ids: texts(made.ids), assets: [] };
  },
};
