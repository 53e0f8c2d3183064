import { memberHomeRoute, startOfMembers } from './home-route.ts';
import { shownEntries } from './menu.ts';
import { type ProfileSettings, profileLinks } from './profile.ts';
import { type ThemeSettings, themeDefaults } from './theme.ts';
import { type Viewer, isOpenToGroups } from './visibility.ts';

/**
 * Whether staff can reach the dashboard on a phone: from their start page, a header bar, a menu, the tabs or the profile. Without a link
 * they would be locked out, as a phone app has no address bar.
 */
export async function findsControls(theme: ThemeSettings, profile: ProfileSettings | null, locationId: string | null): Promise<boolean> {
  const staff: Viewer = { platforms: ['android', 'ios', 'mobile'], signedIn: true, locationId, groups: ['staff'] };
  const variables = themeDefaults(theme);
  const isOpen = (item: object) => isOpenToGroups(item, staff.groups, { allIsEveryone: true });
  const elements = (theme.toolbars ?? [])
    .filter((bar) => isOpen(bar) && (bar.showTop || bar.showScroll || bar.showLhSidemenuOnly || bar.showRhSidemenuOnly))
    .flatMap((bar) => (bar.elements ?? []).filter(isOpen));
  const menus = [
    ...((!variables.booleanfeaturemenuhidden && theme.pages) || []),
    ...((!variables.booleanutilitymenuhidden && theme.utilities) || []),
    ...((variables.booleanshowtabbar && theme.tabs) || []),
  ];
  const home = await memberHomeRoute(theme.homepages ?? [], {
    homepage: startOfMembers(theme),
    version: '',
    platforms: staff.platforms,
    readGroupIds: async () => staff.groups,
    readActiveLocation: async () => locationId,
  });
  const links = [
    { route: home },
    ...shownEntries(menus, staff).flatMap((entry) => [entry, ...(entry.dropdownPages ?? [])]),
    ...elements.flatMap(({ subelements }) => subelements ?? []),
  ];
  const has = (type: string) => elements.some((element) => element.type === type);
  if (has('controls-button') || leads(links, 'controls')) return true;
  // The plain profile offers them by itself
  return (has('avatar') || leads(links, 'profile')) && (!variables.profileTemplate || leads(profileLinks(profile, staff), 'controls'));
}

const leads = (links: readonly { route?: string | null }[], to: string) =>
  links.some(({ route }) => route?.split('?')[0]!.replace(/^\//, '') === to);
