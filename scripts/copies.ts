/** What backup and restore have in common: whole copies, or none. */
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, statfsSync, statSync } from 'node:fs';
import { copyFile, readdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { findDamage } from '../server/database.ts';
import { isFull } from '../server/disk-errors.ts';

let isStopped = false;

/** A line that breaks, or Ctrl+C: what has begun is taken away first, or finished where that is quick. */
export function stopInOrder() {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => (isStopped = true));
}

export function goOn() {
  if (isStopped) throw new Error('This was stopped, and has changed nothing.');
}

/** Says it in words where the system does so in numbers. */
export function inWords(error: unknown): string {
  const { code, message, path } = error as NodeJS.ErrnoException;
  if (isFull(error) || code === 'ENOSPC' || code === 'EDQUOT') return 'The disk is full. What had been copied is taken away again.';
  return code === 'EACCES' || code === 'EPERM' ? `This user has no right to "${path}". Root can give it to them with "chown -R".` : message;
}

const files = (folder: string) =>
  existsSync(folder)
    ? readdirSync(folder, { withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map(({ name }) => name)
    : [];

const sizeOf = (file: string) => statSync(file, { throwIfNoEntry: false })?.size ?? 0;

export const sizeOfRecords = (folder: string) => sizeOf(join(folder, 'business.db')) + sizeOf(join(folder, 'business.db-wal'));

/** With what the last block of each leaves empty. */
export const sizeOfFiles = (folder: string) => files(folder).reduce((sum, name) => sum + sizeOf(join(folder, name)) + 4096, 0);

/** The business has to go on storing meanwhile. */
const spare = 50_000_000;

export function checkRoom(needs: [folder: string, bytes: number][]) {
  const disks = new Map<number, { folder: string; bytes: number }>();
  for (const [wanted, bytes] of needs) {
    let folder = wanted;
    while (!existsSync(folder)) folder = dirname(folder);
    const { dev } = statSync(folder);
    disks.set(dev, { folder, bytes: bytes + (disks.get(dev)?.bytes ?? spare) });
  }
  for (const { folder, bytes } of disks.values()) {
    const { bavail, blocks, bsize } = statfsSync(folder);
    const inMB = (size: number) => `${Math.ceil(size / 1_000_000)} MB`;
    // Some disks in a network don't know their size
    if (blocks > 0 && bavail * bsize < bytes)
      throw new Error(
        `This takes ${inMB(bytes)}, and the disk with "${folder}" has only ${inMB(bavail * bsize)} left. Make room there first.`,
      );
  }
}

/** Copies the files that aren't there yet: they never change, they only come and go. One that can't be read any more is as good as gone. */
export async function copyNew(from: string, to: string, isWanted: (name: string) => boolean = () => true) {
  const there = new Set(await readdir(to));
  for (const name of files(from)) {
    if (there.has(name) || !isWanted(name)) continue;
    goOn();
    await copyFile(join(from, name), join(to, name)).catch(async (error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT' && error.code !== 'EIO') throw error;
      await rm(join(to, name), { force: true });
    });
  }
}

export interface Picture {
  token: string;
  path: string;
}

/** Opens a copy of the records, which takes in its log, and tells what is wrong with it and which files it names. */
export function examine(file: string, change?: (db: DatabaseSync) => void): { damage: string | null; named: Picture[] } {
  const db = new DatabaseSync(file);
  try {
    const damage = findDamage(db) ?? (db.prepare("SELECT 1 FROM sqlite_schema WHERE name = 'files'").get() ? null : 'it is empty');
    if (damage) return { damage, named: [] };
    change?.(db);
    const newest = 'SELECT token, path FROM files WHERE id IN (SELECT max(id) FROM files GROUP BY path)';
    return { damage, named: db.prepare(newest).all() as unknown as Picture[] };
  } finally {
    db.close();
  }
}

/** Those that aren't in this folder. */
export function missingIn(folder: string, named: Picture[]): Picture[] {
  const there = new Set(files(folder));
  return named.filter(({ token }) => !there.has(token));
}

/** Takes what is missing from another folder that may still have it. */
export function fetchMissing(missing: Picture[], from: string, to: string) {
  const lost = new Set(missing.map(({ token }) => token));
  return copyNew(from, to, (name) => lost.has(name));
}

export function tellMissing(folder: string, missing: Picture[]) {
  if (missing.length === 0) return;
  const names = missing.slice(0, 20).map(({ path }) => `  ${path}`);
  const more = missing.length > names.length ? [`  and ${missing.length - names.length} more`] : [];
  console.error([`These files are missing in "${folder}", all others are there:`, ...names, ...more].join('\n'));
}

/** Waits until all is on the disk, which the system would otherwise write in the next minute. */
export function toDisk(...folders: string[]) {
  for (const folder of folders) {
    const { error, status, stderr } = spawnSync('sync', ['-f', folder], { encoding: 'utf8' });
    // Not every system has it
    if (!error && status !== 0) throw new Error(`"${folder}" can't be written: ${stderr.trim()}`);
  }
}
