import type { DisplayType } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { weightChoices } from '#domain/style-texts';
import { type Choice, type EditorTab, type ElementKind, type FieldRow, choices } from '../../kit/field-rows';
import { restrictLines } from '../../kit/restrict-tab.component';

interface CtaRowsOptions {
  /** Null in a sequence, which shows buttons. */
  display: DisplayType | null;
  isNew: boolean;
  /** The segments that staff have made, or null until they are known. */
  groups(): readonly Choice[] | null;
}

type Row = FieldRow<CtaElement>;

const colours = choices(['Primary', 'Medium', 'Dark', 'Light', 'Secondary', 'Tertiary'], 'None');

const queryParam: ElementKind<CtaElement['queryParams'][number]> = {
  name: 'Query Param',
  fresh: () => ({ key: null, type: 'text', value: null }),
  title: ({ key }) => key,
  note: ({ value }) => value,
  rows: [
    { label: 'Key', key: 'key', control: 'text', placeholder: 'key' },
    { label: 'Value', key: 'value', control: 'textarea', placeholder: '...', when: ({ type }) => type === 'text' },
  ],
};

const heading: Row = { label: 'Heading', key: 'cta', control: 'text', placeholder: '...' };
const link: Row = { label: 'Link', key: 'route', control: 'link', placeholder: '/ or https:// or tel:' };
const icon: Row = { label: 'Icon', key: 'icon', control: 'icon' };
const color: Row = { label: 'Base Color', key: 'color', control: 'choice', choices: colours };
const fill: Row = { label: 'Button Fill', key: 'fill', control: 'choice', choices: choices(['Solid', 'Outline', 'Clear']) };
const iconPosition: Row = { label: 'Icon Position', key: 'iconPosition', control: 'choice', choices: choices(['Start', 'End']) };

/** A sequence shows plain buttons that lead somewhere. */
const sequenceRows: readonly Row[] = [heading, link, icon, iconPosition, color, fill];

