/** Quick themes: a whole colour scheme from one colour. */

import { type FullTheme, type ThemeVariables, darken, hardcodedBackups, isDark, lighten, plainLook, readableOn } from './theme.ts';

export const quickThemeKinds = ['solid', 'navfeature', 'headerfeature', 'focusgrey'] as const;
type QuickThemeKind = (typeof quickThemeKinds)[number];

type Key = keyof FullTheme;

/**
 * The colour is used everywhere ("solid"), on the header bar ("navfeature"), on headings ("headerfeature"), or as an accent on grey
 * ("focusgrey"). Other settings keep their saved value.
 */
export function quickTheme(kind: string | null | undefined, color: string, saved: ThemeVariables): FullTheme | null {
  const column = quickThemeKinds.indexOf(kind as QuickThemeKind);
  if (column < 0) return null;

  const c = color;
  const k = readableOn(color);
  const a = accent(color);
  const current = <K extends Key>(key: K) => (saved[key] ?? hardcodedBackups[key]) as FullTheme[K];
  const hidden = current('booleanheadingbarhidden');
  const grey = '#f8f8f8';
  const line = '#cccccc';
  const text = '#333333';
  const white = '#ffffff';

  const alike: [value: string | boolean, ...keys: Key[]][] = [
    [c, 'sidemenuicon', 'orderbuttonbackground', 'footerbuttonbackground', 'appprimary', 'appsecondary', 'apptertiary'],
    [k, 'orderbuttontext', 'footerbuttontext', 'appprimarycontrast', 'appsecondarycontrast', 'apptertiarycontrast'],
    ['#222428', 'appdark'],
    ['#bbbbbb', 'appmedium'],
    [grey, 'signinbackground', 'applight', 'screenshotbackground'],
    [white, 'utilitybackground', 'sidemenubackground', 'appdarkcontrast'],
    [text, 'sidemenuheading', 'appmediumcontrast', 'applightcontrast', 'screenshottext', 'screenshottextfocus'],
    ['1px', 'headingborderwidth'],
    ['10px', 'headingborderradius', 'itemborderradius'],
    ['8px', 'itempadding'],
    ['5px', 'sidemenupadding', 'itemmarginbottom'],
    ['Raleway', 'fontname'],
    ['list', 'selectbookabledisplay', 'selectproductcollectiondisplay', 'selectproductdisplay', 'selectsubscribabledisplay'],
    ['list', 'selectcontentcontainerdisplay', 'selectcontentdisplay', 'selectrewarddisplay'],
    [false, 'booleanshowinstallprompt'],
  ];

  // prettier-ignore
  const byKind: [key: Key, solid: string | boolean, nav: string | boolean, header: string | boolean, grey: string | boolean][] = [
    ['navbarbackground',        c,    c,      c,     grey],
    ['navbaricons',             k,    k,      k,     c],
    ['navbarbottomborder',      c,    c,      c,     grey],
    ['sidemenunavbartitle',     k,    k,      k,     c],
    ['headingbarbackground',    c,    grey,   c,     grey],
    ['headingbarbottomborder',  c,    line,   c,     grey],
    ['headingbackground',       a,    c,      k,     grey],
    ['headingcontent',          k,    k,      c,     c],
    ['headingbordercolor',      a,    c,      c,     grey],
    ['sidemenuinnerborder',     c,    line,   line,  line],
    ['contentbackground',       c,    white,  white, grey],
    ['loadingspinnercolor',     k,    text,   text,  text],
    ['itembackground',          c,    grey,   grey,  grey],
    ['itemheading',             k,    c,      c,     c],
    ['itemsubheading',          k,    line,   line,  line],
    ['itemborder',              c,    grey,   grey,  grey],
    ['itemfeature',             k,    c,      c,     c],
    ['itemicon',                k,    c,      c,     c],
    ['signinfeature',           text, text,   text,  c],
    ['signinnote',              text, text,   text,  c],
    ['ordernotes',              c,    line,   line,  line],
    ['rewardstamp',             k,    c,      c,     c],
    ['addfeedbackbutton',       k,    c,      c,     c],
    ['staffbutton',             k,    c,      c,     c],
    ['staffbuttonicon',         c,    k,      k,     k],
    ['tabbarbackground',        c,    c,      grey,  grey],
    ['tabbaricon',              k,    k,      c,     c],
    ['tabbariconfocus',         k,    k,      c,     c],
    ['booleanheadingbarhidden', true, hidden, false, hidden],
  ];

  const made = new Map<string, string | boolean>();
  for (const [value, ...keys] of alike) for (const key of keys) made.set(key, value);
  for (const [key, ...values] of byKind) made.set(key, values[column]);
  return Object.fromEntries((Object.keys(hardcodedBackups) as Key[]).map((key) => [key, made.get(key) ?? current(key)])) as FullTheme;
}

/** The kind that the set-up wizard makes of the brand colour. Bars, buttons and icons take it. */
export const setupKind = 'navfeature';

/** What the wizard lays over that: a colour changes neither the font nor what people read. */
export const setupLook = ({ fontname }: ThemeVariables): ThemeVariables => ({ ...plainLook, fontname });

/**
 * The variables with another value in one of them. With a new brand colour goes all that the set-up had made of the old one and that
 * staff have left as it was. In earlier versions those were also headings and names; in a brand colour that is the colour of text, too,
 * they stay.
 */
export function withVariable(variables: ThemeVariables, name: string, value: unknown): ThemeVariables {
  const changed = { ...variables, [name]: value };
  const { appprimary: old } = variables;
  if (name !== 'appprimary' || !old || typeof value !== 'string') return changed;
  const [before, after] = [old, value].map((color) => quickTheme(setupKind, color, variables)!) as [FullTheme, FullTheme];
  const plain: ThemeVariables = plainLook;
  const goesAlong = (key: Key) => variables[key] === before[key] && before[key] !== after[key] && variables[key] !== plain[key];
  const derived = (Object.keys(before) as Key[]).filter(goesAlong);
  return { ...changed, ...Object.fromEntries(derived.map((key) => [key, after[key]])) };
}

/** A contrasting accent. Black needs a special case: multiplying its lightness changes nothing. */
function accent(color: string): string {
  if (!isDark(color)) return darken(color, 0.3);
  const lighter = lighten(color, 0.5);
  return lighter === '#000000' ? '#333333' : lighter;
}
