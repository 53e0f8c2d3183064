/*
 * Runs `findsControls` over a table of themes. Each row names one way to the page `/controls`,
 * gives a theme that holds that way or a closed form of it, and says whether staff on a phone get
 * there. The small builders fill in defaults, so that a row shows just what decides its case. The
 * last two checks stand apart, as they need a homepage of their own.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newToolbar, newToolbarElement, type ToolbarElement } from './header-bars.ts';
import { newHomepageRule } from './home-route.ts';
import { type MenuEntry, newMenuEntry } from './menu.ts';
import type { ThemeSettings } from './theme.ts';
import { findsControls } from './way-to-controls.ts';

/**
 * `own` is spread last, so a row can override the defaults and even the route.
 */
const entry = (route: string, own: Partial<MenuEntry> = {}): MenuEntry => ({ ...newMenuEntry([]), route, ...own });
/**
 * A bar counts when one of its show flags is on. No row sets one, so the rows that expect true
 * rely on the defaults of `newToolbar`.
 */
const bar = (type: ToolbarElement['type']) => [{ ...newToolbar(), elements: [{ ...newToolbarElement(), type }] }];
const controls = [entry('/controls')];
/**
 * With a template named, reaching the profile is not enough: `profileLinks` must lead to the
 * controls too.
 */
const sparse = { profileTemplate: 'one' } as const;

test('staff on a phone find the controls by any link that they can see, and not by others', async () => {
  const cases: [what: string, theme: ThemeSettings, finds: boolean][] = [
    ['nothing', {}, false],
    ['the left menu', { pages: controls }, true],
    ['a menu that is switched off', { pages: controls, theme: { booleanfeaturemenuhidden: true } }, false],
    ['a sub-page', { pages: [entry('/location', { dropdownPages: controls })] }, true],
    ['a sub-page of an entry for guests', { pages: [entry('/x', { authStates: ['unauthenticated'], dropdownPages: controls })] }, false],
    ['an entry for desktops', { pages: [entry('/controls', { platforms: ['desktop'] })] }, false],
    ['an entry for managers alone', { pages: [entry('/controls', { requiredGroups: ['manager'] })] }, false],
    ['tabs', { tabs: controls, theme: { booleanshowtabbar: true } }, true],
    ['tabs that nobody sees', { tabs: controls }, false],
    ['their home', { homepages: [{ ...newHomepageRule(), mode: 'authenticated', group: 'staff', route: '/controls' }] }, true],
    ['the home of others', { homepages: [{ ...newHomepageRule(), mode: 'authenticated', group: 'vip', route: '/controls' }] }, false],
    ['a button in the header', { toolbars: bar('controls-button') }, true],
    ['the profile', { toolbars: bar('avatar') }, true],
    ['a profile that has no such link', { toolbars: bar('avatar'), theme: sparse }, false],
  ];
  // `/location` as homepage keeps the start page from being the link that is found, unless a
  // homepage rule of the row leads elsewhere.
  for (const [what, theme, finds] of cases) assert.equal(await findsControls({ homepage: '/location', ...theme }, null, null), finds, what);
  assert.equal(await findsControls({ homepage: '' }, null, null), true, 'without a home people start on their profile');
  // The template that fails in the table passes here, because `customPages` gives the profile a
  // link to `/controls`.
  assert.equal(await findsControls({ homepage: '/profile', theme: sparse }, { customPages: controls }, null), true);
});
