import { accessSync, chmodSync, constants, existsSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { isDamage } from './disk-errors.ts';
import { giveBackPages, packOldFile } from './free-pages.ts';
import { StartError } from './settings.ts';
import { checkRestored, removeCopy } from './unfinished-restore.ts';

/** The business's one database, held by this process alone; in memory without a folder. */
export function openDatabase(dataDir: string | null): { db: DatabaseSync; close(): void } {
  if (dataDir === null) {
    const db = new DatabaseSync(':memory:');
    return { db, close: () => db.close() };
  }
  try {
    mkdirSync(dataDir, { recursive: true });
    accessSync(dataDir, constants.W_OK);
  } catch {
    throw new StartError(
      `The folder "${dataDir}" can't be written. Give this user the right to write there, or name another folder in DATA_DIR.`,
    );
  }
  try {
    closeToOthers(dataDir);
  } catch {
    console.warn(
      `The folder "${dataDir}" belongs to another user, and others on this machine may read it, too. To close it to them, give it to the user of the app: chown -R ${process.getuid?.()} "${resolve(dataDir)}"`,
    );
  }
  const lock = holdFolder(dataDir);
  const file = join(dataDir, 'business.db');
  const log = sizeOf(`${file}-wal`);
  try {
    checkRestored(dataDir);
    try {
      removeCopy(dataDir);
    } catch (error) {
      const { path } = error as NodeJS.ErrnoException;
      console.warn(`An interrupted restore has left a copy in "${path}", which this user can't delete. Root can, and it takes only room.`);
    }
    // Don't create a new database here: the write-ahead log may still hold the old one's data.
    if (sizeOf(file) === 0 && (log || existsSync(join(dataDir, 'files')))) throw new StartError(damaged(file, 'it is empty'));
    const db = new DatabaseSync(file);
    // Pages of which little stays empty behind the last record, and a file that can become smaller. Only new files use them.
    db.exec('PRAGMA page_size = 16384; PRAGMA auto_vacuum = INCREMENTAL');
    // The log makes commits quick; full sync makes an acknowledged one outlive a power cut.
    db.exec('PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON');
    // Much used pages stay in memory.
    db.exec('PRAGMA cache_size = -65536');
    // Waits for another program that is writing.
    db.exec('BEGIN IMMEDIATE; COMMIT');
    // A leftover log means that the process didn't end properly.
    const damage = log ? findDamage(db) : null;
    if (damage) throw new StartError(damaged(file, damage));
    packOldFile(db);
    const stop = giveBackPages(db);
    return {
      db,
      close() {
        stop();
        db.close();
        lock.close();
      },
    };
  } catch (error) {
    lock.close();
    if (error instanceof StartError) throw error;
    const { errcode, message } = error as Error & { errcode?: number };
    if (errcode === 5) throw new StartError(`The database "${file}" is in use by another program. Close it there, then start again.`);
    throw new StartError(
      isDamage(error) ? damaged(file, message) : `The database "${file}" can't be used: ${message}. May this user read and write it?`,
    );
  }
}

/** Whoever else uses this machine reads no keys and no uploads. What is new has the right mode by itself. */
function closeToOthers(folder: string) {
  const others = 0o077;
  // Some belong to the system, as "lost+found" of a volume, and are closed
  if (!(statSync(folder).mode & others)) return;
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (entry.isFile()) chmodSync(join(folder, entry.name), 0o600);
    if (entry.isDirectory()) closeToOthers(join(folder, entry.name));
  }
  chmodSync(folder, 0o700);
}

const sizeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.size;

/** What is wrong with the database, as far as it can tell by itself. */
export function findDamage(db: DatabaseSync): string | null {
  try {
    return lookForDamage(db);
  } catch (error) {
    if (isDamage(error)) return (error as Error).message;
    throw error;
  }
}

function lookForDamage(db: DatabaseSync): string | null {
  const { integrity_check: found } = db.prepare('PRAGMA integrity_check(1)').get() as { integrity_check: string };
  if (found !== 'ok') return found.replace(/\s+/g, ' ');
  const tables = db.prepare("SELECT name FROM sqlite_schema WHERE name IN ('documents', 'maker_documents')").all();
  for (const { name } of tables) {
    const record = db.prepare(`SELECT collection || '/' || id AS path FROM ${name} WHERE NOT json_valid(data) LIMIT 1`).get();
    if (record) return `the record "${record['path']}" can't be read`;
  }
  return null;
}

const damaged = (file: string, reason: string) =>
  `The database "${file}" is damaged (${reason}). Restore your last good backup, as the README says, or move the database away to start afresh.`;

/** Locks the data folder, so that only one process uses it. The lock ends with the process. */
export function holdFolder(dataDir: string): DatabaseSync {
  // A start that is refused holds it for a moment
  const lock = new DatabaseSync(join(dataDir, 'lock.db'), { timeout: 1000 });
  try {
    // Without a journal on the disk: a full one can be held, too, and then made room on
    lock.exec('PRAGMA journal_mode = MEMORY; PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE');
    return lock;
  } catch {
    lock.close();
    throw new StartError(
      `The folder "${dataDir}" is in use by another running business. Stop that one first, or name another folder in DATA_DIR.`,
    );
  }
}
