/*
 * Pins down the styles that elements and sections get, from whole tiles down to single paddings
 * and slide counts. Where one rule has several outcomes, rows of element, section and expected
 * value go through `check`, which hands the pair to a small function and compares its result.
 * Elements and sections are mostly bare objects with just the fields a row is about, so the
 * fallbacks for absent fields are tested along the way. The tests share no state and can run in
 * any order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newContentPage, type ContentPageRecord } from './content.ts';
import { newCtaElement, type CtaElement } from './cta-element.ts';
import {
  gridColumns,
  lineLook,
  returnAlignment,
  returnBackground,
  returnCardContentPadding,
  returnCtaImagePadding,
  sectionStyle,
  slidesPerView,
  tileLook,
} from './cta-format.ts';

/**
 * `expected` is unknown because the rows hold texts, numbers, booleans, nulls and arrays. No
 * compiler check ties it to what `look` returns.
 */
type Case = [what: string, element: Partial<CtaElement>, section: Partial<ContentPageRecord>, expected: unknown];

/**
 * The comparison is strict, so 6 differs from '6' and null from undefined. The first row that
 * fails ends the test, with `what` as its message; later rows are then not tried.
 */
function check(cases: Case[], look: (element: Partial<CtaElement>, section: Partial<ContentPageRecord>) => unknown) {
  for (const [what, element, section, expected] of cases) assert.deepEqual(look(element, section), expected, what);
}

test('a new element on a new page is a card with its picture above a heading of one line', () => {
  const look = tileLook(newCtaElement({ image: '/a.png', cta: 'Yoga', description: 'At noon' }), newContentPage());
  assert.deepEqual([look.inCard, look.overlay, look.mediaPosition, look.media.map(({ kind }) => kind)], [true, null, 'top', ['image']]);
  // Sizes in pixels are divided by 16, so 16px becomes 1rem and the 12px of the description
  // 0.75rem. The line clamp appears only if the section has `wrapText`, so this also holds a new
  // page to wrapping, with limits of one and two lines.
  assert.deepEqual(look.styles.heading, { 'font-size': '1rem', 'font-weight': null, '-webkit-line-clamp': 1 });
  assert.deepEqual(
    [look.styles.description['font-size'], look.styles.description['opacity'], look.styles.description['-webkit-line-clamp']],
    ['0.75rem', '0.8', 2],
  );
  // The new element has no `textJustify`, and without a section alignment the result would be
  // "start". The centring therefore comes from the new page.
  assert.equal(look.styles.writing['text-align'], 'center');
});

test('an element comes before its section, and an empty value is none', () => {
  // Only values above 0 count as widths: '12' is read as 12, and 0 is passed over for the
  // section's '6'. The columns left unset fall back to 6, 4 and 3 for small, medium and large.
  check(
    [
      ['own width, as text', { gridWidthSm: '12' }, { ctaDefaultColWidthSm: 6 }, [12, 4, 3]],
      ["the section's, where the own one is 0", { gridWidthMd: 0 }, { ctaDefaultColWidthMd: '6' }, [6, 6, 3]],
    ],
    (element, section) => Object.values(gridColumns(element, section)),
  );
  // Either flag takes the card away. An element's false counts as unset, so it can't bring back a
  // card that its section has turned off.
  check(
    [
      ['no card anywhere', { hideCard: false }, { noCard: true }, false],
      ['no card for one', { hideCard: true }, { noCard: false }, false],
    ],
    (element, section) => tileLook(element, section).inCard,
  );
  // The sides come from the section alone, while the border itself is the element's if it has one.
  // Two spaces between the sides do no harm, and sides not named give null.
  const bordered = tileLook({ border: '2px solid red' }, { ctaDisplayType: 'grid', border: '1px solid black', borderSides: 'top  left' });
  assert.deepEqual(
    ['top', 'right', 'bottom', 'left'].map((side) => bordered.styles.box[`border-${side}`]),
    ['2px solid red', null, null, '2px solid red'],
  );
  // A swipe section gets one border all round, without `borderSides`.
  assert.equal(tileLook({}, { ctaDisplayType: 'swipe', border: '1px solid black' }).styles.box['border'], '1px solid black');
});

