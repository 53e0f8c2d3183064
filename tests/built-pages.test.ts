/*
 * Reads the finished build in dist/app, so the app has to be built first, and fails with the names
 * of pages that have no files listed.
 */
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { pageRoutes } from '#domain/routes';

const folder = join(import.meta.dirname, '../dist/app');

test('the build finds the scripts of each page, so that phones fetch them all at once', () => {
  const early = JSON.parse(/const pages = (.*);/.exec(readFileSync(join(folder, 'first-page.js'), 'utf8'))![1]!);
  const later = readdirSync(folder).find((name) => /^staff-pages-.*\.json$/.test(name))!;
  const files = { ...early, ...JSON.parse(readFileSync(join(folder, later), 'utf8')).pages };
  // A page that is missing and one with an empty list both count.
  const without = ['login', 'records', ...pageRoutes.map(({ page }) => page)].filter((name) => !files[name]?.length);
  assert.deepEqual([...new Set(without)], []);
});
