/*
 * Checks the list of theme variables against the theme code that uses it: searching and grouping,
 * the CSS made from stored values, the choices on offer and the warnings about colors. Each test
 * but the one on choices runs a table of cases through one loop. The cases use the real list and
 * the real backups, so adding a variable or a font can change the expected counts.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type ThemeVariables, availableFonts, hardcodedBackups, themeCss } from '#domain/theme';
import { colorProblem, foundVariables, optionsOf, themeVariables } from './theme-variables.ts';

test('a search and a group find their variables, in the order of the page', () => {
  // A number stands for how many are found, a list for the exact names in order. "buttonradius"
  // matches only the variable, since the name has a space; the group, unlike the term, must match
  // in case.
  const cases: [term: string, group: string, names: string[] | number][] = [
    ['', '', 33],
    ['CONTRAST', '', 6],
    ['icon', 'profile', ['Profile icon color']],
    ['buttonradius', '', ['Button radius']],
    ['', 'Controls', ['Controls header background color']],
    ['', 'controls', 0],
  ];
  for (const [term, group, expected] of cases) {
    const names = foundVariables(term, group).map(({ name }) => name);
    assert.deepEqual(typeof expected === 'number' ? names.length : names, expected, `${term} in ${group}`);
  }
});

test('what is stored for a variable is on the screen', () => {
  const cases: [stored: ThemeVariables, css: string | RegExp][] = [
    [{ appprimary: '#b3364a' }, '--ion-color-primary: #b3364a;'],
    [{ appdarkcontrast: '#ffee00' }, '--ion-color-dark-contrast: #ffee00;'],
    [{ fontname: 'Exo2' }, '--fontname: Exo2;'],
    [{ cardradius: 2.5 }, '--card-radius: 2.5px;'],
    [{ cardradius: 0 }, /^(?!.*--card-radius)/],
    [{ buttonradius: null }, /^(?!.*--button-radius)/],
  ];
  for (const [stored, expected] of cases) {
    // The stored value is spread last, so 0 and null must override the 8 and leave no radius in
    // the CSS.
    const css = themeCss({ ...hardcodedBackups, cardradius: 8, buttonradius: 8, ...stored });
    assert.ok(typeof expected === 'string' ? css.includes(expected) : expected.test(css), `${JSON.stringify(stored)} gives ${css}`);
  }
});

test('every choice stores what the theme reads', () => {
  const values = (variable: string) =>
    optionsOf(
      themeVariables.find((row) => row.variable === variable)!,
      availableFonts,
    )?.map(({ value }) => value);
  // The null at the end is the "None" or "Default" choice.
  assert.deepEqual(values('profileBackground'), ['light', 'medium', 'dark', 'primary', 'secondary', 'tertiary', null]);
  assert.deepEqual(values('signinTemplate'), ['one', 'two', null]);
  assert.deepEqual(values('profileTemplate'), ['one', 'two', null]);
  assert.equal(values('fontname')?.length, 39);
  assert.equal(values('cardradius'), undefined);
});

test('staff hear of colors from which text can not be read', () => {
  // The last case has the same unreadable pair but asks about "appdark": only the family of the
  // key is judged.
  const cases: [color: string, contrast: string, key: string, problem: RegExp | null][] = [
    ['#1f5c57', '#ffffff', 'appprimary', null],
    ['#ffe000', '#ffffff', 'appprimary', /Change "Primary \(contrast\)"/],
    ['#ffe000', '#ffffff', 'appprimarycontrast', /hard to read on "Primary"/],
    ['green-ish', '#ffffff', 'appprimary', /no color/],
    ['#ffe000', '#ffffff', 'appdark', null],
  ];
  for (const [appprimary, appprimarycontrast, key, problem] of cases) {
    const said = colorProblem({ ...hardcodedBackups, appprimary, appprimarycontrast }, key);
    assert.ok(problem ? problem.test(said ?? '') : said === null, `${appprimary} under ${appprimarycontrast}: ${said}`);
  }
});
