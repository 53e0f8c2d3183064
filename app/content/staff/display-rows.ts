/*
 * Lists the settings for the look of a page and its elements, as rows that mostly open sheets of
 * further rows. Conditions read the page record, so a choice in one row can show or hide others,
 * and two rows also adjust a second field. Icons, images, videos and audio share one stored
 * position, so a change in one sheet shows in the others. The smaller lists are built first
 * because displayRows uses them while the module loads. So does columns: columns(3) looks for the
 * value 12 / 3 = 4 in columnChoices, and loading fails if there is none.
 */
import type { ContentPageRecord } from '#domain/content';
import { displayOf } from '#domain/cta-format';
import { columnChoices, weightChoices } from '#domain/style-texts';
import { type FieldRow, choices } from '../../kit/field-rows';
import { backgroundRows } from './background-rows';

type Row = FieldRow<ContentPageRecord>;

/**
 * Serves the default colors of cards, texts and icons. It has Danger, which the list for single
 * elements lacks.
 */
const colors = choices(['Primary', 'Secondary', 'Tertiary', 'Light', 'Medium', 'Dark', 'Danger'], 'None');

/** Buttons and chips have a look of their own. */
const hasTexts = (section: ContentPageRecord) => !['button', 'chip'].includes(displayOf(section));
/**
 * Compares the stored choice itself, unlike hasTexts, which asks displayOf. A page without a
 * choice therefore gets neither the Slide sheet nor the Grid sheet.
 */
const isSlide = ({ ctaDisplayType }: ContentPageRecord) => ctaDisplayType === 'slide';
const isGrid = ({ ctaDisplayType }: ContentPageRecord) => ctaDisplayType === 'grid';

/**
 * Decides which of two width fields counts. A missing position is not beside, so it is treated
 * like top and bottom.
 */
const isBeside = ({ mediaPosition }: ContentPageRecord) => mediaPosition === 'left' || mediaPosition === 'right';

/** One place serves the media of every kind. Text that lies over a picture leaves no choice. */
const position = (kind: string): Row => ({
  label: `${kind} position`,
  key: 'mediaPosition',
  control: 'choice',
  placeholder: 'top',
  choices: [
    { value: 'top', label: 'On top of text' },
    { value: 'bottom', label: 'Beneath text' },
    { value: 'left', label: 'To left of text' },
    { value: 'right', label: 'To right of text' },
  ],
  // While text lies over the image the position is fixed at 'top' by the overlay row, so there is
  // nothing to choose. The row comes back when the overlay is set to none.
  when: ({ ctaOverlayText }) => !ctaOverlayText,
});

/**
 * Both width rows have the same label but different fields, and their conditions exclude each
 * other, so staff see one width at most. The values are twelfths: 6 is 6 / 12, or 50%, and 3 is 3
 * / 12, or 1/4. Images, videos and audio all write to these same fields, whatever the label says.
 */
const positionAndWidth = (kind: string): Row[] => [
  position(kind),
  {
    label: `${kind} width`,
    key: 'imageWidthInElement',
    control: 'choice',
    placeholder: '100%',
    choices: [
      { value: 12, label: '100%' },
      { value: 6, label: '50%' },
      { value: 4, label: '33%' },
      { value: 3, label: '25%' },
    ],
    // For media above or beneath the text, or with no position stored. With 'bottom' and no
    // overlay this row shows and the next is hidden.
    when: (section) => !section.ctaOverlayText && !isBeside(section),
  },
  {
    label: `${kind} width`,
    key: 'mediaLeftRightWidth',
    control: 'choice',
    choices: [
      { value: 3, label: '1/4 of the element' },
      { value: 4, label: '1/3 of the element' },
      { value: 6, label: '1/2 of the element' },
      { value: 9, label: '3/4 of the element' },
      { value: 2, label: '1/6 of the element' },
    ],
    // For media at the left or right, where the width is a share that leaves room for the text.
    when: (section) => !section.ctaOverlayText && isBeside(section),
  },
];

/** What a page without a choice shows. */
const columns = (count: number) => columnChoices.find(({ value }) => Number(value) === 12 / count)!.label;

/**
 * The rows with hasTexts disappear for buttons and chips, while both weights and the truncation
 * stay. The two line limits depend on wrapText, so they show only after "Truncate text" is
 * switched on.
 */
