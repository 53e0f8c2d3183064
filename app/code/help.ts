/*
 * Holds the text that the code page editor shows as its help.
 */
import type { Help } from '../kit/editor-help.modal';

/**
 * The paragraphs from Meta to Scripts follow the order of `codeTabs`, so a tab that is added,
 * moved or renamed there needs the same done here.
 */
export const help: Help = {
  heading: 'Code',
  paragraphs: [
    'Welcome to the code editor.',
    'Here you create and customize code to display in your app. Think of it as a custom HTML element: any interface can be built in HTML ' +
      'and CSS, with scripts to process data and perform logic.',
    'Meta: meta tags, and how the page renders.',
    'Header: HTML shown in the header when the code is added to navigation.',
    'Body: HTML shown in the body when the code is added to navigation.',
    'Footer: HTML shown in the footer when the code is added to navigation.',
    'Styles: CSS affecting header, body and footer.',
    'Links: HTML links that import libraries.',
    'Scripts: scripts that run when a user loads the code.',
    'Have a look at the video lessons, too.',
  ],
  lessons: 'pages',
};
