/*
 * Describes, as data for the editor, how a block of code is started, titled and edited. The three
 * kinds nest: a block has a list of scripts, and a script has a list of attributes. Each constant
 * is read by the next one as the module loads, so the inner kinds must be declared first. The help
 * text on the same subject stands at the end.
 */
import { type CodeBlock, type CodeScript, newCodeBlock } from '#domain/code-blocks';
import type { Help } from '../../kit/editor-help.modal';
import type { Any, ElementKind } from '../../kit/field-rows';

const attribute: ElementKind<Any> = {
  name: 'Attribute',
  // A function, so that each new attribute is an object of its own. Its name starts empty although
  // the row requires one, so somebody has to fill it in.
  fresh: () => ({ attribute: '', value: null }),
  title: (its) => its.attribute,
  note: ({ value }) => value,
  rows: [
    { label: 'Attribute', key: 'attribute', control: 'text', placeholder: 'src', required: true },
    { label: 'Value', key: 'value', control: 'text', placeholder: '...' },
  ],
};

const script: ElementKind<CodeScript & Record<string, Any>> = {
  name: 'Script',
  fresh: () => ({ inline: null, attributes: [] }),
  // The first line of the trimmed code names the script: the two lines `let a = 1;` and `run();`
  // give `let a = 1;`. Blank code gives an empty string, which `||` passes over where `??` would
  // keep it. Then the value of `src` is taken, and null if there is none.
  title: ({ inline, attributes }) => inline?.trim().split('\n')[0] || attributes?.find((its) => its.attribute === 'src')?.value || null,
  rows: [
    { label: 'Code', key: 'inline', control: 'textarea', placeholder: '...' },
    { label: 'Attributes', key: 'attributes', control: 'list', of: attribute },
  ],
};

/** A block of code on a page. */
export const codeBlock: ElementKind<CodeBlock & Record<string, Any>> = {
  name: 'Block',
  fresh: newCodeBlock as () => CodeBlock & Record<string, Any>,
  title: ({ title }) => title,
  icon: ({ headingIcon }) => headingIcon,
  rows: [
    { label: 'Title', key: 'title', control: 'text', placeholder: '...', required: true },
    { label: 'Icon', key: 'headingIcon', control: 'icon' },
    { label: 'HTML', key: 'html', control: 'textarea', placeholder: '<h2>Welcome</h2>' },
    { label: 'CSS', key: 'styles', control: 'textarea', placeholder: '...' },
    { label: 'Links', key: 'links', control: 'textarea', placeholder: '...' },
    { label: 'Scripts', key: 'scripts', control: 'list', of: script },
    {
      label: 'Meta',
      key: 'meta',
      control: 'choice',
      several: true,
      choices: ['position-after-elements', 'no_slides'].map((value) => ({ value, label: value })),
    },
  ],
};

/**
 * The text names "position-after-elements", which is also a choice of the `meta` row and the value
 * that `PageBodyComponent` looks for. All three must stay the same, or blocks meant to go below
 * the elements stay above them.
 */
export const codeHelp: Help = {
  heading: 'Content Code',
  paragraphs: [
    'Custom code can also be added into your content. This code can be used as a template for static or dynamics elements by setting ' +
      'the property at the bottom of the "display" tab. It can also be placed immediately before or after your elements. By default a ' +
      'custom code block will be placed before your elements. You can position it after your elements by setting a meta tag on the code ' +
      'block to the value "position-after-elements".',
    'If you are using a VueJs app in your template you need to ensure the app and loading element ids are individualized in the html and ' +
      'the javascript. Aswell as the script id. Ie add string interpolated value to each of those and it will be substituted from the ' +
      'dynamic properties at runtime.',
  ],
  lessons: 'contents',
};
