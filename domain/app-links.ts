/** Short links. `links/{id}` in the maker's database: a short address that opens the app on any device. */
export interface AppLinkRecord {
  /** Stored as null: the document's own id counts. */
  id: string | null;
  mode: 'indexredirect';
  /** What the short address ends with. No two links of any app have the same. */
  linkId: string | null;
  /** Whose link it is, as the maker knows the app. */
  uid: string;
  appName: string | null;
  /** Stands on the page behind the link. */
  description: string | null;
  appIcon: string | null;
  appId: string | null;
  appstoreId: string | null;
  date: Date | null;
  firebaseProject: string | null;
  links: never[];
}

export const appLinksPath = 'links';

/** The backend's answer when a short link is taken. No need to check before adding one. */
export const linkTaken = 'Your proposed link is already taken. Please try another.';

export const newAppLink = (uid: string, own: Partial<AppLinkRecord> = {}): AppLinkRecord => ({
  id: null,
  mode: 'indexredirect',
  linkId: null,
  uid,
  appName: null,
  description: null,
  appIcon: null,
  appId: null,
  appstoreId: null,
  date: null,
  firebaseProject: null,
  links: [],
  ...own,
});

/** The short link itself, with special characters escaped. */
export const appLinkAddress = (server: string, linkId: string | null) =>
  `${server}/go/${(linkId ?? '').replace(/[\s%?#\\]|\/$/g, encodeURIComponent)}`;

/** `users/{appId}/config/display` of the maker's database has it as its `config`: what the stores know of the app. */
export interface AppDisplayConfig {
  appName: string | null;
  appstoreId: string | null;
  appId: string | null;
}

export const displayPath = (appId: string) => `users/${appId}/config/display`;

/** Where the stores offer the app; null where it isn't in one. */
export const storeLinks = ({ appName, appstoreId, appId }: Partial<AppDisplayConfig> = {}) => ({
  appstoreLink: appstoreId ? `https://apps.apple.com/au/app/${encodeURIComponent(appName ?? '')}/id${appstoreId}?mt=8` : null,
  playstoreLink: appId ? `https://play.google.com/store/apps/details?id=${appId}` : null,
});
