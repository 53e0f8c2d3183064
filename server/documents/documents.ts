import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError, type Data, type QuerySpec, type Write } from '#domain/documents';
import type { DatabaseName } from '#domain/socket-protocol';
import { lastSegment, splitPath } from '#domain/paths';
import { type Entry, limited, queryRules } from '#domain/queries';
import { decode, encode } from '#domain/encoding';
import { applyWrite, checkWrite, spend, type Effort } from '#domain/writes';
import type { Change, Clock, Documents, Guarded, Writer } from '../business.ts';
import { inBatches } from '../in-batches.ts';
import { hasStaffLimits, Storage } from '../storage.ts';
import { Commits } from './commits.ts';
import type { View } from './access-check.ts';
import { findFileNames, noFiles, noteFiles, type FilesNamed, type SoughtFiles } from './file-names.ts';
import { requiredIndexes } from './required-indexes.ts';
import { Guards } from './guards.ts';
import { indexTables, Indexes, linesOf } from './indexes.ts';
import { KeptLists } from './kept-lists.ts';
import { Reactions } from './reactions.ts';
import { Recent } from './recent.ts';
import { Reader, tables, type Found } from './reader.ts';
import { QueryWorker, type Asked, type Finding } from './query-worker.ts';
import { Stored, isNested, recordOf, type Changed } from './stored.ts';

/** Limit on the work that a member's write may cause, in characters read: everybody else waits meanwhile. */
const mostEffort = 4_000_000;

/** An answer of more characters is for the worker thread, also where it could be read at once: it would fill the memory of this one. */
const largestGlance = 2_000_000;

/** Of more changes than this, a search doesn't look through each, but stores them first. */
const fewUnwritten = 10;

/** The document database: opens the business's documents and the maker's, which share one SQLite file. */
export function openDocuments(
  db: DatabaseSync,
  clock: Clock,
  storage = new Storage(db),
): { documents: Store; maker: Store; start(): void; close(): Promise<void> } {
  const commits = new Commits(db);
  const file = db.location();
  const finishLog = () => {
    commits.commit();
    try {
      db.exec('PRAGMA wal_checkpoint(PASSIVE)');
    } catch {
      // On a full disk. The thread that copies the log goes on trying, and says so.
    }
  };
  const queryWorker = file === null ? null : new QueryWorker(file, finishLog);
  const documents = new Store(db, commits, clock, storage, queryWorker, 'business');
  const maker = new Store(db, commits, clock, storage, queryWorker, 'maker');
  const stores = [documents, maker];
  documents.neighbours.push(maker);
  return {
    documents,
    maker,
    /** Starts reactions and index building. */
    start() {
      if (queryWorker) {
        queryWorker.start();
        db.exec('PRAGMA wal_autocheckpoint = 0');
      }
      documents.expect(requiredIndexes);
      for (const store of stores) store.reactions.start();
    },
    /** Writes everything to disk. Waiting reactions run after the next start. */
    async close() {
      for (const store of stores) store.reactions.stop();
      commits.commit();
      commits.closed = true;
      await queryWorker?.close();
      // what was written meanwhile
      commits.commit();
    },
  };
}

export class Store implements Documents {
  readonly reactions: Reactions;
  /** Others in the same file, whose records can name the same files. */
  readonly neighbours: Store[] = [];
  private readonly db: DatabaseSync;
  private readonly name: DatabaseName;
  /** Null for a database in memory. */
  private readonly queryWorker: QueryWorker | null;
  private readonly guards: Guards;
  private readonly indexes: Indexes;
  private readonly reader: Reader;
  private readonly recent: Recent;
  private readonly kept: KeptLists;
  private readonly commits: Commits;
  private readonly storage: Storage;
  private readonly sql: Record<'add' | 'change' | 'remove' | 'below', StatementSync>;
  private changes: Changed[] = [];
  /** What the write at hand will store. Guards correct most records, and each is stored once, when its last correction is known. */
  private readonly unwritten = new Map<string, Changed & { payer: string | null }>();
  private readonly followers: ((changes: Changed[]) => void)[] = [];

