import type { Background, ContentPageRecord, DisplayType } from './content.ts';
import type { CtaElement, Overlay, Twelfths } from './cta-element.ts';
import { gradientOver, hexToRGB } from './theme.ts';

/**
 * Styles of elements (CTAs). The element's own setting comes first, then its section's, then a default. Stored records may lack any
 * field.
 */
type Element = Partial<CtaElement>;
type Section = Partial<ContentPageRecord>;
type MediaKind = 'image' | 'audio' | 'video' | 'icon';
type Side = 'top' | 'right' | 'bottom' | 'left';

const sides: readonly Side[] = ['top', 'right', 'bottom', 'left'];

const first = <T>(...values: T[]): NonNullable<T> | null => values.find(Boolean) ?? null;

/** Widths are stored as numbers and as texts. */
const twelfths = (...values: (Twelfths | null | undefined)[]) => Number(values.find((value) => Number(value) > 0));

const returnAppropriateBorder = (element: Element, section: Section) => first(element.border, section.border);

const returnAppropriateBorderBySide = (element: Element, section: Section, side: Side) =>
  section.borderSides?.includes(side) ? returnAppropriateBorder(element, section) : '';

/** Where the text lies over the picture, if it does. */
const returnImageRelativePosition = (element: Element, section: Section): Overlay | null =>
  first(element.overlayText, section.ctaOverlayText);

const ratioOf = ({ imageWidth, imageHeight }: Element) => (imageWidth && imageHeight ? `${imageWidth} / ${imageHeight}` : null);
const hasMedia = (element: Element) => !!(element.image || element.audio || element.video || ratioOf(element));

const returnAppropriateCardHide = (element: Element, section: Section) => !!first(element.hideCard, section.noCard);

const returnAppropriateWrapText = (element: Element, section: Section) => !!first(element.wrapText, section.wrapText);

const returnAppropriateFilterCss = (element: Element, section: Section) => first(element.imageFilterCss, section.imageFilterCss);

const returnAppropriateColor = (element: Element, kind: 'base' | 'text' | 'icon', section: Section) =>
  kind === 'base'
    ? first(element.color, section.ctaDefaultColor)
    : kind === 'text'
      ? first(element.colorText, section.ctaDefaultTextColor)
      : first(element.colorIcon, section.ctaDefaultIconColor);

const returnHeadingWeight = (element: Element, section: Section) => first(element.headingWeight, section.headingWeight);

const returnDescriptionWeight = (element: Element, section: Section) => first(element.descriptionWeight, section.descriptionWeight);

const returnSize = (element: Element, kind: 'heading' | 'description' | 'icon', section: Section): string =>
  kind === 'heading'
    ? element.headingSize || section.ctaHeadingSize || '16px'
    : kind === 'description'
      ? element.descriptionSize || section.ctaDescriptionSize || '12px'
      : element.iconSize || section.ctaIconSize || '2em';

/** Staff choose sizes in pixels, as people read them who have changed nothing. Those with larger text get them larger, too. */
const growing = (size: string) => size.replace(/([\d.]+)px/g, (_, pixels: string) => `${Number(pixels) / 16}rem`);

const returnImageColumnWidth = (element: Element, section: Section) => twelfths(element.imageColumn, section.imageWidthInElement, 12);

const returnMediaPosition = (section?: Section): Side => section?.mediaPosition || 'top';

/** An icon beside the text takes no more room than it needs. */
const returnLeftRightMediaWitdth = (element: Element, section: Section): number | 'auto' =>
  element.icon && !element.image ? 'auto' : twelfths(section.mediaLeftRightWidth, 3);

const returnMediaRadius = (_element: Element, section: Section) => first(section.elementMediaRadius);
const returnElementMargin = (_element: Element, section: Section) => first(section.elementMargin);
const returnElementRadius = (_element: Element, section: Section) => first(section.elementRadius);

const returnButtonMargin = (element: Element, _section: Section) =>
  element.cta || element.description || element.icon ? '10px 0px 0px 0px' : '0px 0px 0px 0px';