const text: Row[] = [
  { label: 'Text color', key: 'ctaDefaultTextColor', control: 'choice', choices: colors, placeholder: 'color', when: hasTexts },
  { label: 'Heading size', key: 'ctaHeadingSize', control: 'style', style: 'headingSize', when: hasTexts },
  { label: 'Heading weight', key: 'headingWeight', control: 'choice', choices: weightChoices },
  { label: 'Description size', key: 'ctaDescriptionSize', control: 'style', style: 'descriptionSize', when: hasTexts },
  { label: 'Description weight', key: 'descriptionWeight', control: 'choice', choices: weightChoices },
  { label: 'Truncate text', key: 'wrapText', control: 'toggle' },
  { label: 'Max lines heading', key: 'maxLengthHeading', control: 'number', when: ({ wrapText }) => wrapText },
  { label: 'Max lines description', key: 'maxLengthDescription', control: 'number', when: ({ wrapText }) => wrapText },
];

/**
 * Takes the position alone, without the widths, because an icon's size is set as a text size. The
 * position is the one that images, videos and audio use, too.
 */
const icons: Row[] = [
  position('Icon'),
  { label: 'Icon color', key: 'ctaDefaultIconColor', control: 'choice', choices: colors, placeholder: 'color', when: hasTexts },
  {
    label: 'Icon size',
    key: 'ctaIconSize',
    control: 'style',
    style: 'iconSize',
    help: 'Any CSS text size, such as 16px, 1.5rem or 1.5em. An element with a size of its own keeps it.',
    when: hasTexts,
  },
];

/**
 * The overlay comes first because it governs the position and width rows after it: any choice but
 * "No" hides all three.
 */
const images: Row[] = [
  {
    label: 'Overlay text on image',
    key: 'ctaOverlayText',
    control: 'choice',
    choices: [
      { value: null, label: 'No' },
      { value: 'top', label: 'Yes, at the top' },
      { value: 'bottom', label: 'Yes, at the bottom' },
      { value: 'center', label: 'Yes, in the center' },
    ],
    // Keeps the position in step with the overlay, since its row is hidden then and nobody could
    // correct it. With 'left' stored, choosing 'bottom' for the overlay gives 'top'. Going back to
    // "No" leaves it at 'top', as the earlier position isn't remembered.
    also: ({ ctaOverlayText, mediaPosition }) => ({ mediaPosition: ctaOverlayText ? 'top' : mediaPosition }),
  },
  ...positionAndWidth('Image'),
  { label: 'Image radius', key: 'elementMediaRadius', control: 'style', style: 'borderRadius' },
  {
    label: 'Image filter',
    key: 'imageFilterCss',
    control: 'style',
    style: 'imageFilter',
    help: 'Opacity tints the image with the color behind it, blur looks best with 2 to 10 pixels, and a saturation of 0% is black and white.',
  },
];

/**
 * These apply to each element. The padding and margin of the page as a whole are in the section
 * rows.
 */
const spacing: Row[] = [
  { label: 'Element text padding', key: 'elementPadding', control: 'style', style: 'spacing' },
  { label: 'Element image padding', key: 'elementImagePadding', control: 'style', style: 'spacing' },
  { label: 'Element margin', key: 'elementMargin', control: 'style', style: 'spacing' },
];

/**
 * The border comes before its sides because setting it fills them in. The sides can be narrowed
 * after that.
 */
const borders: Row[] = [
  {
    label: 'Border',
    key: 'border',
    control: 'style',
    style: 'border',
    custom: 'customCssBorder',
    // A border without sides would not be seen, so any border starts with all four. With the sides
    // at 'top', entering 1px solid black gives 'top right bottom left'. Clearing the border leaves
    // the sides as they are.
    also: ({ border, borderSides }) => ({ borderSides: border ? 'top right bottom left' : borderSides }),
    help: 'Its width, style and color, such as 1px solid black. Colors can be written as #000, as rgba(0,0,0,0.5) or as a theme color.',
  },
  { label: 'Border sides', key: 'borderSides', control: 'style', style: 'borderSides' },
  { label: 'Border radius', key: 'elementRadius', control: 'style', style: 'borderRadius' },
];

