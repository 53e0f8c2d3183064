/** Copies all data of one moment, also while the app is running: npm run backup -- /srv/backups/monday */
import { copyFile, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { backup, DatabaseSync } from 'node:sqlite';
import { readSettings } from '../server/settings.ts';

process.umask(0o077);

try {
  const [target] = process.argv.slice(2);
  if (!target) throw new Error('Say where to: npm run backup -- /srv/backups/monday');
  if (existsSync(target)) throw new Error(`"${target}" is there already. A backup needs a name of its own.`);
  const from = readSettings().dataDir!;
  if (!existsSync(join(from, 'business.db'))) throw new Error(`There is no data in "${from}". Name its folder in DATA_DIR.`);
  const unfinished = `${target}.part`;
  await rm(unfinished, { recursive: true, force: true });
  await mkdir(join(unfinished, 'files'), { recursive: true });
  // What is deleted meanwhile is there already, what comes meanwhile is fetched afterwards
  await copyNew(join(from, 'files'), join(unfinished, 'files'));
  for (let tries = 0; tries < 5 && !(await copyRecords(from, unfinished)); tries++);
  await rename(unfinished, target);
  console.log(`All data is in ${target}`);
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}

/** Files never change, they only come and go. */
async function copyNew(from: string, to: string) {
  const there = new Set(await readdir(to));
  for (const name of await readdir(from)) {
    if (there.has(name) || name.endsWith('.part')) continue;
    await copyFile(join(from, name), join(to, name)).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error;
    });
  }
}

/** Tells whether every file is there that the records name. One may have been deleted just now: then the next try names it no more. */
async function copyRecords(from: string, to: string): Promise<boolean> {
  const copy = join(to, 'business.db');
  await rm(copy, { force: true });
  const source = new DatabaseSync(join(from, 'business.db'), { readOnly: true });
  // In one step, so that it is one moment
  await backup(source, copy, { rate: 2 ** 31 - 1 });
  source.close();
  await copyNew(join(from, 'files'), join(to, 'files'));
  const there = new Set(await readdir(join(to, 'files')));
  const records = new DatabaseSync(copy, { readOnly: true });
  const newest = 'SELECT token FROM files WHERE id IN (SELECT max(id) FROM files GROUP BY path)';
  const complete = records
    .prepare(newest)
    .all()
    .every(({ token }) => there.has(token as string));
  records.close();
  for (const left of ['-wal', '-shm']) await rm(copy + left, { force: true });
  return complete;
}
