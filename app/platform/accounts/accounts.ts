/** The account that is signed in on this device. */
export interface Account {
  uid: string;
  email: string;
  emailVerified: boolean;
}

export type AboutNewcomer = Partial<Record<'firstName' | 'lastName' | 'phone' | 'activeLocation', string | null>>;

/** The hosted accounts. Every failure is an `Error` whose message is written for the person who reads it. */
export interface Accounts {
  /** The account now; undefined until the first answer after the start. */
  readonly current: Account | null | undefined;
  /** Reports the restored account or null first, then every change. */
  follow(next: (account: Account | null) => void): () => void;
  /** The first report. */
  ready(): Promise<Account | null>;
  /** Stores what somebody says `about` themselves together with the account, so that no lost connection comes in between. */
  create(email: string, password: string, about?: AboutNewcomer): Promise<Account>;
  signIn(email: string, password: string): Promise<Account>;
  /** `pushTokens` are those of this device, for the business to forget. */
  signOut(pushTokens?: readonly string[]): Promise<void>;
  sendPasswordReset(email: string): Promise<void>;
  sendVerification(): Promise<void>;
  /** Asks afresh, so that a link pressed meanwhile in a mail is known. */
  reload(): Promise<Account | null>;
  /** A good token for the cloud functions, or null when nobody is signed in. */
  token(): Promise<string | null>;
}
