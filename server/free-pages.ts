import type { DatabaseSync } from 'node:sqlite';

/** Fewer free pages are soon used again. */
const worthIt = 2000;
/** In one step, so that nobody waits for it. */
const atOnce = 200;
const every = 250;

const numberOf = (db: DatabaseSync, pragma: string) => Number(Object.values(db.prepare(`PRAGMA ${pragma}`).get()!)[0]);

/** Whether more than a share of the file holds nothing, as after an import or a large deletion. */
function hasMuchFree(db: DatabaseSync, share: number) {
  const free = numberOf(db, 'freelist_count');
  return free > worthIt && free > share * numberOf(db, 'page_count');
}

/** Only new files can become smaller while they are in use. One of before is written anew when more than half of it is empty. */
export function packOldFile(db: DatabaseSync) {
  if (numberOf(db, 'auto_vacuum') !== 0 || !hasMuchFree(db, 0.5)) return;
  console.log('The database takes much more room than it needs. Making it smaller …');
  try {
    db.exec('PRAGMA auto_vacuum = INCREMENTAL; VACUUM');
  } catch (error) {
    console.error('There was no room to make it smaller:', (error as Error).message);
  }
}

/** Gives free pages back to the disk, little by little. Returns a function that ends it. */
export function giveBackPages(db: DatabaseSync): () => void {
  let hasFailed = false;
  const timer = setInterval(() => {
    try {
      if (!hasMuchFree(db, 0.1)) return;
      db.exec(`PRAGMA incremental_vacuum(${atOnce})`);
      hasFailed = false;
    } catch (error) {
      // A full disk refuses even this, until there is room again
      if (!hasFailed) console.error("The database can't give back what it no longer needs:", (error as Error).message);
      hasFailed = true;
    }
  }, every);
  timer.unref();
  return () => clearInterval(timer);
}
