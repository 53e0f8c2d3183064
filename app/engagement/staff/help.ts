/*
 * Holds the route of the engagers and the help texts for their list and editor, as constants
 * without logic.
 */
import type { Help } from '../../kit/editor-help.modal';

/**
 * The leading slash makes navigation absolute; the list page appends an id or "add".
 */
export const engagersRoute = '/engager/manager';

/**
 * The word between colons is an icon's name: "add-circle" is also on the list page's button.
 */
export const listHelp: Help = {
  paragraphs: [
    'Welcome to the engagers.',
    'An engager is a set of reactions that members can give to messages and posts.',
    'Click the :add-circle: button to add a new engager.',
    'Click the name of an engager or its :chevron-forward: to open it.',
  ],
  lessons: 'engagers',
};

export const editorHelp: Help = {
  heading: 'Engagers',
  paragraphs: [
    'Welcome to the engager editor.',
    'This page allows you to create and customize the engagers in your app.',
    'The Details tab allows you to add in the basic info of your engager to get it up and running.',
    'The Reactions tab allows you to add or delete the emojis that react based on the set engager.',
    'If you have any questions, click below to watch extensive video lessons on engager editor.',
  ],
  lessons: 'engagers',
};
