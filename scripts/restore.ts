/** Puts a backup in the place of all data, while the app is stopped: npm run restore -- /srv/backups/monday */
import { cp, mkdir, readdir, rename } from 'node:fs/promises';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { holdFolder } from '../server/database.ts';
import { readSettings } from '../server/settings.ts';

process.umask(0o077);

try {
  const [source] = process.argv.slice(2);
  if (!source || !existsSync(join(source, 'business.db'))) throw new Error('Name a backup: npm run restore -- /srv/backups/monday');
  const folder = readSettings().dataDir!;
  await mkdir(folder, { recursive: true });
  const lock = holdFolder(folder);
  const aside = join(folder, `before-${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}`);
  await mkdir(aside);
  // The records come last: without them the app doesn't start with a half of it
  const old = (await readdir(folder)).filter((name) => !/^(lock\.db|before-)/.test(name));
  for (const name of old) await rename(join(folder, name), join(aside, name));
  await cp(join(source, 'files'), join(folder, 'files'), { recursive: true });
  await cp(join(source, 'business.db'), join(folder, 'business.db'));
  lock.close();
  console.log(`The backup is in place. What was there before lies in ${aside}: delete it when all is well.`);
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
