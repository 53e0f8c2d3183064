import assert from 'node:assert/strict';
import { test } from 'node:test';
import { findPage, flatPages } from './menu.ts';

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
