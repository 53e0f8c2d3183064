/**
 * Makes the files of the app, in a process of its own: what that takes of memory is free afterwards, and the backend has its hands free.
 *
 *     node server/building/make-app.ts FOLDER '{"appName":"Studio"}'
 */
import { execFileSync, spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, gzip } from 'node:zlib';
import { escape } from '#domain/markup';

const root = resolve(import.meta.dirname, '../..');
const [folder = '', text = ''] = process.argv.slice(2);
const record = JSON.parse(text) as { appName?: string };

// Nobody takes what is made once the process that asked for it has ended.
process.once('disconnect', () => process.exit(1));
process.channel?.unref();
for (const signal of ['SIGTERM', 'SIGINT'] as const) process.once(signal, () => process.exit(1));

await bundle();
// Only now: until here, the memory is for the bundler.
const [{ joinFiles }, { writeFirstPage }, { writeWorkerList }, { writeTownsNearby }] = await Promise.all([
  import('./join-files.ts'),
  import('./first-page.ts'),
  import('./worker-list.ts'),
  import('./towns-nearby.ts'),
]);
const { scripts, pages } = await joinFiles(folder, ['records', 'background', 'sign-sheet.component', 'modal-controller']);
const login = [scripts['sign-sheet.component'], scripts['modal-controller']];
const first = await writeFirstPage(folder, { pages, records: scripts.records, login });
await writeTitle();
await writeWorkerList(folder, first);
await writeTownsNearby(folder);
await compressFiles();

function bundle(): Promise<void> {
  // On a small server, Node would allow too little: it doesn't count the swap file.
  const heap = '--max-old-space-size=2000';
  const ng = join(root, 'node_modules/@angular/cli/bin/ng.js');
  const build = spawn(
    process.execPath,
    [heap, ng, 'build', '--define', `BUILD=${JSON.stringify({ ...record, commitHash: commitHash() })}`],
    {
      cwd: root,
      stdio: 'inherit',
      // `joinFiles` does this as well, and by what people open
      env: { ...process.env, NG_BUILD_OPTIMIZE_CHUNKS: 'false' },
    },
  );
  process.once('exit', () => build.kill());
  return new Promise((done, failed) => {
    build.on('error', failed);
    build.on('exit', (code, signal) => {
      if (code === 0) return done();
      // Whoever waits learns how it ended
      if (signal) process.kill(process.pid, signal);
      else process.exit(1);
    });
  });
}

function commitHash(): string {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], { cwd: root, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim();
  } catch {
    return '0'.repeat(40);
  }
}

/** So that the page has its name before the app runs. */
async function writeTitle() {
  const page = join(folder, 'index.html');
  const markup = (await readFile(page, 'utf8')).replace(
    /(<title id="appTitle">)[^<]*/,
    (_, tag: string) => tag + escape(record.appName ?? ''),
  );
  await writeFile(page, markup);
}

/** Once, as small as can be, instead of again for every visitor. */
async function compressFiles() {
  const brotli = promisify(brotliCompress);
  const zip = promisify(gzip);
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /\.(js|css|html|json|svg|webmanifest|txt)$/.test(name),
  );
  await Promise.all(
    files.map(async (name) => {
      const file = join(folder, name);
      const content = await readFile(file);
      if (content.length < 1024) return;
      await writeFile(`${file}.br`, await brotli(content));
      await writeFile(`${file}.gz`, await zip(content, { level: 9 }));
    }),
  );
}
