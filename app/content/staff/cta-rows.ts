/*
 * Builds the tabs and rows for editing one element, fitted to where the element is shown. Two
 * kinds of condition work together: the display and isNew settle which rows are put in when
 * ctaTabs runs, while a row's when function looks at the element's current values. Rows that a
 * sequence and a page have in common are constants, so both offer the same label, key and choices.
 * Segments come through a function that the rows call themselves, because they may still be
 * loading when the tabs are built.
 */
import type { DisplayType } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { weightChoices } from '#domain/style-texts';
import { type Choice, type EditorTab, type ElementKind, type FieldRow, choices } from '../../kit/field-rows';
import { restrictLines } from '../../kit/restrict-tab.component';

interface CtaRowsOptions {
  /** Null in a sequence, which shows buttons. */
  display: DisplayType | null;
  /**
   * True for an element that is just being made. Only then is there a row to name a new segment.
   */
  isNew: boolean;
  /** The segments that staff have made, or null until they are known. */
  groups(): readonly Choice[] | null;
}

type Row = FieldRow<CtaElement>;

/**
 * The base, text and icon/button colors share this list, so a color added here turns up in all
 * three.
 */
const colours = choices(['Primary', 'Medium', 'Dark', 'Light', 'Secondary', 'Tertiary'], 'None');

/**
 * Describes one entry of the list under Advanced. No row here edits the type, and the value row
 * shows for the type 'text' only, so an entry of another type shows just its key.
 */
const queryParam: ElementKind<CtaElement['queryParams'][number]> = {
  name: 'Query param',
  // The type has to be 'text' from the start, or a new entry would have no row for its value.
  fresh: () => ({ key: null, type: 'text', value: null }),
  title: ({ key }) => key,
  note: ({ value }) => value,
  rows: [
    { label: 'Key', key: 'key', control: 'text', placeholder: 'key' },
    { label: 'Value', key: 'value', control: 'textarea', when: ({ type }) => type === 'text' },
  ],
};

const heading: Row = { label: 'Heading', key: 'cta', control: 'text' };
const link: Row = { label: 'Link', key: 'route', control: 'link', placeholder: '/ or https:// or tel:' };
const icon: Row = { label: 'Icon', key: 'icon', control: 'icon' };
const color: Row = { label: 'Base color', key: 'color', control: 'choice', choices: colours };
/**
 * Stands without a condition for sequences. The formatting tab spreads it into a copy with a when
 * of its own, which leaves this one as it is.
 */
const fill: Row = { label: 'Button fill', key: 'fill', control: 'choice', choices: choices(['Solid', 'Outline', 'Clear']) };
/**
 * A sequence has this row in any case. On a page it is left out for grids and slides.
 */
const iconPosition: Row = { label: 'Icon position', key: 'iconPosition', control: 'choice', choices: choices(['Start', 'End']) };

/** A sequence shows plain buttons that lead somewhere. */
const sequenceRows: readonly Row[] = [heading, link, icon, iconPosition, color, fill];

