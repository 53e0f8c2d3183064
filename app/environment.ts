/** Set by the build from the business's settings. */
declare const BUILD: Partial<Environment>;

interface Environment {
  production: boolean;
  appName: string;
  appId: string;
  /** This app's id in the maker's own database. */
  tuvoId: string;
  version: string;
  backendConfig: Record<'apiKey' | 'authDomain' | 'databaseURL' | 'projectId' | 'storageBucket' | 'messagingSenderId' | 'appId', string>;
  commitHash: string;
  functionsURL: string;
  /** Where the backend answers. The browser's own origin, unless the app runs on a phone. */
  backendURL: string;
  /** The two addresses of this app on the web. A browser keeps a sign-in for each, so that staff can be a member next door. */
  hostingURLs: readonly [string, string];
  /** The only site that may sign people in by a link, and that is told what its preview frame shows. */
  accountSite: string | null;
  /** Address pattern of map tiles; without one the app draws its own map. */
  mapTiles: string | null;
  /** Whom the map names as the source of its tiles. */
  mapCredit: string;
  /** Base address of a service that answers "/search" and "/reverse"; without one the app knows towns, but no streets. */
  mapSearch: string | null;
  /** Whose files may be larger than everybody else's. */
  uploadLimitExemptEmails: readonly string[];
  /** Shown for people who have no picture of their own. It is stored with them, so it names no host. */
  defaultProfileImage: string;
}

/** Inside a phone the app doesn't come from its backend. */
const onPhone = /^(capacitor|https?):\/\/localhost$/.test(location.origin);
const backendURL = (onPhone && BUILD.backendURL) || location.origin;

export const environment: Environment = {
  production: false,
  appName: 'Studio',
  appId: 'app.member.studio',
  tuvoId: 'app000000000000000000000000a',
  version: '0.0.0',
  backendConfig: {
    apiKey: '',
    authDomain: new URL(backendURL).host,
    databaseURL: '',
    projectId: 'studio',
    storageBucket: new URL(backendURL).host,
    messagingSenderId: '',
    appId: '',
  },
  commitHash: '',
  functionsURL: `${backendURL}/functions`,
  hostingURLs: [backendURL, neighbour(backendURL)],
  accountSite: null,
  mapTiles: null,
  mapCredit: '',
  mapSearch: null,
  uploadLimitExemptEmails: [],
  defaultProfileImage: 'assets/person.svg',
  ...BUILD,
  backendURL,
};

/** This machine has two names. */
function neighbour(address: string): string {
  const url = new URL(address);
  if (url.hostname === 'localhost') url.hostname = '127.0.0.1';
  else if (url.hostname === '127.0.0.1') url.hostname = 'localhost';
  return url.origin;
}
