/*
 * Feeds stored theme variables to the theme's functions and compares the resulting CSS, colours
 * and sizes. Most expectations are exact; where the precise tone doesn't matter, a contrast of at
 * least 4.5 is asked for instead.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readability } from './colors.ts';
import {
  featureOn,
  hardcodedBackups,
  isDark,
  maxImageSize,
  readableOver,
  signinBackground,
  statusbarLook,
  themeCss,
  themeDefaults,
} from './theme.ts';

/**
 * The map keeps the order in which variables were written, which the tests that slice it by
 * position rely on.
 */
const read = (css: string) => new Map([...css.matchAll(/--([\w-]+): ([^;]+);/g)].map(([, name, value]) => [name, value]));

test("colours become the control kit's variables", () => {
  const css = read(themeCss({ ...hardcodedBackups, appprimary: '#336699', cardradius: 12, buttonradius: 0 }, { top: 47, bottom: 34 }));
  // One family writes seven variables. Shade and tint halve the lightness and raise it by half:
  // 40% becomes 20% and 60%.
  assert.deepEqual([...css].slice(0, 7), [
    ['ion-color-primary', '#336699'],
    ['ion-color-primary-rgb', '51, 102, 153'],
    ['ion-color-primary-contrast', '#ffffff'],
    ['ion-color-primary-contrast-rgb', '255, 255, 255'],
    ['ion-color-primary-shade', '#1A334D'],
    ['ion-color-primary-tint', '#6699CC'],
    ['ink-primary', '#336699'],
  ]);
  // Half as light again would pass 100% for `#f8f8f8`, so it ends at white.
  assert.equal(css.get('ion-color-light-tint'), '#FFFFFF');
  // Six families of seven variables fill the first 42 places. A button radius of 0 counts as unset
  // and writes nothing, so no `button-radius` stands after `card-radius`.
  assert.deepEqual([...css].slice(42), [
    ['navbarbackground', '#f8f8f8'],
    ['navbaricons', '#333333'],
    ['navbarbottomborder', '#f8f8f8'],
    ['tabbarbackground', '#f8f8f8'],
    ['tabbaricon', '#555'],
    ['tabbariconfocus', '#333'],
    ['fontname', 'Raleway'],
    ['card-radius', '12px'],
    ['ion-safe-area-top', '47px'],
    ['ion-safe-area-bottom', '34px'],
  ]);
});

test('a theme with gaps is still a theme', () => {
  // The very same object is expected, not a copy. Defaults come in only when the whole `theme` is
  // absent; an empty one stays empty and gives no CSS.
  assert.equal(themeDefaults(null), hardcodedBackups);
  assert.equal(themeDefaults({ pages: [] }), hardcodedBackups);
  assert.equal(themeCss({}), '');
  const css = read(themeCss({ appprimary: '#ffee00', appmedium: 'none', appmediumcontrast: '#fff', navbarbackground: '#000' }));
  assert.equal(css.get('ion-color-primary-contrast'), '#000000');
  assert.equal(css.get('navbaricons'), '#ffffff');
  // Seven for primary and two for the header bar. Medium writes nothing, although its contrast is
  // valid, because "none" is no colour.
  assert.equal(css.size, 9);
});

test('what is written in a colour can be read, whatever the colour and the ground', () => {
  const css = read(themeCss({ appprimary: '#ffe000', navbarbackground: '#f8f8f8', navbaricons: '#ffe000' }));
  // The button colour stays as chosen; only the ink made from it is shifted until it can be read.
  assert.equal(css.get('ion-color-primary'), '#ffe000');
  const theme = { appprimary: '#ffe000', appdark: '#1f5c57', appdarkcontrast: '#eeeeee' };
  // Ground and family colour are the same here, so their contrast is below 1.2 and the family's
  // two colours change places.
  const onItself = featureOn(theme, 'dark', '#1f5c57')!;
  assert.deepEqual(onItself, { color: '#eeeeee', contrast: '#1f5c57', ink: '#eeeeee' });
  // Each ink is paired with the ground it was made for. `ink-primary` belongs to the plain page
  // ground, not to white.
  const cases: [string, string][] = [
    [css.get('ink-primary')!, '#f6f7f7'],
    [css.get('navbaricons')!, '#f8f8f8'],
    [featureOn(theme, 'primary', '#ffffff')!.ink, '#ffffff'],
    [featureOn(theme, 'dark', '#222428')!.ink, '#222428'],
    [onItself.ink, '#1f5c57'],
  ];
  for (const [ink, ground] of cases) assert.ok(readability(ink, ground) >= 4.5, `${ink} on ${ground}`);
});