test('media stand above, below or beside the text, and leave it the rest of the width', () => {
  // Text beside media gets twelve columns less theirs: 12 - 6 = 6, or 50%. Media above leave it
  // all twelve, though the side column still reports its default of 3, or 25%. An icon without a
  // picture is "auto", and the text then takes 9 of 12, or 75%.
  check(
    [
      ['above', { image: 'a' }, {}, ['0 1 100%', '0 1 25%']],
      ['beside', { image: 'a' }, { mediaPosition: 'right', mediaLeftRightWidth: '6' }, ['0 1 50%', '0 1 50%']],
      ['an icon alone', { icon: 'leaf' }, { mediaPosition: 'left' }, ['0 1 75%', '0 0 auto']],
    ],
    (element, section) => {
      const { textColumn, sideColumn } = tileLook(element, section).styles;
      return [textColumn['flex'], sideColumn['flex']];
    },
  );
  // An icon doesn't count as media, so an overlay needs a picture, sound, video or image ratio.
  // With an overlay the icon leaves the media list; without one it stays there.
  const over = tileLook({ icon: 'leaf', image: 'a' }, { ctaOverlayText: 'bottom' });
  assert.deepEqual([over.overlay, over.media.map(({ kind }) => kind)], ['bottom', ['image']], 'the icon goes with the text');
  const alone = tileLook({ icon: 'leaf' }, { ctaOverlayText: 'bottom' });
  assert.deepEqual([alone.overlay, alone.media.map(({ kind }) => kind)], [null, ['icon']], 'over no picture there is no place');
});

test('a tile has a button only where a press leads somewhere', () => {
  // Both halves are needed: `linkAsButton` and a target. For parameters, a list that isn't empty
  // is enough.
  check(
    [
      ['nowhere', { linkAsButton: true }, {}, false],
      ['a route', { linkAsButton: true, route: '/x' }, {}, true],
      ['a parameter', { linkAsButton: true, queryParams: [{ key: 'a', type: 'text', value: '1' }] }, {}, true],
      ['more records', { linkAsButton: true, dynamicLoadMore: true }, {}, true],
      ['not asked for', { route: '/x' }, {}, false],
    ],
    (element, section) => tileLook(element, section).hasButton,
  );
});

test('spaces around texts and media', () => {
  // The order of the checks matters: a chosen `elementPadding` wins, then the card, then the
  // button, and last the section's padding, which is compared with the exact text '0px'.
  check(
    [
      ['in a card', {}, {}, '20px 20px'],
      ['bare, with a button', { hideCard: true, linkAsButton: true }, {}, '0px 1px 3px 1px'],
      ['bare, in a section without padding', { hideCard: true }, { sectionPadding: '0px' }, '20px 20px'],
      ['bare', { hideCard: true }, {}, '0px 0px'],
      ['as chosen', { hideCard: true }, { elementPadding: '1px' }, '1px'],
    ],
    returnCardContentPadding,
  );
  const half = { cta: 'Yoga', imageColumn: 6 };
  // Six columns are fewer than twelve, so the narrow paddings apply. The table has none for "end",
  // hence null. Media not on top and elements without text are settled before any chosen padding
  // is read, which is why both values of 5px have no effect.
  check(
    [
      ['half the width', half, {}, '20px 0px 0px 0px'],
      ['half the width, at the start', half, { ctaAlignment: 'left' }, '20px 0px 0px 20px'],
      ['half the width, at the end', half, { ctaAlignment: 'right' }, null],
      ['a description over it', { description: 'At noon', imageColumn: 6 }, { ctaOverlayText: 'top' }, '0px 0px 0px 0px'],
      ['without text', { imageColumn: 6, imagePadding: '5px' }, {}, '0px 0px 0px 0px'],
      ['below the text', half, { mediaPosition: 'bottom', elementImagePadding: '5px' }, '0px'],
    ],
    (element, section) => returnCtaImagePadding(element, 'image', section),
  );
  // The prefix is cut off and "between" becomes "space-between". A keyword holds for its own kind
  // only: in the first row the media still follow the section's "right".
  check(
    [
      ['own keyword', { textJustify: 'text-center' }, { ctaAlignment: 'right' }, ['center', 'end']],
      ['own keyword for media', { mediaJustify: 'justify-content-between' }, {}, ['start', 'space-between']],
      ['nothing said', {}, {}, ['start', 'center']],
    ],
    (element, section) => [returnAlignment(element, 'text', section), returnAlignment(element, 'multimedia', section)],
  );
});