const returnUnitRowJustification = (section: Section) =>
  ({ top: 'center', bottom: 'center', left: 'start', right: 'end' })[returnMediaPosition(section)];

function returnContentWidthConsideringMediaPosition(element: Element, section: Section): number {
  const media = returnLeftRightMediaWitdth(element, section);
  if (media === 'auto') return 9;
  return ['left', 'right'].includes(returnMediaPosition(section)) ? 12 - media : 12;
}

export function returnCardContentPadding(element: Element, section: Section): string {
  if (section.elementPadding) return section.elementPadding;
  if (!returnAppropriateCardHide(element, section)) return '20px 20px';
  if (element.linkAsButton) return '0px 1px 3px 1px';
  return section.sectionPadding === '0px' ? '20px 20px' : '0px 0px';
}

/** "start", "center" or "end", or another place that the element names. */
export function returnAlignment(element: Element, kind: 'multimedia' | 'text', section: Section): string {
  const own = kind === 'multimedia' ? element.mediaJustify : element.textJustify;
  if (own) return own.replace(/^(justify-content|text)-/, '').replace(/^(between|around|evenly)$/, 'space-$1');
  if (section.ctaAlignment) return { center: 'center', right: 'end', left: 'start' }[section.ctaAlignment] ?? 'start';
  return kind === 'multimedia' ? 'center' : 'start';
}

/** By kind, alignment, and whether the media take the whole width. */
const mediaPaddings: Record<MediaKind, Record<string, { narrow: string; full: string }>> = {
  image: {
    center: { narrow: '20px 0px 0px 0px', full: '0px 0px 0px 0px' },
    start: { narrow: '20px 0px 0px 20px', full: '0px 0px 0px 0px' },
  },
  audio: {
    center: { narrow: '0px 0px 10px 0px', full: '10px 10px 0px 10px' },
    start: { narrow: '20px 0px 20px 0px', full: '10px 10px 0px 10px' },
  },
  video: {
    center: { narrow: '20px 0px 20px 0px', full: '0px 0px 0px 0px' },
    start: { narrow: '10px 0px 10px 0px', full: '0px 0px 0px 0px' },
  },
  icon: {
    center: { narrow: '20px 0px 20px 0px', full: '20px 0px 0px 0px' },
    start: { narrow: '20px 0px 20px 0px', full: '20px 0px 0px 20px' },
  },
};

export function returnCtaImagePadding(element: Element, kind: MediaKind, section: Section): string | null {
  if (returnMediaPosition(section) !== 'top') return '0px';
  if (!element.cta && !element.description) return '0px 0px 0px 0px';
  const own = first(element.imagePadding, section.elementImagePadding);
  if (own) return own;
  const alignment = returnAlignment(element, 'multimedia', section);
  const width = returnImageColumnWidth(element, section) === 12 ? 'full' : 'narrow';
  // Text that lies over the picture leaves no room above it
  if (kind === 'image' && alignment === 'center' && !element.cta && returnImageRelativePosition(element, section)) return '0px 0px 0px 0px';
  return mediaPaddings[kind][alignment]?.[width] ?? null;
}

export const displayOf = (section: Section): DisplayType => section.ctaDisplayType || 'button';

/** These draw each element as a tile of media, texts and a button. The others show its texts as they are written. */
export const showsTiles = (section: Section) => ['grid', 'slide', 'swipe'].includes(displayOf(section));

interface LineLook {
  color: string | null;
  icon: { name: string; slot: 'start' | 'end'; color: string | null } | null;
  thumbnail: string | null;
  textColor: string | null;
  descriptionColor: string | null;
  arrow: boolean;
}

