import { existsSync, statfsSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import './thread-pool.ts';
import { buildApp, finishUpdate, isThere } from './building/build.ts';
import type { Business } from './business.ts';
import { isDamage, toLog } from './disk-errors.ts';
import { openBusiness } from './open.ts';
import { readSettings, type Settings, StartError } from './settings.ts';

// Records, uploads and keys are nobody else's on this machine.
process.umask(0o077);

// An unhandled rejection must not end the process.
process.on('unhandledRejection', (error) => console.error('Something failed that nobody waited for:', toLog(error)));

try {
  const settings = readSettings();
  const business = await openBusiness(settings);
  let closing: Promise<void> | null = null;
  // The system tells npm as well, which passes it on: a second signal ends nothing that the first one lets finish.
  for (const signal of ['SIGTERM', 'SIGINT'] as const) {
    process.on(signal, () => void (closing ??= business.close().finally(() => process.exit())));
  }
  await listen(business);
  // Somebody who names a folder has built the app there.
  if (!process.env['APP_DIR']) await openApp(settings);
  // The development server names its own address once it can be opened
  if (!settings.devUrl) console.log(`${settings.appName} is open at ${business.url}`);
  if (!process.env['APP_NAME'])
    console.log(`Mails, payments and the sign-in call it "${settings.appName}". The setting APP_NAME changes that.`);
} catch (error) {
  console.error(withoutRoom() ?? (error instanceof StartError ? error.message : isDamage(error) ? `Not started: ${toLog(error)}` : error));
  process.exit(1);
}

/** Whatever fails on a full disk, and however it says so, that is what has to be mended first. */
function withoutRoom(): string | null {
  const { dataDir } = readSettings({ DATA_DIR: process.env['DATA_DIR'] });
  const folder = [dataDir!, dirname(resolve(dataDir!))].find(existsSync);
  if (!folder) return null;
  const { blocks, bavail, bsize } = statfsSync(folder);
  // What the system only shows as a folder, as /proc, has no room at all
  return blocks > 0 && bavail * bsize < 1_000_000
    ? `The disk with the folder "${dataDir}" is full. Make room there, then start again.`
    : null;
}

/** Nobody waits for a new version where there is one already, and nothing closes because it can't be built. */
async function openApp(settings: Settings) {
  finishUpdate();
  const building = buildApp(settings, isThere()).catch((error: unknown) => {
    console.error(error instanceof StartError ? error.message : error);
    console.error(isThere() ? 'Until then the app from before stays open.' : 'Until then visitors read that the app is on its way.');
  });
  if (!isThere()) await building;
}

/** Without a public address, only this machine can connect. */
async function listen({ http, settings }: Business) {
  const { port, publicUrl, host } = settings;
  const hosts = host ? [host] : publicUrl ? ['::', '0.0.0.0'] : ['localhost'];
  for (const name of hosts) {
    try {
      await http.listen({ port, host: name });
      return;
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === 'EADDRINUSE')
        throw new StartError(`Port ${port} is in use. Stop the program that uses it, or choose another one: PORT=${port + 1} npm start`);
      if (code === 'EACCES') throw new StartError(`This user may not open port ${port}. Choose one above 1023: PORT=4600 npm start`);
      if (host) throw new StartError(`HOST names "${host}", which is no address of this machine.`);
      if (name === hosts.at(-1)) throw error;
    }
  }
}
