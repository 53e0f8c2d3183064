/*
 * Checks in turn what could keep a menu or the tab bar from members, and gives the first reason
 * found with its remedy and the page for it.
 */
import { hasElement } from '#domain/header-bars';
import type { ThemeService } from '../../core/theme.service';

const theme = '/theme/manager?mode=detail';
const menus = {
  start: { name: 'LH', off: 'featuresDisabled', element: 'lh-menu' },
  end: { name: 'RH', off: 'utilitiesDisabled', element: 'rh-menu' },
} as const;

/** Why members don't find a menu, or for no menu the tabs, and where that can be changed. Null if they do. */
export function whyUnseen({ savedDefaults, tabs, toolbars, ...service }: ThemeService, side?: keyof typeof menus) {
  if (!side) {
    const remedy = 'Only pages with "Show tabs" have it until "Tabbar (enable)" is on in the theme.';
    return savedDefaults().booleanshowtabbar ? null : { heading: 'The tab bar is turned off', remedy, at: theme };
  }
  const { name, off, element } = menus[side];
  // The rest object carries only the service's own properties, so these two have to be fields
  // there and not methods of the class.
  if (service[off]()) {
    return {
      heading: 'This menu is turned off',
      remedy: `Nobody sees it until "${name} sidemenu (disable)" is off in the theme.`,
      at: theme,
    };
  }
  // One way in is enough: the element in some header bar, or a tab whose route is, for the start
  // side, toggle-lh-menu.
  if (toolbars().some((bar) => hasElement(bar, element)) || tabs().some(({ route }) => route === `toggle-${element}`)) return null;
  const remedy = `Add the element "${name} menu" to a header bar.`;
  return { heading: 'Phones have no button for this menu', remedy, at: '/pages/header-elements' };
}
