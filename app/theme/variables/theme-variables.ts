import { readability } from '#domain/colors';
import {
  type ColorFamily,
  type ThemeImages,
  type ThemeVariables,
  asColor,
  colorFamilies,
  familyColor,
  familyContrast,
} from '#domain/theme';
import { capital } from '#domain/users';

export type VariableType = 'Image' | 'Color' | 'Color-Select' | 'Boolean' | 'Number' | 'Signin-Select' | 'Custom-Select' | 'Font';

interface Option {
  name: string;
  value: string | null;
  /** What staff should know before they choose it. */
  note?: string;
}

/** One thing that staff can change about the app's look. */
export interface ThemeVariableEntry {
  name: string;
  /** Of an "Image" the key among the theme's pictures, else that of a theme variable. */
  variable: keyof ThemeVariables | keyof ThemeImages;
  type: VariableType;
  groupId: string;
  description: string;
  select?: readonly Option[];
}

const signinLayouts: Option[] = [
  { name: 'One', value: 'one', note: 'One step at a time over the background picture, with the forms on a card.' },
  { name: 'Two', value: 'two', note: 'One step at a time on the plain background color.' },
];

const profileLayouts: Option[] = [
  { name: 'One', value: 'one', note: 'A calling card, whose lines unfold for changes.' },
  { name: 'Two', value: 'two', note: 'A form with the picture in it, and the ways out below.' },
];

const row = (
  name: string,
  variable: ThemeVariableEntry['variable'],
  type: VariableType,
  groupId: string,
  about: string,
  select?: Option[],
): ThemeVariableEntry => ({
  name,
  variable,
  type,
  groupId,
  description: `Here is the description for ${about}`,
  ...(select && { select }),
});

/** In the order in which staff see them, and their groups. */
export const themeVariables: readonly ThemeVariableEntry[] = [
  row('Brand logo', 'navbarlogo', 'Image', 'brand', 'Header brand'),
  row('Brand icon', 'inappicon', 'Image', 'brand', 'Icon'),
  row('Sign-in background', 'signinbackground', 'Image', 'signin', 'Sign-in background'),
  row('Sign-in layout', 'signinTemplate', 'Signin-Select', 'signin', 'Sign-in icon', signinLayouts),
  row('Sign-in logo', 'signinlogo', 'Image', 'signin', 'Sign-in logo'),
  row('Sign-in modal logo', 'signinmodallogo', 'Image', 'signin', 'Sign-in modal logo'),
  row('Primary', 'appprimary', 'Color', 'color', 'primary color'),
  row('Primary (contrast)', 'appprimarycontrast', 'Color', 'color', 'Primary (contrast)'),
  row('Secondary', 'appsecondary', 'Color', 'color', 'secondary color'),
  row('Secondary (contrast)', 'appsecondarycontrast', 'Color', 'color', 'Secondary(contrast)'),
  row('Tertiary', 'apptertiary', 'Color', 'color', 'Tertiary'),
  row('Tertiary (contrast)', 'apptertiarycontrast', 'Color', 'color', 'Tertiary(contrast)'),
  row('Light', 'applight', 'Color', 'color', 'Light'),
  row('Light (contrast)', 'applightcontrast', 'Color', 'color', 'Light(contrast)'),
  row('Medium', 'appmedium', 'Color', 'color', 'Medium'),
  row('Medium (contrast)', 'appmediumcontrast', 'Color', 'color', 'Medium(contrast)'),
  row('Dark', 'appdark', 'Color', 'color', 'Dark'),
  row('Dark (contrast)', 'appdarkcontrast', 'Color', 'color', 'Dark(contrast)'),
  row('LH sidemenu (disable)', 'booleanfeaturemenuhidden', 'Boolean', 'menu', 'LH sidemenu'),
  row('RH sidemenu (disable)', 'booleanutilitymenuhidden', 'Boolean', 'menu', 'RH sidemenu '),
  row('Tabbar (enable)', 'booleanshowtabbar', 'Boolean', 'tabbar', 'Tabbar'),
  row('Tabbar background color', 'tabbarbackgroundcolor', 'Color-Select', 'tabbar', 'Tabbar (background-color)'),
  row('Sidemenu icon color', 'sidemenuiconcolor', 'Color-Select', 'menu', 'Sidemenu icon'),
  row('Profile background', 'profileBackground', 'Color-Select', 'profile', 'Sidemenu icon'),
  row('Profile layout', 'profileTemplate', 'Custom-Select', 'profile', 'Profile icon', profileLayouts),
  row('Profile icon color', 'profileiconcolor', 'Color-Select', 'profile', 'Profile icon'),
  row('Controls header background color', 'controlsheader', 'Color-Select', 'Controls', 'Controls header'),
  row('Sign-in feature color', 'signinfeaturecolor', 'Color-Select', 'signin', 'Sign in'),
  row('Sign-in background color', 'signinbackgroundcolor', 'Color-Select', 'signin', 'Sign-in (background-color)'),
  row('Sign-in background opacity', 'signinbackgroundopacity', 'Number', 'signin', 'Sign-in (background-opacity)'),
  row('Card radius', 'cardradius', 'Number', 'radius', 'Card radius'),
  row('Button radius', 'buttonradius', 'Number', 'radius', 'Button radius'),
  row('Font', 'fontname', 'Font', 'font', 'Font'),
];

