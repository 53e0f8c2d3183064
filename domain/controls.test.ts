/*
 * Checks the tiles that staff pages offer: how many each row has for a given user and business,
 * and whether they lead anywhere. The counts are exact, so adding or removing a tile means
 * changing them here. Routes are compared with `pageRoutes`, which ties the tiles to the real
 * addresses.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { entityControls, returnStaffRows, type Presence } from './controls.ts';
import { pageRoutes } from './routes.ts';

const everything = new Set<Presence>(['products', 'bookables', 'subscribables', 'submissions', 'entities', 'agent']);
/**
 * Gives the number of tiles in each row, by default for a developer in a business that has
 * everything.
 */
const sizes = (page: string, developer = true, present = everything) =>
  returnStaffRows(page, { developer, present }).map((row) => row.length);

test('tiles show to those who can use them', () => {
  assert.deepEqual([sizes('manager'), sizes('editor')], [[13], [14]]);
  assert.deepEqual(sizes('manager', false, new Set(['products'])), [9]);
  assert.deepEqual([sizes('navigation'), sizes('navigation', false)], [[7], [6]]);
  assert.deepEqual([sizes('settings'), sizes('settings', true, new Set())], [[5], [4]]);
  assert.deepEqual(sizes('marketing'), [3, 2, 3]);
  // `toString` is inherited by plain objects, so a bare lookup by page name would find something
  // there.
  assert.deepEqual([sizes('nosuchpage'), sizes('toString')], [[], []]);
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
const allPages = ['manager', 'editor', ...controlPages, 'theme', 'integrations', 'usertools', 'help', 'datamanagement'];

test('every tile leads to a staff page', () => {
  // Routes without a guard, or with `GuardGuard`, don't count as staff pages.
  const staffPaths = pageRoutes.filter(({ guard }) => guard && guard !== 'GuardGuard').map(({ path }) => path.split('/'));
  for (const { name, route, action } of allPages.flatMap((page) =>
    returnStaffRows(page, { developer: true, present: everything }).flat(),
  )) {
    const segments = route?.slice(1).split('/') ?? [];
    // A part that starts with a colon takes any value, but the number of parts must agree.
    const leads = staffPaths.some(
      (path) => path.length === segments.length && path.every((part, i) => part[0] === ':' || part === segments[i]),
    );
    // A tile either acts or leads somewhere; one with neither fails too.
    assert.ok(action ? !route : leads, `${name} ${route}`);
  }
});

test('an address keeps its parameters apart', () => {
  const [[, codes]] = returnStaffRows('checkout', { developer: false, present: everything });
  assert.deepEqual([codes.route, codes.queryParams], ['/checkout/manager/discount', { mode: 'store' }]);
});

test("the business's own records have tiles", () => {
  const forms = ['staff', 'user_display', 'staff_user', 'relator', 'staff_display'].map((object_type) => ({
    id: object_type,
    name: object_type,
    object_type,
    object: true,
  }));
  // Of these forms only `staff` and `staff_display` get a tile; `plain` has no object type.
  const tiles = entityControls([...forms, { id: 'plain', name: 'plain' }], [{ id: 'teams', name: 'Teams', icon: 'people' }]);
  assert.deepEqual(
    tiles.map(({ icon, route }) => `${icon} ${route}`),
    ['list /objects/staff', 'list /objects/staff_display', 'people /relators/teams'],
  );
});
