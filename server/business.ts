import type { DatabaseSync } from 'node:sqlite';
import type { FastifyInstance } from 'fastify';
import type { Data, QuerySpec, Write } from '#domain/documents';
import type { Role } from '#domain/roles';
import type { Commands } from './commands.ts';
import type { FilesNamed, SoughtFiles } from './documents/file-names.ts';
import type { Changed } from './documents/stored.ts';
import type { Matters } from './matters.ts';
import type { Settings } from './settings.ts';
import type { Storage } from './storage.ts';

/** One business: everything that runs in this process, over one database file. */
export interface Business {
  settings: Settings;
  clock: Clock;
  /** The address that links in messages start with, without a slash at its end. */
  readonly url: string;
  /** Writes to documents share a transaction that may be open at any time: change several rows together in `documents.write([], () => …)`. */
  db: DatabaseSync;
  storage: Storage;
  http: FastifyInstance;
  /** The business's own documents. */
  documents: Documents;
  /** The maker's documents, a second namespace with an access table of its own. */
  maker: Documents;
  accounts: Accounts;
  files: Files;
  outbox: Outbox;
  jobs: Jobs;
  functions: Functions;
  commands: Commands;
  matters: Matters;
  close(): Promise<void>;
}

/** Time, so that tests can move it. */
export interface Clock {
  now(): Date;
  /** Calls `run` at this time, or sooner if the clock is put back meanwhile. Returns a function that cancels it. */
  at(time: Date, run: () => void): () => void;
}

export interface Documents {
  /** The document as stored now, including uncommitted writes, with its id in `id`. Don't change it in place. */
  read(path: string): Data | null;
  query(spec: QuerySpec): Data[];
  /** The paths of a query's results. */
  paths(spec: QuerySpec): string[];
  /** The same in another thread, for queries that find many. */
  seek(spec: QuerySpec): Promise<string[]>;
  /** Which of these files records name, the maker's included. `who` asks for it has the same share of the time as others. */
  findFileNames(files: SoughtFiles, who?: string): Promise<FilesNamed>;
  /** The paths of all documents below this one, at any depth, or of the first of them. */
  below(path: string, most?: number): string[];
  /**
   * Writes all or nothing; resolves when it is on disk. `alongside` runs in the same transaction, for other tables. Guards see `caller`
   * as the author; null is the backend itself. `check` can refuse each change by throwing.
   */
  write(writes: Write[], alongside?: () => void, caller?: Writer | null, check?: (change: Changed) => void): Promise<void>;
  /**
   * Registers a guard (validation hook). It runs in the transaction of every write to a document that fits the pattern, so it can't wait
   * for anything. It lets the write pass, corrects it, or ends it with `refuse('A sentence for the person.')`. `read` and `query` see the
   * whole batch as written. Messages and jobs that it makes are sent with the write or not at all.
   */
  guard(pattern: string, guard: (write: Guarded) => void): void;
  /** Before all others, for records by which others in the same batch are judged, as an order is by the prices of its cart. */
  guardFirst(pattern: string, guard: (write: Guarded) => void): void;
  /** After all others, for what needs the record as they leave it. */
  guardLast(pattern: string, guard: (write: Guarded) => void): void;
  /**
   * Registers a reaction (trigger). It runs after each change of a document that fits, with the value before and after, at least once,
   * also after a crash. `name` identifies it across restarts and is stored. A handler that fails is tried again, and writes that it has
   * made by then aren't repeated. "users/{uid}/groups/{group}" puts both parts into `params`. `concerns` is asked in the transaction of the
   * change, and saves storing it for a handler that would do nothing; it sees what a guard sees.
   */
  react(name: string, pattern: string, handler: (change: Change) => void | Promise<void>, concerns?: (change: Change) => boolean): void;
  /** For guards that search by SQL of their own: what the batch has written so far is in the tables by then. */
  flush(): void;
  /** To be called after SQL of one's own that has changed records: what was read before is out of date. */
  readAgain(): void;
  /** Commits the open transaction at once. */
  commit(): void;
  /** Runs after each transaction, before anybody writes again: everything that can be read then is on disk. */
  afterCommit(run: () => void): void;
  /** Resolves when no handler has anything to do now, for tests. */
  settled(): Promise<void>;
}

export interface Change {
  path: string;
  params: Record<string, string>;
  before: Data | null;
  after: Data | null;
  time: Date;
}