  constructor(db: DatabaseSync, commits: Commits, clock: Clock, storage: Storage, queryWorker: QueryWorker | null, name: DatabaseName) {
    const table = tables[name];
    this.db = db;
    this.name = name;
    this.commits = commits;
    this.storage = storage;
    this.queryWorker = queryWorker;
    this.reactions = new Reactions(db, commits, clock, `${table}_reactions`);
    this.guards = new Guards(clock);
    db.exec(`
      CREATE TABLE IF NOT EXISTS ${table} (
        row INTEGER PRIMARY KEY, collection TEXT NOT NULL, name TEXT NOT NULL, id TEXT NOT NULL, version INTEGER NOT NULL, data TEXT NOT NULL
      );
      CREATE UNIQUE INDEX IF NOT EXISTS ${table}_path ON ${table} (collection, id);
      DROP INDEX IF EXISTS ${table}_name;
      CREATE INDEX IF NOT EXISTS ${table}_nested ON ${table} (name) WHERE ${isNested};
      ${indexTables(table)}`);
    storage.count(table, (row) => `octet_length(${row}.data)`);
    this.reader = new Reader(db, table);
    this.recent = new Recent(commits);
    this.kept = new KeptLists(commits);
    this.indexes = new Indexes(db, table, commits, this.reader, ({ place, fields, from }) =>
      queryWorker ? queryWorker.list({ db: name, place, fields, from }).answer : toItsEnd(this.reader.entries(place, fields, from)),
    );
    this.sql = {
      add: db.prepare(`INSERT INTO ${table} (collection, name, id, version, data, payer) VALUES (?, ?, ?, ?, ?, ?)`),
      change: db.prepare(
        `UPDATE ${table} SET version = ?, data = ?, payer = coalesce(?, payer) WHERE collection = ? AND id = ? RETURNING row`,
      ),
      remove: db.prepare(`DELETE FROM ${table} WHERE collection = ? AND id = ? RETURNING row`),
      below: db.prepare(`SELECT collection || '/' || id AS path FROM ${table} WHERE collection > ? AND collection < ? LIMIT ?`),
    };
    commits.afterCommit((saved) => {
      const changes = this.changes;
      this.changes = [];
      if (saved && changes.length > 0) for (const follower of this.followers) follower(changes);
    });
  }

  afterCommit(run: () => void) {
    this.commits.afterCommit(run);
  }

  read(path: string): Data | null {
    return this.find(path)?.record ?? null;
  }

  query(spec: QuerySpec): Data[] {
    return this.search(spec).map(recordOf);
  }

  paths(spec: QuerySpec): string[] {
    return this.search(spec).map(({ path }) => path);
  }

  async seek(spec: QuerySpec): Promise<string[]> {
    if (!this.queryWorker) return this.paths(spec);
    this.commit();
    const { paths, looked, count } = await this.queryWorker.search({ db: this.name, caller: null, who: 'backend', what: spec, head: null })
      .answer;
    this.indexes.learn(spec, looked, count);
    return [...linesOf(paths)].map((line) => decode(line) as string);
  }

  async findFileNames(files: SoughtFiles, who = 'backend'): Promise<FilesNamed> {
    this.commit();
    if (!this.queryWorker) return toItsEnd(findFileNames(this.db, files));
    // The worker sees what was stored when it began.
    const meanwhile = noFiles();
    const follow = (changes: Changed[]) => {
      for (const { collection, after } of changes) if (after) noteFiles(meanwhile, files, collection, after.text);
    };
    const stores = [this, ...this.neighbours];
    for (const { followers } of stores) followers.push(follow);
    try {
      const { own, others } = await this.queryWorker.findFileNames({ who, files }).answer;
      this.commit();
      return { own: own.union(meanwhile.own), others: others.union(meanwhile.others) };
    } finally {
      for (const { followers } of stores) followers.splice(followers.indexOf(follow), 1);
    }
  }

  find(path: string): Stored | null {
    const unwritten = this.unwritten.get(path);
    return unwritten ? unwritten.after : this.recent.record(path, () => this.reader.find(path));
  }

  search(spec: QuerySpec, allows?: (entry: Entry) => boolean): Stored[] {
    const read = (wanted = spec) => this.learn(spec, toItsEnd(this.reader.search(wanted, this.indexes.fitting(spec), allows)));
    if (allows) {
      this.flush();
      return read();
    }
    return this.recent.list(spec, () => {
      const isAsked = ({ collection }: Changed) => (spec.group ? lastSegment(collection) : collection) === spec.collection;
      let unwritten = [...this.unwritten.values()].filter(isAsked);
      if (unwritten.length > fewUnwritten) {
        this.writeRows(isAsked);
        unwritten = [];
      }
      let stored = this.kept.find(spec);
      if (!stored) {
        // some of those within the limit may be gone by now
        stored = read(spec.limit === undefined ? spec : { ...spec, limit: spec.limit + unwritten.length });
        this.kept.keep(spec, stored);
      }
      return unwritten.length ? withUnwritten(spec, stored, unwritten) : stored;
    });
  }

