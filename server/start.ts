import { buildApp } from '../scripts/build.ts';
import type { Business } from './business.ts';
import { openBusiness } from './open.ts';
import { readSettings, StartError } from './settings.ts';

// One piece of work that fails unheard must not end the business for everybody.
process.on('unhandledRejection', (error) => console.error('Something failed that nobody waited for:', error));

try {
  const settings = readSettings();
  const business = await openBusiness(settings);
  for (const signal of ['SIGTERM', 'SIGINT'] as const) {
    process.once(signal, () => void business.close().finally(() => process.exit()));
  }
  await listen(business);
  // Somebody who names a folder has built the app there.
  if (!process.env['APP_DIR']) await buildApp(settings);
  console.log(`${settings.appName} is open at ${business.url}`);
} catch (error) {
  console.error(error instanceof StartError ? error.message : error);
  process.exit(1);
}

/** A trial is for this machine only. */
async function listen({ http, settings }: Business) {
  const { port, publicUrl } = settings;
  const hosts = publicUrl ? ['::', '0.0.0.0'] : ['localhost'];
  for (const host of hosts) {
    try {
      await http.listen({ port, host });
      return;
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === 'EADDRINUSE')
        throw new StartError(`Port ${port} is in use. Stop the program that uses it, or choose another one: PORT=${port + 1} npm start`);
      if (code === 'EACCES') throw new StartError(`This user may not open port ${port}. Choose one above 1023: PORT=4600 npm start`);
      if (host === hosts.at(-1)) throw error;
    }
  }
}