/** A write as a guard sees it. Don't change anything in place. */
export interface Guarded extends Change {
  /** Null for the backend itself: its cloud functions, reactions and guards. */
  caller: Writer | null;
  /** True for staff and the backend, for whom rules for members don't count. */
  trusted: boolean;
  /** Corrects these fields of the record. */
  correct(fields: Data): void;
  /** Writes other records in the same transaction, such as stock. Undone if the write is refused. */
  write(...writes: Write[]): void;
}

/** Who writes a document; a guest has no `uid`. */
export interface Writer {
  uid: string | null;
  roles: readonly Role[];
  /** Calls back when this person disconnects, or somebody else signs in on that connection. Null cancels it. */
  onceGone?(key: string, run: (() => void) | null): void;
}

export interface Caller extends Writer {
  uid: string;
}

export interface Accounts {
  /** Makes the account and its `users/{uid}` record. Without a password, the owner has to set one first. */
  create(account: { email: string; password?: string; record?: Data; roles?: readonly Role[] }): Promise<string>;
  find(email: string): { uid: string; email: string; emailVerified: boolean; hasPassword: boolean } | null;
  byId(uid: string): { uid: string; email: string; emailVerified: boolean; hasPassword: boolean } | null;
  rolesOf(uid: string): Role[];
  /** Those who run the business. */
  managers(): string[];
  /** Apps of other installations that have a key. */
  apps(): { uid: string; name: string }[];
  /** Makes an account without role, record or password, for the app of another installation. Gives the key, a token without an end. */
  letAppIn(uid: string, name: string): Promise<string>;
  /** Refuses a call that doesn't have the `password` of whoever makes it. The app asks for it then (`withPassword`). */
  confirm(call: Call): Promise<void>;
  /**
   * Somebody who has only a record (`noAuth`) gets an account by it, and hears nothing. Anybody else is asked there to confirm it, or invited
   * again.
   */
  changeEmail(uid: string, email: string): Promise<void>;
  /** The same for a guard, within its transaction. The record becomes what `admitted` says. */
  admit(uid: string, email: string): void;
  /** The mail with this link is on its way. */
  linkSent(link: TimedLink): void;
  /** The account, its record and everything under `users/{uid}`. The history says who else did so. */
  delete(uid: string, by?: string): Promise<void>;
  /** Runs before an account is deleted. If it throws, the account stays. */
  beforeDelete(run: (uid: string) => Promise<void>): void;
  sendPasswordReset(email: string): Promise<void>;
  /** Tells somebody that staff have made this account, and lets them choose a password. */
  sendInvitation(uid: string): Promise<void>;
  /** Lets somebody confirm that their address is theirs. */
  sendVerification(uid: string): Promise<void>;
  /** The owner of a token with their current roles; null when it isn't valid. */
  caller(token: string | null | undefined): Caller | null;
  /** The same for a long connection: a function that gives the current owner until the session ends. */
  holder(token: string | null | undefined): () => Caller | null;
  /** Calls back whenever sessions of this person have ended. */
  onSessionEnd(run: (uid: string) => void): void;
}

export interface Files {
  save(file: { path: string; type: string; bytes: Uint8Array | AsyncIterable<Uint8Array> }): Promise<{ url: string }>;
  /** Makes those files in this folder the business's that records of others name. */
  keepNamed(folder: string): Promise<void>;
  /** From now on this file goes with the last record that names it, if it lies in this folder. */
  release(url: string, folder: string): Promise<void>;
  /** The same for those of members that have no medium any more, up to the `last` that there was before the update. */
  releaseEarlier(last: number): Promise<void>;
  /** To be called each day: it deletes what no record has named for a month. */
  deleteReleased(): Promise<void>;
  /** Everything in a folder of keys, as "users/ab12". */
  deleteUnder(folder: string): Promise<void>;
  /**
   * Makes those of these addresses the business's that are files in this folder. They stay where people find them, and whoever uploaded them
   * can't replace or delete them any more.
   */
  keep(urls: readonly string[], folder: string): Promise<void>;
}

/** The link in a mail works for so many hours after the mail has left. */
export interface TimedLink {
  code: string;
  hours: number;
}

/** What the step of an automation said when a message was written. */
export interface StepSaid {
  automation: string;
  listMark: string;
  title: string | null;
  message: string | null;
}