  /** Searches for a few milliseconds. Null when that isn't enough: then use `ask`. */
  glance(spec: QuerySpec, allows?: (entry: Entry) => boolean): Stored[] | null {
    if (!this.queryWorker) return this.search(spec, allows);
    const room = { most: Infinity, isTight: (found: number) => found > largestGlance };
    const search = this.reader.search(spec, this.indexes.fitting(spec), allows, false, room);
    const { done, value } = search.next();
    if (done) return this.learn(spec, value);
    search.return(undefined as never);
    return null;
  }

  expect(queries: QuerySpec[]) {
    this.indexes.expect(queries);
  }

  /** Tells the indexes how many rows a query had to read. */
  private learn(spec: QuerySpec, { records, looked }: Found): Stored[] {
    this.indexes.learn(spec, looked, records.length);
    return records;
  }

  /** Runs a view's query in the worker thread. */
  ask({ caller, groups, who, asked, what }: View, head: string): Asked {
    if (!this.queryWorker) throw new Error('Everything in memory is found at once.');
    // The worker only sees committed data.
    this.commit();
    const { answer, stop } = this.queryWorker.search({ db: this.name, caller, groups, who, what: asked as QuerySpec, head });
    const learn = (found: Finding) => {
      const spec = what as QuerySpec;
      // Later changes will ask for only a few records at the edge of a limit, which needs an index however many are found.
      this.indexes.learn(spec, found.looked, spec.limit === undefined ? found.count : 0);
      return found;
    };
    return { answer: answer.then(learn), stop };
  }

  /** Works out what a long list will store, in shares between which others are answered. */
  async planAhead(writes: Write[]): Promise<Changed[] | undefined> {
    // Several to one document build on each other.
    if (new Set(writes.map(({ path }) => path)).size < writes.length) return undefined;
    const planned: Changed[] = [];
    await inBatches(writes, (write) => {
      for (const change of this.plan([checkWrite(write)])) {
        planned.push(change);
        // Guards will read it.
        void change.after?.record;
      }
    });
    return planned;
  }

  /** `check` can refuse each change by throwing, before anything is written. `ahead` is what `planAhead` has worked out. */
  write(
    writes: Write[],
    alongside?: () => void,
    caller: Writer | null = null,
    check?: (change: Changed) => void,
    ahead?: Changed[],
  ): Promise<void> {
    if (this.commits.working) {
      // Inside a transaction nobody can await a write, so this throws at once.
      if (writes.length > 0) throw new Error('In the middle of a transaction, documents are written by its guards only.');
      return this.commits.run(() => alongside?.());
    }
    return this.make(writes, alongside, caller, check, ahead);
  }

  private async make(
    writes: Write[],
    alongside: (() => void) | undefined,
    caller: Writer | null,
    check?: (change: Changed) => void,
    ahead?: Changed[],
  ) {
    const remember = this.reactions.repeats(writes);
    if (remember === true) return;
    const trusted = !caller || hasStaffLimits(caller);
    // Others may have changed one of the records since.
    const isAsBefore = ({ path, before }: Changed) => this.find(path)?.version === before?.version;
    const planned = ahead?.every(isAsBefore) ? ahead : this.plan(writes.map(checkWrite), { left: trusted ? Infinity : mostEffort });
    if (check) planned.forEach(check);
    const payer = this.storage.payer(caller);
    const growth = planned.reduce((sum, { before, after }) => sum + (after?.text.length ?? 0) - (before?.text.length ?? 0), 0);
    if (growth > 0 && !this.storage.hasRoom(payer, growth)) throw new DocumentError('denied', this.storage.refusal);
    return this.commits.run(() => {
      const changes = this.judge(planned, caller, payer);
      alongside?.();
      remember?.();
      // Last, since an error above rolls everything back.
      for (const change of changes) this.reactions.note(change);
      this.changes.push(...changes);
    });
  }

  private judge(planned: Changed[], caller: Writer | null, payer: string | null): Changed[] {
    try {
      const changes = this.guards.judge(this.store(planned, payer), caller, (more) => this.store(this.plan(more.map(checkWrite))));
      this.flush();
      return changes;
    } finally {
      // nothing is left of a write that was refused
      this.unwritten.clear();
    }
  }

