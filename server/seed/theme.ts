import { type NavbarToolbar, newToolbar, newToolbarElement, type ToolbarElement } from '#domain/header-bars';
import { type HomepageRule, newHomepageRule } from '#domain/home-route';
import { type MenuEntry, newMenuEntry } from '#domain/menu';
import { hardcodedBackups, plainLook, type ThemeSettings, type ThemeVariables } from '#domain/theme';
import { wizardRoute } from '#domain/wizard';

export const members = ['authenticated'];
export const guests = ['unauthenticated'];
export const handhelds = ['android', 'ios', 'mobile', 'tablet', 'ipad'];
export const team = ['staff', 'manager', 'director'];

/** How a new business looks, and how its members and staff find their way. */
export const firstTheme = (): ThemeSettings => ({
  theme: variables,
  homepage: '/location',
  homepages: [home('manager', wizardRoute), ...team.map((group) => home(group, '/controls'))],
  toolbars: firstBars(),
  pages: [
    entry('Our studio', 'location', '/location'),
    entry('Book a class', 'calendar', '/bookables'),
    myBookings,
    entry('Memberships', 'ribbon', '/subscribables'),
    entry('Shop', 'bag-handle', '/products'),
    entry('Rewards', 'gift', '/rewards'),
    entry('Messages', 'chatbubbles', '/support', { authStates: members }),
    entry('Sign in', 'log-in', '/sign', { authStates: guests }),
    entry('Controls', 'settings', '/controls', { requiredGroups: team }),
  ],
  utilities: [],
  // On a desktop the menu stands beside the page, and says the same
  tabs: [
    entry('Studio', 'location', '/location', { platforms: handhelds }),
    entry('Book', 'calendar', '/bookables', { platforms: handhelds }),
    entry('Shop', 'bag-handle', '/products', { platforms: handhelds }),
    entry('Profile', 'person', '/profile', { platforms: handhelds, authStates: members }),
    entry('Sign in', 'log-in', '/sign', { platforms: handhelds, authStates: guests }),
  ],
  appstoreScreenshots: [],
  preloadPages: false,
  hideStandardHeaderPages: false,
});

/** The header bars of a page and of the menu beside it. */
export const firstBars = (): NavbarToolbar[] => [
  bar({
    name: 'Pages',
    elements: [
      element({ type: 'lh-menu' }),
      element({ type: 'back', backTextSupress: true }),
      element({ type: 'title' }),
      element({ type: 'utility-button' }),
      element({ type: 'option-button' }),
      element({ type: 'cart-button', hideRoutes: ['/profile', '/controls'] }),
      element({ type: 'avatar' }),
      // Only there once that menu has something in it
      element({ type: 'rh-menu' }),
    ],
  }),
  bar({
    name: 'Menu',
    minHeightOverride: '72px',
    showLhSidemenuOnly: true,
    showTop: false,
    showScroll: false,
    // The logo shows once there is one
    elements: [element({ type: 'brand' }), element({ type: 'heading', text: '{{appName}}' })],
  }),
];

/** The links on a member's profile. */
export const profileLinks = (): MenuEntry[] => [
  myBookings,
  entry('My purchases', 'receipt', '/purchases'),
  entry('My memberships', 'ribbon', '/subscriptions'),
  entry('Notifications', 'notifications', '/notifications'),
];

const variables: ThemeVariables = {
  ...hardcodedBackups,
  ...plainLook,
  appprimary: '#1f5c57',
  appprimarycontrast: '#ffffff',
  appsecondary: '#b84e32',
  appsecondarycontrast: '#ffffff',
  apptertiary: '#e8efe9',
  apptertiarycontrast: '#1f3533',
  appdark: '#1f2a2a',
  appdarkcontrast: '#ffffff',
  appmedium: '#5f6f6e',
  appmediumcontrast: '#ffffff',
  applight: '#f4f6f4',
  applightcontrast: '#1f2a2a',
  navbarbackground: '#ffffff',
  navbaricons: '#1f2a2a',
  navbarbottomborder: '#e3e6e8',
  tabbarbackground: '#ffffff',
  tabbaricon: '#5c656d',
  fontname: 'Muli',
  cardradius: 18,
  buttonradius: 14,
  sidemenuiconcolor: 'primary',
  profileiconcolor: 'primary',
  signinfeaturecolor: 'primary',
  signinbackgroundcolor: 'light',
  signinbackgroundopacity: 0.8,
  imagedefaultresolution: '1000px',
  booleanshowtabbar: true,
  booleanutilitymenuhidden: true,
  // These go with the business's colour, whatever becomes of that
  itemicon: undefined,
  tabbariconfocus: undefined,
};

/** Colours that make a good button on a white page, for staff who have none of their own. */
export const palette = [
  ...['#1f5c57', '#2e7d4f', '#5b7a24', '#946200', '#b84e32', '#b3364a'],
  ...['#a33a7c', '#6f45a3', '#4450a8', '#2463a6', '#2b6f80', '#3a444d'],
];

/** Shown at every location, also at those that come later. */
export const entry = (title: string, icon: string, route: string, rule: Partial<MenuEntry> = {}): MenuEntry => ({
  ...newMenuEntry([]),
  title,
  icon,
  route,
  ...rule,
});

/** What somebody has booked, in the menus and on the home pages. */
export const myBookings = entry('My bookings', 'ticket', '/bookings', { authStates: members });

export const home = (group: string, route: string): HomepageRule => ({ ...newHomepageRule(), mode: 'authenticated', group, route });

export const bar = (fields: Partial<NavbarToolbar>): NavbarToolbar => ({ ...newToolbar(), ...fields });

export const element = (fields: Partial<ToolbarElement>): ToolbarElement => ({ ...newToolbarElement(), ...fields });
