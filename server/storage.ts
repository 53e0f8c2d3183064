import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { isOtherApp } from '#domain/library/apps';
import { isStaff } from '#domain/roles';
import type { Writer } from './business.ts';

/** Whoever speaks for a whole staff may send and keep as much as they do. */
export const hasStaffLimits = ({ uid, roles }: Writer) => isStaff(roles) || isOtherApp(uid);

/** Bytes counted for a row besides its content. */
const overhead = 200;

/** Storage quota: counts what each member stores. Records and files are counted apart, so that no film keeps anybody from booking. */
export class Storage {
  private readonly db: DatabaseSync;
  private readonly most: number;
  private readonly sums: string;
  private readonly used: StatementSync;
  private readonly more: StatementSync;
  private readonly arriving = new Map<string, number>();

  /** `sums` is the table that keeps them. */
  constructor(db: DatabaseSync, most = Infinity, sums = 'storage') {
    this.db = db;
    this.most = most;
    this.sums = sums;
    db.exec(`CREATE TABLE IF NOT EXISTS ${sums} (uid TEXT PRIMARY KEY, bytes INTEGER NOT NULL) WITHOUT ROWID`);
    this.used = db.prepare(`SELECT bytes FROM ${sums} WHERE uid = ?`);
    this.more = db.prepare(`INSERT INTO ${sums} (uid, bytes) VALUES (?, ?) ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes`);
  }

  get refusal() {
    return `There is no room left for this: you can keep ${Math.round(this.most / 1_000_000)} MB. Please delete something first.`;
  }

  /** Whose quota a write counts for. Staff have none, nor have apps. */
  payer = (writer: Writer | null) => (writer && !hasStaffLimits(writer) ? writer.uid : null);

  /**
   * Adds a column `payer` to the table, with triggers that keep the sums. New rows are counted by `add`: with a trigger for them, SQLite
   * would keep a copy of every page that it writes, for each row.
   */
  count(table: string, size: (row: string) => string) {
    const columns = this.db.prepare(`PRAGMA table_info(${table})`).all();
    if (!columns.some(({ name }) => name === 'payer')) this.db.exec(`ALTER TABLE ${table} ADD COLUMN payer TEXT`);
    const bytes = (row: string) => `${size(row)} + ${overhead}`;
    const more = `INSERT INTO ${this.sums} (uid, bytes) SELECT new.payer, ${bytes('new')} WHERE new.payer IS NOT NULL
      ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes`;
    const less = `UPDATE ${this.sums} SET bytes = bytes - (${bytes('old')}) WHERE uid = old.payer`;
    this.db.exec(`
      DROP TRIGGER IF EXISTS ${table}_added;
      CREATE TRIGGER IF NOT EXISTS ${table}_removed AFTER DELETE ON ${table} WHEN old.payer IS NOT NULL BEGIN ${less}; END;
      CREATE TRIGGER IF NOT EXISTS ${table}_changed AFTER UPDATE ON ${table} WHEN old.payer IS NOT NULL OR new.payer IS NOT NULL
        BEGIN ${less}; ${more}; END;`);
  }

  /** To be called in the transaction that adds a row of this size. */
  add(payer: string | null, bytes: number) {
    if (payer !== null) this.more.run(payer, bytes + overhead);
  }

  hasRoom(payer: string | null, bytes = 0): boolean {
    if (payer === null) return true;
    const used = this.used.get(payer) as { bytes: number } | undefined;
    return (used?.bytes ?? 0) + (this.arriving.get(payer) ?? 0) + bytes <= this.most;
  }

  /** Reserves space for an upload. To be taken back at its end. */
  expect(payer: string, bytes: number) {
    const sum = (this.arriving.get(payer) ?? 0) + bytes;
    if (sum > 0) this.arriving.set(payer, sum);
    else this.arriving.delete(payer);
  }
}