  flush() {
    this.writeRows();
  }

  readAgain() {
    this.recent.clear();
    this.kept.clear();
  }

  below(path: string, most = -1): string[] {
    this.flush();
    // "0" is the character after "/".
    const rows = this.sql.below.all(`${path}/`, `${path}0`, most) as { path: string }[];
    return rows.map((row) => row.path);
  }

  guard(pattern: string, guard: (write: Guarded) => void): void {
    this.guards.add(pattern, guard);
  }

  guardFirst(pattern: string, guard: (write: Guarded) => void): void {
    this.guards.add(pattern, guard, 'first');
  }

  guardLast(pattern: string, guard: (write: Guarded) => void): void {
    this.guards.add(pattern, guard, 'last');
  }

  react(name: string, pattern: string, handler: (change: Change) => void | Promise<void>, concerns?: (change: Change) => boolean): void {
    this.reactions.add(name, pattern, handler, concerns);
  }

  settled(): Promise<void> {
    return this.reactions.settled();
  }

  /** Calls back with changes once they are on disk. */
  onCommit(follower: (changes: Changed[]) => void) {
    this.followers.push(follower);
  }

  /** Commits the open transaction at once. */
  commit() {
    this.commits.commit();
  }

  /** Computes the new documents without writing anything, so that a refused write leaves no trace. */
  private plan(writes: Write[], effort?: Effort): Changed[] {
    const changes = new Map<string, { before: Stored | null; data: Data | null; isPlain: boolean }>();
    for (const write of writes) {
      let change = changes.get(write.path);
      if (!change) {
        const before = this.find(write.path);
        changes.set(write.path, (change = { before, data: before?.data ?? null, isPlain: true }));
      }
      // An earlier write of this batch may have made the document large.
      if (effort) spend(effort, change.before?.data === change.data ? change.before.text.length : encode(change.data).length);
      change.data = applyWrite(change.data, write, effort);
      change.isPlain &&= write.type !== 'edit';
    }
    return [...changes].map(([path, { before, data, isPlain }]) => {
      const { collection, id } = splitPath(path);
      // Random, so that a deleted and recreated document never repeats a version.
      const version = Math.floor(Math.random() * Number.MAX_SAFE_INTEGER);
      const after = data && new Stored({ collection, id, version, data: encode(data) }, isPlain ? data : undefined, before);
      return { path, collection, before, after };
    });
  }

  private store(planned: Changed[], payer: string | null = null): Changed[] {
    const changes = planned.filter(({ before, after }) => before?.text !== after?.text);
    for (const change of changes) {
      const earlier = this.unwritten.get(change.path);
      this.unwritten.set(change.path, {
        ...change,
        before: earlier ? earlier.before : change.before,
        payer: payer ?? earlier?.payer ?? null,
      });
      this.recent.forget(change);
    }
    return changes;
  }

  /** Stores what is waiting, before anybody searches among it. */
  private writeRows(fits: (change: Changed) => boolean = () => true) {
    for (const change of this.unwritten.values()) {
      if (!fits(change)) continue;
      const { path, collection, before, after, payer } = change;
      this.unwritten.delete(path);
      if (!before && !after) continue;
      const id = (after ?? before)?.id ?? '';
      const row = !after
        ? this.sql.remove.get(collection, id)?.['row']
        : before
          ? this.sql.change.get(after.version, after.text, payer, collection, id)?.['row']
          : this.addRow(collection, after, payer);
      this.indexes.update(change, Number(row));
      this.kept.update(change);
    }
  }

  private addRow(collection: string, { id, version, text }: Stored, payer: string | null) {
    this.storage.add(payer, Buffer.byteLength(text));
    const name = collection.includes('/') ? lastSegment(collection) : '';
    return this.sql.add.run(collection, name, id, version, text, payer).lastInsertRowid;
  }
}

/** What a query finds once these changes are stored. */
function withUnwritten(spec: QuerySpec, stored: Stored[], unwritten: Changed[]): Stored[] {
  const { matches, compare } = queryRules(spec);
  const paths = new Set(unwritten.map(({ path }) => path));
  const changed = unwritten.flatMap(({ after }) => (after && matches(after) ? [after] : []));
  const others = stored.filter(({ path }) => !paths.has(path));
  return limited(changed.length ? [...others, ...changed].sort(compare) : others, spec);
}

function toItsEnd<T>(work: Generator<void, T>): T {
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
  }
}
