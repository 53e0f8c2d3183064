import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError } from '#domain/documents';

const isFull = (error: unknown) => (error as { errcode?: number }).errcode === 13;
const refused = () => new DocumentError('failed', "This couldn't be saved, because the disk refused it.");

/** Group commit: writes that arrive in the same turn share one transaction, so they wait for the disk only once. */
export class Commits {
  /** The database is about to be closed: indexes are no longer built. */
  closed = false;
  /** True while the `work` of `run` is running. */
  working = false;
  private readonly db: DatabaseSync;
  private open: PromiseWithResolvers<void> | null = null;
  /** The disk has refused what the running work belongs to. */
  private lost = false;
  private readonly after: ((saved: boolean) => void)[] = [];
  private readonly sql: Record<'begin' | 'mark' | 'keep' | 'undo' | 'commit', StatementSync>;

  constructor(db: DatabaseSync) {
    this.db = db;
    this.sql = {
      begin: db.prepare('BEGIN'),
      mark: db.prepare('SAVEPOINT work'),
      keep: db.prepare('RELEASE work'),
      undo: db.prepare('ROLLBACK TO work'),
      commit: db.prepare('COMMIT'),
    };
  }

  /** Resolves when the work is on disk. When `work` throws, nothing of it stays. */
  async run(work: () => void): Promise<void> {
    if (this.lost) throw refused();
    const open = (this.open ??= this.begin());
    const outside = this.working;
    this.working = true;
    try {
      this.sql.mark.run();
      work();
      if (!this.lost) this.sql.keep.run();
    } catch (error) {
      if (this.lost) {
        // Everybody has heard of it.
      } else if (this.db.isTransaction) {
        this.sql.undo.run();
        this.sql.keep.run();
        throw error;
      } else {
        // When the disk is full, SQLite rolls back the whole transaction. Everybody in it has to hear that their write failed.
        this.answerAll(error);
        if (outside) this.lose();
      }
    } finally {
      this.working = outside;
      if (this.lost && !outside) this.recover();
    }
    return open.promise;
  }

  /** The work around this one goes on without knowing. What it still writes is undone with the rest. */
  private lose() {
    this.lost = true;
    this.sql.begin.run();
  }

  private recover() {
    this.lost = false;
    if (this.db.isTransaction) this.db.exec('ROLLBACK');
    for (const run of this.after) run(false);
  }

  afterCommit(run: (saved: boolean) => void) {
    this.after.push(run);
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
    // The transaction may have been committed already. A newer one must not be committed here, or each turn would have more and more
    // commits.
    setImmediate(() => this.open === open && this.commit());
    open.promise.catch(() => {});
    return open;
  }

  /** Resolves or rejects every `run` of this transaction. */
  private answerAll(error?: unknown) {
    const open = this.open;
    this.open = null;
    if (error) console.error('Writing to the database failed:', isFull(error) ? 'the disk is full.' : error);
    for (const run of this.after) run(!error);
    if (error) open?.reject(refused());
    else open?.resolve();
  }
}
