/** Content pages that staff design: sections, backgrounds, and queries that fill them with records. */

import type { CodeBlock } from './code-blocks.ts';
import type { CtaElement, Overlay, Twelfths } from './cta-element.ts';
import { newId, type Operator } from './documents.ts';
import { type VisibilityRule, openToAll } from './visibility.ts';

export type DisplayType = 'button' | 'chip' | 'badge' | 'card' | 'list' | 'grid' | 'slide' | 'swipe';

/** Two colours from top to bottom, over a picture. Without the first one there is no background at all. */
export interface Background {
  backgroundImage: string | null;
  /** "#rrggbb" */
  backgroundColorOne: string | null;
  backgroundColorTwo: string | null;
  /** From 0 to 1. */
  backgroundOpacity: number | string | null;
}

/** A condition of a query. Names of address parameters come before what staff have set. */
export interface DynamicWhere {
  staticProperty: string | null;
  queryProperty: string | null;
  operator: Operator | null;
  staticValue: string | number | boolean | null;
  queryValue: string | null;
  valueType: 'string' | 'number' | 'boolean' | 'date' | 'datetime' | 'geo' | 'special';
  /** Names of address parameters with commas between them: all of them, or none of them, must be there. */
  dynamicWhereExcludeIfQueriesNotProvided: string | null;
  dynamicWhereExcludeIfQueriesProvided: string | null;
}

export interface DynamicOrder {
  direction: 'asc' | 'desc' | null;
  staticProperty: string | null;
  queryProperty: string | null;
  applySortOnlyIfQueryParamSet: string | null;
  excludeSortOnlyIfQueryParamSet: string | null;
}

/** `content/{id}`: a page, or one section of a stacked collection. */
export interface ContentPageRecord extends VisibilityRule, Background {
  type: 'article';
  id: string | null;
  index: number;
  topicId: string | null;
  topicTitle: string | null;
  publicationId: string | null;
  publicationTitle: string | null;
  publicationReleaseDate: Date | null;
  uploadTime: Date;

  image: string | null;
  icon: string | null;
  heading: string | null;
  subheading: string | null;
  description: string | null;
  author: string | null;
  /** Blocks tagged "position-after-elements" stand below the elements, the others above. */
  content: CodeBlock[];
  videoUrl: string | null;
  audioUrl: string | null;

  // How the elements look that don't say so themselves
  ctas: CtaElement[];
  backgroundColor: string | null;
  ctaDisplayType: DisplayType | null;
  ctaDefaultColor: string | null;
  ctaDefaultTextColor: string | null;
  ctaDefaultIconColor: string | null;
  ctaSlidesHidePager: boolean;
  ctaSlidesPerViewSm: number | string | null;
  ctaSlidesPerViewMd: number | string | null;
  ctaSlidesPerViewLg: number | string | null;
  ctaDefaultColWidthSm: Twelfths | null;
  ctaDefaultColWidthMd: Twelfths | null;
  ctaDefaultColWidthLg: Twelfths | null;
  ctaAlignment: 'center' | 'left' | 'right' | null;
  ctaHeadingSize: string | null;
  ctaDescriptionSize: string | null;
  ctaIconSize: string | null;
  ctaOverlayText: Overlay | null;
  ctaOverlayHeadingTop: string | null;
  ctaOverlayHeadingBottom: string | null;
  ctaOverlayDescriptionTop: string | null;
  ctaOverlayDescriptionBottom: string | null;

  // The section's box
  backgroundAngle: number | null;
  /** Whether a minimum height was typed as CSS. */
  customCssMd: boolean | null;
  customCssIos: boolean | null;
  /** On every platform but iOS. */
  minimumHeightMd: string | null;
  minimumHeightIos: string | null;
  alignItems: 'center' | 'start' | 'end' | null;

  imageFilterCss: string | null;
  border: string | null;
  customCssBorder: boolean | null;
  borderSides: string | null;
  imageWidthInElement: Twelfths | null;
  noCard: boolean;
  /** Headings and descriptions are cut after so many lines. */
  wrapText: boolean;
  /** Id of a code block of this page that draws each element. */
  useCodeIdAsElement: string | null;

  // The query whose records become elements
  dynamicPath: string | null;
  dynamicPathType: 'collection' | 'collectionGroup' | 'document';
  dynamicPathDocumentProperty: string | null;
  dynamicWheres: DynamicWhere[];
  dynamicOrders: DynamicOrder[];
  dynamicLimit: number | null;
  dynamicHeading: string | null;
  dynamicDescription: string | null;
  dynamicImage: string | null;
  dynamicIcon: string | null;
  dynamicLink: string | null;
  meta: null;