/** What a search and a chosen group leave. Both are empty where nobody has set them. */
export const foundVariables = (term: string, group: string): ThemeVariableEntry[] =>
  themeVariables.filter(
    ({ name, variable, groupId }) =>
      (!group || groupId === group) && [name, variable].some((text) => text.toLowerCase().includes(term.toLowerCase())),
  );

/** The icon of a variable, by what is stored in it and what it is called. */
export function iconOf(value: unknown, key: string, { type }: Pick<ThemeVariableEntry, 'type'>): string {
  const text = String(value ?? '');
  if (type === 'Image') return 'image';
  if (text.includes('#')) return 'color-palette';
  if (text.includes('px')) return 'apps';
  if (key.includes('boolean')) return 'power';
  return key === 'fontname' ? 'text' : 'clipboard';
}

const families: readonly ColorFamily[] = ['light', 'medium', 'dark', 'primary', 'secondary', 'tertiary'];

/** What there is to choose from. Undefined for what isn't chosen from a list. */
export function optionsOf({ type, select = [] }: ThemeVariableEntry, fonts: readonly string[]): readonly Option[] | undefined {
  if (type === 'Font') return fonts.map((name) => ({ name, value: name }));
  if (type === 'Color-Select') return [...families.map((value) => ({ name: capital(value), value })), { name: 'None', value: null }];
  if (type === 'Signin-Select')
    return [...select, { name: 'None', value: null, note: 'The background picture, with forms that slide over it.' }];
  if (type === 'Custom-Select')
    return [...select, { name: 'Default', value: null, note: 'The member above, everything else in a list below.' }];
  return undefined;
}

/** In pixels. Every member fetches these pictures, so none is kept larger than a sharp screen shows it. */
export const mostHeightOf = (key: string): number => (key === 'navbarlogo' || key === 'inappicon' ? 256 : 700);

/** The colour family that a "Color" belongs to. */
export const familyOf = (key: string): ColorFamily | undefined =>
  colorFamilies.find((family) => key === `app${family}` || key === `app${family}contrast`);

/** Why a colour is a bad choice, with these variables on the screen; null where text can be read. */
export function colorProblem(variables: ThemeVariables, key: string): string | null {
  const family = familyOf(key);
  if (!family) return null;
  if (!asColor(variables[key as `app${ColorFamily}`])) return 'This is no color.';
  if (readability(familyColor(variables, family)!, familyContrast(variables, family)!) >= 4.5) return null;
  return key.endsWith('contrast')
    ? `Text in this color is hard to read on "${capital(family)}".`
    : `Text on this color is hard to read. Change "${capital(family)} (contrast)" as well.`;
}
