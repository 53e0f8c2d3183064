import type { ContentPageRecord } from '#domain/content';
import { displayOf } from '#domain/cta-format';
import { columnChoices, weightChoices } from '#domain/style-texts';
import { type FieldRow, choices } from '../../kit/field-rows';
import { backgroundRows } from './background-rows';

type Row = FieldRow<ContentPageRecord>;

const colors = choices(['Primary', 'Secondary', 'Tertiary', 'Light', 'Medium', 'Dark', 'Danger'], 'None');

/** Buttons and chips have a look of their own. */
const hasTexts = (section: ContentPageRecord) => !['button', 'chip'].includes(displayOf(section));
const isSlide = ({ ctaDisplayType }: ContentPageRecord) => ctaDisplayType === 'slide';
const isGrid = ({ ctaDisplayType }: ContentPageRecord) => ctaDisplayType === 'grid';

const isBeside = ({ mediaPosition }: ContentPageRecord) => mediaPosition === 'left' || mediaPosition === 'right';

/** One place serves the media of every kind. Text that lies over a picture leaves no choice. */
const position = (kind: string): Row => ({
  label: `${kind} Position`,
  key: 'mediaPosition',
  control: 'choice',
  placeholder: 'top',
  choices: [
    { value: 'top', label: 'On Top Of Text' },
    { value: 'bottom', label: 'Beneath Text' },
    { value: 'left', label: 'To Left Of Text' },
    { value: 'right', label: 'To Right Of Text' },
  ],
  when: ({ ctaOverlayText }) => !ctaOverlayText,
});

const positionAndWidth = (kind: string): Row[] => [
  position(kind),
  {
    label: `${kind} Width`,
    key: 'imageWidthInElement',
    control: 'choice',
    placeholder: '100%',
    choices: [
      { value: 12, label: '100%' },
      { value: 6, label: '50%' },
      { value: 4, label: '33%' },
      { value: 3, label: '25%' },
    ],
    when: (section) => !section.ctaOverlayText && !isBeside(section),
  },
  {
    label: `${kind} Width`,
    key: 'mediaLeftRightWidth',
    control: 'choice',
    choices: [
      { value: 3, label: '1/4 The Element' },
      { value: 4, label: '1/3 The Element' },
      { value: 6, label: '1/2 The Element' },
      { value: 9, label: '3/4 The Element' },
      { value: 2, label: '1/6 The Element' },
    ],
    when: (section) => !section.ctaOverlayText && isBeside(section),
  },
];

/** What a page without a choice shows. */
const columns = (count: number) => columnChoices.find(({ value }) => Number(value) === 12 / count)!.label;

const text: Row[] = [
  { label: 'Text Color', key: 'ctaDefaultTextColor', control: 'choice', choices: colors, placeholder: 'color', when: hasTexts },
  { label: 'Heading Size', key: 'ctaHeadingSize', control: 'style', style: 'headingSize', when: hasTexts },
  { label: 'Heading Weight', key: 'headingWeight', control: 'choice', choices: weightChoices },
  { label: 'Description Size', key: 'ctaDescriptionSize', control: 'style', style: 'descriptionSize', when: hasTexts },
  { label: 'Description Weight', key: 'descriptionWeight', control: 'choice', choices: weightChoices },
  { label: 'Truncate Text', key: 'wrapText', control: 'toggle' },
  { label: 'Max Lines Heading', key: 'maxLengthHeading', control: 'number', placeholder: '...', when: ({ wrapText }) => wrapText },
  { label: 'Max Lines Description', key: 'maxLengthDescription', control: 'number', placeholder: '...', when: ({ wrapText }) => wrapText },
];

const icons: Row[] = [
  position('Icon'),
  { label: 'Icon Color', key: 'ctaDefaultIconColor', control: 'choice', choices: colors, placeholder: 'color', when: hasTexts },
  {
    label: 'Icon Size',
    key: 'ctaIconSize',
    control: 'style',
    style: 'iconSize',
    help: 'Any CSS text size, such as 16px, 1.5rem or 1.5em. An element with a size of its own keeps it.',
    when: hasTexts,
  },
];