test('dark colours, by how bright they look', () => {
  // The two greys stand on either side of the limit: `#808080` weighs exactly 128,000, which is no
  // longer dark, and `#7f7f7f` weighs 127,000. Blue counts for little and green for much, hence
  // dark blue and light yellow.
  const cases: [string | undefined, boolean][] = [
    ['#000', true],
    ['#0000ff', true],
    ['#ffff00', false],
    ['#808080', false],
    ['#7f7f7f', true],
    [undefined, false],
  ];
  for (const [color, dark] of cases) assert.equal(isDark(color), dark, color);
});

test('text can be read on whatever background staff write', () => {
  // The first colour written decides, so the gradient counts as light despite its dark end. A name
  // such as "navy" is found only when it is the whole text, and a picture alone gives no answer.
  const cases: [string | null, string | undefined][] = [
    ['navy', '#ffffff'],
    ['linear-gradient(90deg, #ffe08a, #222)', '#000000'],
    ['rgb(10 20 30 / 80%) url(/a.png)', '#ffffff'],
    ['url(/a.png)', undefined],
    [null, undefined],
  ];
  for (const [background, ink] of cases) assert.equal(readableOver(background), ink, String(background));
});

test('pictures are scaled to the height that staff chose', () => {
  // Only the leading digits count, and whatever has none falls back to 500.
  assert.deepEqual(
    ['800px', '1200', undefined, null].map((imagedefaultresolution) => maxImageSize({ imagedefaultresolution })),
    [800, 1200, 500, 500],
  );
});

test('the status bar goes with the page', () => {
  const theme = { appprimary: '#112233', applight: '#f8f8f8', signinbackgroundcolor: 'primary' as const };
  assert.equal(statusbarLook('', theme, { color: 'primary' }), null);
  assert.deepEqual(statusbarLook('staff', theme, { color: 'primary' }), { background: '#f8f8f8', text: 'dark' });
  assert.deepEqual(statusbarLook('user', theme, { color: 'primary' }), { background: '#112233', text: 'light' });
  assert.deepEqual(statusbarLook('user', theme, { color: null }), { background: '#ffffff', text: 'dark' });
  // A sign page takes its own background family and ignores the toolbar's "light".
  assert.deepEqual(statusbarLook('sign', theme, { color: 'light' }), { background: '#112233', text: 'light' });
  assert.deepEqual(statusbarLook('sign', {}, undefined), { background: '#ffffff', text: 'dark' });
});

test('the sign page has its picture under a veil', () => {
  const theme = { appprimary: '#102030', applight: '#f8f8f8', signinbackgroundopacity: 0 };
  // An opacity of 0 counts as unset and becomes 0.5, and without a chosen family the veil takes
  // the light colour.
  assert.equal(signinBackground(theme, ''), 'linear-gradient(rgba(248, 248, 248, 0.5), rgba(248, 248, 248, 0.5))');
  // The veil is a gradient between two equal colours, since it has to lie above the picture as a
  // layer. The address is quoted, so its space is kept.
  assert.equal(
    signinBackground({ ...theme, signinbackgroundcolor: 'primary', signinbackgroundopacity: 0.8 }, '/a b.png'),
    'linear-gradient(rgba(16, 32, 48, 0.8), rgba(16, 32, 48, 0.8)), url("/a b.png") center center / cover no-repeat',
  );
});
