/** Apps that share a library: which of its records come from whom. */

import { autoprocessorsPath } from '../automations.ts';
import { isMap } from '../encoding.ts';
import { webhooksPath } from '../webhooks.ts';
import { type PlatformAssetRecord, withoutPassword } from './assets.ts';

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

/** What does something by itself once it is installed, as staff know it. Null for everything else. */
export function actsByItself({ firestorePath, asset }: Pick<PlatformAssetRecord, 'firestorePath' | 'asset'>): string | null {
  if (firestorePath === webhooksPath) return 'webhook';
  if (firestorePath === autoprocessorsPath) return 'automation';
  return hasScript(asset) ? 'scripts of' : null;
}

/** In a list of scripts, or in markup. */
function hasScript(value: unknown): boolean {
  if (typeof value === 'string') return /<script|<[^>]*\son\w+\s*=|(^|["'])\s*javascript:/i.test(value);
  if (Array.isArray(value)) return value.some(hasScript);
  return isMap(value) && Object.entries(value).some(([key, held]) => (key === 'scripts' && held?.length > 0) || hasScript(held));
}

/** Nobody sends the names of members to another business by installing its webhook, nor lets it in by its password. */
export function withoutAddress<A extends Pick<PlatformAssetRecord, 'firestorePath' | 'asset'>>(offered: A): A {
  if (offered.firestorePath !== webhooksPath || !isMap(offered.asset)) return offered;
  const { url: _, ...asset } = withoutPassword(offered.asset);
  return { ...offered, asset };
}
