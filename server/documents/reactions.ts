/**
 * Triggers (reactions): handlers that run after a change is on disk, at least once, also after a crash. They wait in the database as an
 * outbox.
 */

import { AsyncLocalStorage } from 'node:async_hooks';
import { createHash } from 'node:crypto';
import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { hearNewIds, type Data, type Write } from '#domain/documents';
import { lastSegment } from '#domain/paths';
import { asRead } from '#domain/records';
import { decode, encode } from '#domain/encoding';
import type { Change, Clock } from '../business.ts';
import { toLog } from '../disk-errors.ts';
import { type Commits, DiskError } from './commits.ts';
import { ByPattern, match } from './patterns.ts';
import { type Changed, recordOf } from './stored.ts';

/** Retries: seconds to wait before each further try of a handler that failed. On a full disk the last one goes on. */
const tryAgainAfter = [0, 1, 10, 60];
/** How many changes one handler works on at the same time. */
const atOnce = 20;
/** How many waiting changes are read at once. */
const mostAhead = 100;

interface Handler {
  name: string;
  segments: string[];
  run: (change: Change) => void | Promise<void>;
  concerns?: (change: Change) => boolean;
  /** Changes that were read from the database and not yet started. */
  ahead: Waiting[];
  /** The last change that was started or skipped. Skipped ones belong to a document in `busy`. */
  reached: number;
  /**
   * Paths whose changes are being handled. Changes of one document run in order, so later ones are skipped until then: `true` says that
   * some were.
   */
  busy: Map<string, boolean>;
}

interface Waiting {
  change: number;
  path: string;
}

/** Identifies a write when a handler runs again: by its path and fields, or for a new record by its content. */
type Trace = [change: string, content: string | null][];

interface Attempt {
  of: Reactions;
  change: number;
  since: number;
  /** Writes of earlier tries that this try hasn't repeated yet. */
  made: Trace[];
  /** Ids that were generated in this try. The next try generates others for the same records. */
  ids: Set<string>;
}

const attempts = new AsyncLocalStorage<Attempt>();
hearNewIds((id) => attempts.getStore()?.ids.add(id));

/**
 * Each change is stored with the name of its handler in the same transaction, and removed when the handler has succeeded. Nothing is kept
 * in memory, as there may be a million of them.
 */
export class Reactions {
  private readonly commits: Commits;
  private readonly clock: Clock;
  private readonly sql: Record<
    'add' | 'share' | 'find' | 'mark' | 'remove' | 'forget' | 'next' | 'later' | 'tidy' | 'tidyShared',
    StatementSync
  >;
  private readonly handlers = new ByPattern<Handler>();
  /** Handlers with new changes in the open transaction, and the number of the first such change. */
  private fresh = new Set<Handler>();
  private unsaved = Number.MAX_SAFE_INTEGER;
  private idle: PromiseWithResolvers<void> | null = null;
  private running = 0;
  private started = false;

  constructor(db: DatabaseSync, commits: Commits, clock: Clock, table: string) {
    this.commits = commits;
    this.clock = clock;
    db.exec(`CREATE TABLE IF NOT EXISTS ${table} (
      change INTEGER PRIMARY KEY AUTOINCREMENT, handler TEXT NOT NULL, path TEXT NOT NULL,
      before TEXT, after TEXT, time INTEGER NOT NULL, made TEXT NOT NULL DEFAULT '[]'
    );
    CREATE INDEX IF NOT EXISTS ${table}_handler ON ${table} (handler);
    CREATE TABLE IF NOT EXISTS ${table}_shared (id INTEGER PRIMARY KEY AUTOINCREMENT, before TEXT, after TEXT)`);
    const columns = db.prepare(`PRAGMA table_info(${table})`).all();
    if (!columns.some(({ name }) => name === 'shared')) db.exec(`ALTER TABLE ${table} ADD COLUMN shared INTEGER`);
    db.exec(`CREATE INDEX IF NOT EXISTS ${table}_by_shared ON ${table} (shared) WHERE shared IS NOT NULL`);
    this.sql = {
      add: db.prepare(`INSERT INTO ${table} (handler, path, before, after, time, shared) VALUES (?, ?, ?, ?, ?, ?)`),
      share: db.prepare(`INSERT INTO ${table}_shared (before, after) VALUES (?, ?)`),
      find: db.prepare(`SELECT coalesce(one.before, all_of.before) AS before, coalesce(one.after, all_of.after) AS after, time, made
        FROM ${table} AS one LEFT JOIN ${table}_shared AS all_of ON all_of.id = one.shared WHERE change = ?`),
      mark: db.prepare(`UPDATE ${table} SET made = json_insert(made, '$[#]', json(?)) WHERE change = ?`),
      remove: db.prepare(`DELETE FROM ${table} WHERE change = ? RETURNING shared`),
      forget: db.prepare(`DELETE FROM ${table}_shared WHERE id = ?1 AND NOT EXISTS (SELECT 1 FROM ${table} WHERE shared = ?1)`),
      next: db.prepare(
        `SELECT change, path FROM ${table} WHERE handler = ? AND change > ? AND change < ? ORDER BY change LIMIT ${mostAhead}`,
      ),
      later: db.prepare(
        `SELECT change FROM ${table} WHERE handler = ? AND change > ? AND change <= ? AND path = ? ORDER BY change LIMIT 1`,
      ),
      tidy: db.prepare(
        `DELETE FROM ${table} WHERE change IN (SELECT change FROM ${table} WHERE handler NOT IN (SELECT value FROM json_each(?)))`,
      ),
      tidyShared: db.prepare(`DELETE FROM ${table}_shared WHERE id NOT IN (SELECT shared FROM ${table} WHERE shared IS NOT NULL)`),
    };
    commits.afterCommit(() => {
      const fresh = this.fresh;
      this.fresh = new Set();
      this.unsaved = Number.MAX_SAFE_INTEGER;
      for (const handler of fresh) this.next(handler);
    });
  }

