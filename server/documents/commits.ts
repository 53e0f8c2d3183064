import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError } from '#domain/documents';

/**
 * Writes that arrive together share one transaction, and with it one wait for the disk.
 * It stays open until everything that has already arrived is in it.
 */
export class Commits {
  /** The database is about to be closed. */
  closed = false;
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
  run(work: () => void): Promise<void> {
    this.open ??= this.begin();
    const done = this.open.promise;
    this.sql.mark.run();
    try {
      work();
    } catch (error) {
      this.sql.undo.run();
      this.sql.keep.run();
      throw error;
    }
    this.sql.keep.run();
    return done;
  }

  afterCommit(run: (saved: boolean) => void) {
    this.after.push(run);
  }

  private begin() {
    this.sql.begin.run();
    setImmediate(() => this.commit());
    const open = Promise.withResolvers<void>();
    open.promise.catch(() => {});
    return open;
  }

  commit() {
    const open = this.open;
    if (!open) return;
    let failure: DocumentError | null = null;
    try {
      this.sql.commit.run();
    } catch (error) {
      console.error('Writing to the database failed:', error);
      if (this.db.isTransaction) this.db.exec('ROLLBACK');
      failure = new DocumentError('failed', "This couldn't be saved, because the disk refused it.");
    }
    this.open = null;
    for (const run of this.after) run(!failure);
    if (failure) open.reject(failure);
    else open.resolve();
  }
}
