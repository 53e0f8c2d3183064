/*
 * Checks the CSS text that staff controls are stored as, without any page. Most cases read a
 * stored text into controls and write it out again, since saving an untouched form must not alter
 * a style. The others change the controls between reading and writing, as typing, clearing or
 * choosing several filters does.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { imageFilter } from './image-filter.ts';
import { border, borderRadius, borderSides, minimumHeight, spacing, textSize, updateValues, type StyleText } from './style-texts.ts';

/** What is saved without a change, from what was stored. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- each has its own controls
const again = (style: StyleText<any>, stored: string) => style.write(style.read(stored));

test('a stored style reads back as it was saved', () => {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  const styles: [name: string, style: StyleText<any>, first: string, stored: string[]][] = [
    ['radius', borderRadius, '5px 5px 5px 5px', ['10px 20px 10px 20px', '0 0 0 0', '50% 50% 50% 50%']],
    ['spacing', spacing, '10px 10px 10px 10px', ['1.5rem 0rem 1.5rem 0rem', '-2em 0em 0em 0em', '0px auto 0px auto']],
    ['sides', borderSides, '', ['top right bottom left', 'top   left', '  bottom ']],
    ['border', border(false), '1px solid black', ['2px dashed #ff0000', '1px solid', '1px solid rgb(0, 0, 0)', 'none']],
    ['own border', border(true), '', ['3px double red']],
    ['height', minimumHeight(false), '50vh', ['100vh', '500px', 'auto']],
    ['own height', minimumHeight(true), '', ['calc(100vh - 168px)']],
    ['heading size', textSize('heading'), '24px', ['1.5em', '2pt']],
    ['size', textSize('other'), '0px', []],
    [
      'filter',
      imageFilter,
      'none',
      [
        ...['blur(5px)', 'sepia(20%) blur(3px)', 'brightness(1.5)', 'opacity(0.3)', 'revert-layer', 'url("filters.svg#soft")'],
        ...['drop-shadow(4px 6px 8px #333333)', 'drop-shadow(4px 6px 8px rgba(0, 0, 0, 0.5)) blur(2px)', 'contrast(abc%)'],
        ...['none blur(2px)', 'glow(3px) blur(2px)'],
      ],
    ],
  ];
  for (const [name, style, first, stored] of styles) {
    assert.equal(style.write(style.fresh), first, name);
    // Four sizes share one unit, taken from the last numeric one, while words are written without
    // it: "0px auto 0px auto" reads as 0, auto, 0, auto with "px".
    for (const text of stored) assert.equal(again(style, text), text, name);
  }
  // Missing places read as null, which is written as 0 with the unit of the one number found.
  assert.equal(again(borderRadius, '10px'), '10px 0px 0px 0px');
  assert.equal(again(imageFilter, 'contrast(12.5%)'), 'contrast(12%)');
});

test('four values are typed as one while they are locked', () => {
  // The lock isn't stored: reading sets it when all four sizes are equal, so the stored text
  // decides whether place 0 changes alone.
  const type = (stored: string, size: string | null) => spacing.write(updateValues(spacing.read(stored), 0, size));
  assert.equal(type('2em 2em 2em 2em', '12'), '12em 12em 12em 12em');
  assert.equal(type('2em 3em 2em 3em', '12'), '12em 3em 2em 3em');
  // An emptied field is null and counts as 0, but the unit stays because the other three still
  // carry it.
  assert.equal(type('1px 10px 10px 10px', null), '0px 10px 10px 10px');
});

test('the trash button resets the values and keeps what staff chose for good', () => {
  const heading = textSize('heading');
  // Only the number goes back to the heading's 24; the unit "rem" is kept, so the result isn't the
  // fresh "24px".
  assert.equal(heading.write(heading.clear(heading.read('2rem'))), '24rem');
  const height = minimumHeight(false);
  assert.equal(height.write(height.clear(height.read('80px'))), '50px');
  const cleared = imageFilter.clear(imageFilter.read('blur(5px)'));
  assert.deepEqual([imageFilter.write(cleared), imageFilter.write({ ...cleared, filterEffect: 'blur' })], ['none', 'blur(5px)']);
});

test('several effects apply in the order in which they were chosen', () => {
  const several = { ...imageFilter.fresh, multipleSelect: true };
  assert.equal(
    imageFilter.write({ ...several, multipleFilter: ['drop-shadow', 'hue-rotate'] }),
    'drop-shadow(10px 10px 10px black) hue-rotate(10deg)',
  );
  // With several allowed but none chosen the text is empty, unlike the "none" of a single choice.
  assert.equal(imageFilter.write(several), '');
});
