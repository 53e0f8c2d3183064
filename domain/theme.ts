/** The theme: colours, fonts and layout that staff choose, as CSS variables. */

import { colorIn, mixed, partsOf, readability, withLightness } from './colors.ts';
import type { NavbarToolbar } from './header-bars.ts';
import type { HomepageRule } from './home-route.ts';
import type { MenuEntry } from './menu.ts';
import type { StatusbarType } from './routes.ts';

/** The colours that staff choose from by name, wherever a colour is asked for. */
export const colorFamilies = ['primary', 'secondary', 'tertiary', 'dark', 'medium', 'light'] as const;
export type ColorFamily = (typeof colorFamilies)[number];

/** The look of a business that hasn't chosen one yet. */
export const hardcodedBackups = {
  appprimary: '#333333',
  appprimarycontrast: '#ffffff',
  appsecondary: '#333333',
  appsecondarycontrast: '#ffffff',
  apptertiary: '#333333',
  apptertiarycontrast: '#ffffff',
  appdark: '#333333',
  appdarkcontrast: '#ffffff',
  appmedium: '#999999',
  appmediumcontrast: '#333333',
  applight: '#f8f8f8',
  applightcontrast: '#333333',

  fontname: 'Raleway',

  navbarbackground: '#f8f8f8',
  navbaricons: '#333333',
  navbarbottomborder: '#f8f8f8',
  sidemenunavbartitle: '#333333',

  headingbarbackground: '#f8f8f8',
  headingbarbottomborder: '#f8f8f8',
  headingbackground: '#f8f8f8',
  headingcontent: '#333333',
  headingbordercolor: '#333333',
  headingborderwidth: '1px',
  headingborderradius: '10px',

  utilitybackground: '#ffffff',
  sidemenubackground: '#ffffff',
  sidemenuicon: '#333333',
  sidemenuheading: '#333333',
  sidemenuinnerborder: '#cccccc',
  sidemenupadding: '5px',

  contentbackground: '#ffffff',
  loadingspinnercolor: '#333',
  itembackground: '#f8f8f8',
  itemheading: '#333',
  itemsubheading: '#666',
  itemborder: '#ccc',
  itemfeature: '#888',
  itemicon: '#888',
  itemborderradius: '6px',
  itempadding: '5px',
  itemmarginbottom: '5px',

  signinbackground: '#f8f8f8',
  signinfeature: '#333333',
  signinnote: '#333333',

  orderbuttonbackground: '#ccc',
  orderbuttontext: '#333',
  ordernotes: '#bbb',
  footerbuttonbackground: '#f8f8f8',
  footerbuttontext: '#333',
  rewardstamp: '#333',
  addfeedbackbutton: '#333',
  staffbutton: '#333',
  staffbuttonicon: '#fff',

  tabbarbackground: '#f8f8f8',
  tabbaricon: '#555',
  tabbariconfocus: '#333',

  selectbookabledisplay: 'list',
  selectproductcollectiondisplay: 'list',
  selectproductdisplay: 'list',
  selectsubscribabledisplay: 'list',
  selectcontentcontainerdisplay: 'list',
  selectcontentdisplay: 'list',
  selectrewarddisplay: 'list',

  booleansplitdisabled: false,
  booleansplittoggle: false,
  booleanfeaturemenuhidden: false,
  booleanutilitymenuhidden: false,
  booleanheadingbarhidden: true,
  booleanshowtabbar: false,
  booleanshowinstallprompt: false,

  screenshotbackground: '#f8f8f8',
  screenshottext: '#333333',
  screenshottextfocus: '#333333',
};

export type FullTheme = typeof hardcodedBackups;

/** Any key may be missing from what a business has stored. */
export interface ThemeVariables extends Partial<FullTheme> {
  sidemenuiconcolor?: ColorFamily | null;
  tabbarbackgroundcolor?: ColorFamily | null;
  profileiconcolor?: ColorFamily | null;
  profileBackground?: ColorFamily | null;
  controlsheader?: ColorFamily | null;
  signinfeaturecolor?: ColorFamily | null;
  signinbackgroundcolor?: ColorFamily | null;
  signinbackgroundopacity?: number | null;
  /** Unset means the default layout. */
  signinTemplate?: 'one' | 'two' | null;
  profileTemplate?: 'one' | 'two' | null;
  /** In pixels. */
  cardradius?: number | string | null;
  buttonradius?: number | string | null;
  /** A height such as "800px". */
  imagedefaultresolution?: string | number | null;
}

/** `theme/theme`. Every editor merges only the fields that it owns. */
export interface ThemeSettings {
  theme?: ThemeVariables;
  toolbars?: NavbarToolbar[];
  homepage?: string;
  homepages?: HomepageRule[];
  pages?: MenuEntry[];
  utilities?: MenuEntry[];
  tabs?: MenuEntry[];
  appstoreScreenshots?: MenuEntry[];
  preloadPages?: boolean;
  hideStandardHeaderPages?: boolean;
}

