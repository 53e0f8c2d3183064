import { type CodeBlock, type CodeScript, newCodeBlock } from '#domain/code-blocks';
import type { Any, EditorTab, ElementKind, FieldRow } from '../kit/field-rows';

const metaRows: readonly FieldRow<Any>[] = [
  { label: 'Title', key: 'title', control: 'text', required: true },
  { label: 'Icon', key: 'headingIcon', control: 'icon' },
];

/** Where the parts of a block and of a code page are edited. `<app-code-fields>` draws what isn't in rows. */
export const codeTabs: readonly EditorTab<CodeBlock & Record<string, Any>>[] = [
  { value: 'meta', label: 'Meta', rows: metaRows },
  { value: 'header', label: 'Header' },
  { value: 'content', label: 'Body' },
  { value: 'footer', label: 'Footer' },
  { value: 'styles', label: 'Styles' },
  { value: 'links', label: 'Links' },
  { value: 'scripts', label: 'Scripts' },
];

/** Code takes all the width that there is. */
export const widthOf = (tab: string | undefined) => (['meta', 'scripts', 'history'].includes(tab!) ? 'form' : 'grid');

/**
 * A block of code in a list of them, as pages, products and subscribables have:
 *
 *     { label: 'Code', key: 'detailMarkdown', control: 'list', of: codeBlock }
 */
export const codeBlock: ElementKind<Any> = {
  name: 'Block',
  fresh: newCodeBlock,
  rows: metaRows,
  title: ({ title }) => title,
  icon: ({ headingIcon }) => headingIcon,
  large: true,
  modal: () => import('./code-editor.modal').then((m) => m.CodeEditorModal),
};

export const attributeText = ({ attribute, value }: { attribute: string; value: string | null }) => `${attribute}="${value ?? ''}"`;

export const codeScript: ElementKind<Any> = {
  name: 'Script',
  fresh: (): CodeScript => ({ inline: '', attributes: [] }),
  rows: [],
  title: ({ attributes }: CodeScript) => `<script${(attributes ?? []).map((its) => ` ${attributeText(its)}`).join('')}>`,
  // A library can be one line of a thousand words
  note: ({ inline }: CodeScript) => inline?.trim().split('\n')[0]?.slice(0, 80) ?? '',
  problem: ({ inline, attributes }: CodeScript) => (inline || attributes?.length ? null : 'A script needs code or an attribute'),
  large: true,
  modal: () => import('./script-editor.modal').then((m) => m.ScriptEditorModal),
};
