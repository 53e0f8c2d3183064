import { isIP } from 'node:net';
import { isInside } from './own-network.ts';

/** Settings from environment variables. Each has a working default. */
export interface Settings {
  port: number;
  /** The address to listen on. Without it, a trial listens to this machine, a business with a public address to everybody. */
  host: string | null;
  /** Where everything is kept; null keeps it in memory, for tests. */
  dataDir: string | null;
  /** The built app. */
  appDir: string;
  /** The address that the outside world uses, once there is one. Without it the business runs as a trial on this machine. */
  publicUrl: string | null;
  /** The address of the app under `npm run dev`, which serves it in place of the backend. */
  devUrl: string | null;
  /** Addresses or ranges of the web servers in front. Only they are believed when they say whom they speak for. */
  trustedProxies: readonly string[];
  /** Pretend card payments also on a business that has a public address. */
  localCards: boolean;
  /** Let webhooks call addresses in the business's own network. */
  privateWebhooks: boolean;
  /** A mail server, as "smtp://name:password@mail.example.com:587", for a business without a mail service of its own. */
  smtpUrl: string | null;
  /** Whom those mails come from; without it, from the owner. */
  mailFrom: string | null;
  /** Where the questions go that staff ask the maker in the app. Without it they are only in the chat. */
  supportEmail: string | null;
  /** Of the first account, and the sender and contact of messages that have no other. */
  ownerEmail: string;
  ownerPassword: string | null;
  appName: string;
  /** Under which the phone systems know the app. */
  appId: string;
  /** Files with the keys of the phone systems' push services. */
  androidPushKey: string | null;
  iosPushKey: string | null;
  /** Under which the stores have the app, once they do: a number, and a name as "com.example.app". */
  iosStoreId: string | null;
  androidStoreId: string | null;
  /** This app's id in the maker's database. */
  tuvoId: string;
  /** Another installation of this project, whose library staff use in place of the one here: under which id it knows this app, by which token. */
  library: { url: string; app: string; token: string } | null;
  /** Map tiles, as "https://tiles.example.com/{z}/{x}/{y}.png"; without them the app draws its own map. */
  mapTiles: string | null;
  /** Whom the map names as the source of its tiles. */
  mapCredit: string;
  /** Base address of a map search with "/search" and "/reverse"; without one the app knows towns, but no streets. */
  mapSearch: string | null;
  /** The site in which staff see a preview of the app, and which may sign them in. */
  accountSite: string | null;
  /** Two addresses of the app, where it has a second one: a browser keeps a sign-in for each. */
  hostingUrls: readonly string[];
  /** How many bytes of files a member may keep, and as many of records. */
  memberStorage: number;
  /** Whose files may be larger than everybody else's. */
  uploadLimitExemptEmails: readonly string[];
}

/** The owner, unless somebody is named. */
export const exampleOwner = 'owner@example.com';

/** Why a business can't start, in one line that says what to do. */
export class StartError extends Error {}

/** Encrypted, or within the own network. */
const isPrivateLine = ({ protocol, hostname }: URL) => {
  const host = hostname.replace(/^\[|\]$/g, '');
  return protocol === 'https:' || (isIP(host) ? isInside(host) : !host.includes('.'));
};

