import { fork } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { constants, hostname, setPriority } from 'node:os';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { readSettings, type Settings, StartError } from '../settings.ts';

const root = resolve(import.meta.dirname, '../..');
const dist = join(root, 'dist');
const output = join(dist, 'app');
/** Where it is built, so that people have the app from before until the new one is complete. */
const next = join(dist, 'next');
const old = join(dist, 'old');
/** What the app in `output` was built from. */
const mark = join(dist, 'app.built');
/** Apps that were open before an update still fetch their own pages, for a week. */
const before = join(dist, 'before');
const keptFor = 7 * 24 * 60 * 60 * 1000;
/** What the app has to be built from, for a computer that does it in place of this one. */
const wanted = join(dist, 'app.wanted');

/** Measured: 2.0 GB with all that the build starts. */
const neededMemory = 2.2e9;

export const isThere = () => existsSync(join(output, 'index.html'));

/** Builds the app, unless it is there already and nothing that it is made of has changed. `visited` leaves the machine to visitors. */
export async function buildApp(settings: Settings, visited = false) {
  const record = buildRecord(settings);
  const sources = fingerprint(record);
  if (isThere() && textIn(mark) === sources) return;
  mkdirSync(dist, { recursive: true });
  writeFileSync(wanted, JSON.stringify({ record, sources }));
  const free = freeMemory();
  if (free < neededMemory)
    throw new StartError(`Building the app takes ${inGigabytes(neededMemory)}, and ${inGigabytes(free)} are free.\n${elsewhere(settings)}`);
  console.log('Building the app. This takes a minute, and is only done when something has changed …');
  await build(record, visited);
  takeOver(sources);
  console.log('The app is ready.');
}

const elsewhere = ({ publicUrl }: Settings) =>
  `Add a swap file, as the README says, or build the app on a computer that has the same version of this project, and bring it here from there: npm run bring -- root@${publicUrl ? new URL(publicUrl).hostname : hostname()}:${root}`;

const inGigabytes = (bytes: number) => `${(bytes / 1e9).toFixed(1)} GB of memory`;

/** Only Linux tells what could be had: elsewhere nearly all memory counts as taken, and the build is simply tried. */
function freeMemory(): number {
  const swap = /SwapFree:\s*(\d+) kB/.exec(textIn('/proc/meminfo') ?? '')?.[1];
  return swap === undefined ? Infinity : process.availableMemory() + Number(swap) * 1024;
}

const textIn = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : null);

/** Builds for another machine what that one wants, as its `wanted` says. */
export async function buildFor(text: string): Promise<string> {
  const { record, sources } = JSON.parse(text) as { record: { appName?: string }; sources: string };
  if (fingerprint(record) !== sources)
    throw new StartError('The app there has another version than this folder. Fetch the same one on both.');
  await build(record);
  return next;
}

/** In a process of its own. `visited` leaves the machine to visitors. */
async function build(record: object, visited = false): Promise<void> {
  const maker = fork(join(import.meta.dirname, 'make-app.ts'), [next, JSON.stringify(record)], { cwd: root, silent: true, execArgv: [] });
  if (visited) yieldToVisitors(maker.pid);
  let report = '';
  for (const stream of [maker.stdout!, maker.stderr!]) stream.on('data', (text) => (report += text));
  const [code, signal] = (await once(maker, 'close')) as [number | null, NodeJS.Signals | null];
  if (code === 0) return;
  const reason =
    signal === 'SIGKILL' ? 'The system has ended the build, as it does where memory runs out.' : `The build was ended by ${signal}.`;
  throw new StartError(`The app can't be built:\n${signal ? reason : report}`);
}

/** Opens what another computer has brought, unless it was made for settings or a version that have changed meanwhile. */
export function takeArrived(sources: string) {
  if ((JSON.parse(readFileSync(wanted, 'utf8')) as { sources: string }).sources !== sources)
    throw new StartError('Another app is needed here by now, after an update or a new setting. Give the same command again.');
  takeOver(sources);
}

