import assert from 'node:assert/strict';
import { test } from 'node:test';
import { currentEntry, findPage, flatPages } from './menu.ts';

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
