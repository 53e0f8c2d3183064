import { execFile } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after } from 'node:test';
import { promisify } from 'node:util';
import { writeTownsNearby } from '../server/building/towns-nearby.ts';

/** Builds a page that only tests have, on parts of the app. A business shows it with the folder as its `appDir`. */
export async function buildPage(page: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'page-'));
  after(() => rm(folder, { recursive: true }));
  const root = join(import.meta.dirname, '..');
  const ng = join(root, 'node_modules/@angular/cli/bin/ng.js');
  const options = ['--configuration', 'development', '--browser', page, '--output-path', folder];
  await promisify(execFile)(process.execPath, [ng, 'build', ...options], { cwd: root });
  // What the app's own build adds
  await writeTownsNearby(join(folder, 'browser'));
  return join(folder, 'browser');
}