/** What an element has, with the few usual things first. What its page wouldn't show is left out. */
export function ctaTabs({ display, isNew, groups }: CtaRowsOptions): EditorTab<CtaElement>[] {
  if (!display) return [{ value: 'element', label: 'Element', rows: sequenceRows }];
  const isTile = display === 'grid' || display === 'slide';
  const hasMore = display !== 'button';

  const only = (shown: boolean, rows: Row[]) => (shown ? rows : []);
  const whenButton = ({ linkAsButton }: CtaElement) => linkAsButton;

  const element: Row[] = [
    heading,
    ...only(hasMore, [{ label: 'Description', key: 'description', control: 'textarea', placeholder: '...' }]),
    link,
    { label: 'Media', control: 'heading' },
    ...only(hasMore, [{ label: 'Image', key: 'image', control: 'image' }]),
    icon,
    ...only(hasMore, [
      { label: 'Audio', key: 'audio', control: 'audio' },
      { label: 'Video', key: 'video', control: 'video' },
    ]),
  ];

  const formatting: Row[] = [
    { label: 'Colors', control: 'heading' },
    color,
    { label: 'Text Color', key: 'colorText', control: 'choice', choices: colours },
    { label: 'Icon/Button Color', key: 'colorIcon', control: 'choice', choices: colours },
    ...only(isTile, [
      { label: 'Link button', control: 'heading' },
      { label: 'Button', key: 'linkAsButton', control: 'toggle' },
      { label: 'Button Text', key: 'linkAsButtonCta', control: 'text', placeholder: '...', when: whenButton },
      { label: 'Button Icon', key: 'linkAsButtonIcon', control: 'icon', when: whenButton },
      { ...fill, when: whenButton },
      { label: 'Button Shape', key: 'buttonShape', control: 'choice', choices: choices(['Round'], 'normal'), when: whenButton },
      { label: 'Button Size', key: 'buttonSize', control: 'choice', choices: choices(['Large', 'Small'], 'normal'), when: whenButton },
      {
        label: 'Button Expand',
        key: 'buttonExpand',
        control: 'choice',
        choices: choices(['Full', 'Block', 'Inline'], 'normal'),
        when: whenButton,
      },
    ]),
    { label: 'Text', control: 'heading' },
    { label: 'Text Wrap', key: 'wrapText', control: 'toggle' },
    { label: 'Heading Weight', key: 'headingWeight', control: 'choice', choices: weightChoices },
    { label: 'Description Weight', key: 'descriptionWeight', control: 'choice', choices: weightChoices },
    {
      label: 'Description Opacity',
      key: 'descriptionOpacity',
      control: 'text',
      placeholder: '...',
      when: ({ description }) => !!description,
    },
    { label: 'Media', control: 'heading' },
    ...only(!isTile, [iconPosition]),
    { label: 'Overlay Text', key: 'overlayText', control: 'choice', choices: choices(['Top', 'Bottom', 'Center'], 'None') },
    {
      label: 'Media Column Width',
      key: 'imageColumn',
      control: 'text',
      placeholder: '1-12',
      when: ({ image, audio, video, icon }) => !!(image || audio || video || icon),
    },
    { label: 'Force Media Height (px)', key: 'imageHeight', control: 'number', placeholder: '...' },
    { label: 'Force Media Width (px)', key: 'imageWidth', control: 'number', placeholder: '...' },
    { label: 'Image Filter (CSS)', key: 'imageFilterCss', control: 'text', placeholder: '...', when: ({ image }) => !!image },
    { label: 'Card', control: 'heading' },
    { label: 'Hide Card', key: 'hideCard', control: 'toggle' },
    ...only(display === 'grid', [
      { label: 'Grid Col Size Phone', key: 'gridWidthSm', control: 'text', placeholder: '1-12' },
      { label: 'Grid Col Size Tablet', key: 'gridWidthMd', control: 'text', placeholder: '1-12' },
      { label: 'Grid Col Size Computer', key: 'gridWidthLg', control: 'text', placeholder: '1-12' },
    ]),
  ];

  const advanced: Row[] = [
    { label: 'When it is tapped', control: 'heading' },
    { label: 'Alert Message', key: 'alertMessage', control: 'text', placeholder: '...' },
    { label: 'Complete on Cta Clicked', key: 'showCompleteOnCtaClicked', control: 'toggle' },
    { label: 'Sequence Next on Cta Clicked', key: 'triggerSequenceNextOnCtaClick', control: 'toggle' },
    { label: 'Add "Cta Clickers" To "Segment"?', control: 'heading' },
    {
      label: 'Segment',
      key: 'addToGroup',
      control: 'choice',
      choices: () => groups() && [...groups()!, { value: null, label: 'None' }],
      placeholder: 'select',
      when: () => groups()?.length !== 0,
    },
    ...only(isNew, [
      { label: 'New segment', key: 'newUserGroupName', control: 'text', placeholder: '...', when: ({ addToGroup }) => !addToGroup },
    ]),
    { label: 'More', control: 'heading' },
    { label: 'Query Params', key: 'queryParams', control: 'list', of: queryParam },
    {
      label: 'Dynamic Settings',
      control: 'sheet',
      rows: [
        { label: 'Dynamic Template', key: 'dynamicTemplate', control: 'toggle' },
        { label: 'Dynamic None', key: 'dynamicNone', control: 'toggle' },
        { label: 'Dynamic Export', key: 'dynamicExport', control: 'toggle' },
        { label: 'Dynamic Load More', key: 'dynamicLoadMore', control: 'toggle' },
        { label: 'Dynamic Load Previous', key: 'dynamicPrevious', control: 'toggle' },
        { label: 'Static (Not None) Position', key: 'dynamicStatic', control: 'choice', choices: choices(['Start', 'End']) },
      ],
    },
  ];

  return [
    { value: 'element', label: 'Element', rows: element },
    { value: 'formatting', label: 'Formatting', rows: formatting },
    { value: 'advanced', label: 'Advanced', rows: advanced },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ];
}
