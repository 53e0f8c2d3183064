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
  row('Brand Logo', 'navbarlogo', 'Image', 'brand', 'Header Brand'),
  row('Brand Icon', 'inappicon', 'Image', 'brand', 'Icon'),
  row('Signin Background', 'signinbackground', 'Image', 'signin', 'Signin Background'),
  row('Signin Layout', 'signinTemplate', 'Signin-Select', 'signin', 'Signin Icon', signinLayouts),
  row('Signin Logo', 'signinlogo', 'Image', 'signin', 'Signin Logo'),
  row('Signin Modal Logo', 'signinmodallogo', 'Image', 'signin', 'Signin modal logo'),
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
  row('LH Sidemenu (disable)', 'booleanfeaturemenuhidden', 'Boolean', 'menu', 'LH Sidemenu'),
  row('RH Sidemenu (disable)', 'booleanutilitymenuhidden', 'Boolean', 'menu', 'RH Sidemenu '),
  row('Tabbar (enable)', 'booleanshowtabbar', 'Boolean', 'tabbar', 'Tabbar'),
  row('Tabbar Background Color', 'tabbarbackgroundcolor', 'Color-Select', 'tabbar', 'Tabbar (background-color)'),
  row('Sidemenu Icon Color', 'sidemenuiconcolor', 'Color-Select', 'menu', 'Sidemenu Icon'),
  row('Profile Background', 'profileBackground', 'Color-Select', 'profile', 'Sidemenu Icon'),
  row('Profile Layout', 'profileTemplate', 'Custom-Select', 'profile', 'Profile Icon', profileLayouts),
  row('Profile Icon Color', 'profileiconcolor', 'Color-Select', 'profile', 'Profile Icon'),
  row('Controls Header Background Color', 'controlsheader', 'Color-Select', 'Controls', 'Controls Header'),
  row('Signin Feature Color', 'signinfeaturecolor', 'Color-Select', 'signin', 'Signin'),
  row('Signin Background Color', 'signinbackgroundcolor', 'Color-Select', 'signin', 'Signin (background-color)'),
  row('Signin Background Opacity', 'signinbackgroundopacity', 'Number', 'signin', 'Signin (background-opacity)'),
  row('Card Radius', 'cardradius', 'Number', 'radius', 'Card Radius'),
  row('Button Radius', 'buttonradius', 'Number', 'radius', 'Button Radius'),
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
const capital = (text: string) => text[0]!.toUpperCase() + text.slice(1);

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
