/*
 * Turns themes into CSS through pageColors and colorsOn, then checks contrast ratios and exact
 * colours in the result. The checks read the variables back out of the CSS text, so they cover
 * what a page receives. One table of themes, the fallback plus each quick kind in each sample
 * colour, feeds the contrast test; the other tests build their own input.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readability } from './colors.ts';
import { colorsOn, pageColors } from './page-colors.ts';
import { quickTheme, quickThemeKinds } from './quick-themes.ts';
import { hardcodedBackups, type ThemeVariables } from './theme.ts';

/**
 * Keeps custom properties only, under their names without the two dashes; plain ones such as color
 * are dropped.
 */
const read = (css: string) => Object.fromEntries([...css.matchAll(/--([\w-]+): ([^;]+);/g)].map(([, name, value]) => [name!, value!]));

const colors = ['#ffcc00', '#1b2a4e', '#00a000', '#808080', '#ffffff', '#000000', '#e4002b'];
const themes: [string, ThemeVariables][] = [
  ['the fallback', hardcodedBackups],
  ...quickThemeKinds.flatMap((kind) => colors.map((color): [string, ThemeVariables] => [`${kind} ${color}`, quickTheme(kind, color, {})!])),
];

test('in every quick theme texts can be read, and buttons be seen', () => {
  for (const [name, theme] of themes) {
    const { ground, items } = pageColors(theme);
    for (const css of [read(ground), read(items)]) {
      const texts = ['ion-text-color', 'heading', 'muted', 'good', 'ion-color-danger', 'ink-primary', 'ink-medium'];
      for (const text of texts)
        assert.ok(readability(css[text]!, css['ground']!) >= 4.5, `${name}: ${text} ${css[text]} on ${css['ground']}`);
      assert.ok(readability(css['ion-color-primary']!, css['ground']!) >= 1.2, `${name}: a button`);
    }
    // The box is undefined where neither its background nor its border stands out from the ground.
    // The heading then lies on the content background itself, so contrast is measured against
    // that.
    const { 'heading-text': text, 'heading-background': box } = read(ground);
    assert.ok(readability(text!, box ?? theme.contentbackground!) >= 4.5, `${name}: a section's heading`);
  }
});

test('each kind paints what it is named after', () => {
  // The names rely on the order of quickThemeKinds.
  const [solid, nav, header, grey] = quickThemeKinds.map((kind) => {
    const { ground, items } = pageColors(quickTheme(kind, '#336699', {})!);
    const [page, item] = [read(ground), read(items)];
    return [page['ground'], item['ground'], item['heading'], page['heading-background'], page['heading-text']];
  });
  assert.deepEqual(solid, ['#336699', '#336699', '#ffffff', '#6699cc', '#1a1a1a']);
  assert.deepEqual(nav, ['#ffffff', '#f8f8f8', '#336699', '#336699', '#ffffff']);
  assert.deepEqual(header, ['#ffffff', '#f8f8f8', '#336699', '#ffffff', '#336699']);
  assert.deepEqual(grey, ['#f8f8f8', '#f8f8f8', '#336699', undefined, '#336699']);
});

test('cards of the colour of their ground get an edge', () => {
  assert.ok(colorsOn({}, '#336699', { surface: '#336699' })['--shadow']);
  // White on #f6f7f7 has a contrast of about 1.07, above the 1.03 below which colorsOn adds an
  // edge.
  assert.equal(colorsOn({}, '#f6f7f7', { surface: '#ffffff' })['--shadow'], undefined);
});

test('what is no colour changes nothing', () => {
  assert.deepEqual(pageColors({ contentbackground: 'none', itembackground: '' }), { ground: '', items: '' });
});
