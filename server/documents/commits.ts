import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError } from '#domain/documents';

/**
 * Writes that arrive together share one transaction, and with it one wait for the disk.
 * It stays open until everything that has already arrived is in it.
 */
export class Commits {
  /** The database is about to be closed. */
  closed = false;
  /** In the middle of one piece of work. */
  working = false;
  private readonly db: DatabaseSync;
  private open: PromiseWithResolvers<void> | null = null;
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
    const open = (this.open ??= this.begin());
    const outside = this.working;
    this.working = true;
    try {
      this.sql.mark.run();
      work();
      this.sql.keep.run();
    } catch (error) {
      // A full disk ends the transaction for everybody in it. What came next would otherwise be stored by itself, and reported as failed.
      if (!this.db.isTransaction) this.answerAll(error);
      else {
        this.sql.undo.run();
        this.sql.keep.run();
        throw error;
      }
    } finally {
      this.working = outside;
    }
    return open.promise;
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
    // Somebody may have been faster. The next transaction has its own time, or there would be more and more commits in each turn.
    setImmediate(() => this.open === open && this.commit());
    open.promise.catch(() => {});
    return open;
  }

  /** Tells everybody whose work was in the transaction what has become of it. */
  private answerAll(error?: unknown) {
    const open = this.open;
    this.open = null;
    if (error) console.error('Writing to the database failed:', error);
    for (const run of this.after) run(!error);
    if (error) open?.reject(new DocumentError('failed', "This couldn't be saved, because the disk refused it."));
    else open?.resolve();
  }
}
