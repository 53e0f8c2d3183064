import type { DatabaseSync } from 'node:sqlite';
import type { FastifyInstance } from 'fastify';
import type { Data, QuerySpec, Write } from '#domain/documents';
import type { Role } from '#domain/roles';
import type { Changed } from './documents/stored.ts';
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
  close(): Promise<void>;
}

/** Time, so that tests can move it. */
export interface Clock {
  now(): Date;
  /** Calls back once the time has come; gives a function that calls it off. */
  at(time: Date, run: () => void): () => void;
}

export interface Documents {
  /**
   * What is stored now, own writes included, whether on disk yet or not. The document's id is in `id`. Nothing in it may be
   * changed in place.
   */
  read(path: string): Data | null;
  query(spec: QuerySpec): Data[];
  /** Where the documents lie that a query finds. */
  paths(spec: QuerySpec): string[];
  /** The same for a query that finds many, without holding anybody up. */
  seek(spec: QuerySpec): Promise<string[]>;
  /** The paths of all documents below this one, at any depth. */
  below(path: string): string[];
  /**
   * All or nothing; resolves when it is on disk. `alongside` runs in the same transaction, for other tables.
   * Guards judge it as `caller`'s, or without one as the backend's own. `check` may refuse each change by throwing.
   */
  write(writes: Write[], alongside?: () => void, caller?: Writer | null, check?: (change: Changed) => void): Promise<void>;
  /**
   * Has a say in every write to a document whose path fits, whoever makes it: it lets it pass, corrects it, or ends it with
   * `refuse('A sentence for the person.')`. It runs in the write's own transaction, so it can't wait for anything. `read` and
   * `query` find the whole batch as written; messages and jobs made here go out with the write, or not at all.
   */
  guard(pattern: string, guard: (write: Guarded) => void): void;
  /**
   * Calls the handler once for each change of a document whose path fits, with the value before and after,
   * also when the process went down in between. `name` tells handlers apart across restarts.
   * A handler that fails is tried again, and what it has written by then isn't written twice.
   * "users/{uid}/groups/{group}" fits any uid and group and hands them over in `params`.
   */
  react(name: string, pattern: string, handler: (change: Change) => void | Promise<void>): void;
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

/** A write as its guard sees it. Nothing in it may be changed in place. */
export interface Guarded extends Change {
  /** Null for the backend itself: its cloud functions, reactions and guards. */
  caller: Writer | null;
  /** Staff or the backend. What only keeps members in their place lets them pass. */
  trusted: boolean;
  /** Stores these fields of the record as they should be. */
  correct(fields: Data): void;
  /** Writes more in the same transaction, at once: what is counted or taken. Nothing of it stays if the write is refused. */
  write(...writes: Write[]): void;
}

/** Who writes a document; a guest has no `uid`. */
export interface Writer {
  uid: string | null;
  roles: readonly Role[];
  /** Calls back once this person has left: the connection that they write through has ended, or somebody else signs in there. Null calls it off. */
  onceGone?(key: string, run: (() => void) | null): void;
}

export interface Caller extends Writer {
  uid: string;
}

export interface Accounts {
  /** Makes the account and its `users/{uid}` record in one step. Without a password its owner has to set one first. */
  create(account: { email: string; password?: string; record?: Data; roles?: readonly Role[] }): Promise<string>;
  find(email: string): { uid: string; email: string; emailVerified: boolean; hasPassword: boolean } | null;
  byId(uid: string): { uid: string; email: string; emailVerified: boolean; hasPassword: boolean } | null;
  rolesOf(uid: string): Role[];
  changeEmail(uid: string, email: string): Promise<void>;
  /** The account, its record and everything under `users/{uid}`. */
  delete(uid: string): Promise<void>;
  /** What has to be done first. If it fails, the account stays. */
  beforeDelete(run: (uid: string) => Promise<void>): void;
  sendPasswordReset(email: string): Promise<void>;
  /** Who holds this token, with the roles of this moment; null when it is no longer good. */
  caller(token: string | null | undefined): Caller | null;
  /** The same for a connection that outlives its token: tells at any time who holds it, until the session ends. */
  holder(token: string | null | undefined): () => Caller | null;
  /** Calls back whenever sessions of this person have ended. */
  onSessionEnd(run: (uid: string) => void): void;
}

export interface Files {
  save(file: { path: string; type: string; bytes: Uint8Array }): Promise<{ url: string }>;
  /** Everything in a folder of keys, as "users/ab12". */
  deleteUnder(folder: string): Promise<void>;
}

export type Message =
  /** A `template` is one that staff made at the mail service. It is sent in place of the text, which it may show. */
  | { kind: 'email'; to: string; subject: string; text: string; html?: string; template?: string }
  | { kind: 'sms'; to: string; text: string }
  | { kind: 'push'; to: string; title: string; text: string; image?: string; data?: Record<string, string> }
  | { kind: 'webhook'; to: string; text: string };

export interface Outbox {
  /**
   * Kept on disk, then handed to the provider that staff have set up, else left to be read on this machine. For push, `to` is a uid;
   * for a webhook it is the id of staff's record, and the text is what is posted there, as JSON without the password.
   */
  send(message: Message): Promise<void>;
  /** The same for what goes to many. A few leave at a time, and never hold up what one person waits for. */
  sendInTurn(message: Message): Promise<void>;
  /** Hands it over at once, without keeping it. False when no provider is set up; what that refuses is an error with its reason. */
  deliver(message: Message): Promise<boolean>;
  /** Nothing more goes out to these, and nothing is left of what has. */
  forget(addresses: readonly string[]): Promise<void>;
}

export interface Jobs {
  /**
   * What a job of this kind does. A job whose time came while the process was down runs once at the next start.
   * With `atOnce`, no more of them run at the same time, which leaves room for all other kinds.
   */
  handle(kind: string, run: (data: Data) => void | Promise<void>, atOnce?: number): void;
  /** The same key again moves the job instead of adding one. Resolves when that is on disk. */
  schedule(job: { kind: string; key: string; at: Date; data?: Data }): Promise<void>;
  cancel(kind: string, key: string): Promise<void>;
}

export interface Call {
  caller: Caller | null;
  body: Data;
  /** For limits on guessing. */
  address: string;
  /** The body as it arrived, for callers that sign it. */
  text: string;
  headers: Record<string, string | string[] | undefined>;
}

export interface CloudFunction {
  method?: 'GET' | 'POST' | 'PUT';
  /** Below the functions' base address, as "stripeExpressApp/user/delete". */
  path: string;
  /** A `uid` in the body must be the caller's own, unless the caller is staff. That is checked for every function. */
  who: 'anyone' | 'member' | 'staff' | 'manager';
  /** Members may name others, too. */
  aboutOthers?: boolean;
  /** What it returns goes out as JSON; a `Response` goes out as it is. */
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
