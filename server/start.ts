import { StartError } from './database.ts';
import { openBusiness } from './open.ts';
import { readSettings } from './settings.ts';

const settings = readSettings();
try {
  const business = await openBusiness(settings);
  await business.http.listen({ port: settings.port, host: settings.publicUrl ? '::' : 'localhost' });
  console.log(`${settings.appName} is open at ${business.url}`);
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, () => void business.close().then(() => process.exit(0)));
} catch (error) {
  console.error(error instanceof StartError ? error.message : error);
  process.exit(1);
}
