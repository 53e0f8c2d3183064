import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError, type Data, type QuerySpec, type Write } from '#domain/documents';
import { lastSegment, splitPath } from '#domain/paths';
import { limited, queryRules, type Entry } from '#domain/queries';
import { encode } from '#domain/values';
import { applyWrite, checkWrite } from '#domain/writes';
import type { Change, Clock, Documents, Guarded, Writer } from '../business.ts';
import { Storage } from '../storage.ts';
import { Commits } from './commits.ts';
import { Guards } from './guards.ts';
import { Indexes, manyRows, type Scan } from './indexes.ts';
import { Reactions } from './reactions.ts';
import { Stored, type Changed, type Row } from './stored.ts';

/** The business's documents and the maker's, in one file. */
export function openDocuments(
  db: DatabaseSync,
  clock: Clock,
  storage = new Storage(db),
): { documents: Store; maker: Store; start(): void; close(): void } {
  const commits = new Commits(db);
  const documents = new Store(db, commits, clock, storage, 'documents');
  const maker = new Store(db, commits, clock, storage, 'maker_documents');
  const stores = [documents, maker];
  return {
    documents,
    maker,
    /** Reactions run from now on. */
    start: () => stores.forEach((store) => store.reactions.start()),
    /** Puts everything on disk. What is left to react to waits for the next start. */
    close() {
      for (const store of stores) store.reactions.stop();
      commits.commit();
      commits.closed = true;
    },
  };
}

export class Store implements Documents {
  readonly reactions: Reactions;
  private readonly guards: Guards;
  private readonly indexes: Indexes;
  private readonly commits: Commits;
  private readonly storage: Storage;
  private readonly sql: Record<'find' | 'add' | 'change' | 'remove' | 'inCollection' | 'inGroup' | 'below', StatementSync>;
  private changes: Changed[] = [];
  private readonly followers: ((changes: Changed[]) => void)[] = [];

  constructor(db: DatabaseSync, commits: Commits, clock: Clock, storage: Storage, table: 'documents' | 'maker_documents') {
    this.commits = commits;
    this.storage = storage;
    this.reactions = new Reactions(db, commits, clock, `${table}_reactions`);
    this.guards = new Guards(clock);
    db.exec(`
      CREATE TABLE IF NOT EXISTS ${table} (
        row INTEGER PRIMARY KEY, collection TEXT NOT NULL, name TEXT NOT NULL, id TEXT NOT NULL, version INTEGER NOT NULL, data TEXT NOT NULL
      );
      CREATE UNIQUE INDEX IF NOT EXISTS ${table}_path ON ${table} (collection, id);
      CREATE INDEX IF NOT EXISTS ${table}_name ON ${table} (name);`);
    storage.count(table, (row) => `octet_length(${row}.data)`);
    this.indexes = new Indexes(db, commits, table);
    const columns = `SELECT row, collection, id, version, data FROM ${table}`;
    this.sql = {
      find: db.prepare(`${columns} WHERE collection = ? AND id = ?`),
      add: db.prepare(`INSERT INTO ${table} (collection, name, id, version, data, payer) VALUES (?, ?, ?, ?, ?, ?) RETURNING row`),
      change: db.prepare(
        `UPDATE ${table} SET version = ?, data = ?, payer = coalesce(?, payer) WHERE collection = ? AND id = ? RETURNING row`,
      ),
      remove: db.prepare(`DELETE FROM ${table} WHERE collection = ? AND id = ? RETURNING row`),
      inCollection: db.prepare(`${columns} WHERE collection = ? ORDER BY id`),
      below: db.prepare(`SELECT collection || '/' || id AS path FROM ${table} WHERE collection > ? AND collection < ?`),
      inGroup: db.prepare(`${columns} WHERE name = ?`),
    };
    commits.afterCommit((saved) => {
      const changes = this.changes;
      this.changes = [];
      if (saved && changes.length > 0) for (const follower of this.followers) follower(changes);
    });
  }

  read(path: string): Data | null {
    const found = this.find(path);
    return found && { ...found.data, id: found.id };
  }

  query(spec: QuerySpec): Data[] {
    return this.search(spec).map(({ data, id }) => ({ ...data, id }));
  }

  find(path: string): Stored | null {
    const { collection, id } = splitPath(path);
    const row = this.sql.find.get(collection, id) as Row | undefined;
    return row ? new Stored(row) : null;
  }

