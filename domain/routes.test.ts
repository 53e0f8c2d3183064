/*
 * Checks the route table and the two functions that read it: one finds the entry for an address,
 * the other judges links typed by staff. Several tests walk over all of `pageRoutes`, so a newly
 * added page is covered without a new case.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { entryAt, leadsSomewhere, pageRoutes } from './routes.ts';

test('every page can be reached by its own address', () => {
  // Fills each gap with a sample value and expects the very same route object, so a page hidden
  // behind another pattern fails.
  for (const route of pageRoutes) assert.equal(entryAt(route.path.replaceAll(/:\w+/g, 'abc123')), route, route.path);
});

test('addresses that no page has lead home, unless they are longer than three segments', () => {
  // `Products` with a capital counts as unknown too.
  for (const address of ['', '/', 'nosuchpage', 'a/b', 'a/b/c', 'Products']) assert.ok('redirectTo' in entryAt(address)!, address);
  assert.equal(entryAt('a/b/c/d'), undefined);
});

test('staff pages are for staff, but for the exporter, which takes what members export from their own pages', () => {
  // Pages count as staff pages by their status bar or by their path, whatever its case.
  const open = pageRoutes
    .filter(({ path, statusbarType }) => ['staff', ''].includes(statusbarType) || /manager|^controls/i.test(path))
    .filter(({ guard }) => !['StaffGuard', 'ManagerGuard'].includes(guard));
  assert.deepEqual(
    open.map(({ path }) => path),
    ['csv-data-exporter'],
  );
});

test('a page knows the gaps of its address apart', () => {
  for (const { path } of pageRoutes) {
    const gaps = path.match(/:\w+/g) ?? [];
    // The set drops repeated names, so a smaller size means a gap occurs twice.
    assert.equal(new Set(gaps).size, gaps.length, path);
  }
});

test('a link that staff typed leads to a page, out of the app, or nowhere', () => {
  const lead = [
    '/',
    '/products',
    'products/mat?forceBack=true',
    '/products/',
    'https://a.example',
    'TEL:123',
    'mailto:a@b.example',
    'cart',
  ];
  // Single quotes keep `${oid}` as literal text, so placeholders are tested unfilled.
  for (const link of [...lead, '/{{page}}', '/objects/x/${oid}']) assert.ok(leadsSomewhere(link), link);
  const nowhere = [
    '/chart?heading=Name',
    'www.a.example',
    'a@b.example',
    '0412 345 678',
    'javascript:alert(1)',
    'https://',
    'tel:',
    '#/products',
    '/a/b/c/d',
  ];
  for (const link of nowhere) assert.ok(!leadsSomewhere(link), link);
});
