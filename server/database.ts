import { accessSync, constants, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { StartError } from './settings.ts';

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
  const lock = holdFolder(dataDir);
  const file = join(dataDir, 'business.db');
  try {
    const db = new DatabaseSync(file);
    // The log makes commits quick; full sync makes an acknowledged one outlive a power cut.
    db.exec('PRAGMA busy_timeout = 5000; PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON');
    // Another program may be in the middle of writing.
    db.exec('BEGIN IMMEDIATE; COMMIT');
    const found = db.prepare('PRAGMA quick_check(1)').get() as { quick_check: string };
    if (found.quick_check !== 'ok') throw new StartError(damaged(file, found.quick_check));
    return {
      db,
      close() {
        db.close();
        lock.close();
      },
    };
  } catch (error) {
    lock.close();
    if (error instanceof StartError) throw error;
    const { errcode = 0, message } = error as Error & { errcode?: number };
    if (errcode === 5) throw new StartError(`The database "${file}" is in use by another program. Close it there, then start again.`);
    const isDamaged = errcode === 11 || errcode === 26;
    throw new StartError(
      isDamaged ? damaged(file, message) : `The database "${file}" can't be used: ${message}. May this user read and write it?`,
    );
  }
}

const damaged = (file: string, reason: string) =>
  `The database "${file}" is damaged (${reason}). Put a copy from your backup in its place, or move it away to start afresh.`;

/** The lock belongs to the process, so that it is gone with it, however it ends. */
function holdFolder(dataDir: string): DatabaseSync {
  const lock = new DatabaseSync(join(dataDir, 'lock.db'));
  try {
    lock.exec('PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE');
    return lock;
  } catch {
    lock.close();
    throw new StartError(
      `The folder "${dataDir}" is in use by another running business. Stop that one first, or name another folder in DATA_DIR.`,
    );
  }
}