export function readSettings(env: NodeJS.ProcessEnv = process.env): Settings {
  const port = Number(env['PORT'] || 4600);
  if (!(Number.isInteger(port) && port >= 0 && port < 65536)) throw new StartError('PORT has to be a whole number up to 65535.');
  // Check now: a wrong address would only show later, in broken links and missing mails.
  const address = (name: string, kind: RegExp, example: string) => {
    const text = env[name] || null;
    if (text === null || (kind.test(text) && URL.canParse(text))) return text;
    const inPassword =
      name === 'SMTP_URL' ? `. In a password, "/" is written as %2F, "#" as %23, "?" as %3F, "@" as %40 and "%" as %25` : '';
    throw new StartError(`${name} has to be a whole address, as ${example}${inPassword}`);
  };
  const list = (name: string, otherwise = '') => (env[name] || otherwise).split(/[,\s]+/).filter(Boolean);
  const trustedProxies = list('TRUSTED_PROXIES', '127.0.0.1, ::1');
  if (!trustedProxies.every(isRange)) throw new StartError('TRUSTED_PROXIES has to name addresses or ranges, as 10.0.0.2 or 172.16.0.0/12');
  const memberStorage = Number(env['MEMBER_STORAGE'] || 500);
  if (!(memberStorage > 0)) throw new StartError('MEMBER_STORAGE has to be a number of megabytes, as 500');
  const publicUrl = address('PUBLIC_URL', /^https?:/, 'https://app.example.com')?.replace(/\/+$/, '') ?? null;
  if (publicUrl && /[^:/]\/|[?#]/.test(publicUrl))
    throw new StartError(`PUBLIC_URL can't have a path: the app needs an address of its own, as https://app.example.com`);
  const libraryUrl = address('LIBRARY_URL', /^https?:/, 'https://library.example.com')?.replace(/\/+$/, '') ?? null;
  if (libraryUrl && !isPrivateLine(new URL(libraryUrl)))
    throw new StartError('LIBRARY_URL has to begin with https://, or others could read the key on its way.');
  const libraryKey = env['LIBRARY_KEY']?.trim() || null;
  if (!libraryUrl !== !libraryKey) throw new StartError('LIBRARY_URL and LIBRARY_KEY belong together: set both, or none.');
  const [, app, token] = /^([^.]+)\.([\w-]+(?:\.[\w-]+){2})$/.exec(libraryKey ?? '') ?? [];
  if (libraryKey && !(app && token)) throw new StartError('LIBRARY_KEY has to be the whole key that "npm run library" has printed there.');
  return {
    port,
    host: env['HOST'] || null,
    dataDir: env['DATA_DIR'] || 'data',
    appDir: env['APP_DIR'] || 'dist/app',
    publicUrl,
    devUrl: env['DEV_URL'] || null,
    trustedProxies,
    localCards: env['CARDS'] === 'local',
    privateWebhooks: env['PRIVATE_WEBHOOKS'] === 'yes',
    smtpUrl: address('SMTP_URL', /^smtps?:/, 'smtp://name:password@mail.example.com:587'),
    mailFrom: env['MAIL_FROM'] || null,
    supportEmail: env['SUPPORT_EMAIL'] || null,
    ownerEmail: env['OWNER_EMAIL'] || exampleOwner,
    ownerPassword: env['OWNER_PASSWORD'] || null,
    appName: env['APP_NAME'] || 'Studio',
    appId: env['APP_ID'] || 'app.member.studio',
    androidPushKey: env['ANDROID_PUSH_KEY'] || null,
    iosPushKey: env['IOS_PUSH_KEY'] || null,
    iosStoreId: env['IOS_STORE_ID'] || null,
    androidStoreId: env['ANDROID_STORE_ID'] || null,
    tuvoId: env['TUVO_ID'] || 'app000000000000000000000000a',
    library: libraryUrl && app && token ? { url: libraryUrl, app, token } : null,
    mapTiles: env['MAP_TILES'] || null,
    mapCredit: env['MAP_CREDIT'] || '',
    mapSearch: env['MAP_SEARCH']?.replace(/\/+$/, '') || null,
    accountSite: address('ACCOUNT_SITE', /^https?:/, 'https://account.example.com')?.replace(/\/+$/, '') ?? null,
    hostingUrls: list('HOSTING_URLS'),
    memberStorage: memberStorage * 1_000_000,
    uploadLimitExemptEmails: list('UPLOAD_LIMIT_EXEMPT_EMAILS'),
  };
}

function isRange(text: string): boolean {
  const [address = '', bits = '1', ...more] = text.split('/');
  const kind = isIP(address);
  return kind > 0 && more.length === 0 && /^[1-9]\d*$/.test(bits) && Number(bits) <= (kind === 4 ? 32 : 128);
}
