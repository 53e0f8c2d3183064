/*
 * Runs the build module inside throwaway projects, so that its moves and deletions under `dist`
 * touch only a temporary folder. One test compares versions through the `app.wanted` text that one
 * project writes and others receive. The other carries a single folder through two updates, where
 * each step relies on the files that the step before left.
 */
import assert from 'node:assert/strict';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { readSettings } from '../settings.ts';

/** A project with few files, which can't be built, and what builds it. */
async function project(t: TestContext, files: Record<string, string>) {
  t.mock.method(console, 'log', () => {});
  const folder = mkdtempSync(join(tmpdir(), 'project-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const write = (name: string, text: string) => {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  };
  const settings = ['angular.json', 'tsconfig.json', 'tsconfig.app.json', 'ngsw-config.json'];
  for (const name of settings) write(name, '{}');
  write('package.json', '{ "type": "module", "version": "1.0.0" }');
  write('package-lock.json', '{ "packages": {} }');
  // `build.ts` takes its root from its own place, so the copy works on this folder. `make-app.ts`
  // stays out, which is why each build fails.
  for (const name of ['settings.ts', 'own-network.ts', 'building/build.ts'])
    cpSync(join(import.meta.dirname, '..', name), join(folder, 'server', name));
  for (const [name, text] of Object.entries(files)) write(name, text);
  const build = (await import(join(folder, 'server/building/build.ts'))) as typeof import('./build.ts');
  return {
    ...build,
    write,
    read: (name: string) => readFileSync(join(folder, name), 'utf8'),
    has: (name: string) => existsSync(join(folder, name)),
  };
}

test('a folder with the line ends of Windows has the same version, and one with other texts has not', async (t) => {
  const files = { 'app/main.ts': 'one\ntwo\n', 'domain/a.ts': '', 'domain/a/b.ts': '' };
  const server = await project(t, files);
  // The reason isn't checked, as too little memory may reject it before the build starts.
  // `app.wanted` is written before either.
  await assert.rejects(server.buildApp(readSettings({})));
  const wanted = server.read('dist/app.wanted');
  const windows = await project(t, { ...files, 'app/main.ts': 'one\r\ntwo\r\n' });
  // This message comes after the comparison of versions, so reaching it proves that both
  // fingerprints were equal.
  await assert.rejects(windows.buildFor(wanted), /The app can't be built/);
  const other = await project(t, { ...files, 'app/main.ts': 'one\n\ntwo\n' });
  await assert.rejects(other.buildFor(wanted), /has another version/);
});

test('an app that is open during an update still finds its files, and nobody gets an old one for a new one', async (t) => {
  const { takeArrived, takeOver, write, read, has } = await project(t, {
    'dist/app/index.html': 'old',
    'dist/app/main-12345678.js': 'old',
    'dist/app/assets/maps/countries.json': 'countries',
    'dist/app/assets/maps/towns.txt': 'old',
    'dist/app/assets/maps/towns.txt.br': 'old',
    'dist/next/index.html': 'new',
    'dist/next/assets/maps/towns.txt': 'new',
  });
  // Settings may change while another computer builds
  write('dist/app.wanted', '{ "sources": "second" }');
  // The refusal has to come before any folder is moved, so the old page is still there.
  assert.throws(() => takeArrived('first'), /Another app is needed here by now/);
  assert.equal(read('dist/app/index.html'), 'old');
  takeArrived('second');
  assert.equal(read('dist/app/index.html'), 'new');
  assert.equal(read('dist/before/assets/maps/countries.json'), 'countries');
  assert.ok(has('dist/before/main-12345678.js'));
  // `towns.txt.br` has no new counterpart of its own, but is judged as `towns.txt`, which the new
  // app has.
  for (const name of ['index.html', 'assets/maps/towns.txt', 'assets/maps/towns.txt.br']) assert.ok(!has(`dist/before/${name}`), name);

  write('dist/next/index.html', 'third');
  write('dist/next/assets/maps/countries.json', 'new countries');
  // `takeOver` doesn't look at `app.wanted`, which still says `second`. The new `countries.json`
  // now pushes out the kept one, while the script stays, being younger than a week.
  takeOver('third');
  assert.ok(!has('dist/before/assets/maps/countries.json'));
  assert.ok(has('dist/before/main-12345678.js'));
});