/**
 * Concerns the box around all elements, not the elements. The background is a sheet inside this
 * sheet, with its rows built elsewhere from the three labels given here. Each minimum height also
 * names a field for custom CSS, one for iOS and one for the rest.
 */
const section: Row[] = [
  {
    label: 'Background',
    heading: 'Section background settings',
    control: 'sheet',
    rows: backgroundRows({ top: 'Color top', bottom: 'Color bottom', image: 'Image' }),
  },
  { label: 'Minimum height', key: 'minimumHeightMd', control: 'style', style: 'minimumHeight', custom: 'customCssMd' },
  {
    label: 'Minimum height (iOS)',
    key: 'minimumHeightIos',
    control: 'style',
    style: 'minimumHeight',
    custom: 'customCssIos',
    help: '500px, or 50vh for half of the screen. What lies between two toolbars and the tabbar is calc(100vh - 168px); iOS has others.',
  },
  {
    label: 'Element alignment (vertical)',
    key: 'alignItems',
    control: 'choice',
    choices: choices(['Center', 'Start', 'End']),
    placeholder: 'center',
    // Vertical alignment matters only where the section can be taller than its elements. One of
    // the two heights is enough to show the row.
    when: ({ minimumHeightMd, minimumHeightIos }) => !!(minimumHeightMd || minimumHeightIos),
  },
  {
    label: 'Padding',
    key: 'sectionPadding',
    control: 'style',
    style: 'spacing',
    help: 'The space inside the section. The margin is the space around it.',
  },
  { label: 'Margin', key: 'sectionMargin', control: 'style', style: 'spacing' },
  { label: 'Radius', key: 'sectionRadius', control: 'style', style: 'borderRadius' },
];

/** How the elements of a page look that don't say so themselves, and how the page looks as a section of a stacked collection. */
export const displayRows: readonly Row[] = [
  {
    label: 'Cards',
    key: 'noCard',
    control: 'choice',
    choices: [
      { value: false, label: 'Yes' },
      { value: true, label: 'No' },
    ],
  },
  { label: 'Color', key: 'ctaDefaultColor', control: 'choice', choices: colors, placeholder: 'color', when: ({ noCard }) => !noCard },
  { label: 'Alignment', key: 'ctaAlignment', control: 'choice', choices: choices(['Center', 'Left', 'Right']), placeholder: 'center' },
  {
    label: 'Slide',
    heading: 'Slide settings',
    control: 'sheet',
    when: isSlide,
    rows: [
      { label: 'Slides hide dots', key: 'ctaSlidesHidePager', control: 'toggle' },
      { label: 'Slides per view (phone)', key: 'ctaSlidesPerViewSm', control: 'text', placeholder: '1-4' },
      { label: 'Slides per view (tablet)', key: 'ctaSlidesPerViewMd', control: 'text', placeholder: '1-6' },
      { label: 'Slides per view (computer)', key: 'ctaSlidesPerViewLg', control: 'text', placeholder: '1-10' },
    ],
  },
  {
    label: 'Grid',
    heading: 'Grid settings',
    control: 'sheet',
    when: isGrid,
    rows: [
      { label: 'Columns (phone)', key: 'ctaDefaultColWidthSm', control: 'choice', choices: columnChoices, placeholder: columns(2) },
      { label: 'Columns (tablet)', key: 'ctaDefaultColWidthMd', control: 'choice', choices: columnChoices, placeholder: columns(3) },
      { label: 'Columns (computer)', key: 'ctaDefaultColWidthLg', control: 'choice', choices: columnChoices, placeholder: columns(4) },
    ],
  },
  { label: 'Text', heading: 'Text settings', control: 'sheet', rows: text },
  { label: 'Icons', heading: 'Icon settings', control: 'sheet', rows: icons },
  { label: 'Images', heading: 'Image settings', control: 'sheet', rows: images },
  { label: 'Videos', heading: 'Video settings', control: 'sheet', rows: positionAndWidth('Video') },
  { label: 'Audio', heading: 'Audio settings', control: 'sheet', rows: positionAndWidth('Audio') },
  { label: 'Spacing', heading: 'Element settings', control: 'sheet', rows: spacing },
  { label: 'Borders', heading: 'Page element border', control: 'sheet', rows: borders },
  { label: 'Section', heading: 'Section settings', control: 'sheet', rows: section },
];
