/**
 * Builds the app here for a server that has too little memory for it, and opens it there:
 *
 *     npm run bring -- name@server.example.com:/srv/studio
 *
 * The address is what `ssh` and `scp` take; a folder of this machine does, too.
 */
import { execFileSync, spawn, type SpawnOptions } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { buildFor, takeOver } from '../server/building/build.ts';
import { StartError } from '../server/settings.ts';

try {
  const [target] = process.argv.slice(2);
  if (!target) throw new StartError('Say where the app runs: npm run bring -- name@server.example.com:/srv/studio');
  if (target === '--arrived') takeOver();
  else await bring(target);
} catch (error) {
  console.error(error instanceof StartError ? error.message : error);
  process.exitCode = 1;
}

async function bring(target: string) {
  const [, server, folder] = existsSync(target) ? [null, null, target] : (/^([^:/]+):(.+)$/.exec(target) ?? []);
  if (!folder) throw new StartError(`"${target}" is neither a folder nor a server with one, as name@server.example.com:/srv/studio`);
  const quoted = `'${folder.replaceAll("'", `'\\''`)}'`;
  /** What runs in that folder, there. */
  const there = (command: string): [string, string[]] => {
    const line = `cd ${quoted} && ${command}`;
    return server ? ['ssh', [server, line]] : ['sh', ['-c', line]];
  };
  let wanted: string;
  try {
    wanted = execFileSync(...there('cat dist/app.wanted'), { encoding: 'utf8', stdio: ['inherit', 'pipe', 'inherit'] });
  } catch {
    throw new StartError('No app waits to be built there. Start it there once with `npm start`, which says what it needs.');
  }
  console.log('Building the app …');
  const built = await buildFor(wanted);
  console.log('Bringing it there …');
  const pack = spawn('tar', ['-cz', '-C', built, '.'], { stdio: ['ignore', 'pipe', 'inherit'] });
  // Whoever brings it may be another user than the one for whom the app runs
  const owner = 'chown -R --reference=package.json dist';
  const arrival = `rm -rf dist/next && mkdir -p dist/next && tar -xz -C dist/next && node_modules/.bin/node scripts/bring.ts --arrived && ${owner}`;
  const options: SpawnOptions = { stdio: [pack.stdout, 'inherit', 'inherit'] };
  const unpack = spawn(...there(arrival), options);
  const [code] = (await once(unpack, 'exit')) as [number | null];
  if (code !== 0) throw new StartError('The app did not arrive. The one from before is still open there.');
  console.log('The new app is open.');
}
