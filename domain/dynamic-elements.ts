/** Turns the records that a section's query finds into elements to press, and fills their templates. */

import type { CodeBlock } from './code-blocks.ts';
import type { ContentPageRecord } from './content.ts';
import { newCtaElement, type CtaElement } from './cta-element.ts';
import { showsTiles } from './cta-format.ts';
import type { Data } from './documents.ts';
import type { Asking } from './dynamic-query.ts';
import { features } from './collections.ts';
import { isOutside } from './outside.ts';
import type { Render } from './templates.ts';
import { isMap } from './encoding.ts';
import type { VisibilityRule } from './visibility.ts';

type Section = Partial<ContentPageRecord>;

/** An element made from a record. Never stored. Its texts are final, not templates. */
interface BuiltElement extends CtaElement {
  built: true;
}

const isBuilt = (element: Partial<CtaElement>): element is BuiltElement => 'built' in element;

/** One page of what a section's query finds. */
export interface DynamicPage {
  elements: CtaElement[];
  /** The record after which the next page begins; null where nothing follows. */
  next: Data | null;
}

/**
 * All elements of a section: those that staff placed, and those made from records. `later`: not the first page. `more`: others follow.
 */
export function dynamicPage(
  section: Section,
  records: Data[],
  { later, more }: { later: boolean; more: boolean },
  asking: Asking,
  render: Render,
): DynamicPage {
  const placed = section.ctas ?? [];
  const only = (role: 'dynamicNone' | 'dynamicPrevious' | 'dynamicLoadMore', shown: boolean) =>
    shown ? placed.filter((element) => element[role]).slice(0, 1) : [];
  const fixed = (place: 'start' | 'end') => (records.length ? placed.filter(({ dynamicStatic }) => dynamicStatic === place) : []);
  const next = more ? (records.at(-1) ?? null) : null;
  return {
    elements: [
      ...fixed('start'),
      ...returnCtasFromDataArray(records, section, asking, render),
      ...only('dynamicNone', !records.length),
      ...only('dynamicPrevious', later),
      ...only('dynamicLoadMore', !!next),
      ...fixed('end'),
    ],
    next,
  };
}

/** The feature in whose lists members see the records of a collection. Its own collections are for everybody: whom they keep out reads there how to get in. */
export const listedBy = (path: string) => Object.values(features).find(({ items }) => items.path === path);

/** Whom members' lists show a record to. */
export const audienceOf = ({ requiredGroups, restrictedGroups, platforms, authStates }: Data): VisibilityRule => ({
  requiredGroups,
  restrictedGroups,
  platforms,
  authStates,
});

/** One element a record, after the section's template element. */
export function returnCtasFromDataArray(records: Data[], section: Section, asking: Asking, render: Render): BuiltElement[] {
  const model = section.ctas?.find(({ dynamicTemplate }) => dynamicTemplate);
  return records.map((record) => {
    const base = model ? structuredClone(model) : newCtaElement({ id: null, imageColumn: 12, icon: record?.['icon'] ?? null });
    const { dynamicHeading, dynamicDescription, dynamicImage, dynamicIcon, dynamicLink } = section;
    return {
      ...base,
      built: true,
      dynamicTemplate: false,
      meta: isMap(record) ? record : {},
      cta: dynamicHeading ? render(dynamicHeading, textPlace(section), record) : elementText(base, 'cta', section, render),
      description: dynamicDescription
        ? render(dynamicDescription, textPlace(section), record)
        : elementText(base, 'description', section, render),
      image: dynamicImage ? returnMapped(dynamicImage, record, base.image, asking.uid) : base.image,
      icon: dynamicIcon ? render(dynamicIcon, 'text', record) : base.icon,
      route: dynamicLink ? render(dynamicLink, 'route', record) : elementRoute(base, asking, render),
    };
  });
}