/** `theme/images` holds these under `images`: download addresses, or nothing. */
export type ThemeImages = Record<'navbarlogo' | 'signinlogo' | 'signinmodallogo' | 'inappicon' | 'signinbackground', string | null>;

export const availableFonts = [
  ...['Cabin Sketch', 'Indie Flower', 'Flamenco', 'Playfair Display', 'Raleway', 'Satisfy', 'Alagreya', 'Capriola', 'Cutive', 'Delius'],
  ...['Fauna', 'Inika', 'LifeSavers', 'Mitr', 'PermanantMarker', 'PoorStory', 'Saira', 'Slabo', 'Sodafione', 'Poppins', 'Roboto'],
  ...['Zilla-slab', 'Oswald', 'Futura', 'Arial', 'Ubuntu', 'Calibri', 'Franklin', 'Avenir', 'Bodoni', 'Helveticaneue', 'Lato'],
  ...['Montserrat', 'Muli', 'Aleo', 'Chakrapetch', 'Comfortaa', 'Exo2', 'Quicksand'],
];

/** The ground of a page that has no colour of its own. */
export const plainGround = '#f6f7f7';

/** White cards on light grey, and headings and names in the colour of text: what a business begins with, whatever its own colour is. */
export const plainLook = {
  contentbackground: plainGround,
  itembackground: '#ffffff',
  itemheading: '#1f2328',
  itemsubheading: '#5c656d',
  itemborder: '#e3e6e8',
  headingbackground: plainGround,
  headingcontent: '#1f2328',
  headingbordercolor: plainGround,
} satisfies ThemeVariables;

/** The stored variables, or defaults if there are none at all. Single missing ones stay missing. */
export const themeDefaults = (settings: ThemeSettings | null | undefined): ThemeVariables => settings?.theme ?? hardcodedBackups;

export const asColor = (text: string | null | undefined) => (text && colorIn(text) ? text : undefined);

/** The chosen colour of a family. Undefined where there is none that can be read as a colour. */
export const familyColor = (variables: ThemeVariables, family: ColorFamily | null | undefined) =>
  asColor(family && variables[`app${family}`]);

/** What can be read on the family's colour, also where staff have chosen no contrast for it. */
export function familyContrast(variables: ThemeVariables, family: ColorFamily | null | undefined): string | undefined {
  const color = familyColor(variables, family);
  return asColor(family && variables[`app${family}contrast`]) ?? (color && readableOn(color));
}

/**
 * A family's colour on a ground that staff have chosen too. Text and lines take the nearest tone that can be read there.
 * On a ground of the same colour everything would vanish, so the family's two colours change places.
 */
export function featureOn(variables: ThemeVariables, family: ColorFamily, ground: string = plainGround) {
  const [color, contrast] = [familyColor(variables, family), familyContrast(variables, family)];
  if (!color || !contrast) return null;
  const same = readability(color, ground) < 1.2;
  return same
    ? { color: contrast, contrast: legible(color, contrast), ink: legible(contrast, ground) }
    : { color, contrast, ink: legible(color, ground) };
}

export const readableOn = (color: string) => (isDark(color) ? '#ffffff' : '#000000');

