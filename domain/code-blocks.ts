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
