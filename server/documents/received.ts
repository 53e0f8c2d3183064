import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError } from '#domain/documents';

const forgetAfter = 30 * 24 * 60 * 60 * 1000;

/**
 * Remembers how far each client's writes have been dealt with. A client that lost its connection
 * sends again what it had no answer to, and nothing of that may happen twice.
 */
export class Received {
  private readonly sql: Record<'last' | 'note' | 'refuse' | 'refusal', StatementSync>;

  constructor(db: DatabaseSync) {
    db.exec(`
      CREATE TABLE IF NOT EXISTS document_clients (client TEXT PRIMARY KEY, last INTEGER NOT NULL, seen INTEGER NOT NULL) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS document_refusals (
        client TEXT NOT NULL REFERENCES document_clients (client) ON DELETE CASCADE,
        n INTEGER NOT NULL, code TEXT NOT NULL, message TEXT NOT NULL, PRIMARY KEY (client, n)
      ) WITHOUT ROWID;
      DELETE FROM document_clients WHERE seen < ${Date.now() - forgetAfter};`);
    this.sql = {
      last: db.prepare('SELECT last FROM document_clients WHERE client = ?'),
      note: db.prepare(`INSERT INTO document_clients (client, last, seen) VALUES (?1, ?2, ?3)
        ON CONFLICT DO UPDATE SET last = max(last, ?2), seen = ?3`),
      refuse: db.prepare('INSERT OR IGNORE INTO document_refusals (client, n, code, message) VALUES (?, ?, ?, ?)'),
      refusal: db.prepare('SELECT code, message FROM document_refusals WHERE client = ? AND n = ?'),
    };
  }

  /** Whether this write has been dealt with. Throws again what it was refused with. */
  has(client: string, n: number): boolean {
    const last = this.sql.last.get(client) as { last: number } | undefined;
    if (!last || n > last.last) return false;
    const refusal = this.sql.refusal.get(client, n) as { code: DocumentError['code']; message: string } | undefined;
    if (refusal) throw new DocumentError(refusal.code, refusal.message);
    return true;
  }

  /** Part of the transaction that makes the write. */
  note(client: string, n: number) {
    this.sql.note.run(client, n, Date.now());
  }

  refuse(client: string, n: number, { code, message }: DocumentError) {
    this.note(client, n);
    this.sql.refuse.run(client, n, code, message);
  }
}
