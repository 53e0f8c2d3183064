import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError } from '#domain/documents';

const forgetAfter = 30 * 24 * 60 * 60 * 1000;
export const mostRefused = 100;

/**
 * Idempotency: after a lost connection a client sends every unanswered write again. This remembers which ones were processed, so that
 * none is made twice.
 */
export class ProcessedWrites {
  private readonly sql: Record<'last' | 'note' | 'refused' | 'refuse', StatementSync>;

  constructor(db: DatabaseSync) {
    db.exec(`
      CREATE TABLE IF NOT EXISTS document_clients (client TEXT PRIMARY KEY, last INTEGER NOT NULL, seen INTEGER NOT NULL) WITHOUT ROWID;
      DROP TABLE IF EXISTS document_refusals;
      CREATE TABLE IF NOT EXISTS document_refused (
        client TEXT PRIMARY KEY REFERENCES document_clients (client) ON DELETE CASCADE, numbers TEXT NOT NULL
      ) WITHOUT ROWID;
      DELETE FROM document_clients WHERE seen < ${Date.now() - forgetAfter};`);
    this.sql = {
      last: db.prepare('SELECT last FROM document_clients WHERE client = ?'),
      note: db.prepare(`INSERT INTO document_clients (client, last, seen) VALUES (?1, ?2, ?3)
        ON CONFLICT DO UPDATE SET last = max(last, ?2), seen = ?3`),
      refused: db.prepare('SELECT numbers FROM document_refused WHERE client = ?'),
      refuse: db.prepare('INSERT OR REPLACE INTO document_refused (client, numbers) VALUES (?, ?)'),
    };
  }

  /** Whether this write has been made. Throws when it was refused. */
  has(client: string, n: number): boolean {
    const last = this.sql.last.get(client) as { last: number } | undefined;
    if (!last || n > last.last) return false;
    const refused = this.refused(client);
    // Only the last refusals are remembered. For an older write nobody knows any more, so it counts as refused.
    const forgotten = refused.length === mostRefused && n < refused[0]!;
    if (refused.includes(n) || forgotten) throw new DocumentError('conflict', 'This was not saved. Please try again.');
    return true;
  }

  /**
   * To be called in the transaction of the write. `refused` are the client's refused writes before this one: all other numbers up to `n`
   * count as made. Refused writes alone store nothing.
   */
  note(client: string, n: number, refused: number[]) {
    this.sql.note.run(client, n, Date.now());
    if (refused.length === 0) return;
    const all = new Set([...this.refused(client), ...refused]);
    this.sql.refuse.run(client, JSON.stringify([...all].sort((a, b) => a - b).slice(-mostRefused)));
  }

  private refused(client: string): number[] {
    const found = this.sql.refused.get(client) as { numbers: string } | undefined;
    return found ? (JSON.parse(found.numbers) as number[]) : [];
  }
}
