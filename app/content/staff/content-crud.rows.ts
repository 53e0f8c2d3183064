/*
 * Describes how a content page is edited, as plain data: the rows for its basic fields and two
 * help texts. Each row ties a control to one field of the page record through its key, so nothing
 * here reads or writes a page by itself. The layout picked in the last row reaches furthest,
 * because the rows for elements and for display compare ctaDisplayType to decide what else staff
 * can set.
 */
import type { ContentPageRecord } from '#domain/content';
import type { Help } from '../../kit/editor-help.modal';
import { type FieldRow, choices } from '../../kit/field-rows';

/**
 * A new row needs a key that ContentPageRecord has. Rows without a help text or a condition are
 * written on one line.
 */
export const detailRows: readonly FieldRow<ContentPageRecord>[] = [
  {
    label: 'Heading',
    key: 'heading',
    control: 'text',
    expected: true,
    help: 'Heading, description and picture show in lists that lead to this page. What stands on the page itself is under “Elements”.',
  },
  { label: 'Description', key: 'description', control: 'text' },
  { label: 'Image', key: 'image', control: 'image' },
  { label: 'Icon', key: 'icon', control: 'icon' },
  {
    label: 'Layout',
    key: 'ctaDisplayType',
    control: 'choice',
    choices: choices(['Grid', 'Slide']),
    help: 'How the elements stand on the page: beside and below each other, or as slides.',
  },
];

/**
 * The paragraphs name the editor's tabs word for word, so renaming a tab means changing its
 * sentence here, too. Long paragraphs are joined from pieces with +, and each piece but the last
 * ends in a blank, or two words would run together.
 */
export const help: Help = {
  heading: 'Page',
  paragraphs: [
    'Welcome to the page editor.',
    'This page allows you to create and customize pages (or sections of pages in a stacked container) you want in your app.',
    'You can click on the tabs at the top of the page to expose various controls for your page.',
    'The Details tab allows you to add in the basic info for your page to get it up and running.',
    'The Elements tab allows you to manage elements on the page. Elements can contain text, images, videos, audio and more. ' +
      'They can link to other features in your app and can be used to create almost any user interface / user experience (UI/UX)',
    'The Display tab allows you to edit how your page (or page section) looks.',
    'The Dynamics tab allows you to fetch data from the database and automatically create elements in the page (or page section) ' +
      'representing that data.',
    'The Code tab allows you to add custom code to your content. Meaning what you can create is virtually unlimited. ' +
      'This code can also be used as a template for dynamic elements.',
    'The Restrict tab allows you to limit the access of the content for certain users.',
    'If you have any questions, click below to watch extensive video lessons on page editor.',
  ],
  lessons: 'contents',
};

/**
 * Staff copy "position-after-elements" from this text into a meta tag, so the spelling here has to
 * stay the one that is looked for when a page is shown. It shares the lessons key 'contents' with
 * the page help.
 */
export const codeHelp: Help = {
  heading: 'Content code',
  paragraphs: [
    'Custom code can also be added into your content. This code can be used as a template for static or dynamic elements by setting ' +
      'the property at the bottom of the "display" tab. It can also be placed immediately before or after your elements. By default a ' +
      'custom code block will be placed before your elements. You can position it after your elements by setting a meta tag on the code ' +
      'block to the value "position-after-elements".',
    'If you are using a Vue app in your template you need to ensure the app and loading element ids are individualized in the html and ' +
      'the javascript. As well as the script id. Ie add string interpolated value to each of those and it will be substituted from the ' +
      'dynamic properties at runtime.',
  ],
  lessons: 'contents',
};
