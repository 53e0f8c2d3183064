import { type RewardAssetRule, type RewardAssetType, newRule } from '#domain/rewards';
import { type BookableRule, newRule as newClassRule } from '#domain/bookables';
import type { CollectionKind } from '#domain/collections';
import { type ContentPageRecord, newContentPage } from '#domain/content';
import { type CtaElement, newCtaElement } from '#domain/cta-element';
import type { Data } from '#domain/documents';
import { type FormField, newField } from '#domain/forms/form';
import { newHomepageRule } from '#domain/home-route';
import { assetTypes } from '#domain/library/asset-types';
import { type PlatformPackageRecord, newPackage, packagedAsset, wholeApp } from '#domain/library/assets';
import type { MenuEntry } from '#domain/menu';
import { bar, element, entry, firstBars, guests, handhelds, home, members, myBookings, team } from '../theme.ts';

/** A small business's whole app, which others begin with. */
export interface Template {
  id: string;
  about: Partial<PlatformPackageRecord>;
  /** By the types of the library: records, or what a list of the settings holds. */
  built: Record<string, readonly object[]>;
}

/** Its package and its assets as they stand in the library, by path. */
export function inLibrary({ id, about, built }: Template, library: string, now: Date): Record<string, Data> {
  const assets = assetTypes.flatMap((type) => {
    const things = built[type.type];
    if (!things) return [];
    const isList = type.method !== 'add';
    return (isList ? [things] : things).map((value) => {
      const asset = packagedAsset(type, value, null, now);
      const { name, title, heading, description } = value as Data;
      const called = !isList && { name: name ?? title ?? heading, description };
      // Whoever begins with it has no other menus worth keeping
      const method = type.path === 'theme/theme' ? 'set' : type.method;
      // Another id than the record's: who packages an app that began with it leaves the template as it is
      return { id: `${id}-${asset.assetId ?? type.type}`, type, asset: { ...asset, ...called, method } };
    });
  });
  return {
    ...Object.fromEntries(assets.map((one) => [`${library}/assets/${one.id}`, one.asset])),
    [`${library}/packages/${id}`]: newPackage({ ...about, ids: wholeApp(assets) }),
  };
}

export const picture = (name: string) => `assets/starter/${name}.svg`;

/** The sections of a home page, in their order. */
export const sections = (container: { id: string; title: string | null }, all: Partial<ContentPageRecord>[]): ContentPageRecord[] =>
  all.map((own, index) => {
    const id = `${container.id}${index + 1}`;
    return newContentPage({
      id,
      index,
      topicId: container.id,
      topicTitle: container.title,
      ctaAlignment: 'left',
      ctaDescriptionSize: '14px',
      maxLengthHeading: 2,
      maxLengthDescription: 4,
      ...own,
      ctas: (own.ctas ?? []).map((cta, _, all) => {
        // It came later, and rewards name the others by their ids
        const place = all.filter((one) => one !== booked).indexOf(cta);
        return { ...cta, id: `${id}cta${place + 1}` };
      }),
    });
  });

/** Where a stack of sections is seen. */
export const stackAddress = (container: string) => `/contentdetail/${container}1?home=${container}`;

export const tile = (cta: string, description: string | null, route: string, own: Partial<CtaElement> = {}) =>
  newCtaElement({ cta, description, route, wrapText: true, iconSize: null, ...own });

/** In the business's own colour, with the one button of the page. */
export const welcome = (cta: string, description: string, image: string, button: string, route: string) =>
  tile(cta, description, route, {
    image: picture(image),
    imageWidth: 800,
    imageHeight: 400,
    color: 'primary',
    headingSize: '24px',
    linkAsButton: true,
    linkAsButtonCta: button,
    gridWidthMd: 6,
    gridWidthLg: 7,
  });

/** For members, above the welcome. */
export const booked = tile(myBookings.title!, 'What comes next, and what you had', myBookings.route!, {
  authStates: members,
  gridWidthSm: 12,
  gridWidthMd: 12,
  gridWidthLg: 12,
});

/** Above the other elements of a section. */
const sectionHeading = (cta: string) =>
  newCtaElement({
    cta,
    hideCard: true,
    headingSize: '20px',
    dynamicStatic: 'start',
    gridWidthSm: 12,
    gridWidthMd: 12,
    gridWidthLg: 12,
  });

/** Below what a list shows, for the rest of it. */
const turning = (cta: string, own: Partial<CtaElement>) =>
  newCtaElement({ cta, hideCard: true, colorText: 'primary', textJustify: 'text-center', headingSize: '16px', ...own });