const images: Row[] = [
  {
    label: 'Overlay Text On Image',
    key: 'ctaOverlayText',
    control: 'choice',
    choices: [
      { value: null, label: 'No' },
      { value: 'top', label: 'Yes - At Top' },
      { value: 'bottom', label: 'Yes - At Bottom' },
      { value: 'center', label: 'Yes - In Center' },
    ],
    also: ({ ctaOverlayText, mediaPosition }) => ({ mediaPosition: ctaOverlayText ? 'top' : mediaPosition }),
  },
  ...positionAndWidth('Image'),
  { label: 'Image Radius', key: 'elementMediaRadius', control: 'style', style: 'borderRadius' },
  {
    label: 'Image Filter',
    key: 'imageFilterCss',
    control: 'style',
    style: 'imageFilter',
    help: 'Opacity tints the image with the color behind it, blur looks best with 2 to 10 pixels, and a saturation of 0% is black and white.',
  },
];

const spacing: Row[] = [
  { label: 'Element Text Padding', key: 'elementPadding', control: 'style', style: 'spacing' },
  { label: 'Element Image Padding', key: 'elementImagePadding', control: 'style', style: 'spacing' },
  { label: 'Element Margin', key: 'elementMargin', control: 'style', style: 'spacing' },
];

const borders: Row[] = [
  {
    label: 'Border',
    key: 'border',
    control: 'style',
    style: 'border',
    custom: 'customCssBorder',
    also: ({ border, borderSides }) => ({ borderSides: border ? 'top right bottom left' : borderSides }),
    help: 'Its width, style and color, such as 1px solid black. Colors can be written as #000, as rgba(0,0,0,0.5) or as a theme color.',
  },
  { label: 'Border Sides', key: 'borderSides', control: 'style', style: 'borderSides' },
  { label: 'Border Radius', key: 'elementRadius', control: 'style', style: 'borderRadius' },
];

const section: Row[] = [
  {
    label: 'Background',
    heading: 'Section Background Settings',
    control: 'sheet',
    rows: backgroundRows({ top: 'Color Top', bottom: 'Color Bottom', image: 'Image' }),
  },
  { label: 'Minimum Height', key: 'minimumHeightMd', control: 'style', style: 'minimumHeight', custom: 'customCssMd' },
  {
    label: 'Minimum Height (iOS)',
    key: 'minimumHeightIos',
    control: 'style',
    style: 'minimumHeight',
    custom: 'customCssIos',
    help: '500px, or 50vh for half of the screen. What lies between two toolbars and the tabbar is calc(100vh - 168px); iOS has others.',
  },
  {
    label: 'Element Alignment (Vertical)',
    key: 'alignItems',
    control: 'choice',
    choices: choices(['Center', 'Start', 'End']),
    placeholder: 'center',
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
    heading: 'Slide Settings',
    control: 'sheet',
    when: isSlide,
    rows: [
      { label: 'Slides Hide Dots', key: 'ctaSlidesHidePager', control: 'toggle' },
      { label: 'Slides Per View (Phone)', key: 'ctaSlidesPerViewSm', control: 'text', placeholder: '1-4' },
      { label: 'Slides Per View (Tablet)', key: 'ctaSlidesPerViewMd', control: 'text', placeholder: '1-6' },
      { label: 'Slides Per View (Computer)', key: 'ctaSlidesPerViewLg', control: 'text', placeholder: '1-10' },
    ],
  },
  {
    label: 'Grid',
    heading: 'Grid Settings',
    control: 'sheet',
    when: isGrid,
    rows: [
      { label: 'Columns (Phone)', key: 'ctaDefaultColWidthSm', control: 'choice', choices: columnChoices, placeholder: columns(2) },
      { label: 'Columns (Tablet)', key: 'ctaDefaultColWidthMd', control: 'choice', choices: columnChoices, placeholder: columns(3) },
      { label: 'Columns (Computer)', key: 'ctaDefaultColWidthLg', control: 'choice', choices: columnChoices, placeholder: columns(4) },
    ],
  },
  { label: 'Text', heading: 'Text Settings', control: 'sheet', rows: text },
  { label: 'Icons', heading: 'Icon Settings', control: 'sheet', rows: icons },
  { label: 'Images', heading: 'Image Settings', control: 'sheet', rows: images },
  { label: 'Videos', heading: 'Video Settings', control: 'sheet', rows: positionAndWidth('Video') },
  { label: 'Audio', heading: 'Audio Settings', control: 'sheet', rows: positionAndWidth('Audio') },
  { label: 'Spacing', heading: 'Element Settings', control: 'sheet', rows: spacing },
  { label: 'Borders', heading: 'Page Element Border', control: 'sheet', rows: borders },
  { label: 'Section', heading: 'Section Settings', control: 'sheet', rows: section },
];
