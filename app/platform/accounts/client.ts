import { newId } from '#domain/documents';
import type { AboutNewcomer, Account, Accounts } from './accounts.ts';

interface AccountsOptions {
  /** Where the backend answers, without a slash at its end. */
  baseUrl: string;
  /** What outlives the page, and is shared by all its tabs. */
  storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
  /** Reports "storage" events when another tab has changed the storage. The browser's window does. */
  tabs?: Pick<EventTarget, 'addEventListener'>;
}

/** What a device knows of its session. */
interface Session {
  account: Account;
  /** Renews the token, until the session ends. */
  secret: string;
  token: string;
  /** When the token runs out, by this device's clock. */
  expires: number;
}

interface Answer {
  account: Account;
  secret: string;
  token: string;
  minutes: number;
  /** By which the backend knows this device at the next sign-in to this account. */
  device?: string;
}

const key = 'account';
const devicesKey = 'accountDevices';
/** Names a sign-up until it is answered, so that the next try gets the account that it has made. */
const attemptKey = 'accountAttempt';
const mostDevices = 10;
/** Tokens are renewed this long before they expire. */
const margin = 5 * 60_000;

/** The backend couldn't be reached. The account may still be fine. */
class Unreachable extends Error {
  constructor() {
    super("The business can't be reached. Please check your connection and try again.");
  }
}

class Refused extends Error {
  readonly sessionEnded: boolean;
  constructor(body: { message: string; sessionEnded?: boolean }) {
    super(body.message);
    this.sessionEnded = body.sessionEnded === true;
  }
}

export function createAccounts(options: AccountsOptions): Accounts {
  return new AccountsClient(options);
}

class AccountsClient implements Accounts {
  private readonly options: AccountsOptions;
  private readonly followers = new Set<(account: Account | null) => void>();
  private session: Session | null;
  private renewing: Promise<void> | null = null;

  constructor(options: AccountsOptions) {
    this.options = options;
    this.session = this.stored();
    const tabs = options.tabs ?? (typeof window === 'undefined' ? null : window);
    tabs?.addEventListener('storage', (event) => {
      const changed = (event as StorageEvent).key;
      if (changed === key || changed === null) this.take(this.stored());
    });
    // A link in a mail may have changed the account, or another device may have ended the session.
    if (this.session) this.renew().catch(() => {});
  }

  get current(): Account | null {
    return this.session?.account ?? null;
  }

  follow(next: (account: Account | null) => void) {
    const follower = (account: Account | null) => next(account);
    this.followers.add(follower);
    queueMicrotask(() => {
      if (this.followers.has(follower)) follower(this.current);
    });
    return () => void this.followers.delete(follower);
  }

  ready = () => Promise.resolve(this.current);

  async create(email: string, password: string, about: AboutNewcomer = {}) {
    const { storage } = this.options;
    const attempt = storage.getItem(attemptKey) ?? newId();
    storage.setItem(attemptKey, attempt);
    const account = await this.enter('create', email, password, { attempt, about });
    storage.removeItem(attemptKey);
    return account;
  }

  signIn = (email: string, password: string) => this.enter('sign-in', email, password);

  async signOut(pushTokens: readonly string[] = []) {
    const session = this.session;
    if (!session) return;
    this.keep(null);
    // The session is deleted here even if the backend can't be reached.
    await this.post('sign-out', { secret: session.secret, pushTokens }).catch(() => {});
  }

  async sendPasswordReset(email: string) {
    await this.post('send-password', { email, devices: this.devices });
  }

  async sendVerification() {
    const token = await this.token();
    if (!token) throw new Error('Please sign in first.');
    await this.post('send-address', {}, token);
  }

  async reload() {
    if (this.session) await this.renew();
    return this.current;
  }

  async token() {
    if (!this.session) return null;
    if (this.session.expires - margin < Date.now()) {
      try {
        await this.renew();
      } catch (error) {
        if (!this.session || this.session.expires < Date.now()) throw error;
      }
    }
    return this.session?.token ?? null;
  }

  private async enter(path: string, email: string, password: string, more?: { attempt: string; about: AboutNewcomer }) {
    const { devices } = this;
    const { minutes, device, ...answer } = await this.post<Answer>(path, { email, password, devices, ...more });
    const known = [device, ...devices.split(' ')].filter(Boolean);
    this.options.storage.setItem(devicesKey, [...new Set(known)].slice(0, mostDevices).join(' '));
    this.keep({ ...answer, expires: expiry(minutes) });
    return answer.account;
  }

  private get devices() {
    return this.options.storage.getItem(devicesKey) ?? '';
  }

  /** Single flight: simultaneous requests share one renewal. */
  private renew(): Promise<void> {
    return (this.renewing ??= this.askForToken().finally(() => (this.renewing = null)));
  }

  private async askForToken() {
    const { secret, token: last } = this.session!;
    const isSame = () => this.session?.secret === secret;
    try {
      // The last token, also an expired one, tells whose turn it is: somebody on the same network may keep all guests waiting
      const { account, token, minutes } = await this.post<Answer>('renew', { secret }, last);
      if (isSame()) this.keep({ account, secret, token, expires: expiry(minutes) });
    } catch (error) {
      if (!(error instanceof Refused && error.sessionEnded)) throw error;
      if (isSame()) this.keep(null);
    }
  }

  private keep(session: Session | null) {
    if (session) this.options.storage.setItem(key, JSON.stringify(session));
    else this.options.storage.removeItem(key);
    this.take(session);
  }

  private take(session: Session | null) {
    const before = JSON.stringify(this.current);
    this.session = session;
    if (JSON.stringify(this.current) === before) return;
    for (const follower of this.followers) follower(this.current);
  }

  private stored(): Session | null {
    try {
      return JSON.parse(this.options.storage.getItem(key) ?? 'null') as Session | null;
    } catch {
      return null;
    }
  }

  private async post<T>(path: string, body: object, token?: string): Promise<T> {
    let response: Response;
    let answer: T & { message: string };
    try {
      response = await fetch(`${this.options.baseUrl}/accounts/${path}`, {
        method: 'POST',
        headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
        body: JSON.stringify(body),
        signal: AbortSignal.timeout(20_000),
        // `keepalive` lets the request finish during the reload that follows.
        keepalive: true,
      });
      answer = (await response.json()) as T & { message: string };
    } catch {
      throw new Unreachable();
    }
    if (response.ok) return answer;
    throw answer.message ? new Refused(answer) : new Unreachable();
  }
}

const expiry = (minutes: number) => Date.now() + minutes * 60_000;