  sectionPadding: string | null;
  sectionMargin: string | null;
  sectionRadius: string | null;
  maxLengthHeading: number | null;
  maxLengthDescription: number | null;
  mediaPosition: 'top' | 'bottom' | 'left' | 'right' | null;
  mediaLeftRightWidth: Twelfths | null;
  elementImagePadding: string | null;
  elementPadding: string | null;
  elementMargin: string | null;
  elementRadius: string | null;
  elementMediaRadius: string | null;
  headingWeight: string | null;
  descriptionWeight: string | null;
}

export const newContentPage = (own: Partial<ContentPageRecord> = {}): ContentPageRecord => ({
  type: 'article',
  id: null,
  index: 999,
  topicId: null,
  topicTitle: null,
  publicationId: null,
  publicationTitle: null,
  publicationReleaseDate: null,
  uploadTime: new Date(),
  image: null,
  icon: null,
  heading: null,
  subheading: null,
  description: null,
  author: null,
  content: [],
  videoUrl: null,
  audioUrl: null,
  availableAt: [],
  requiredGroups: [],
  restrictedGroups: [],
  platforms: [],
  authStates: [],
  restrictedMessage: null,
  restrictedRoute: null,
  ctas: [],
  backgroundColor: null,
  ctaDisplayType: 'grid',
  ctaDefaultColor: null,
  ctaDefaultTextColor: null,
  ctaDefaultIconColor: null,
  ctaSlidesHidePager: false,
  ctaSlidesPerViewSm: 1.3,
  ctaSlidesPerViewMd: null,
  ctaSlidesPerViewLg: null,
  ctaDefaultColWidthSm: 12,
  ctaDefaultColWidthMd: null,
  ctaDefaultColWidthLg: null,
  ctaAlignment: 'center',
  ctaHeadingSize: null,
  ctaDescriptionSize: null,
  ctaIconSize: null,
  ctaOverlayText: null,
  ctaOverlayHeadingTop: null,
  ctaOverlayHeadingBottom: null,
  ctaOverlayDescriptionTop: null,
  ctaOverlayDescriptionBottom: null,
  backgroundImage: null,
  backgroundColorOne: null,
  backgroundColorTwo: null,
  backgroundOpacity: '1',
  backgroundAngle: null,
  customCssMd: null,
  customCssIos: null,
  minimumHeightMd: null,
  minimumHeightIos: null,
  alignItems: 'center',
  imageFilterCss: null,
  border: null,
  customCssBorder: null,
  borderSides: null,
  imageWidthInElement: null,
  noCard: false,
  wrapText: true,
  useCodeIdAsElement: null,
  dynamicPath: null,
  dynamicPathType: 'collection',
  dynamicPathDocumentProperty: null,
  dynamicWheres: [],
  dynamicOrders: [],
  dynamicLimit: 50,
  dynamicHeading: null,
  dynamicDescription: null,
  dynamicImage: null,
  dynamicIcon: null,
  dynamicLink: null,
  meta: null,
  sectionPadding: null,
  sectionMargin: null,
  sectionRadius: null,
  maxLengthHeading: 1,
  maxLengthDescription: 2,
  mediaPosition: 'top',
  mediaLeftRightWidth: 3,
  elementImagePadding: null,
  elementPadding: null,
  elementMargin: null,
  elementRadius: null,
  elementMediaRadius: null,
  headingWeight: null,
  descriptionWeight: null,
  ...own,
});

export const newDynamicWhere = (): DynamicWhere => ({
  staticProperty: null,
  queryProperty: null,
  operator: null,
  staticValue: null,
  queryValue: null,
  valueType: 'string',
  dynamicWhereExcludeIfQueriesNotProvided: null,
  dynamicWhereExcludeIfQueriesProvided: null,
});

export const newDynamicOrder = (): DynamicOrder => ({
  direction: null,
  staticProperty: null,
  queryProperty: null,
  applySortOnlyIfQueryParamSet: null,
  excludeSortOnlyIfQueryParamSet: null,
});

/** `contentContainers/{id}`: a collection of pages, as a list or stacked into one page. */
export interface ContentContainerRecord extends VisibilityRule, Background {
  id: string;
  type: 'topic' | 'publication';
  /** Publications are listed newest first. */
  publicationDate: Date | null;
  title: string | null;
  description: string | null;
  coverImage: string | null;
  icon: string | null;
  index: number;
  archived: boolean;
  backgroundAngle: null;
  /** Null is a list. */
  displayProperty: 'stack' | 'index' | null;
}

export const newContentContainer = (own: Partial<ContentContainerRecord> = {}): ContentContainerRecord => ({
  id: newId(),
  type: 'topic',
  publicationDate: null,
  title: null,
  description: null,
  coverImage: null,
  icon: null,
  index: 0,
  ...openToAll(),
  archived: false,
  backgroundImage: null,
  backgroundColorOne: '#ffffff',
  backgroundColorTwo: '#ffffff',
  backgroundOpacity: '1',
  backgroundAngle: null,
  displayProperty: null,
  ...own,
});
