import { AsyncLocalStorage } from 'node:async_hooks';
import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError } from '#domain/documents';
import { isFull, toLog } from '../disk-errors.ts';
import { setRound } from '../turns.ts';

/** In milliseconds. As long as each turn brings more, a transaction takes it in: the disk needs as long for one write as for many. */
const longest = 20;

/** Not the fault of whoever writes: the same can be tried again. */
export class DiskError extends DocumentError {
  constructor() {
    super('failed', "This couldn't be saved, because the disk refused it.");
  }
}

/** Group commit: writes that arrive in the same turn share one transaction, so they wait for the disk only once. */
export class Commits {
  /** The database is about to be closed: indexes are no longer built. */
  closed = false;
  /** True while the `work` of `run` is running. */
  working = false;
  private readonly db: DatabaseSync;
  /** Whoever hears of a commit doesn't belong to the reaction that began the transaction. */
  private readonly byItself = AsyncLocalStorage.snapshot();
  private open: PromiseWithResolvers<void> | null = null;
  /** Why a part of the running work couldn't be done. The rest can't stay without it. */
  private failure: unknown = null;
  private readonly after: ((saved: boolean) => void)[] = [];
  private readonly afterEach: ((stays: boolean) => void)[] = [];
  private readonly sql: Record<'begin' | 'mark' | 'keep' | 'undo' | 'commit' | 'written', StatementSync>;

  constructor(db: DatabaseSync) {
    this.db = db;
    this.sql = {
      begin: db.prepare('BEGIN'),
      mark: db.prepare('SAVEPOINT work'),
      keep: db.prepare('RELEASE work'),
      undo: db.prepare('ROLLBACK TO work'),
      commit: db.prepare('COMMIT'),
      written: db.prepare('SELECT total_changes() AS rows'),
    };
  }

  /** Resolves when the work is on disk. When `work` throws, nothing of it stays. */
  async run(work: () => void): Promise<void> {
    if (this.failure) throw this.failure;
    const open = (this.open ??= this.begin());
    // Work inside of other work stays or goes with it: after each savepoint, SQLite copies all pages that are written.
    const isInside = this.working;
    const before = isInside && this.written();
    this.working = true;
    try {
      if (!isInside) this.sql.mark.run();
      work();
      // Nobody waits for what runs inside of other work, which can't stay without it.
      if (this.failure) throw this.failure;
      if (!isInside) {
        this.sql.keep.run();
        for (const run of this.afterEach) run(true);
      }
    } catch (error) {
      // On a full disk, SQLite may have rolled back the whole transaction. Everybody in it has to hear that their write failed.
      const isGone = !this.db.isTransaction;
      if (isGone || isFull(error)) this.failure = new DiskError();
      else if (isInside && this.written() !== before) this.failure = error;
      if (isGone) this.answerAll(error);
      if (this.open !== open) {
        // What the work around this one still writes is undone with the rest.
        if (!this.db.isTransaction) this.sql.begin.run();
      } else {
        if (!isInside) {
          for (const run of this.afterEach) run(false);
          this.sql.undo.run();
          this.sql.keep.run();
        }
        throw this.failure ?? error;
      }
    } finally {
      this.working = isInside;
      if (!isInside) this.goOn();
    }
    return open.promise;
  }

  private written = () => this.sql.written.get()!['rows'];

  private goOn() {
    if (!this.failure) return;
    this.failure = null;
    if (this.open) return;
    if (this.db.isTransaction) this.db.exec('ROLLBACK');
    for (const run of this.after) run(false);
  }

  afterCommit(run: (saved: boolean) => void) {
    this.after.push(run);
  }

  /** Hears whether the work of each `run` stays in the transaction. */
  afterWork(run: (stays: boolean) => void) {
    this.afterEach.push(run);
  }

  commit() {
    if (!this.open) return;
    let failure: unknown;
    try {
      this.sql.commit.run();
    } catch (error) {
      failure = error;
      if (this.db.isTransaction) this.db.exec('ROLLBACK');
    }
    this.answerAll(failure);
  }

  private begin() {
    this.sql.begin.run();
    const open = Promise.withResolvers<void>();
    // Whoever has come for an answer needn't wait for the disk.
    setRound();
    const began = performance.now();
    let before = this.written();
    const commit = () => {
      // The transaction may have been committed already. A newer one must not be committed here, or each turn would have more and more
      // commits.
      if (this.open !== open) return;
      const now = this.written();
      if (now === before || performance.now() - began > longest) return this.commit();
      before = now;
      setImmediate(commit);
    };
    setImmediate(this.byItself, commit);
    open.promise.catch(() => {});
    return open;
  }

  /** Resolves or rejects every `run` of this transaction. */
  private answerAll(error?: unknown) {
    const open = this.open;
    this.open = null;
    if (error) console.error('Writing to the database failed:', toLog(error));
    for (const run of this.after) run(!error);
    if (error) open?.reject(new DiskError());
    else open?.resolve();
  }
}