export type Message =
  /**
   * A `template` is one that staff made at the mail service. It is sent in place of the text, which it may show. With the address
   * `unsubscribe`, mail programs offer a way out of what goes to many.
   */
  | {
      kind: 'email';
      to: string;
      subject: string;
      text: string;
      html?: string;
      template?: string;
      link?: TimedLink;
      unsubscribe?: string;
      step?: StepSaid;
    }
  | { kind: 'sms'; to: string; text: string; step?: StepSaid }
  /** What is to be sent `otherwise` goes out if no push service has taken it. */
  | { kind: 'push'; to: string; title: string; text: string; image?: string; data?: Record<string, string>; otherwise?: Message }
  | { kind: 'webhook'; to: string; text: string };

export interface Outbox {
  /**
   * Stores the message, then hands it to the provider that staff have set up. Without a provider it stays in the outbox to be read. `to`
   * is a uid for push, and the record's id for a webhook, whose text is the JSON to post (the password is added later).
   */
  send(message: Message): Promise<void>;
  /**
   * The same for messages to many people. They are sent slowly, so that single messages don't have to wait. The record `report` counts
   * what becomes of them. An hour after `time` they wait until staff `decide`.
   */
  sendInTurn(message: Message, mailing?: { report: string; time: Date }): Promise<void>;
  /**
   * Asked before a message to many leaves, and while it waits: why it doesn't go out any more. The message itself is known only before it
   * leaves.
   */
  unless(reason: (report: string, message?: Message) => string | null): void;
  /** Asked right before a message leaves, which may be days after it was written: what it says by now. */
  correct(latest: (message: Message) => Message): void;
  /** Sends what is too late, or deletes it. */
  decide(report: string, isSent: boolean): Promise<void>;
  /**
   * Whether the mail with a link that was just written to this address leaves. "not there" if only this address takes none, "never" while
   * nothing is connected.
   */
  mailsLeave(to: string): Promise<'now' | 'later' | 'not there' | 'never'>;
  /** Sends at once without storing. False when no provider is set up; throws the provider's reason if it refuses. */
  deliver(message: Message): Promise<boolean>;
  /** Deletes all messages to these addresses, sent or not. */
  forget(addresses: readonly string[]): Promise<void>;
}

type Noted = void | (() => void);

export interface Jobs {
  /**
   * Registers what jobs of this kind do. A job that was due while the process was down runs at the next start. `atOnce` gives the kind so
   * many places of its own: what waits for a service outside needs them, so that nothing else waits with it. What can't be taken back, as a mail, is noted in the function that `run` returns: it
   * runs in the transaction that ends the job, and waits for room on a full disk.
   */
  handle(kind: string, run: (data: Data) => Noted | Promise<Noted>, atOnce?: number): void;
  /** Runs it at each start, and once a day from then on, also after the clock was wrong for a while. `schedule` with the key "" runs it now. */
  daily(kind: string, run: () => void | Promise<void>): Promise<void>;
  /** A job with the same key is replaced. Resolves when it is on disk. */
  schedule(job: { kind: string; key: string; at: Date; data?: Data }): Promise<void>;
  cancel(kind: string, key: string): Promise<void>;
  /** Whether such a job is still to be done. */
  waits(kind: string, key: string): boolean;
}

export interface Call {
  caller: Caller | null;
  body: Data;
  /** For limits on guessing. */
  address: string;
  /** The raw body, for checking signatures. */
  text: string;
  headers: Record<string, string | string[] | undefined>;
}

export interface CloudFunction {
  method?: 'GET' | 'POST' | 'PUT';
  /** Below the functions' base address, as "stripeExpressApp/user/delete". */
  path: string;
  /**
   * Who may call it. For members, a `uid` in the body has to be their own; this is checked for every function. An "app" of another
   * installation is no member.
   */
  who: 'anyone' | 'app' | 'member' | 'staff' | 'manager';
  /** Members may pass the `uid` of others. */
  aboutOthers?: boolean;
  /** How many bytes guests may send; without it, a few thousand. */
  mostOfGuest?: number;
  /** The return value is sent as JSON, a `Response` as it is. */
  run(call: Call): unknown;
}

export interface Functions {
  /** By method and path, as "POST stripeExpressApp/user/delete". */
  readonly all: ReadonlyMap<string, CloudFunction>;
  add(...functions: CloudFunction[]): void;
}

/** Thrown by a cloud function; the caller gets the status and a body of `message` and the fields of `details`. */
export class CallError extends Error {
  readonly status: number;
  readonly details: Data;
  constructor(status: number, message: string, details: Data = {}) {
    super(message);
    this.status = status;
    this.details = details;
  }
  /** The name under which the web server looks for it. */
  get statusCode() {
    return this.status;
  }
}
