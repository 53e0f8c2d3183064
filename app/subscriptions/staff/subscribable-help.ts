/*
 * Holds the help text of the subscribable editor as plain data, which that page hands on to the
 * shared editor component.
 */
import type { Help } from '../../kit/editor-help.modal';

/**
 * The paragraphs describe the editor's tabs by name, so they need a look whenever a tab there is
 * renamed, added or removed.
 */
export const help: Help = {
  heading: 'Subscribable',
  paragraphs: [
    'Welcome to the subscribable editor.',
    'This page allows you to create and customize subscribables in your app.',
    'You can click on the tabs at the top of the page to expose various controls for your subscribable.',
    'The Details tab allows you to add in the basic info of your subscribable to get it up and running.',
    'The Pricing tab allows you to create a price or setup multiple pricing plans for the subscribable.',
    'The Settings tab allows you to fine-tune the details of the subscribable.',
    'The Restrict tab allows you to limit the access of the subscribable to certain users.',
    'If you have any questions, click below to watch extensive video lessons on the subscribable editor.',
  ],
  lessons: 'subscribables',
};