/** What an element has, with the few usual things first. What its page wouldn't show is left out. */
export function ctaTabs({ display, isNew, groups }: CtaRowsOptions): EditorTab<CtaElement>[] {
  // Without a display there are no tiles, media or cards to set, so one tab is enough. It has the
  // same value 'element' as the first tab below, which the modal opens with.
  if (!display) return [{ value: 'element', label: 'Element', rows: sequenceRows }];
  // Grids and slides show elements as tiles, which can have a button inside. For 'grid' and
  // 'slide' this is true, for 'button' and 'chip' false.
  const isTile = display === 'grid' || display === 'slide';
  // Everything but a plain button has room for a description, an image, audio and video.
  const hasMore = display !== 'button';

  // Made to be spread into a list: an empty array adds nothing, so no gaps or nulls get among the
  // rows.
  const only = (shown: boolean, rows: Row[]) => (shown ? rows : []);
  // The settings of the inner button make sense only once its toggle, linkAsButton, is on.
  const whenButton = ({ linkAsButton }: CtaElement) => linkAsButton;

  // For 'button' this comes to heading, link, the Media heading and icon. For 'grid' the
  // description, image, audio and video join them.
  const element: Row[] = [
    heading,
    ...only(hasMore, [{ label: 'Description', key: 'description', control: 'textarea' }]),
    link,
    { label: 'Media', control: 'heading' },
    ...only(hasMore, [{ label: 'Image', key: 'image', control: 'image' }]),
    icon,
    ...only(hasMore, [
      { label: 'Audio', key: 'audio', control: 'audio' },
      { label: 'Video', key: 'video', control: 'video' },
    ]),
  ];

  // Tiles get the link button rows in place of the icon position, and a grid also gets the column
  // sizes for three screens. The remaining rows are there for every display, though some wait for
  // a value, such as a description or an image.
  const formatting: Row[] = [
    { label: 'Colors', control: 'heading' },
    color,
    { label: 'Text color', key: 'colorText', control: 'choice', choices: colours },
    { label: 'Icon/button color', key: 'colorIcon', control: 'choice', choices: colours },
    ...only(isTile, [
      { label: 'Link button', control: 'heading' },
      { label: 'Button', key: 'linkAsButton', control: 'toggle' },
      { label: 'Button text', key: 'linkAsButtonCta', control: 'text', when: whenButton },
      { label: 'Button icon', key: 'linkAsButtonIcon', control: 'icon', when: whenButton },
      { ...fill, when: whenButton },
      { label: 'Button shape', key: 'buttonShape', control: 'choice', choices: choices(['Round'], 'normal'), when: whenButton },
      { label: 'Button size', key: 'buttonSize', control: 'choice', choices: choices(['Large', 'Small'], 'normal'), when: whenButton },
      {
        label: 'Button expand',
        key: 'buttonExpand',
        control: 'choice',
        choices: choices(['Full', 'Block', 'Inline'], 'normal'),
        when: whenButton,
      },
    ]),
    { label: 'Text', control: 'heading' },
    { label: 'Text wrap', key: 'wrapText', control: 'toggle' },
    { label: 'Heading weight', key: 'headingWeight', control: 'choice', choices: weightChoices },
    { label: 'Description weight', key: 'descriptionWeight', control: 'choice', choices: weightChoices },
    {
      label: 'Description opacity',
      key: 'descriptionOpacity',
      control: 'text',
      // An opacity has nothing to act on until there is a description. Null and empty text both
      // hide the row.
      when: ({ description }) => !!description,
    },
    { label: 'Media', control: 'heading' },
    ...only(!isTile, [iconPosition]),
    { label: 'Overlay text', key: 'overlayText', control: 'choice', choices: choices(['Top', 'Bottom', 'Center'], 'None') },
    {
      label: 'Media column width',
      key: 'imageColumn',
      control: 'text',
      placeholder: '1-12',
      // One kind of media is enough: an element with just an icon shows this row, one with none of
      // the four doesn't.
      when: ({ image, audio, video, icon }) => !!(image || audio || video || icon),
    },
    { label: 'Force media height (px)', key: 'imageHeight', control: 'number' },
    { label: 'Force media width (px)', key: 'imageWidth', control: 'number' },
    { label: 'Image filter (CSS)', key: 'imageFilterCss', control: 'text', when: ({ image }) => !!image },
    { label: 'Card', control: 'heading' },
    { label: 'Hide card', key: 'hideCard', control: 'toggle' },
    ...only(display === 'grid', [
      { label: 'Grid col size phone', key: 'gridWidthSm', control: 'text', placeholder: '1-12' },
      { label: 'Grid col size tablet', key: 'gridWidthMd', control: 'text', placeholder: '1-12' },
      { label: 'Grid col size computer', key: 'gridWidthLg', control: 'text', placeholder: '1-12' },
    ]),
  ];

  // Independent of the display. Only isNew changes which rows are built.
  const advanced: Row[] = [
    { label: 'When it is tapped', control: 'heading' },
    { label: 'Alert message', key: 'alertMessage', control: 'text' },
    { label: 'Complete on CTA clicked', key: 'showCompleteOnCtaClicked', control: 'toggle' },
    { label: 'Sequence next on CTA clicked', key: 'triggerSequenceNextOnCtaClick', control: 'toggle' },
    { label: 'Add who presses it to a segment', control: 'heading' },
    {
      label: 'Segment',
      key: 'addToGroup',
      control: 'choice',
      // Null passes through while the segments are unknown. After that the list is copied and
      // "None" with the value null goes last, so two segments give three choices and the service's
      // own array isn't touched.
      choices: () => groups() && [...groups()!, { value: null, label: 'None' }],
      placeholder: 'Choose',
      // Hides the row only when it is known that there are no segments. While groups() is null,
      // the length is undefined, which isn't 0, so the row stays and doesn't jump in later.
      when: () => groups()?.length !== 0,
    },
    ...only(isNew, [{ label: 'New segment', key: 'newUserGroupName', control: 'text', when: ({ addToGroup }) => !addToGroup }]),
    { label: 'More', control: 'heading' },
    { label: 'Query params', key: 'queryParams', control: 'list', of: queryParam },
    {
      label: 'Dynamic settings',
      control: 'sheet',
      rows: [
        { label: 'Dynamic template', key: 'dynamicTemplate', control: 'toggle' },
        { label: 'Dynamic none', key: 'dynamicNone', control: 'toggle' },
        { label: 'Dynamic export', key: 'dynamicExport', control: 'toggle' },
        { label: 'Dynamic load more', key: 'dynamicLoadMore', control: 'toggle' },
        { label: 'Dynamic load previous', key: 'dynamicPrevious', control: 'toggle' },
        { label: 'Static (not none) position', key: 'dynamicStatic', control: 'choice', choices: choices(['Start', 'End']) },
      ],
    },
  ];

  // The first three tabs carry rows and the last carries restrict lines. The modal tells them
  // apart by which of the two is set, so a tab needs one of them to show anything.
  return [
    { value: 'element', label: 'Element', rows: element },
    { value: 'formatting', label: 'Formatting', rows: formatting },
    { value: 'advanced', label: 'Advanced', rows: advanced },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ];
}
