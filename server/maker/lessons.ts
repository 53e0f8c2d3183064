/*
 * Holds the fixed list of film lessons and turns it into records keyed by their document paths.
 * The list is the one source: a lesson's key becomes its id, its path and the name of its film,
 * and its place in the list becomes its index.
 */
import type { LessonRecord, LessonTypeRecord } from '#domain/maker';

interface Lesson {
  title: string;
  /** Those of the help sheets for which it is the answer. */
  tags: string[];
  /**
   * The heading it stands under, one of the two below.
   */
  folder: string;
}

const [first, more] = ['fundamentals', 'going further'];

/** In the order in which staff see them. `scripts/lessons.ts` makes the film of each. */
export const lessons = {
  'first-steps': { title: 'Find your way around', tags: ['intro', 'wizard'], folder: first },
  look: { title: 'Give your app your look', tags: ['wizard', 'theme'], folder: first },
  menus: { title: 'Menus, tabs and the profile', tags: ['navigation', 'user'], folder: first },
  places: { title: 'Your place and its hours', tags: ['wizard', 'locations'], folder: first },
  pages: { title: 'Write a page', tags: ['intro', 'content', 'contents'], folder: first },
  classes: { title: 'Put a class on the calendar', tags: ['intro', 'bookables', 'bookings'], folder: first },
  products: { title: 'Sell your first product', tags: ['intro', 'products'], folder: first },
  subscriptions: { title: 'Offer a subscription', tags: ['subscribables'], folder: first },
  people: { title: 'Know your members', tags: ['users', 'crm', 'segments'], folder: first },
  messages: { title: 'Answer and send news', tags: ['support', 'notifications'], folder: first },
  forms: { title: 'Ask with a form', tags: ['forms'], folder: first },
  counter: { title: 'Sell at the point of sale', tags: ['pos'], folder: more },
  checkout: { title: 'Shipping, discounts and paying', tags: ['checkout', 'shipping', 'discount'], folder: more },
  automations: { title: 'Let the app do the routine', tags: ['autoprocess', 'webhooks', 'integrations'], folder: more },
  tools: { title: 'Counters, note books and timers', tags: ['counters', 'notes', 'sequences'], folder: more },
  together: { title: 'Get people talking', tags: ['interactor', 'engagers', 'relators'], folder: more },
  code: { title: 'Pages made of code', tags: ['pages'], folder: more },
} satisfies Record<string, Lesson>;

/**
 * Stays a union of the exact keys, because `satisfies` checks the list without widening it.
 */
export type LessonId = keyof typeof lessons;

/**
 * The id of the one lesson type, to which the records below refer.
 */
const inApp = 'films';

export const lessonRecords = {
  [`lessonTypes/${inApp}`]: { id: inApp, inApp: true } satisfies LessonTypeRecord,
  ...Object.fromEntries(
    Object.entries<Lesson>(lessons).map(([id, lesson], index) => {
      // The index counts from 0 in the order written, so `look` gets 1 and
      // `assets/lessons/look.mp4`. Moving a lesson renumbers those after it. A key that is a whole
      // number would jump to the front, as JavaScript lists such keys first.
      const record: LessonRecord = { id, lessonTypeId: inApp, index, ...lesson, videoUrl: `assets/lessons/${id}.mp4` };
      return [`lessons/${id}`, record];
    }),
  ),
};
