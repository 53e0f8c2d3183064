/**
 * Builds the app here for a server that has too little memory for it, and opens it there:
 *
 *     npm run bring -- name@server.example.com:/srv/studio
 *
 * The address is what `ssh` takes; a folder of this machine does, too. All that runs there does so as the owner of that folder.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { buildFor, takeArrived } from '../server/building/build.ts';
import { StartError } from '../server/settings.ts';

/** How the commands there end that can't do their work. `ssh` has an end of its own for a server that it doesn't reach. */
const ends = { noFolder: 81, notOwner: 82, nothingWanted: 83, noConnection: 255 };

try {
  const [target, sources = ''] = process.argv.slice(2);
  if (!target) throw new StartError('Say where the app runs: npm run bring -- name@server.example.com:/srv/studio');
  if (target === '--arrived') takeArrived(sources);
  else await bring(target);
} catch (error) {
  console.error(error instanceof StartError ? error.message : error);
  process.exitCode = 1;
}

async function bring(target: string) {
  const [, server, folder] = existsSync(target) ? [null, null, target] : (/^([^:/]+):(.+)$/.exec(target) ?? []);
  if (!folder) throw new StartError(`"${target}" is neither a folder nor a server with one, as name@server.example.com:/srv/studio`);
  const there = (command: string): [string, string[]] => {
    const line = asOwner(folder, command);
    return server ? ['ssh', [server, `sh -c ${quoted(line)}`]] : ['sh', ['-c', line]];
  };
  const check = (end: number | null) => {
    if (end === 0) return;
    if (end === ends.noConnection) throw new StartError(`There is no connection to ${server}.`);
    if (end === ends.noFolder) throw new StartError(`There is no folder ${folder}.`);
    if (end === ends.notOwner)
      throw new StartError(
        `You can't become the owner of ${folder} without a password. Come as root, or allow it there, as the README says under "On a rented server".`,
      );
    if (end === ends.nothingWanted)
      throw new StartError('No app waits to be built there. Start it there once with `npm start`, which says what it needs.');
    throw new StartError('The app did not arrive. The one from before is still open there.');
  };

  const asked = spawnSync(...there(`cat dist/app.wanted 2>/dev/null || exit ${ends.nothingWanted}`), {
    encoding: 'utf8',
    stdio: ['inherit', 'pipe', 'inherit'],
  });
  if (asked.error) throw new StartError(`This needs a program that can't be run here: ${asked.error.message}`);
  check(asked.status);
  console.log('Building the app …');
  const built = await buildFor(asked.stdout);
  console.log('Bringing it there …');
  const pack = spawn('tar', ['-czf', '-', '-C', built, '.'], { stdio: ['ignore', 'pipe', 'inherit'] });
  const { sources } = JSON.parse(asked.stdout) as { sources: string };
  const open = `node_modules/.bin/node scripts/bring.ts --arrived ${sources}`;
  const arrival = `rm -rf dist/next && mkdir -p dist/next && tar -xzf - -C dist/next && ${open}`;
  const unpack = spawn(...there(arrival), { stdio: ['pipe', 'inherit', 'inherit'] });
  const end = once(unpack, 'exit') as Promise<[number | null]>;
  // Where it breaks off, the other end says why
  await pipeline(pack.stdout, unpack.stdin!).catch(() => {});
  check((await end)[0]);
  console.log('The new app is open.');
}

function quoted(text: string): string {
  return `'${text.replaceAll("'", `'\\''`)}'`;
}

/** A line for `sh` that runs a command in a folder, as its owner, who may have no shell. The input is for the command: nothing can be asked. */
function asOwner(folder: string, command: string): string {
  const place = quoted(folder);
  return [
    `test -d ${place} || exit ${ends.noFolder}`,
    `owner=$(ls -ldLn ${place} | tr -s " " | cut -d " " -f 3)`,
    'if test "$owner" = "$(id -u)"; then as=""; else as="sudo -n -u #$owner"; fi',
    `$as true < /dev/null || exit ${ends.notOwner}`,
    `$as sh -c ${quoted(`cd ${place} || exit ${ends.noFolder}; ${command}`)}`,
  ].join('; ');
}