/** Opens what lies in `next` to everybody. */
export function takeOver(sources: string) {
  if (!existsSync(join(next, 'index.html'))) throw new StartError('The new app is not complete.');
  finishUpdate();
  if (existsSync(output)) renameSync(output, old);
  renameSync(next, output);
  writeFileSync(mark, sources);
  finishUpdate();
}

/** Puts away the app from before. If an update was cut off before the new one was in its place, that one is opened again. */
export function finishUpdate() {
  if (!existsSync(old)) return;
  if (isThere()) {
    keepFiles();
    rmSync(old, { recursive: true });
  } else {
    rmSync(output, { recursive: true, force: true });
    renameSync(old, output);
  }
}

function keepFiles() {
  const now = new Date();
  const files = (folder: string) =>
    (existsSync(folder) ? readdirSync(folder, { recursive: true, encoding: 'utf8' }) : []).filter((name) =>
      statSync(join(folder, name)).isFile(),
    );
  // A packed copy of before must not stand for the new file
  const isInNew = (name: string) => existsSync(join(output, name.replace(/\.(br|gz)$/, '')));
  for (const name of files(before)) {
    const file = join(before, name);
    if (isInNew(name) || now.getTime() - statSync(file).mtimeMs > keptFor) rmSync(file);
  }
  for (const name of files(old)) {
    if (isInNew(name)) continue;
    mkdirSync(dirname(join(before, name)), { recursive: true });
    renameSync(join(old, name), join(before, name));
    utimesSync(join(before, name), now, now);
  }
}

/** The constants that the app knows about its build. The app has sound values for those that are missing. */
function buildRecord(settings: Settings) {
  const { appName, tuvoId, mapTiles, mapCredit, mapSearch, uploadLimitExemptEmails, publicUrl, appId, accountSite, hostingUrls } = settings;
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as { version: string };
  const record = {
    production: true,
    appName,
    appId,
    tuvoId,
    version,
    mapTiles,
    mapCredit,
    mapSearch,
    uploadLimitExemptEmails,
    ...(accountSite && { accountSite }),
    ...(hostingUrls.length > 1 && { hostingURLs: hostingUrls.slice(0, 2) }),
  };
  // The app inside a phone has to be told.
  return publicUrl ? { ...record, backendURL: publicUrl } : record;
}

/** Git on Windows writes others. */
const withPlainLineEnds = (content: Buffer) =>
  content.includes('\r\n') ? Buffer.from(content.toString('latin1').replaceAll('\r\n', '\n'), 'latin1') : content;

function fingerprint(record: object): string {
  const hash = createHash('sha256').update(JSON.stringify(record));
  const sources = ['app', 'domain', 'server/building'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !entry.name.endsWith('.test.ts'))
      .map((entry) => relative(root, join(entry.parentPath, entry.name)).replaceAll(sep, '/')),
  );
  const settings = ['angular.json', 'tsconfig.json', 'tsconfig.app.json', 'ngsw-config.json'];
  for (const name of [...sources.sort(), ...settings]) hash.update(`/${name}`).update(withPlainLineEnds(readFileSync(join(root, name))));
  // An older npm writes the same list of packages in its own way.
  const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')) as {
    packages: Record<string, { version?: string }>;
  };
  for (const [name, { version }] of Object.entries(packages).sort()) hash.update(`${name} ${version}\n`);
  return hash.digest('hex');
}

/** The business goes on meanwhile: the build has what others leave, and is ended first where memory runs out. */
function yieldToVisitors(pid: number | undefined) {
  if (!pid) return;
  try {
    setPriority(pid, constants.priority.PRIORITY_LOW);
    if (existsSync('/proc/self/oom_score_adj')) writeFileSync(`/proc/${pid}/oom_score_adj`, '1000');
  } catch {
    // Not every system lets it.
  }
}

if (import.meta.main) await buildApp(readSettings());
