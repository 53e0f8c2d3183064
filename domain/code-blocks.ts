/** Custom code (markup, styles, scripts) that staff write into pages. */

import { newId } from './documents.ts';

/** A script that staff wrote for a page. Every attribute is set on the script element as it is. */
export interface CodeScript {
  /** Empty where the attributes name a source. */
  inline?: string | null;
  attributes?: { attribute: string; value: string | null }[] | null;
}

/** Markup, styles and scripts that staff wrote themselves, inside a page, a product or a subscribable. */
export interface CodeBlock {
  id: string;
  title: string;
  /** Only code pages show their header and footer. */
  header: string;
  heading: string;
  headingIcon: string | null;
  footer: string;
  /** More markup, shown before `html`; nothing is converted. */
  markdown: string;
  html: string;
  styles: string;
  links: string;
  scripts: CodeScript[];
  /** Tags such as "no_slides" and "segment-color=secondary" say how the block is shown. */
  meta: string[];
  /** The order of code pages. Blocks are in the order of their list. */
  index: number;
}

/** `pages/{id}`: a block with an address of its own. */
export type CodePageRecord = CodeBlock;

export const newCodeBlock = (): CodeBlock => ({
  id: newId(),
  title: '',
  header: '',
  heading: '',
  headingIcon: null,
  footer: '',
  markdown: '',
  html: '',
  styles: '',
  links: '',
  scripts: [],
  meta: [],
  index: 99,
});

/** The HTML of a block. Scripts inside it never run; those in the block's list do. */
export const returnCombinedContent = ({ markdown, html, styles, links }: Partial<CodeBlock>): string =>
  [markdown, html, styles && `<style>${styles}</style>`, links].filter(Boolean).join('');

/** A code page ready to be shown, with its id in place of "{{id}}" everywhere but in the footer. */
interface ShownPage {
  title: string;
  headingIcon: string | null;
  header: string;
  body: string;
  footer: string;
  scripts: CodeScript[];
  tags: string[];
}

export function shownPage(page: Partial<CodePageRecord>, id: string): ShownPage {
  const { title, headingIcon, header, html, styles, links, markdown, footer, scripts, meta } = page;
  const withId = (text: string | null | undefined) => (text ?? '').replaceAll('{{id}}', () => id);
  return {
    title: title ?? '',
    headingIcon: headingIcon ?? null,
    header: withId(header),
    body: withId([html, styles && `<style>${styles}</style>`, links, markdown].filter(Boolean).join('')),
    footer: footer ?? '',
    scripts: (scripts ?? []).map((script) => ({ ...script, inline: withId(script.inline) })),
    tags: meta ?? [],
  };
}

/** How a list of blocks is laid out, as their tags say. */
interface BlocksLayout {
  /** One below the other, instead of as slides. */
  stacked: boolean;
  segmentColor: string | undefined;
  segmentScrollable: boolean;
  segmentPaddingIos: string | undefined;
  segmentPaddingMd: string | undefined;
}

/** Of several blocks that say the same, the last one counts. */
export function blocksLayout(blocks: readonly Partial<CodeBlock>[]): BlocksLayout {
  const tagged = (key: string, otherwise: string | undefined) => {
    const tag = blocks.map(({ meta }) => meta?.find((text) => text.includes(key))).findLast((found) => found !== undefined);
    return tag === undefined ? otherwise : tag.split('=')[1];
  };
  return {
    stacked: blocks.some(({ meta }) => meta?.includes('no_slides')),
    segmentColor: tagged('segment-color', 'primary'),
    segmentScrollable: !!tagged('segment-scrollable', undefined),
    segmentPaddingIos: tagged('segment-padding-ios', '10px 5px 0px 5px'),
    segmentPaddingMd: tagged('segment-padding-md', '0px'),
  };
}
