import assert from 'node:assert/strict';
import { test } from 'node:test';
import { entryAt, pageRoutes, routeTable } from './routes.ts';

test('every page can be reached by its own address', () => {
  for (const route of pageRoutes) assert.equal(entryAt(route.path.replaceAll(/:\w+/g, 'abc123')), route, route.path);
});

test('addresses that no page has lead home, unless they are longer than three segments', () => {
  for (const address of ['', '/', 'nosuchpage', 'a/b', 'a/b/c', 'Products']) assert.ok('redirectTo' in entryAt(address)!, address);
  assert.equal(entryAt('a/b/c/d'), undefined);
});

test('no page, status bar type or guard got lost', () => {
  const count = (values: string[]) =>
    Object.fromEntries(
      Map.groupBy(values, (value) => value)
        .entries()
        .map(([k, v]) => [k, v.length]),
    );
  assert.equal(routeTable.length, 253);
  assert.equal(new Set(pageRoutes.map(({ path }) => path)).size, 249);
  assert.equal(new Set(pageRoutes.map(({ page }) => page)).size, 193);
  assert.deepEqual(count(pageRoutes.map((route) => route.statusbarType)), { staff: 119, user: 110, sign: 3, '': 17 });
  assert.deepEqual(count(pageRoutes.map((route) => route.guard)), { GuardGuard: 34, ManagerGuard: 3, StaffGuard: 135, '': 77 });
});

test('staff pages are for staff, but for the exporter, which takes what members export from their own pages', () => {
  const open = pageRoutes.filter(
    ({ statusbarType, guard }) => ['staff', ''].includes(statusbarType) && !['StaffGuard', 'ManagerGuard'].includes(guard),
  );
  assert.deepEqual(
    open.map(({ path }) => path),
    ['csv-data-exporter'],
  );
});
