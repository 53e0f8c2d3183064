/** Apps that share a library: which of its records come from whom. */

import type { PlatformAssetRecord } from './assets.ts';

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