/** A section that shows what there is by now. */
export const listing = ({ path, name, route }: CollectionKind, image: string, heading: string, none: string) => {
  return {
    dynamicPath: path,
    dynamicLimit: 6,
    dynamicOrders: [{ ...order, staticProperty: 'index' }],
    dynamicHeading: `{{${name}}}`,
    dynamicDescription: '{{description}}',
    dynamicLink: `${route}/{{id}}`,
    dynamicImage: `{{${image}}}`,
    elementPadding: '12px 12px 16px',
    maxLengthDescription: 3,
    ctaDefaultColWidthSm: 6,
    ctaDefaultColWidthMd: 6,
    ctaDefaultColWidthLg: 6,
    ctas: [
      sectionHeading(heading),
      newCtaElement({ dynamicTemplate: true, wrapText: true, imageWidth: 400, imageHeight: 300 }),
      newCtaElement({ dynamicNone: true, cta: none }),
      turning('Back to the first', { dynamicPrevious: true }),
      turning('More', { dynamicLoadMore: true }),
    ],
  } satisfies Partial<ContentPageRecord>;
};
const order = { queryProperty: null, direction: 'asc', applySortOnlyIfQueryParamSet: null, excludeSortOnlyIfQueryParamSet: null } as const;

/** Smaller doors, beside each other. */
export const doors = (ctas: CtaElement[]): Partial<ContentPageRecord> => ({
  ctas,
  ctaDefaultColWidthSm: 6,
  ctaDefaultColWidthMd: 3,
  ctaDefaultColWidthLg: 3,
  ctaDefaultIconColor: 'primary',
  ctaIconSize: '28px',
  ctaAlignment: 'center',
  elementPadding: '12px 4px 16px',
  ctaHeadingSize: '14px',
  ctaDescriptionSize: '12px',
});

/** How people find their way. Members and guests begin on the home page, staff on their dashboard. */
export function ways(start: string, menu: MenuEntry[], tabs: MenuEntry[]) {
  const [pageBar, ...others] = firstBars();
  const homeBar = bar({
    name: 'Home',
    showRoutes: [start],
    elements: [
      element({ type: 'lh-menu' }),
      element({ type: 'brand' }),
      element({ type: 'heading', text: '{{appName}}' }),
      element({ type: 'cart-button' }),
      element({ type: 'avatar' }),
      element({ type: 'rh-menu' }),
    ],
  });
  return {
    header: [homeBar, { ...pageBar!, hideRoutes: [start] }, ...others],
    homepages: [
      ...team.map((group) => home(group, '/controls')),
      { ...newHomepageRule(), mode: 'authenticated', route: start },
      { ...newHomepageRule(), mode: 'unauthenticated', route: start },
    ],
    features_menu: [
      entry('Home', 'home', start),
      ...menu,
      entry('Find us', 'location', '/location'),
      entry('Messages', 'chatbubbles', '/support', { authStates: members }),
      entry('Sign in', 'log-in', '/sign', { authStates: guests }),
      entry('Controls', 'settings', '/controls', { requiredGroups: team }),
    ],
    tabs: [
      ...[entry('Home', 'home', start), ...tabs].map((tab) => ({ ...tab, platforms: handhelds })),
      entry('Profile', 'person', '/profile', { platforms: handhelds, authStates: members }),
      entry('Sign in', 'log-in', '/sign', { platforms: handhelds, authStates: guests }),
    ],
  };
}

/** A class on these days of every week, from "sunday" on. */
export const weekly = (id: string, days: string[], startTime: string, own: Partial<BookableRule>): BookableRule => {
  const rule = newClassRule(id, startTime);
  return { ...rule, days: rule.days.map(({ day }) => ({ day, selected: days.includes(day) })), ...own };
};

type Named = [type: RewardAssetType, record: { id: string; name?: string | null; title?: string | null }];

const about = (type: RewardAssetRule['type'], [asset, { id, name, title }]: Named): RewardAssetRule => ({
  ...newRule(type),
  earnerAssetType: asset,
  claimerAssetType: asset,
  selectedAssetId: id,
  selectedAssetName: name ?? title ?? null,
});

export const earns = (...thing: Named): RewardAssetRule => ({ ...about('earner', thing), earns: 1 });
export const claims = (claimCost: number, ...thing: Named): RewardAssetRule => ({ ...about('claimer', thing), claimCost });

export const question = (id: string, type: FormField['type'], name: string, own: Partial<FormField> = {}): FormField => ({
  ...newField(id),
  type,
  name,
  ...own,
});

/** What somebody can tick. */
export const choices = (kind: 'radio' | 'checkbox', options: string[]) => [{ key: `${kind}_options`, value: options }];
