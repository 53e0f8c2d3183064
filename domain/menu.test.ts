/*
 * Pins down how an address finds its menu entry. There are three kinds of lookup: by the whole
 * address as it stands, by the closest entry above a path, and by path and query pairs among the
 * entries that one viewer sees. Each test builds its own menus as plain objects, so none depends
 * on another.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type MenuEntry, currentEntry, findPage, flatPages, wayInto, wayTo, waysOf } from './menu.ts';

test('a page finds its entry in the menus, their sub-entries and the tabs, in this order', () => {
  const flat = flatPages({
    pages: [{ title: 'left', route: '/a', dropdownPages: [{ title: 'under left', route: '/b' }] }],
    utilities: [
      { title: 'right', route: '/b' },
      { title: 'right', route: '/c', dropdownPages: [{ title: 'under right', route: '/d' }] },
    ],
    tabs: [
      { title: 'tab', route: '/a' },
      { title: 'tab', route: '/e', dropdownPages: [{ title: 'under tab', route: '/f' }] },
    ],
  });
  // Of two entries with one route the earlier counts: "/b" stands under the left menu and in the
  // right one. "/f" gives null, as sub-entries of tabs aren't collected.
  const found = (route: string) => findPage(flat, route)?.title ?? null;
  assert.deepEqual(['/a', '/b', '/c', '/d', '/e', '/f', '/a?x=1'].map(found), [
    'left',
    'under left',
    'right',
    'under right',
    'tab',
    null,
    null,
  ]);
  assert.deepEqual(flatPages({}), []);
});

test('the entry under which a page stands', () => {
  // "/controls/users/anna" lies under the first two, and the longer route wins. "/controlsx" lies
  // under neither, since a slash has to follow the route.
  const entries = [{ route: '/controls' }, { route: '/controls/users' }, { route: '/pages?mode=tabs' }, { route: null }];
  const cases: [string, string | undefined][] = [
    ['/controls', '/controls'],
    ['/controls?mode=editor', '/controls'],
    ['/controls/users/anna', '/controls/users'],
    ['/controlsx', undefined],
    ['/pages?mode=tabs', '/pages?mode=tabs'],
    ['/pages', undefined],
  ];
  for (const [address, route] of cases) assert.equal(currentEntry(entries, address)?.route, route, address);
});

test('a page is called what the menus call it, and an empty one leads on by the same names', () => {
  const way = (title: string, route: string, rule: Partial<MenuEntry> = {}): MenuEntry => ({ title, route, ...rule });
  const viewer = { platforms: ['mobile'], signedIn: true, locationId: null, groups: [] };
  const menus = {
    pages: [
      way('Join us', '/subscribables', { authStates: ['unauthenticated'] }),
      way('Manage', '/bookables/manager', { requiredGroups: ['all'] }),
      way('Lessons', '/groups/lessons?forceMenu=true', { dropdownPages: [way('Gear', '/products')] }),
      way(' ', '/bookables'),
      way('Cats', '/objects/pets?type=cat'),
      way('Pets', 'objects/pets'),
    ],
    tabs: [way('Book', '/bookables'), way('Shop', '/products'), way('Cart', 'cart')],
    profile: [way('My things', '/purchases'), way('Membership', '/subscribables')],
    utilities: [way('Receipts', '/purchases')],
  };
  // "Join us" is hidden from somebody signed in, and the entry with a blank title is dropped, so
  // "/subscribables" and "/bookables" get their names from menus further on.
  const ways = waysOf(menus, viewer);
  const names: [string, string | undefined][] = [
    ['/subscribables', 'Membership'],
    ['/bookables', 'Book'],
    ['/bookables/yoga', undefined],
    ['/groups/lessons', 'Lessons'],
    ['/products?find=mat', 'Gear'],
    ['/purchases', 'My things'],
    ['/objects/pets?type=cat&forceBack=true', 'Cats'],
    ['/objects/pets?type=dog', 'Pets'],
  ];
  for (const [address, name] of names) assert.equal(wayTo(ways, address)?.title, name, address);

  assert.equal(wayInto(ways, ['/bookables', '/groups'])?.title, 'Book');
  const withoutTabs = waysOf({ ...menus, tabs: [] }, viewer);
  // Were "Manage" among the candidates, it would win here, because its list is named before
  // "/groups".
  assert.equal(wayInto(withoutTabs, ['/bookables', '/groups'])?.title, 'Lessons', 'no page of staff');
  assert.equal(wayInto(ways, ['/sequences']), null);
});
