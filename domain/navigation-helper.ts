import type { Data } from './documents.ts';
import { newMenuEntry, type MenuEntry } from './menu.ts';

/** What a staff editor is open on: its kind, as "bookable" or "bookable collections", and the record if there is one. */
export interface Edited {
  type: string;
  feature: Data | null;
  route: string;
}

const capitalise = (text: string) => text.replace(/\b[a-z]/g, (letter) => letter.toUpperCase());

/** Records are called by different names. A list of collections has none, so its kind stands for it. */
export function titleOf({ type, feature }: Edited): string {
  if (type.endsWith('collections')) return capitalise(type);
  return feature?.['name'] || feature?.['title'] || feature?.['heading'] || 'Feature';
}

export function iconOf({ type, feature }: Edited): string {
  if (feature?.['icon']) return feature['icon'] as string;
  if (type.endsWith('collections') || !feature) return 'list';
  return type.endsWith('collection') ? 'albums' : 'cube';
}

export const menuEntryFor = (edited: Edited): MenuEntry => ({
  ...newMenuEntry([]),
  platforms: [],
  authStates: [],
  title: titleOf(edited),
  icon: iconOf(edited),
  route: edited.route,
  description: '',
});

const named = <T>(value: T, names: string) =>
  Object.fromEntries(
    names
      .trim()
      .split(/\s+/)
      .map((name) => [name, structuredClone(value)]),
  );

/** The same as an element of a page. */
export const pageElementFor = (edited: Edited): Data => ({
  ...named(
    null,
    `description color overlayText colorText colorIcon alertMessage addToGroup newUserGroupName id buttonShape buttonExpand buttonSize
     audio video imageFilterCss image imageHeight imageWidth gridWidthSm gridWidthMd gridWidthLg imageColumn imagePadding headingSize
     descriptionSize descriptionOpacity mediaJustify textJustify border headingPadding headingMargin descriptionPadding descriptionMargin
     iconSize dynamicStatic headingWeight descriptionWeight`,
  ),
  ...named(
    false,
    `wrapText linkAsButton showCompleteOnCtaClicked triggerSequenceNextOnCtaClick hideCard dynamicTemplate dynamicNone dynamicExport
     dynamicLoadMore dynamicPrevious`,
  ),
  ...named([], 'queryParams requiredGroups restrictedGroups platforms authStates availableAt'),
  ...named(titleOf(edited), 'cta linkAsButtonCta'),
  ...named(iconOf(edited), 'icon linkAsButtonIcon'),
  position: 'inline',
  route: edited.route,
  fill: 'solid',
  iconPosition: 'start',
  meta: {},
});