  search(spec: QuerySpec, allows: (entry: Entry) => boolean = () => true): Stored[] {
    const rules = queryRules(spec);
    const found = new Map<string, Stored>();
    let looked = 0;
    for (const { rows, past } of this.indexes.scans(spec) ?? [this.all(spec)]) {
      let count = 0;
      let edge: Row | null = null;
      for (const row of rows()) {
        if (edge && past(edge, row)) break;
        looked++;
        const entry = new Stored(row);
        if (!allows(entry) || !rules.matches(entry)) continue;
        found.set(entry.path, entry);
        if (++count === spec.limit) edge = row;
      }
    }
    // Later, as what happens inside a transaction may be taken back.
    if (looked > manyRows && looked > 2 * found.size) setImmediate(() => this.indexes.propose(spec));
    return limited([...found.values()].sort(rules.compare), spec);
  }

  private all({ collection, group, order, fromEnd }: QuerySpec): Scan {
    const rows = () => (group ? this.sql.inGroup : this.sql.inCollection).iterate(collection) as unknown as Iterable<Row>;
    return { rows, past: () => !group && order.length === 0 && !fromEnd };
  }

  /** `check` may refuse each change by throwing, before anything is written. */
  write(writes: Write[], alongside?: () => void, caller: Writer | null = null, check?: (change: Changed) => void): Promise<void> {
    if (this.commits.working) {
      // Nobody could wait for it there, so this is thrown and not only reported.
      if (writes.length > 0) throw new Error('In the middle of a transaction, documents are written by its guards only.');
      return this.commits.run(() => alongside?.());
    }
    return this.make(writes, alongside, caller, check);
  }

  private async make(writes: Write[], alongside: (() => void) | undefined, caller: Writer | null, check?: (change: Changed) => void) {
    const remember = this.reactions.repeats(writes);
    if (remember === true) return;
    const planned = this.plan(writes.map(checkWrite));
    if (check) planned.forEach(check);
    const payer = this.storage.payer(caller);
    const growth = planned.reduce((sum, { before, after }) => sum + (after?.text.length ?? 0) - (before?.text.length ?? 0), 0);
    if (growth > 0 && !this.storage.hasRoom(payer, growth)) throw new DocumentError('denied', this.storage.refusal);
    return this.commits.run(() => {
      const changes = this.guards.judge(this.store(planned, payer), caller, (more) => this.store(this.plan(more.map(checkWrite))));
      alongside?.();
      remember?.();
      // Last, since what was thrown above takes everything back.
      for (const change of changes) this.reactions.note(change);
      this.changes.push(...changes);
    });
  }

  below(path: string): string[] {
    // "0" is the character after "/".
    const rows = this.sql.below.all(`${path}/`, `${path}0`) as { path: string }[];
    return rows.map((row) => row.path);
  }

  guard(pattern: string, guard: (write: Guarded) => void): void {
    this.guards.add(pattern, guard);
  }

  react(name: string, pattern: string, handler: (change: Change) => void | Promise<void>): void {
    this.reactions.add(name, pattern, handler);
  }

  settled(): Promise<void> {
    return this.reactions.settled();
  }

  /** Changes that are on disk. */
  onCommit(follower: (changes: Changed[]) => void) {
    this.followers.push(follower);
  }

  /** Puts what is written so far on disk at once. */
  commit() {
    this.commits.commit();
  }

  /** Works everything out before anything is written, so that a refused write leaves no trace. */
  private plan(writes: Write[]): Changed[] {
    const changes = new Map<string, { before: Stored | null; data: Data | null }>();
    for (const write of writes) {
      let change = changes.get(write.path);
      if (!change) {
        const before = this.find(write.path);
        changes.set(write.path, (change = { before, data: before?.data ?? null }));
      }
      change.data = applyWrite(change.data, write);
    }
    return [...changes].map(([path, { before, data }]) => {
      const { collection, id } = splitPath(path);
      // A random version needs no memory of earlier ones.
      const version = Math.floor(Math.random() * Number.MAX_SAFE_INTEGER);
      return { path, collection, before, after: data && new Stored({ collection, id, version, data: encode(data) }) };
    });
  }

  private store(planned: Changed[], payer: string | null = null): Changed[] {
    const changes = planned.filter(({ before, after }) => before?.text !== after?.text);
    for (const change of changes) {
      const { collection, before, after } = change;
      const id = (after ?? before)?.id ?? '';
      const written = !after
        ? this.sql.remove.get(collection, id)
        : before
          ? this.sql.change.get(after.version, after.text, payer, collection, id)
          : this.sql.add.get(collection, lastSegment(collection), id, after.version, after.text, payer);
      this.indexes.update(change, Number(written?.['row']));
    }
    return changes;
  }
}
