/** CTAs (call to action): elements to press on a page or in a sequence. */

import { newId, type Data } from './documents.ts';
import type { VisibilityRule } from './visibility.ts';

/** One of the twelve columns, as a number or as text. */
export type Twelfths = number | string;

/** Who sees an element: the rule without its messages. */
type Audience = Pick<VisibilityRule, 'requiredGroups' | 'restrictedGroups' | 'platforms' | 'authStates' | 'availableAt'>;

/** An element to press. Empty fields take the value of its section. Sizes are CSS texts, colours are names from the theme. */
export interface CtaElement extends Audience {
  /** Other places than "inline" are shown nowhere. */
  position: string;
  /** An in-app address, or one that holds "http". */
  route: string | null;
  queryParams: { key: string | null; type: 'text'; value: string | null }[];
  description: string | null;
  wrapText: boolean;
  /** The heading or label. */
  cta: string | null;
  icon: string | null;
  fill: 'solid' | 'outline' | 'clear' | null;
  linkAsButton: boolean;
  linkAsButtonIcon: string | null;
  linkAsButtonCta: string | null;
  color: string | null;
  colorText: string | null;
  colorIcon: string | null;
  overlayText: Overlay | null;
  iconPosition: 'start' | 'end' | null;
  showCompleteOnCtaClicked: boolean;
  triggerSequenceNextOnCtaClick: boolean;
  alertMessage: string | null;
  addToGroup: string | null;
  /** Name of a segment that is made for this element when it is first saved. */
  newUserGroupName: string | null;
  /** Rewards name an element by it. */
  id: string | null;
  buttonShape: 'round' | null;
  buttonExpand: 'full' | 'block' | 'inline' | null;
  buttonSize: 'small' | 'large' | null;
  video: string | null;
  audio: string | null;
  imageFilterCss: string | null;
  image: string | null;
  imageHeight: number | null;
  imageWidth: number | null;
  gridWidthSm: Twelfths | null;
  gridWidthMd: Twelfths | null;
  gridWidthLg: Twelfths | null;
  imageColumn: Twelfths | null;
  imagePadding: string | null;
  headingSize: string | null;
  descriptionSize: string | null;
  descriptionOpacity: string | null;
  hideCard: boolean;
  /** "justify-content-center" and the like. */
  mediaJustify: string | null;
  /** "text-center" and the like. */
  textJustify: string | null;
  border: string | null;
  headingPadding: string | null;
  headingMargin: string | null;
  descriptionPadding: string | null;
  descriptionMargin: string | null;
  iconSize: string | null;
  /** The record behind an element that a query has built. */
  meta: Data;
  /** For sections that show records: this element is the template for each record, or stands before or after them. */
  dynamicTemplate: boolean;
  dynamicNone: boolean;
  dynamicExport: boolean;
  dynamicLoadMore: boolean;
  dynamicPrevious: boolean;
  dynamicStatic: 'start' | 'end' | null;
  headingWeight: string | null;
  descriptionWeight: string | null;
}

export type Overlay = 'top' | 'bottom' | 'center';

/** As the element editor begins. */
export const newCtaElement = (own: Partial<CtaElement> = {}): CtaElement => ({
  position: 'inline',
  route: null,
  queryParams: [],
  description: null,
  wrapText: false,
  cta: null,
  icon: null,
  fill: 'solid',
  linkAsButton: false,
  linkAsButtonIcon: null,
  linkAsButtonCta: null,
  color: null,
  colorText: null,
  colorIcon: null,
  overlayText: null,
  iconPosition: 'start',
  showCompleteOnCtaClicked: false,
  triggerSequenceNextOnCtaClick: false,
  alertMessage: null,
  addToGroup: null,
  newUserGroupName: null,
  id: newId(),
  requiredGroups: [],
  restrictedGroups: [],
  platforms: [],
  authStates: [],
  availableAt: [],
  buttonShape: null,
  buttonExpand: null,
  buttonSize: null,
  video: null,
  audio: null,
  imageFilterCss: null,
  image: null,
  imageHeight: null,
  imageWidth: null,
  gridWidthSm: null,
  gridWidthMd: null,
  gridWidthLg: null,
  imageColumn: null,
  imagePadding: null,
  headingSize: null,
  descriptionSize: null,
  descriptionOpacity: '0.8',
  hideCard: false,
  mediaJustify: null,
  textJustify: null,
  border: null,
  headingPadding: null,
  headingMargin: null,
  descriptionPadding: null,
  descriptionMargin: null,
  iconSize: '2em',
  meta: {},
  dynamicTemplate: false,
  dynamicNone: false,
  dynamicExport: false,
  dynamicLoadMore: false,
  dynamicPrevious: false,
  dynamicStatic: null,
  headingWeight: null,
  descriptionWeight: null,
  ...own,
});

/** A link target: an entry of the route catalogue, or a record that staff are editing. */
interface LinkTarget extends Audience {
  route: string;
  title?: string | null;
  description?: string | null;
  icon?: string | null;
  image?: string | null;
}

/** An element made from a link. Its icon takes the size that the page gives to all. */
export const linkElement = (link: LinkTarget): CtaElement =>
  newCtaElement({
    id: null,
    descriptionOpacity: null,
    iconSize: null,
    route: link.route,
    cta: link.title ?? null,
    linkAsButtonCta: link.title ?? null,
    description: link.description ?? null,
    icon: link.icon ?? null,
    linkAsButtonIcon: link.icon ?? null,
    image: link.image ?? null,
    requiredGroups: link.requiredGroups ?? [],
    restrictedGroups: link.restrictedGroups ?? [],
    platforms: link.platforms ?? [],
    authStates: link.authStates ?? [],
    availableAt: link.availableAt ?? [],
  });
