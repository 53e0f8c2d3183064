import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { constants, hostname, setPriority } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';
import { escape } from '#domain/markup';
import { isNamedByContent } from '../built-files.ts';
import { readSettings, type Settings, StartError } from '../settings.ts';
import { writeFirstPage } from './first-page.ts';
import { joinFiles } from './join-files.ts';
import { writeTownsNearby } from './towns-nearby.ts';
import { writeWorkerList } from './worker-list.ts';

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
}

const elsewhere = ({ publicUrl }: Settings) =>
  `Build it on a computer that has the same version of this project, and bring it here from there: npm run bring -- root@${publicUrl ? new URL(publicUrl).hostname : hostname()}:${root}`;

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

async function build(record: { appName?: string }, visited = false) {
  await runBuild({ ...record, commitHash: commitHash() }, visited);
  const { scripts, pages } = await joinFiles(next, ['records', 'background', 'sign-sheet.component', 'modal-controller']);
  const login = [scripts['sign-sheet.component'], scripts['modal-controller']];
  const first = await writeFirstPage(next, { pages, records: scripts.records, login });
  await writeTitle(record);
  await writeWorkerList(next, first);
  await writeTownsNearby(next);
  await compressFiles();
}

/** So that the page has its name before the app runs. */
async function writeTitle({ appName }: { appName?: string }) {
  const page = join(next, 'index.html');
  const text = (await readFile(page, 'utf8')).replace(/(<title id="appTitle">)[^<]*/, (_, tag: string) => tag + escape(appName ?? ''));
  await writeFile(page, text);
}

/** Opens what lies in `next` to everybody. */
export function takeOver(sources = (JSON.parse(readFileSync(wanted, 'utf8')) as { sources: string }).sources) {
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
  const files = (folder: string) => (existsSync(folder) ? readdirSync(folder, { recursive: true, encoding: 'utf8' }) : []);
  for (const name of files(before)) {
    const file = join(before, name);
    const found = statSync(file);
    if (found.isFile() && now.getTime() - found.mtimeMs > keptFor) rmSync(file);
  }
  for (const name of files(old)) {
    if (!isNamedByContent(name) || existsSync(join(output, name))) continue;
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

function fingerprint(record: object): string {
  const hash = createHash('sha256').update(JSON.stringify(record));
  const folders = ['app', 'domain', 'server/building'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !entry.name.endsWith('.test.ts'))
      .map((entry) => join(entry.parentPath, entry.name)),
  );
  const settings = ['angular.json', 'tsconfig.json', 'tsconfig.app.json', 'ngsw-config.json'].map((name) => join(root, name));
  for (const file of [...folders.sort(), ...settings]) hash.update(file.slice(root.length)).update(readFileSync(file));
  // An older npm writes the same list of packages in its own way.
  const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')) as {
    packages: Record<string, { version?: string }>;
  };
  for (const [name, { version }] of Object.entries(packages).sort()) hash.update(`${name} ${version}\n`);
  return hash.digest('hex');
}

function commitHash(): string {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], { cwd: root, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim();
  } catch {
    return '0'.repeat(40);
  }
}

function runBuild(record: object, visited: boolean): Promise<void> {
  const ng = join(root, 'node_modules/@angular/cli/bin/ng.js');
  const build = spawn(process.execPath, [ng, 'build', '--define', `BUILD=${JSON.stringify(record)}`], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'pipe'],
    // `joinFiles` does this as well, and by what people open
    env: { ...process.env, NG_BUILD_OPTIMIZE_CHUNKS: 'false' },
  });
  process.once('exit', () => build.kill());
  if (visited) yieldToVisitors(build.pid);
  let report = '';
  build.stdout.on('data', (text) => (report += text));
  build.stderr.on('data', (text) => (report += text));
  return new Promise((done, failed) => {
    build.on('error', failed);
    build.on('exit', (code, signal) =>
      code === 0 ? done() : failed(new StartError(`The app can't be built:\n${report || `The build was ended by ${signal}.`}`)),
    );
  });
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

/** Once, as small as can be, instead of again for every visitor. */
async function compressFiles() {
  const brotli = promisify(brotliCompress);
  const zip = promisify(gzip);
  const files = readdirSync(next, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /\.(js|css|html|json|svg|webmanifest|txt)$/.test(name),
  );
  await Promise.all(
    files.map(async (name) => {
      const file = join(next, name);
      const content = await readFile(file);
      if (content.length < 1024) return;
      await writeFile(`${file}.br`, await brotli(content));
      await writeFile(`${file}.gz`, await zip(content, { level: 9 }));
    }),
  );
}

if (import.meta.main) await buildApp(readSettings());
