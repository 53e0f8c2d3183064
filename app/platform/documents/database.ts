import type { Data, FieldPath, Operator } from '#domain/documents';

/**
 * The client of the hosted documents. Pages, services and staff's own page scripts all use this one.
 *
 *     const open = database.collection('orders').where('status', '==', 'open').orderBy('date', 'desc').limit(20);
 *     const orders = await open.get();
 *     const stop = open.follow((orders) => …, (error) => …);
 *     await database.doc('users/ab12').update({ phone: '123', 'address.city': 'Perth' });
 *
 * Every failure is a `DocumentError`, whose message can be shown. A write is on disk when its promise resolves.
 * Without a connection it waits for half a minute, then it fails as "offline" and is not made any more.
 */
export interface Database {
  collection<T = Data>(path: string): Collection<T>;
  /** Every collection with this last segment, wherever it lies. */
  collectionGroup<T = Data>(name: string): Query<T>;
  doc<T = Data>(path: string): Doc<T>;
  newId(): string;
  /** Where a record was read, as one of a collection group. */
  pathOf(record: object): string;
  /**
   * Several writes that happen together or not at all: up to 500, or 1,000 by staff.
   * More go in several batches, so that everybody else has their turn.
   */
  batch(): Batch;
  /** Runs `work` again when something it read was changed by somebody else meanwhile. */
  transaction<R>(work: (transaction: Transaction) => Promise<R>): Promise<R>;
}

export type Stop = () => void;

/** A document or a query, or whatever else can be followed. */
export interface Followable<T> {
  follow(next: (value: T) => void, failed?: (error: Error) => void): Stop;
  /** Two with the same key find the same. */
  readonly key?: string;
  /**
   * Identifies the person, record or collection that a query is about. It stays the same when only limit, order, range, status or a
   * yes/no condition changes. `live` keeps old results while it is the same.
   */
  readonly subject?: string;
}

export interface Doc<T = Data> extends Followable<T | null> {
  readonly id: string;
  readonly path: string;
  collection<U = Data>(name: string): Collection<U>;
  /** The record, or null when there is none. */
  get(): Promise<T | null>;
  /** The record as this person saw it last, in a list for example. Null if they didn't. */
  known(): T | null;
  /**
   * Answers at once, also with null, and again after every change, also after a lost connection.
   * What may not be seen fails, and answers as soon as it may be seen, as after a sign-in.
   */
  follow(next: (record: T | null) => void, failed?: (error: Error) => void): Stop;
  /** Writes the whole document. */
  set(data: Data): Promise<void>;
  /** Goes deep into maps, replaces lists, and creates the document when there is none. */
  merge(data: Data): Promise<void>;
  /** Changes the named fields of a document that exists; a map that is named is replaced. */
  update(changes: Changes): Promise<void>;
  /**
   * Saves an edited record with a three-way merge: keeps what others have written since `read`, also inside maps and lists. `byPlace`
   * names lists with fixed positions, such as weekdays.
   */
  edit(read: Data, now: Data, byPlace?: readonly string[]): Promise<void>;
  delete(): Promise<void>;
}

/** Fields by name ("address.city" reaches into a map), or pairs whose keys are given as a list and taken literally. */
export type Changes = Data | [FieldPath, unknown][];

export interface Query<T = Data> extends Followable<T[]> {
  where(field: FieldPath, op: Operator, value: unknown): Query<T>;
  orderBy(field: FieldPath, direction?: 'asc' | 'desc'): Query<T>;
  limit(count: number): Query<T>;
  limitToLast(count: number): Query<T>;
  /** By one value for each `orderBy`, or by a record that was read. */
  startAt(...position: unknown[]): Query<T>;
  startAfter(...position: unknown[]): Query<T>;
  endAt(...position: unknown[]): Query<T>;
  endBefore(...position: unknown[]): Query<T>;
  /** Leaves these fields out of the records, as "asset" or "options.items.times": for lists that don't show what most of a record is. */
  without(...fields: string[]): Query<T>;
  /** Leaves the records as they are stored, without putting the document's id into `id`. */
  asStored(): Query<T>;
  get(): Promise<T[]>;
}

export interface Collection<T = Data> extends Query<T> {
  readonly path: string;
  /** The document with this id, or with a new one. */
  doc(id?: string): Doc<T>;
  /** Writes a new document that holds its own `id`. */
  add(data: Data): Promise<Doc<T>>;
}

export interface Writer {
  set(path: string, data: Data): this;
  merge(path: string, data: Data): this;
  update(path: string, changes: Changes): this;
  edit(path: string, read: Data, now: Data, byPlace?: readonly string[]): this;
  delete(path: string): this;
}

export interface Batch extends Writer {
  commit(): Promise<void>;
}

export interface Transaction extends Writer {
  /** As it is stored, for who moves a record without looking into it. */
  get<T = Data>(path: string, asked?: { asStored: true }): Promise<T | null>;
}