  add(name: string, pattern: string, run: Handler['run'], concerns?: Handler['concerns']) {
    const handler: Handler = { name, segments: pattern.split('/'), run, concerns, ahead: [], reached: 0, busy: new Map() };
    this.handlers.add(pattern, handler);
    this.next(handler);
  }

  /** Called when all parts of the backend are ready. */
  start() {
    this.started = true;
    const handlers = this.handlers.all();
    // Drop changes that wait for handlers which no longer exist.
    this.sql.tidy.run(JSON.stringify(handlers.map(({ name }) => name)));
    this.sql.tidyShared.run();
    for (const handler of handlers) this.next(handler);
  }

  stop() {
    this.started = false;
  }

  /** Resolves when no handler has anything to do now. */
  async settled(): Promise<void> {
    for (;;) {
      // A handler may have written without awaiting it, and that may start others.
      this.commits.commit();
      if (this.running === 0) return;
      await (this.idle ??= Promise.withResolvers<void>()).promise;
    }
  }

  /** To be called in the transaction of the change. What it was and is becomes one copy, however many handlers it concerns. */
  note(changed: Changed) {
    const { path, before, after } = changed;
    const time = this.clock.now();
    const change = new Told(changed, time);
    const handlers = this.handlers.fitting(path).filter(({ value, params }) => {
      change.params = params;
      return isConcerned(value, change);
    });
    if (handlers.length === 0) return;
    const texts = [before?.text ?? null, after?.text ?? null];
    const shared = handlers.length > 1 ? this.sql.share.run(...texts).lastInsertRowid : null;
    for (const { value: handler } of handlers) {
      const [was, is] = shared === null ? texts : [null, null];
      const { lastInsertRowid } = this.sql.add.run(handler.name, path, was!, is!, time.getTime(), shared);
      this.fresh.add(handler);
      this.unsaved = Math.min(this.unsaved, Number(lastInsertRowid));
    }
  }

  /**
   * True when an earlier, failed try of the running handler has made these writes already. Otherwise gives a function that notes them, to
   * be called in their transaction.
   */
  repeats(writes: Write[]): true | (() => void) | undefined {
    const attempt = attempts.getStore();
    if (attempt?.of !== this) return undefined;
    const trace = writes.map((write) => traceOf(write, attempt, this.clock.now().getTime()));
    const earlier = attempt.made.findIndex((other) => isSame(other, trace));
    if (earlier < 0) return () => void this.sql.mark.run(JSON.stringify(trace), attempt.change);
    attempt.made.splice(earlier, 1);
    return true;
  }

  private next(handler: Handler) {
    for (let looked = 0; this.started && handler.busy.size < atOnce; looked++) {
      if (looked === mostAhead) return void setImmediate(() => this.next(handler));
      if (handler.ahead.length === 0) {
        handler.ahead = this.sql.next.all(handler.name, handler.reached, this.unsaved) as unknown as Waiting[];
      }
      const waiting = handler.ahead.shift();
      if (!waiting) return;
      handler.reached = waiting.change;
      const isBusy = handler.busy.has(waiting.path);
      handler.busy.set(waiting.path, isBusy);
      if (isBusy) continue;
      this.count(1);
      void this.work(handler, waiting);
    }
  }

  private count(more: 1 | -1) {
    this.running += more;
    if (this.running > 0) return;
    this.idle?.resolve();
    this.idle = null;
  }

