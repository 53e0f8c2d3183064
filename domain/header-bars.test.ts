/*
 * Checks when header bars are shown, whether a page gets a menu or a back button, how names go
 * into staff's text and where a search leads. The bar cases are laid over a new toolbar's
 * defaults, so each one states only the settings it changes.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  menuOrBack,
  newToolbar,
  newToolbarSubelement,
  raisesForceMenu,
  returnAdjustedText,
  searchTarget,
  showToolbar,
  type NavbarMode,
  type NavbarToolbar,
} from './header-bars.ts';

const scrolled = (currentY: number) => ({ detail: { currentY } });

test('which bars a header draws', () => {
  const cases: [string, Partial<NavbarToolbar>, boolean, { mode?: NavbarMode; y?: number; address?: string }?][] = [
    ['a new bar', {}, true],
    ['at the top only, before any scrolling', { showScroll: false }, true],
    ['at the top only, scrolled', { showScroll: false }, false, { y: 1 }],
    ['at the top only, scrolled back', { showScroll: false }, true, { y: 0 }],
    ['scrolled only, at the top', { showTop: false }, false],
    ['scrolled only, scrolled', { showTop: false }, true, { y: 30 }],
    ['neither', { showTop: false, showScroll: false }, false, { y: 30 }],
    ['its address', { showRoutes: ['/bookings'] }, true],
    ['its address with a query', { showRoutes: ['/bookings'] }, false, { address: '/bookings?tab=2' }],
    ['an address that nobody filled in', { showRoutes: ['', ' '] }, true],
    ['one address, and one that nobody filled in', { showRoutes: ['', '/shop'] }, false],
    ['shown and hidden at once', { showRoutes: ['/bookings'], hideRoutes: ['/bookings'] }, false],
    ['everyone required', { requiredGroups: ['all'] }, true],
    ['everyone restricted', { restrictedGroups: ['all'] }, false],
    ['a member of one restricted group', { restrictedGroups: ['vip', 'gold'] }, false],
    ['a menu bar on a page', { showLhSidemenuOnly: true }, true],
    [
      'a menu bar in its menu, whatever its tests',
      { showLhSidemenuOnly: true, showTop: false, hideRoutes: ['/bookings'] },
      true,
      { mode: 'lh-sidemenu' },
    ],
    ['a menu bar in the other menu', { showLhSidemenuOnly: true }, false, { mode: 'rh-sidemenu' }],
  ];
  // A case without a fourth entry is a content page at '/bookings' that has not reported any
  // scrolling.
  for (const [name, bar, shown, { mode = 'content', y, address = '/bookings' } = {}] of cases) {
    // The person is in 'gold', which is enough to hide a bar restricted to 'vip' and 'gold'.
    // Comparing y with undefined lets y: 0 count as a real report, while null means that there was
    // none.
    const place = { mode, address, groups: ['gold'], scroll: y === undefined ? null : scrolled(y) };
    assert.equal(showToolbar({ ...newToolbar(), ...bar }, place), shown, name);
  }
});

test('menu or back', () => {
  const page = { homeRoute: '/home', entry: null };
  assert.ok(raisesForceMenu('/home', page));
  // The address is only searched for the word forceMenu, so even '=false' raises the menu.
  assert.ok(raisesForceMenu('/x?forceMenu=false', page));
  assert.ok(!raisesForceMenu('/home?x=1', page));
  assert.equal(menuOrBack({ hasEntry: true, forceMenu: true, forceBack: true }), 'back');
  assert.equal(menuOrBack({ hasEntry: false, forceMenu: true, forceBack: false }), 'menu');
  assert.equal(menuOrBack({ hasEntry: false, forceMenu: false, forceBack: false }), 'back');
});

test("a member's name in staff's text is text", () => {
  const text = '<b>Hi {{firstName}} {{lastName}}</b>, {{firstName}}';
  // Each placeholder is filled once, so the second {{firstName}} stays. The '$&' survives as text
  // because the replacement is a function; in a replacement string it would insert the matched
  // placeholder.
  assert.equal(returnAdjustedText(text, { firstName: '<i>$&', lastName: "o'neil" }), '<b>Hi &lt;I&gt;$&amp; O&#39;Neil</b>, {{firstName}}');
  assert.equal(returnAdjustedText(text, null), '<b>Hi  </b>, {{firstName}}');
  assert.equal(returnAdjustedText(null, null), '');
  assert.equal(returnAdjustedText('{{appName}}', null, 'Ben & Co'), 'Ben &amp; Co');
});

test('where a search leads', () => {
  const entries = [null, 'Yoga classes', 'All classes'].map((title) => ({ ...newToolbarSubelement(), title, route: `/${title}` }));
  assert.equal(searchTarget(entries, 'classes'), '/Yoga classes');
  // Every title contains the empty text, but the entry with a null title is passed over, so the
  // second one wins.
  assert.equal(searchTarget(entries, ''), '/Yoga classes');
  // Case counts: no title contains 'CLASSES', so the last entry is taken.
  assert.equal(searchTarget(entries, 'CLASSES'), '/All classes');
  assert.equal(searchTarget([], 'classes'), null);
});