/** A button, chip, badge, card or row of a list. */
export function lineLook(element: Element, section: Section): LineLook {
  const display = displayOf(section);
  const isItem = display === 'card' || display === 'list';
  const thumbnail = isItem ? first(element.image) : null;
  // A chip without a place for its icon shows none
  const slot = display === 'badge' ? 'start' : element.iconPosition || (display === 'chip' ? null : 'end');
  const textColor = isItem ? first(section.ctaDefaultTextColor) : null;
  return {
    color: returnAppropriateColor(element, 'base', section) ?? (display === 'button' ? 'primary' : null),
    icon:
      element.icon && slot && !thumbnail ? { name: element.icon, slot, color: isItem ? first(section.ctaDefaultIconColor) : null } : null,
    thumbnail,
    textColor,
    descriptionColor: display === 'list' ? textColor : null,
    arrow: display === 'card' || (display === 'list' && !!element.route),
  };
}

type Style = Record<string, string | number | null>;

interface TileLook {
  inCard: boolean;
  /** The card's. */
  color: string | null;
  /** Where the text lies over the media, if it does. */
  overlay: Overlay | null;
  mediaPosition: Side;
  /** From top to bottom. */
  media: { kind: MediaKind; row: Style }[];
  /** Whether there is anything in the part that holds texts, button and perhaps the icon. */
  hasText: boolean;
  /** Whether it holds more than an icon. */
  hasWriting: boolean;
  hasButton: boolean;
  buttonColor: string | null;
  /** The family that staff have chosen for the texts. */
  textColor: string | null;
  styles: Record<
    'box' | 'textCard' | 'textColumn' | 'writing' | 'heading' | 'description' | 'button' | 'sideColumn' | 'mediaColumn' | 'image' | 'icon',
    Style
  >;
}

const share = (width: number | 'auto') => (width === 'auto' ? '0 0 auto' : `0 1 ${(width / 12) * 100}%`);

/** An element of a grid, a carousel or a deck. */
export function tileLook(element: Element, section: Section): TileLook {
  // Over nothing the text would have no room
  const overlay = hasMedia(element) ? returnImageRelativePosition(element, section) : null;
  const hasWriting = !!(element.cta || element.description || element.linkAsButton);
  const hasText = hasWriting || !!element.icon;
  const leads = element.route || element.queryParams?.length || element.dynamicExport || element.dynamicLoadMore || element.dynamicPrevious;
  const ratio = ratioOf(element);
  const textColor = returnAppropriateColor(element, 'text', section);
  const inCard = !returnAppropriateCardHide(element, section);
  // Readable on a card, whose colour is known. Over a picture staff know best
  const ink = (color: string | null) => {
    const chosen = color && `var(--ion-color-${color})`;
    return chosen && inCard && !overlay ? `var(--ink-${color}, ${chosen})` : chosen;
  };
  const has: Record<MediaKind, unknown> = {
    image: element.image || ratio,
    audio: element.audio,
    video: element.video,
    icon: element.icon && !overlay,
  };
  const cut = (lines: number | null | undefined) => ({ '-webkit-line-clamp': section.wrapText ? first(lines) : null });
  const align = returnAlignment(element, 'multimedia', section);
  return {
    inCard,
    color: returnAppropriateColor(element, 'base', section),
    overlay,
    // Beside or below nothing there is no place
    mediaPosition: hasText ? returnMediaPosition(section) : 'top',
    media: (Object.keys(has) as MediaKind[])
      .filter((kind) => has[kind])
      .map((kind) => ({ kind, row: { 'justify-content': align, padding: returnCtaImagePadding(element, kind, section) } })),
    hasText,
    hasWriting,
    hasButton: !!(element.linkAsButton && leads),
    buttonColor: returnAppropriateColor(element, 'icon', section),
    textColor,
    styles: {
      box: boxStyle(element, section),
      textCard: { padding: returnCardContentPadding(element, section), 'justify-content': returnUnitRowJustification(section) },
      textColumn: { flex: share(returnContentWidthConsideringMediaPosition(element, section)) },
      writing: {
        'text-align': returnAlignment(element, 'text', section),
        color: ink(textColor),
      },
      heading: {
        'font-size': growing(returnSize(element, 'heading', section)),
        'font-weight': returnHeadingWeight(element, section),
        ...cut(section.maxLengthHeading),
      },
      description: {
        'font-size': growing(returnSize(element, 'description', section)),
        'font-weight': returnDescriptionWeight(element, section),
        opacity: element.descriptionOpacity || '0.8',
        'white-space': returnAppropriateWrapText(element, section) ? 'pre-line' : null,
        ...cut(section.maxLengthDescription),
      },
      button: { 'justify-content': align, margin: returnButtonMargin(element, section) },
      sideColumn: { flex: share(returnLeftRightMediaWitdth(element, section)) },
      mediaColumn: { flex: share(returnImageColumnWidth(element, section)) },
      image: {
        filter: returnAppropriateFilterCss(element, section),
        'border-radius': returnMediaRadius(element, section),
        'aspect-ratio': ratio,
      },
      icon: { 'font-size': growing(returnSize(element, 'icon', section)), color: ink(returnAppropriateColor(element, 'icon', section)) },
    },
  };
}

