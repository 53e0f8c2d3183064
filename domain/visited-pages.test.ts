/*
 * Checks the breadcrumbs drawn from a log of visited pages, how many fit a width, how their names
 * are cut, and which title an address gets from the log.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { crumbName, returnCrumbs, returnResponsiveMaxCrumbNumber, visitedName } from './visited-pages.ts';

test('the trail of breadcrumbs', () => {
  // Log, current address, expected trail, and the home page if it isn't "home". Coming back to a
  // page drops the detour: in "home a b a c" the second "a" removes "b". A log that doesn't lead
  // from home to the address gives no trail.
  const cases: [string, string, string, string?][] = [
    ['home a b a c', 'c', 'home a c'],
    ['home a x b x', 'x', 'home a x'],
    ['home a b a b c', 'c', 'home a b c'],
    ['home a home b c', 'c', 'home b c'],
    ['home a home', 'home', 'home'],
    ['a home b', 'a', ''],
    ['a b', 'b', ''],
    ['a b', 'b', 'a b', 'a'],
  ];
  for (const [log, address, trail, home = 'home'] of cases) {
    const pages = log.split(' ').map((route) => ({ name: route, description: null, icon: null, image: null, route }));
    const crumbs = returnCrumbs(pages, home, address).map(({ route }) => route);
    assert.equal(crumbs.join(' '), trail, `${log}, on ${address}`);
  }
  assert.deepEqual([399, 400, 899, 900, 1499, 1500].map(returnResponsiveMaxCrumbNumber), [2, 4, 4, 5, 5, 6]);
  assert.deepEqual(['Bookings', 'Schedules'].map(crumbName), ['Bookings', 'Schedule...']);
});

test("a page's title is what that page called itself", () => {
  const page = (name: string, route: string) => ({ name, description: null, icon: null, image: null, route });
  const log = [page('Tea', '/products/tea'), page('Shop', '/products'), page('Reports', '/x?tab=1'), page('Charts', '/x?tab=2')];
  // Without a query, "/x" takes the later of its two entries, "Charts"; "/prod" merely begins like
  // "/products" and finds nothing.
  const cases: [string, string | undefined][] = [
    ['/products', 'Shop'],
    ['/products?search=tea', 'Shop'],
    ['/x?tab=1', 'Reports'],
    ['/x', 'Charts'],
    ['/prod', undefined],
  ];
  for (const [address, title] of cases) assert.equal(visitedName(log, address), title, address);
  assert.equal(visitedName([...log, page('Green tea', '/products/tea')], '/products/tea'), 'Green tea');
});