/** Tiles show their texts as markup. Other displays, and blocks that staff wrote, take them as they are. */
const textPlace = (section: Section) => (showsTiles(section) && !blockOf(section) ? 'markup' : 'text');

/** The block that draws every element of a section. Once it is deleted, elements have their own look. */
const blockOf = ({ content, useCodeIdAsElement: chosen }: Section) => (chosen ? content?.find(({ id }) => id === chosen) : undefined);

/** The heading or description as the section shows it. */
export const elementText = (element: CtaElement, field: 'cta' | 'description', section: Section, render: Render): string | null =>
  isBuilt(element) || textPlace(section) !== 'markup' ? element[field] : render(element[field], 'markup');

/** Where a press leads. May use parameters of the address. */
const elementRoute = (element: CtaElement, { parameters }: Asking, render: Render): string | null =>
  isBuilt(element) ? element.route : element.route && render(element.route, 'route', parameters);

export interface PressTarget {
  /** What the member's record of the page calls it. */
  clicked: string | null;
  /** Outside of the app. */
  outside?: string;
  inside?: string;
  /** Added to the address. */
  parameters?: Record<string, string>;
}

/** Null where a press opens nothing. */
export function pressTarget(element: CtaElement, asking: Asking, render: Render): PressTarget | null {
  const { route, queryParams } = element;
  if (queryParams?.length) {
    const parameters = Object.fromEntries(
      queryParams.map(({ key, value }) => [key ?? '', render(value, 'route', asking.parameters)]).filter(([key]) => key),
    );
    if (route && isOutside(route)) return { clicked: route, outside: withParameters(elementRoute(element, asking, render)!, parameters) };
    const [inside, query] = route?.split('?') ?? [];
    // A collection that is stacked into one page has no other name
    const home = new URLSearchParams(query).get('home');
    return { clicked: route, parameters: home ? { home, ...parameters } : parameters, ...(inside && { inside }) };
  }
  const address = elementRoute(element, asking, render);
  return address ? { clicked: address, [isOutside(address) ? 'outside' : 'inside']: address } : null;
}

/** Mail apps take a "+" for itself, so blanks are written in full. */
function withParameters(address: string, parameters: Record<string, string>): string {
  const [, page, query, place] = /^([^?#]*)\??([^#]*)(.*)$/s.exec(address)!;
  const others = query!.split('&').filter((part) => part && !Object.hasOwn(parameters, part.split('=')[0]!));
  const added = Object.entries(parameters).map((pair) => pair.map(encodeURIComponent).join('='));
  return `${page}?${[...others, ...added].join('&')}${place}`;
}

/** A copy of the block that draws every element of a section, filled for one of them. Undefined where there is no such block. */
export function returnCodeTemplate(element: CtaElement, section: Section, render: Render): CodeBlock | undefined {
  const block = blockOf(section);
  if (!block) return undefined;
  const { cta: heading, description, icon, image, route: link, meta } = element;
  const values = { heading, description, icon, image, link, ...meta };
  return {
    ...block,
    html: render(block.html, 'markup', values),
    scripts: (block.scripts ?? []).map(({ inline, attributes }) => ({
      inline: render(inline, 'script', values),
      attributes: (attributes ?? []).map(({ attribute, value }) => ({
        attribute,
        // A value may name a script file, but not its server.
        value: render(value, /^on/i.test(attribute) ? 'script' : /^src$/i.test(attribute) ? 'part' : 'text', values),
      })),
    })),
  };
}

/** Puts fields of the record into an image's address. Where one is missing, it is the fallback. */
export function returnMapped(template: string, record: Data, fallback: string | null, uid: string | null): string | null {
  let filled = true;
  const address = template.replace(/\{\{([^{}]*)\}\}/g, (_all, name: string) => {
    const value = (isMap(record) && Object.hasOwn(record, name) && record[name]) || (name === 'uid' && uid);
    if (!value) filled = false;
    return String(value);
  });
  return filled && !address.includes('{{') ? address : fallback;
}