function boxStyle(element: Element, section: Section): Style {
  if (displayOf(section) === 'swipe') return { border: returnAppropriateBorder(element, section) };
  return {
    margin: returnElementMargin(element, section),
    'border-radius': returnElementRadius(element, section),
    ...Object.fromEntries(sides.map((side) => [`border-${side}`, returnAppropriateBorderBySide(element, section, side) || null])),
  };
}

/** Whether a press does anything that people can see. */
export const acts = (element: Element): boolean =>
  !!(
    element.route ||
    element.queryParams?.length ||
    element.addToGroup ||
    element.alertMessage ||
    element.showCompleteOnCtaClicked ||
    element.triggerSequenceNextOnCtaClick ||
    element.dynamicExport ||
    element.dynamicLoadMore ||
    element.dynamicPrevious
  );

/** How many of the twelve columns an element takes on phones, tablets and computers. */
export const gridColumns = (element: Element, section: Section) => ({
  sm: twelfths(element.gridWidthSm, section.ctaDefaultColWidthSm, 6),
  md: twelfths(element.gridWidthMd, section.ctaDefaultColWidthMd, 4),
  lg: twelfths(element.gridWidthLg, section.ctaDefaultColWidthLg, 3),
});

/** A fraction shows the beginning of the next slide. */
export function slidesPerView(section: Section, screenWidth: number): number {
  if (screenWidth < 720) return Number(section.ctaSlidesPerViewSm) || 1;
  return screenWidth < 960 ? Number(section.ctaSlidesPerViewMd) || 2 : Number(section.ctaSlidesPerViewLg) || 3;
}

const sectionPaddings: Partial<Record<string, string>> = {
  slide: '16px 0px 0px 0px',
  swipe: '16px 16px 16px 16px',
  grid: '16px 16px 16px 16px',
  list: '16px 16px 0px 16px',
  card: '16px 16px 0px 16px',
  button: '16px 16px 0px 16px',
};

/** The box of one section among others. */
export const sectionStyle = (section: Section, isIos: boolean) => ({
  'border-radius': section.sectionRadius || '0px 0px 0px 0px',
  margin: section.sectionMargin || '0px 0px 0px 0px',
  padding: section.sectionPadding || sectionPaddings[section.ctaDisplayType ?? ''] || '0px 0px 0px 0px',
  background: returnBackground(section),
  display: 'flex',
  'align-items': first(section.alignItems),
  'min-height': first(isIos ? section.minimumHeightIos : section.minimumHeightMd),
});

/** The background colour behind the text. Null: whatever shines through. */
export const groundOf = ({ backgroundColorOne, backgroundOpacity }: Partial<Background>): string | null =>
  Number(backgroundOpacity) >= 0.5 ? (backgroundColorOne ?? null) : null;

/** Of a section or a stacked collection. Solid colours hide the picture. */
export function returnBackground(record: Partial<Background>): string | null {
  const { backgroundColorOne: top, backgroundColorTwo: bottom, backgroundOpacity, backgroundImage } = record;
  if (!top) return null;
  const opacity = backgroundOpacity || 0;
  return gradientOver(backgroundImage, hexToRGB(top, opacity), hexToRGB(bottom || top, opacity));
}
