/*
 * Checks that one colour gives a complete theme, and that a later brand colour replaces what came
 * from the old one. quickTheme gets a kind, a colour and saved settings; withVariable then changes
 * one value in its result. The last test also sends the themes through pageColors and picks the
 * colours out of the text that it returns.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { pageColors } from './page-colors.ts';
import { quickTheme, quickThemeKinds, setupKind, setupLook, withVariable } from './quick-themes.ts';
import { type ThemeVariables, hardcodedBackups } from './theme.ts';

test('every kind gives a whole theme and keeps the switches that it does not decide', () => {
  const saved = { booleansplitdisabled: true, booleanshowtabbar: true, booleanheadingbarhidden: false, fontname: 'Lato' };
  const hidden = quickThemeKinds.map((kind) => {
    const theme = quickTheme(kind, '#336699', saved)!;
    assert.deepEqual(Object.keys(theme), Object.keys(hardcodedBackups));
    assert.ok(Object.values(theme).every((value) => value !== undefined));
    assert.equal(theme.booleansplitdisabled && theme.booleanshowtabbar, true);
    assert.equal(theme.booleanfeaturemenuhidden, false);
    assert.equal(theme.fontname, 'Raleway');
    return theme.booleanheadingbarhidden;
  });
  // In the order of quickThemeKinds: solid hides the bar although false is saved, headerfeature
  // shows it, and the other two take the saved false.
  assert.deepEqual(hidden, [true, false, false, false]);
  // Here true is saved and overruled, which the loop above can't show because it saves false.
  assert.equal(quickTheme('headerfeature', '#336699', { booleanheadingbarhidden: true })!.booleanheadingbarhidden, false);
});

test('text stays readable and headings stand out, whatever the colour', () => {
  const cases: [color: string, contrast: string, accent: string][] = [
    ['#336699', '#ffffff', '#6699cc'],
    ['#000000', '#ffffff', '#333333'],
    ['#ffffff', '#000000', '#b3b3b3'],
  ];
  for (const [color, contrast, accent] of cases) {
    const { contentbackground, itemheading, headingbackground } = quickTheme('solid', color, {})!;
    assert.deepEqual([contentbackground, itemheading], [color, contrast]);
    // #336699 is dark and gets lighter, white gets darker; black stays black when lightened, so it
    // has the fixed #333333.
    assert.equal(headingbackground, accent);
  }
});

test('no kind, no theme', () => assert.equal(quickTheme(null, '#336699', {}), null));

test('what the set-up made of the brand colour goes with a new one, except where staff have chosen', () => {
  const theme = { ...quickTheme(setupKind, '#336699', {})!, itemheading: '#aa0000' };
  const { itemheading, ...rest } = withVariable(theme, 'appprimary', '#ffee00');
  // itemheading is taken out on both sides, for a fresh theme would make it #ffee00.
  const { itemheading: _derived, ...expected } = quickTheme(setupKind, '#ffee00', theme)!;
  assert.equal(itemheading, '#aa0000');
  assert.deepEqual(rest, expected);
  assert.deepEqual(withVariable(theme, 'cardradius', 4), { ...theme, cardradius: 4 });
});

test('whatever colour the set-up gets, headings and names look like text, and also after the next colour', () => {
  const read = (theme: ThemeVariables) => {
    const { ground, items } = pageColors(theme);
    const heading = /--heading: (#\w+)/.exec(items)?.[1];
    return [/--heading-text: (#\w+)/.exec(ground)?.[1], heading, ground.includes('--heading-background'), theme.fontname];
  };
  // With #1f2328 the brand colour is the text colour itself: headings then equal both, and must
  // still stay when the brand colour becomes #b3364a.
  for (const color of ['#2463a6', '#ffe000', '#ffffff', '#000000', '#f6f7f7', '#1f2328']) {
    const theme = { ...quickTheme(setupKind, color, {})!, ...setupLook({ fontname: 'Muli' }) };
    for (const one of [theme, withVariable(theme, 'appprimary', '#b3364a')])
      assert.deepEqual(read(one), ['#1f2328', '#1f2328', false, 'Muli'], color);
  }
});
