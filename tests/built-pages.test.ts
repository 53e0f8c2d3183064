import assert from 'node:assert/strict';
import { join } from 'node:path';
import { test } from 'node:test';
import { pageRoutes } from '#domain/routes';
import { readCode } from '../server/building/built-code.ts';

test('the build finds the script of each page, so that phones fetch all of its files at once', async () => {
  const { pages, texts } = await readCode(join(import.meta.dirname, '../dist/app'));
  const lost = pageRoutes.filter(({ page }) => !texts.has(pages.get(page)!));
  assert.deepEqual([...new Set(lost.map(({ page }) => page))], []);
});