test('buttons, chips, badges, cards and rows', () => {
  const leaf = { icon: 'leaf', image: 'a.png', cta: 'Yoga' };
  // A thumbnail replaces the icon, but only cards and rows have one. A badge puts its icon at the
  // start whatever `iconPosition` says. A card has its arrow even without a route, a row only with
  // one.
  check(
    [
      ['no display type is a button', leaf, {}, ['primary', 'end', null, false]],
      ['a chip without a place for its icon', leaf, { ctaDisplayType: 'chip' }, [null, undefined, null, false]],
      ['a badge', { ...leaf, iconPosition: 'end' }, { ctaDisplayType: 'badge', ctaDefaultColor: 'dark' }, ['dark', 'start', null, false]],
      ['a card with a picture', leaf, { ctaDisplayType: 'card' }, [null, undefined, 'a.png', true]],
      ['a row that leads nowhere', leaf, { ctaDisplayType: 'list' }, [null, undefined, 'a.png', false]],
      ['a row that leads somewhere', { icon: 'leaf', route: '/x' }, { ctaDisplayType: 'list' }, [null, 'end', null, true]],
    ],
    (element, section) => {
      const { color, icon, thumbnail, arrow } = lineLook(element, section);
      return [color, icon?.slot, thumbnail, arrow];
    },
  );
});

test('slides in view by the width of the screen', () => {
  const section = { ctaSlidesPerViewSm: '1.3', ctaSlidesPerViewMd: '', ctaSlidesPerViewLg: null };
  // The widths lie on both sides of the limits 720 and 960. An empty text and null both turn into
  // 0 and so give the defaults 2 and 3.
  assert.deepEqual(
    [360, 719, 720, 959, 960, 1400].map((width) => slidesPerView(section, width)),
    [1.3, 1.3, 2, 2, 3, 3],
  );
});

test('a section has its background, height and padding', () => {
  const color = { backgroundColorOne: '#ff8800', backgroundImage: '/a b.png' };
  // Without a second colour the first serves for both ends of the gradient. The picture's address
  // is quoted, as it contains a space.
  assert.equal(
    returnBackground({ ...color, backgroundOpacity: '0.5' }),
    'linear-gradient(rgba(255, 136, 0, 0.5), rgba(255, 136, 0, 0.5)), url("/a b.png") center center / cover no-repeat',
  );
  assert.match(returnBackground(color)!, /rgba\(255, 136, 0, 0\), rgba\(255, 136, 0, 0\)/, 'see-through without an opacity');
  // Without a first colour there is no background at all, even where a picture and an opacity are
  // set.
  assert.equal(returnBackground({ backgroundImage: '/a.png', backgroundOpacity: 1 }), null);

  const section = { ctaDisplayType: 'slide', minimumHeightMd: '50vh' } as const;
  // iOS reads only its own minimum height and doesn't fall back to the other one, so it gets null
  // here. The padding is the default for slides.
  assert.deepEqual(
    [true, false].map((isIos) => [sectionStyle(section, isIos)['min-height'], sectionStyle(section, isIos).padding]),
    [
      [null, '16px 0px 0px 0px'],
      ['50vh', '16px 0px 0px 0px'],
    ],
  );
});