/** The same for any style of a background, as far as it names a colour. */
export function readableOver(background: string | null | undefined): string | undefined {
  const color = background?.match(/#[\da-f]{3,8}\b|(rgb|hsl)a?\([^()]*\)/i)?.[0] ?? background ?? '';
  return colorIn(color) ? readableOn(color) : undefined;
}

/** This colour where text in it can be read on the ground, else the nearest tone that can. */
export function legible(color: string, ground: string): string {
  // On a middling colour the one that looks right may be the one that can't be read
  const ink = ['#ffffff', '#000000'].sort((one, other) => readability(other, ground) - readability(one, ground))[0]!;
  for (let share = 0; share < 100; share += 10) {
    const tone = share ? mixed(color, ink, share) : color;
    if (readability(tone, ground) >= 4.5) return tone;
  }
  return ink;
}

/** Something that is no colour counts as light, as the app's own ground is. */
export function isDark(color: string | null | undefined): boolean {
  if (!colorIn(color ?? '')) return false;
  const [r, g, b] = partsOf(color!);
  return 299 * r + 587 * g + 114 * b < 128_000;
}

export const lighten = (color: string, ratio: number) => withLightness(color, 1 + ratio);
export const darken = (color: string, ratio: number) => withLightness(color, 1 - ratio);

/** A colour as text for style rules. Without an opacity it is solid; 0 is see-through. */
export function hexToRGB(color: string, opacity?: number | string | null): string {
  const parts = partsOf(color).join(', ');
  return opacity == null ? `rgb(${parts})` : `rgba(${parts}, ${opacity})`;
}

/** The sign page's ground, and what is written and pressed on it. */
export function signinColors(
  variables: ThemeVariables,
  background: ColorFamily | null | undefined,
  feature: ColorFamily | null | undefined,
) {
  const ground = familyColor(variables, background ?? 'light');
  return { ground, ink: familyContrast(variables, background ?? 'light'), feature: featureOn(variables, feature ?? 'primary', ground) };
}

/** The sign page's picture under a veil of the theme's colour. */
export function signinBackground(variables: ThemeVariables, image: string | null | undefined): string {
  const color = familyColor(variables, variables.signinbackgroundcolor ?? 'light') ?? hardcodedBackups.applight;
  const veil = hexToRGB(color, variables.signinbackgroundopacity || 0.5);
  return gradientOver(image, veil, veil);
}

/** Two colours from top to bottom, with a picture beneath them. */
export const gradientOver = (image: string | null | undefined, top: string, bottom: string) =>
  `linear-gradient(${top}, ${bottom})${image ? `, url(${JSON.stringify(image)}) center center / cover no-repeat` : ''}`;

export type Styles = Record<string, string>;

export const cssOf = (styles: Styles): string =>
  Object.entries(styles)
    .map(([name, value]) => `${name}: ${value};`)
    .join(' ');

/** The control kit's variables of one family. */
export function familyStyles(family: ColorFamily, { color, contrast, ink }: { color: string; contrast: string; ink: string }): Styles {
  return {
    [`--ion-color-${family}`]: color,
    [`--ion-color-${family}-rgb`]: partsOf(color).join(', '),
    [`--ion-color-${family}-contrast`]: contrast,
    [`--ion-color-${family}-contrast-rgb`]: partsOf(contrast).join(', '),
    [`--ion-color-${family}-shade`]: darken(color, 0.5).toUpperCase(),
    [`--ion-color-${family}-tint`]: lighten(color, 0.5).toUpperCase(),
    [`--ink-${family}`]: ink,
  };
}

/** Room that a screenshot's frame covers, in pixels. */
export interface SafeArea {
  top: number;
  bottom: number;
}

/**
 * The root element's whole style. A family without a colour is left to the app's style sheet, as are unset corners:
 * the control kit has no variables for those, so the style sheet hands `--card-radius` and `--button-radius` on to it.
 * `--ink-primary` and the like are for text and icons, since a bright colour that makes a good button can't be read on white.
 */
export function themeCss(variables: ThemeVariables, safeArea?: SafeArea | null): string {
  const css: string[] = [];
  const set = (name: string, value: string) => css.push(`--${name}: ${value};`);

  for (const family of colorFamilies) {
    const color = familyColor(variables, family);
    const contrast = familyContrast(variables, family);
    if (color && contrast) css.push(cssOf(familyStyles(family, { color, contrast, ink: legible(color, plainGround) })));
  }
  // How a header bar looks that has no colour of its own
  const bar = asColor(variables.navbarbackground);
  const icons = asColor(variables.navbaricons) ?? (bar && readableOn(bar));
  const line = asColor(variables.navbarbottomborder);
  if (bar) set('navbarbackground', bar);
  if (icons) set('navbaricons', legible(icons, bar ?? '#ffffff'));
  if (line) set('navbarbottomborder', line);
  const tabs = asColor(variables.tabbarbackground);
  if (tabs) {
    set('tabbarbackground', tabs);
    set('tabbaricon', legible(asColor(variables.tabbaricon) ?? readableOn(tabs), tabs));
    set('tabbariconfocus', legible(asColor(variables.tabbariconfocus) ?? familyColor(variables, 'primary') ?? readableOn(tabs), tabs));
  }
  if (variables.fontname) set('fontname', variables.fontname);
  if (Number(variables.cardradius)) set('card-radius', `${variables.cardradius}px`);
  if (Number(variables.buttonradius)) set('button-radius', `${variables.buttonradius}px`);
  if (safeArea) {
    set('ion-safe-area-top', `${safeArea.top}px`);
    set('ion-safe-area-bottom', `${safeArea.bottom}px`);
  }
  return css.join(' ');
}

/** The greatest height in pixels to which pictures are scaled before they are uploaded. */
export const maxImageSize = ({ imagedefaultresolution }: ThemeVariables): number => parseInt(`${imagedefaultresolution}`, 10) || 500;

/** How a phone's status bar goes with the page below it. Null: it stays as it is. */
export function statusbarLook(
  type: StatusbarType | undefined,
  variables: ThemeVariables,
  firstToolbar: Pick<NavbarToolbar, 'color'> | undefined,
): { background: string; text: 'light' | 'dark' } | null {
  if (!type) return null;
  if (type === 'staff') return { background: '#f8f8f8', text: 'dark' };
  const family = type === 'sign' ? variables.signinbackgroundcolor : firstToolbar?.color;
  const background = familyColor(variables, family) ?? '#ffffff';
  return { background, text: isDark(background) ? 'light' : 'dark' };
}
