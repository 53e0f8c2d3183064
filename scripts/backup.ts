/** Copies all data of one moment, also while the app is running: npm run backup -- /srv/backups/monday */
import { accessSync, constants, existsSync, readdirSync, statSync } from 'node:fs';
import { copyFile, mkdir, rename, rm } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { backup, DatabaseSync } from 'node:sqlite';
import { pathToFileURL } from 'node:url';
import { holdFolder } from '../server/database.ts';
import { isDamage } from '../server/disk-errors.ts';
import { readSettings } from '../server/settings.ts';
import { checkRestored } from '../server/unfinished-restore.ts';
import {
  checkRoom,
  copyNew,
  examine,
  fetchMissing,
  goOn,
  inWords,
  missingIn,
  type Picture,
  sizeOfFiles,
  sizeOfRecords,
  stopInOrder,
  tellMissing,
  toDisk,
} from './copies.ts';

process.umask(0o077);
stopInOrder();

/** What a backup is made of. Reading it may leave the last two. */
const parts = ['business.db', 'files', 'business.db-wal', 'business.db-shm'];

const remove = (folder: string) => rm(folder, { recursive: true, force: true });

try {
  const [name] = process.argv.slice(2);
  if (!name) throw new Error('Say where to: npm run backup -- /srv/backups/monday');
  const target = resolve(name);
  const from = readSettings().dataDir!;
  checkRestored(from);
  if (!existsSync(join(from, 'business.db'))) throw new Error(`There is no data in "${from}". Name its folder in DATA_DIR.`);
  await mkdir(dirname(target), { recursive: true });
  const work = `${target}.part`;
  await removeLeftovers(dirname(target), work);
  await mkdir(work);
  const lock = holdFolder(work);
  const replaced = `${target}.replaced`;
  const bringBack = async () => existsSync(target) || !existsSync(replaced) || rename(replaced, target);
  try {
    // The last one may have ended between two names
    await bringBack();
    await remove(replaced);
    if (existsSync(target) && !mayReplace(target, from))
      throw new Error(
        `"${target}" is there already, and is no backup of this business that can be replaced. A backup needs a name of its own.`,
      );
    const copy = join(work, 'data');
    await fill(copy, from, target);
    if (existsSync(target)) await rename(target, replaced);
    await rename(copy, target);
  } finally {
    lock.close();
    await remove(work);
    await bringBack();
  }
  await remove(replaced);
  console.log(`All data is in ${target}`);
} catch (error) {
  console.error(inWords(error));
  process.exitCode = 1;
}

/** What backups have left behind that were ended by force. Those that still run hold their folder. */
async function removeLeftovers(folder: string, ours: string) {
  for (const name of readdirSync(folder).filter((name) => name.endsWith('.part'))) {
    const left = join(folder, name);
    if (left !== ours && !existsSync(join(left, 'lock.db'))) continue;
    try {
      holdFolder(left).close();
    } catch {
      if (left === ours) throw new Error('Another backup with this name is still being made.');
      continue;
    }
    await remove(left);
  }
}

async function fill(to: string, from: string, target: string) {
  const files = join(to, 'files');
  checkRoom([[dirname(to), sizeOfRecords(from) + sizeOfFiles(join(from, 'files'))]]);
  await mkdir(files, { recursive: true });
  // What is deleted meanwhile is there already, what comes meanwhile is fetched afterwards
  await copyFiles(from, files);
  let missing: Picture[] = [];
  for (let tries = 0; tries < 5; tries++) {
    const before = new Set(missing.map(({ token }) => token));
    const { damage, named } = await copyRecords(from, to);
    if (damage) await keepDamaged(to, target, damage);
    missing = missingIn(files, named);
    // One that was deleted just now is named no more by the next copy
    if (missing.every(({ token }) => before.has(token))) break;
  }
  await fetchMissing(missing, join(target, 'files'), files);
  toDisk(to);
  goOn();
  tellMissing(from, missing);
}

/** Without uploads that are still arriving. */
function copyFiles(from: string, to: string) {
  return copyNew(join(from, 'files'), to, (name) => !name.endsWith('.part'));
}

async function copyRecords(from: string, to: string) {
  goOn();
  checkRestored(from);
  const copy = join(to, 'business.db');
  await rm(copy, { force: true });
  const source = new DatabaseSync(join(from, 'business.db'), { readOnly: true });
  // In one step, so that it is one moment
  try {
    await backup(source, copy, { rate: 2 ** 31 - 1 });
  } catch (error) {
    if (!isDamage(error)) throw error;
    await copyFile(join(from, 'business.db'), copy);
    return { damage: (error as Error).message, named: [] };
  } finally {
    source.close();
  }
  await copyFiles(from, join(to, 'files'));
  return examine(copy);
}

/** The owner may still get something out of it, but no good backup goes for it. */
async function keepDamaged(copy: string, target: string, damage: string): Promise<never> {
  const folder = dirname(target);
  const business = keyOf(copy);
  const kept = `${target}.damaged`;
  for (const name of readdirSync(folder)) {
    const other = join(folder, name);
    if (other === kept || (name.endsWith('.damaged') && isBackup(other) && keyOf(other) === business)) await remove(other);
  }
  await rename(copy, kept);
  throw new Error(
    `The database is damaged (${damage}). This copy is kept as "${kept}", and has replaced no backup. Stop the app and restore the last good one.`,
  );
}

function isBackup(folder: string): boolean {
  const names = statSync(folder).isDirectory() ? readdirSync(folder) : [];
  return parts.slice(0, 2).every((part) => names.includes(part)) && names.every((name) => parts.includes(name));
}

function mayReplace(target: string, from: string): boolean {
  try {
    for (const folder of [target, join(target, 'files')]) accessSync(folder, constants.R_OK | constants.W_OK | constants.X_OK);
    const business = keyOf(from, '');
    return isBackup(target) && business !== null && keyOf(target) === business;
  } catch (error) {
    // Root may have copied it there. Nobody else can tell what it is
    if ((error as NodeJS.ErrnoException).code === 'EACCES') throw error;
    return false;
  }
}

/** Every business has a push key of its own from its first start. Backups are read without leaving a trace in them. */
function keyOf(folder: string, how = '?immutable=1'): unknown {
  const file = pathToFileURL(join(folder, 'business.db'));
  file.search = how;
  try {
    const db = new DatabaseSync(file, { readOnly: true });
    try {
      return db.prepare('SELECT public FROM push_keys').get()?.['public'] ?? null;
    } finally {
      db.close();
    }
  } catch {
    return null;
  }
}
