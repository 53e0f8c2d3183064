/*
 * Checks which tiles staff see, given their rights and the kinds of records present, and that
 * those tiles lead to existing staff pages. Most visibility tests compare exact counts, so adding
 * or removing a tile on a page counted here means changing its numbers. Routes are matched against
 * the app's own route table.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { entityControls, returnControlsByMode, returnStaffRows, type Presence } from './dashboard-tiles.ts';
import { pageRoutes } from './routes.ts';

const everything = new Set<Presence>(['products', 'bookables', 'subscribables', 'submissions', 'entities', 'agent']);
/**
 * One number per row of tiles, so [3, 2, 3] is three rows. The viewer is always a manager.
 */
const sizes = (page: string, developer = true, present = everything) =>
  returnStaffRows(page, { developer, manager: true, present }).map((row) => row.length);

test('tiles show to those who can use them', () => {
  const half = (mode: string, present = everything) => returnControlsByMode(mode, { developer: false, manager: true, present }).length;
  assert.deepEqual([half('manager'), half('editor'), half('reports')], [13, 14, 0]);
  // With products alone, four of the thirteen tiles go.
  assert.equal(half('manager', new Set(['products'])), 9);
  assert.deepEqual([sizes('navigation'), sizes('navigation', false)], [[7], [6]]);
  assert.deepEqual([sizes('settings'), sizes('settings', true, new Set())], [[5], [4]]);
  assert.deepEqual(sizes('marketing'), [3, 2, 3]);
  const plain = returnStaffRows('reports', { developer: false, manager: false, present: everything }).flat();
  assert.deepEqual(
    plain.map(({ name }) => name),
    ['USERS', 'FORMS'],
  );
  // "toString" is a name that plain objects inherit, so a careless lookup would find a function.
  // "manager" is a mode of the other function, not a page.
  assert.deepEqual([sizes('nosuchpage'), sizes('toString'), sizes('manager')], [[], [], []]);
});

const controlPages = [
  'reports',
  'userreports',
  'settings',
  'checkout',
  'checkout_bookings',
  'shipping',
  'navigation',
  'tools',
  'marketing',
];
/**
 * Kept by hand: a new page's tiles are tested only once it is named here. A misspelt name goes
 * unnoticed, because unknown pages give no rows.
 */
const allPages = [...controlPages, 'theme', 'integrations', 'usertools', 'help', 'datamanagement'];

test('every tile leads to a staff page', () => {
  // Routes without a guard, or with `GuardGuard`, don't count as staff pages.
  const staffPaths = pageRoutes.filter(({ guard }) => guard && guard !== 'GuardGuard').map(({ path }) => path.split('/'));
  const viewer = { developer: true, manager: true, present: everything };
  const halves = ['manager', 'editor'].flatMap((mode) => returnControlsByMode(mode, viewer));
  for (const { name, route, action } of [...halves, ...allPages.flatMap((page) => returnStaffRows(page, viewer).flat())]) {
    const segments = route?.slice(1).split('/') ?? [];
    // Both must have the same number of segments, and one that begins with ":" in the table
    // matches any text.
    const leads = staffPaths.some(
      (path) => path.length === segments.length && path.every((part, i) => part[0] === ':' || part === segments[i]),
    );
    // A tile has either an action or a route that leads somewhere, not both.
    assert.ok(action ? !route : leads, `${name} ${route}`);
  }
});

test('an address keeps its parameters apart', () => {
  // Picks the second tile of the first row, so reordering that row breaks this test.
  const [[, codes]] = returnStaffRows('checkout', { developer: false, manager: true, present: everything });
  assert.deepEqual([codes.route, codes.queryParams], ['/checkout/manager/discount', { mode: 'store' }]);
});

test("the business's own records have tiles", () => {
  const forms = ['staff', 'user_display', 'staff_user', 'relator', 'staff_display'].map((object_type) => ({
    id: object_type,
    name: object_type,
    object_type,
    object: true,
  }));
  const tiles = entityControls([...forms, { id: 'plain', name: 'plain' }], [{ id: 'teams', name: 'Teams', icon: 'people' }]);
  // Of the forms, only "staff" and "staff_display" become tiles. Forms come before relators, whose
  // tiles carry their own icon.
  assert.deepEqual(
    tiles.map(({ icon, route }) => `${icon} ${route}`),
    ['list /objects/staff', 'list /objects/staff_display', 'people /relators/teams'],
  );
});