  private async wait(seconds: number) {
    this.count(-1);
    const { promise, resolve } = Promise.withResolvers<void>();
    this.clock.at(new Date(this.clock.now().getTime() + seconds * 1000), () => {
      this.count(1);
      resolve();
    });
    await promise;
  }

  /** Handles this change, and then the skipped ones of the same document. */
  private async work(handler: Handler, { path, change }: Waiting) {
    // All listeners of the commit come first.
    await Promise.resolve();
    for (let next: number | undefined = change; next && this.started; next = this.later(handler, path, next)) {
      await this.attempt(handler, path, next);
    }
    handler.busy.delete(path);
    this.next(handler);
    this.count(-1);
  }

  private later({ name, reached, busy }: Handler, path: string, change: number): number | undefined {
    if (!busy.get(path) || !this.started) return undefined;
    return (this.sql.later.get(name, change, reached, path) as Waiting | undefined)?.change;
  }

  private remove(change: number) {
    const row = this.sql.remove.get(change) as { shared: number | null } | undefined;
    if (row?.shared) this.sql.forget.run(row.shared);
  }

  private async attempt(handler: Handler, path: string, change: number) {
    const done = () => this.commits.run(() => this.remove(change));
    for (let tries = 0; tries <= tryAgainAfter.length; tries++) {
      try {
        const row = this.sql.find.get(change) as { before: string | null; after: string | null; time: number; made: string };
        const value = (text: string | null) => (text === null ? null : { ...asRead(path, decode(text) as Data), id: lastSegment(path) });
        const params = match(handler.segments, path.split('/')) ?? {};
        const event = { path, params, before: value(row.before), after: value(row.after), time: new Date(row.time) };
        // What waits may have been stored by a version that didn't ask yet.
        if (row.made === '[]' && !isConcerned(handler, event)) return void (await done());
        const attempt = { of: this, change, since: row.time, made: JSON.parse(row.made) as Trace[], ids: new Set<string>() };
        await attempts.run(attempt, async () => handler.run(event));
        // Writes that the handler didn't await are in this transaction or an earlier one.
        if (this.started) await done();
        return;
      } catch (error) {
        if (!this.started) return;
        if (error instanceof DiskError) tries = Math.min(tries, tryAgainAfter.length - 1);
        const seconds = tryAgainAfter[tries];
        console.error(`"${handler.name}" failed for ${path}${seconds === undefined ? ' and is given up' : ''}:`, toLog(error));
        if (seconds) await this.wait(seconds);
        if (!this.started) return;
      }
    }
    await done().catch(() => {});
  }
}

/** A change as handlers see it. The records are read only when one asks for them. */
class Told implements Change {
  readonly path: string;
  readonly time: Date;
  params: Record<string, string> = {};
  private readonly changed: Changed;
  private read: { before?: Data | null; after?: Data | null } = {};

  constructor(changed: Changed, time: Date) {
    this.changed = changed;
    this.path = changed.path;
    this.time = time;
  }

  get before() {
    return (this.read.before ??= this.changed.before && recordOf(this.changed.before));
  }

  get after() {
    return (this.read.after ??= this.changed.after && recordOf(this.changed.after));
  }
}

function isConcerned({ name, concerns }: Handler, change: Change): boolean {
  try {
    return !concerns || concerns(change);
  } catch (error) {
    // An odd record is the handler's to deal with, and no reason to refuse the write.
    console.error(`"${name}" can't tell whether ${change.path} concerns it:`, toLog(error));
    return true;
  }
}

function traceOf(write: Write, { since, ids }: Attempt, now: number): Trace[number] {
  const { type, path } = write;
  const fields =
    type === 'delete'
      ? []
      : type === 'update'
        ? write.changes.map(([field]) => field)
        : Object.keys(type === 'edit' ? write.now : write.data);
  const change = encode([type, path, fields]);
  const withoutIds = (text: string) => text.replace(/[A-Za-z0-9]{20,}/g, (word) => (ids.has(word.slice(-20)) ? word.slice(0, -20) : word));
  if (type !== 'set' && withoutIds(path) === path) return [change, null];
  // A new record gets another id and time in each try, so both are left out.
  const content = withoutIds(encode(write).replaceAll(lastSegment(path), '')).replace(/\x7f(\d{4}-[\d:T.-]+Z)/g, (date, text: string) =>
    Date.parse(text) >= since && Date.parse(text) <= now ? '' : date,
  );
  return [change, createHash('sha256').update(content).digest('base64')];
}

const isSame = (one: Trace, other: Trace) =>
  one.length === other.length &&
  one.every(([change, content], i) => change === other[i]?.[0] || (content !== null && content === other[i]?.[1]));
