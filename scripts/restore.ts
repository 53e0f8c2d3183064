/**
 * Puts a backup in the place of all data, while the app is stopped: npm run restore -- /srv/backups/monday
 *
 * With `--trial`, the copy can't reach members or move money. It goes only into a folder without data.
 */
import {
  accessSync,
  chmodSync,
  chownSync,
  constants,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  renameSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { holdFolder } from '../server/database.ts';
import { readSettings } from '../server/settings.ts';
import {
  arriving,
  changing,
  checkRestored,
  commandFor,
  noteFile,
  readNote,
  removeCopy,
  type RestoreNote,
} from '../server/unfinished-restore.ts';
import { changePlaces } from './change-places.ts';
import {
  checkRoom,
  copyNew,
  examine,
  fetchMissing,
  goOn,
  inWords,
  missingIn,
  sizeOfFiles,
  sizeOfRecords,
  stopInOrder,
  tellMissing,
  toDisk,
} from './copies.ts';
import { endAgain } from './end-again.ts';
import { leaveOutKeys } from './leave-out-keys.ts';

// What is made from here on is closed to group and others, as the copy holds everybody's data.
process.umask(0o077);
stopInOrder();

/**
 * Declared out here so that the last block can close it, also when a step in between fails.
 */
let lock: DatabaseSync | null = null;
try {
  const words = process.argv.slice(2);
  const isTrial = words.includes('--trial');
  // The flag may stand before or after the name: the first word that isn't the flag is the backup.
  const [name] = words.filter((word) => word !== '--trial');
  if (!name) throw new Error('Name a backup: npm run restore -- /srv/backups/monday');
  const source = resolve(name);
  const folder = readSettings().dataDir!;
  mkdirSync(folder, { recursive: true });
  lock = holdFolder(folder);
  const change = join(folder, changing);
  // This folder appears only when a copy is complete, as the last step of bring(). A run that
  // finds it doesn't copy again: it goes on with the change of places, after checkRestored() if
  // the command isn't the one in the note.
  if (!existsSync(change)) await bring(source, folder, isTrial);
  else if (commandFor(readNote(change)) !== commandFor({ source, isTrial })) checkRestored(folder);
  // Does nothing if bring() has just given up root. It counts when an earlier run made the copy.
  workForOwner(folder);
  // The text was put into the note while copying, so a run that only finishes the work can print
  // it, too.
  const { told } = readNote(change)!;
  if (told) console.log(told);
  const aside = changePlaces(folder);
  console.log(`The backup is in place.${aside ? ` What was there before lies in ${aside}: delete it when all is well.` : ''}`);
} catch (error) {
  console.error(inWords(error));
  process.exitCode = 1;
} finally {
  lock?.close();
}

/** Copies the backup beside the old data, which stays as it is. */
async function bring(source: string, folder: string, isTrial: boolean) {
  checkReadable(source);
  const hasRecords = existsSync(join(folder, 'business.db'));
  if (isTrial && (hasRecords || sizeOfFiles(join(folder, 'files')) > 0))
    throw new Error(`There is data in "${folder}". A trial needs a folder of its own: name a new one in DATA_DIR.`);
  // Comes after both checks: a wrong name or a refused trial leaves the folder's content alone.
  removeCopy(folder);
  // Digits from the year to the millisecond, 4 + 5 × 2 + 3 = 17, so the names sort by time.
  const aside = `before-${new Date().toISOString().replace(/\D/g, '').slice(0, 17)}`;
  const note: RestoreNote = { source, isTrial, aside, isApart: false };
  try {
    writeNote(folder, note);
    await copy(folder, note);
  } catch (error) {
    removeCopy(folder);
    // Without data, an empty business would open
    if (!hasRecords) writeNote(folder, note);
    throw error;
  }
  // One rename, so that the name which stands for a complete copy never belongs to half of one.
  renameSync(join(folder, arriving), join(folder, changing));
}

function checkReadable(source: string) {
  try {
    for (const part of ['.', 'business.db']) accessSync(join(source, part), constants.R_OK);
  } catch (error) {
    // Only a missing backup gets the friendly words. A closed one, for example, keeps its own
    // error.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    throw new Error(`There is no backup in "${source}". Name one: npm run restore -- /srv/backups/monday`);
  }
}

function writeNote(folder: string, note: RestoreNote) {
  mkdirSync(join(folder, arriving), { recursive: true });
  // Replaces the whole note, so a caller has to pass on what earlier ones wrote.
  writeFileSync(join(folder, arriving, noteFile), JSON.stringify(note));
}

async function copy(folder: string, note: RestoreNote) {
  const { source, isTrial } = note;
  const present = join(folder, 'files');
  const files = placeForFiles(folder);
  // True if the new files wait inside "files": "/data/files/x" begins with "/data/files",
  // "/data/x/files" doesn't.
  const placed = { ...note, isApart: files.startsWith(present) };
  writeNote(folder, placed);
  // Asked before the first large copy. Records and files are counted apart, as they may lie in two
  // volumes.
  checkRoom([
    [folder, sizeOfRecords(source)],
    [present, sizeOfFiles(join(source, 'files'))],
  ]);
  const records = join(folder, arriving, 'business.db');
  // SQLite may hold the newest changes only in the "-wal" file beside the database, so it is
  // copied if it is there.
  for (const end of ['', '-wal']) {
    if (!existsSync(join(source, `business.db${end}`))) continue;
    await copyFile(join(source, `business.db${end}`), records + end);
    // A copy takes over the mode of its source, and a read-only one could refuse the changes
    // below.
    chmodSync(records + end, 0o600);
  }
  goOn();
  const { damage, named } = examine(records, (db) => {
    if (isTrial) leaveOutKeys(db);
    // Who was paying when the backup was made may have got it since: staff are asked, where it would go back by itself
    db.exec(`
      DELETE FROM jobs WHERE kind = 'unused subscription';
      UPDATE documents SET data = json_set(data, '$.fromBackup', json('true')), version = version + 1
        WHERE collection = 'cardPayments' AND data ->> '$.uses' = '{}';
    `);
    // The last argument is true for a backup that lies directly in the data folder, such as
    // "/data/monday" for "/data".
    writeNote(folder, { ...placed, told: endAgain(db, folder, dirname(source) === resolve(folder)) });
  });
  if (damage) throw new Error(`The backup in "${source}" is damaged (${damage}). Nothing has changed. Take another one.`);
  await copyNew(join(source, 'files'), files);
  // Files that the records name but the backup lacks are sought among the present ones. The list
  // is then made anew, to tell only what is still missing.
  await fetchMissing(missingIn(files, named), present, files);
  tellMissing(source, missingIn(files, named));
  workForOwner(folder);
  toDisk(folder, present);
  goOn();
}

/** They wait in their own volume, if they have one: only there can they change places at once. */
function placeForFiles(folder: string): string {
  const files = join(folder, 'files');
  const inside = join(files, arriving);
  const beside = join(folder, arriving, 'files');
  mkdirSync(inside, { recursive: true });
  if (lstatSync(files).isSymbolicLink()) return inside;
  try {
    // The move of an empty folder is the test: between two volumes it fails with EXDEV. It needs
    // the folder that writeNote() has made before.
    renameSync(inside, beside);
    return beside;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    return inside;
  }
}

/** Root may be the only one who can read the backup. The app runs as another user. */
function workForOwner(folder: string) {
  const { uid, gid } = statSync(folder);
  if (process.geteuid?.() !== 0 || uid === 0) return;
  // Gives false for a missing place and undefined after a change of owner, which is why the loop
  // below compares with false.
  const own = (place: string) => existsSync(place) && chownSync(place, uid, gid);
  for (const name of ['lock.db', 'files']) own(join(folder, name));
  for (const name of [arriving, changing, join('files', arriving)]) {
    const place = join(folder, name);
    if (own(place) !== false) for (const inside of readdirSync(place, { recursive: true, encoding: 'utf8' })) own(join(place, inside));
  }
  // The group goes first: once the user is no longer root, the process may not change its group.
  process.setegid!(gid);
  process.seteuid!(uid);
}
