import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';
import { writeFirstPage } from './first-page.ts';
import { readSettings, type Settings } from '../server/settings.ts';

const root = resolve(import.meta.dirname, '..');
const output = join(root, 'dist/app');
/** Where it is built, so that people have the app from before until the new one is complete. */
const next = join(root, 'dist/next');
/** What the app in `output` was built from. */
const mark = join(root, 'dist/app.built');

/** Builds the app, unless it is there already and nothing that it is made of has changed. */
export async function buildApp(settings: Settings) {
  const record = buildRecord(settings);
  const sources = fingerprint(record);
  if (existsSync(join(output, 'index.html')) && existsSync(mark) && readFileSync(mark, 'utf8') === sources) return;
  console.log('Building the app. This takes a minute, and is only done when something has changed …');
  await runBuild({ ...record, commitHash: commitHash() });
  await writeFirstPage(next);
  await compressFiles();
  rmSync(output, { recursive: true, force: true });
  renameSync(next, output);
  writeFileSync(mark, sources);
}

/** The constants that the app knows about its build. The app has sound values for those that are missing. */
function buildRecord(settings: Settings) {
  const { appName, tuvoId, mapTiles, mapCredit, mapSearch, uploadLimitExemptEmails, publicUrl, appId, accountSite, hostingUrls } = settings;
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as { version: string };
  const record = {
    ...{ production: true, appName, appId, tuvoId, version, mapTiles, mapCredit, mapSearch, uploadLimitExemptEmails },
    ...(accountSite && { accountSite }),
    ...(hostingUrls.length > 1 && { hostingURLs: hostingUrls.slice(0, 2) }),
  };
  // The app inside a phone has to be told.
  return publicUrl ? { ...record, backendURL: publicUrl } : record;
}

function fingerprint(record: object): string {
  const hash = createHash('sha256').update(JSON.stringify(record));
  const folders = ['app', 'domain'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !entry.name.endsWith('.test.ts'))
      .map((entry) => join(entry.parentPath, entry.name)),
  );
  const settings = ['angular.json', 'tsconfig.json', 'tsconfig.app.json', 'ngsw-config.json', 'package-lock.json'].map((name) =>
    join(root, name),
  );
  for (const file of [...folders.sort(), ...settings]) hash.update(file.slice(root.length)).update(readFileSync(file));
  return hash.digest('hex');
}

function commitHash(): string {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], { cwd: root, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim();
  } catch {
    return '0'.repeat(40);
  }
}

function runBuild(record: object): Promise<void> {
  const ng = join(root, 'node_modules/@angular/cli/bin/ng.js');
  const build = spawn(process.execPath, [ng, 'build', '--define', `BUILD=${JSON.stringify(record)}`], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  process.once('exit', () => build.kill());
  let report = '';
  build.stdout.on('data', (text) => (report += text));
  build.stderr.on('data', (text) => (report += text));
  return new Promise((done, failed) => {
    build.on('error', failed);
    build.on('exit', (code) => (code === 0 ? done() : failed(new Error(`The app can't be built:\n${report}`))));
  });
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
