/*
 * Holds the wording of the help that the navigation, homepage, profile, screenshots and staff page
 * editors show. The texts are plain constants: the three menu editors share one builder, and the
 * others are written out. KalmoraPagesPage picks among them by its mode, StaffNavigationManager by
 * its address, and ProfileManager takes a single one. A word between colons, such as :save:,
 * stands for a button inside the sentence.
 */
import type { Help } from '../../kit/editor-help.modal';

/**
 * Puts the name into the first, second and last paragraph, so 'Tabbar' opens with "Welcome to the
 * Tabbar editor." The paragraph about trying changes in one's own app holds for these three
 * editors because NavigationDrafts passes their unsaved records to ThemeService.
 */
const menuHelp = (name: string): Help => ({
  paragraphs: [
    `Welcome to the ${name} editor.`,
    `The ${name} editor allows you to add pages of your app to the ${name}.`,
    'To add pages, click on the :add-circle-outline: button, and it will take you to the link selector. Choose the pages that you want, and ' +
      'click on the :add-circle: button at the upper right to add them.',
    'If you have several pages, you can click on the :ellipsis-vertical: button to reorder them.',
    'What you change shows in your own app at once, so that you can try it. Everybody else has it once you :save: it.',
    `If you have any questions, click below to watch extensive video lessons on the ${name} editor.`,
  ],
  lessons: 'navigation',
});

/**
 * The names shown here repeat the titles that KalmoraPagesPage gives the same three views, so a
 * renamed view needs its help renamed too.
 */
export const menuHelps = {
  features: menuHelp('LH menu'),
  utilities: menuHelp('RH menu'),
  tabs: menuHelp('Tabbar'),
};

/**
 * Custom and Defaults are the labels of the rows in homeRows, and the text must follow them if
 * they change.
 */
export const homepageHelp: Help = {
  paragraphs: [
    'Welcome to the homepage editor.',
    'Here you change what people see when they first open the app.',
    'In the Custom list, click on the :add-circle-outline: button to add an option. The :add-circle-outline: button beside the link chooses the ' +
      'page, and “User status” chooses whether the user is signed in or not.',
    'Click on the :save: button at the upper right to save.',
    'If you have several options, click on the :ellipsis-vertical: button to reorder them.',
    'Defaults is the page that people see when no custom option is meant for them. Choose the first page of users who are signed in. ' +
      'Those who are not see the page to sign in or sign up.',
    'If you have any questions, click below to watch extensive video lessons on the homepage editor.',
  ],
  lessons: 'navigation',
};

/**
 * Its lessons key is 'user', where the other helps have 'navigation'.
 */
export const profileHelp: Help = {
  paragraphs: [
    'Welcome to the profile editor.',
    'The profile editor allows you to add page/s of your app to be shown on the profile.',
    'To add a page/s, click on the :add-circle-outline: button, and it will take you to the link selector page. Choose which page/s you want to ' +
      'be visible on your profile and click on the :add-circle: button at the upper right to add it.',
    'If you have multiple pages added to the profile, you can click on the :ellipsis-vertical: button to reorder and organize the links ' +
      'shown on the profile.',
    'If you have any questions, click below to watch extensive video lessons on the profile editor.',
  ],
  lessons: 'user',
};

/**
 * Shown in place of staffPagesHelp when the address of that page contains 'screenshots'.
 */
export const screenshotsHelp: Help = {
  paragraphs: [
    'Welcome to the screenshots editor.',
    'The screenshots editor allows you to add page/s of your app to be shown in the screenshots.',
    'To add a page/s, click on the :add-circle-outline: button and it will take you to the link selector page. Choose which page(s) you want to ' +
      'be visible in the screenshots and click on the :add-circle: button at the upper right to add it.',
    'If you have multiple pages added to the screenshots, you can click on the :ellipsis-vertical: button to reorder and organize the ' +
      'links shown in the screenshots.',
    'If you have any questions, click below to watch extensive video lessons on the screenshots editor.',
  ],
  lessons: 'navigation',
};

/**
 * The two query strings are the ones that isSpecialType looks for in a route. Change them here and
 * there together.
 */
export const staffPagesHelp: Help = {
  paragraphs: [
    'Here you add the pages that the staff of this location need at hand.',
    'Click on the :add-circle-outline: button to choose them, and on the :save: button to save.',
    'A link with "?uid=uid" is offered with every member, and opened for that member. One with "?display=control" stands on the dashboard.',
  ],
  lessons: 'navigation',
};
