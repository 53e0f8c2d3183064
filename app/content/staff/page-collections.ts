/*
 * Describes collections of pages to the shared collection screens: their tabs, the lines shown for
 * them and their items, and the address members are sent to. Nearly all of it turns on
 * `displayProperty`, which decides between one stacked page and an index of separate ones.
 */
import { features } from '#domain/collections';
import { type ContentContainerRecord, type ContentPageRecord, newContentContainer } from '#domain/content';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';
import { backgroundRows } from './background-rows';

/**
 * Splits off the first row so that the display choice can stand between it and the rest. This
 * relies on `aboutRows` returning the title row first.
 */
const [title, ...about] = aboutRows<ContentContainerRecord>({ name: 'title', label: 'Title', picture: 'coverImage' });

/**
 * The shared settings are spread first, so a key given below wins over one of the same name there.
 */
export const pageCollections: CollectionPages<ContentContainerRecord, ContentPageRecord> = {
  ...features.pages,
  newCollection: newContentContainer,
  changeType: 'contentContainers',
  saved: 'Saved collection',
  itemType: 'content',
  addWhenComplete: true,
  tabs: [
    {
      value: 'container',
      label: 'Detail',
      rows: [
        title!,
        {
          key: 'displayProperty',
          label: 'Display',
          control: 'choice',
          choices: [
            { value: 'stack', label: 'Stack' },
            { value: 'index', label: 'Index' },
          ],
          required: true,
          help:
            'Stacked collections place content on top of each other, perfect for a homepage or dashboard. ' +
            'Index collections display content as a series of articles, perfect for blogs, an ebook or a series of videos.',
        },
        ...about,
      ],
    },
    {
      value: 'stacked',
      label: 'Background',
      // Takes the tab away as soon as the choice is no longer "stack".
      when: ({ displayProperty }) => displayProperty === 'stack',
      rows: backgroundRows({ top: 'Background color 1', bottom: 'Background color 2', image: 'Background image' }),
    },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ],
  help: collectionHelp('content', 'contents', { toAdd: 'a content', several: 'content', lessons: 'content' }),

  badge: ({ displayProperty }) => displayProperty ?? '',
  collectionLine: ({ displayProperty }) => displayProperty ?? '',
  // `place` counts from zero: the first item of a stack reads "Section #1", the third of an index
  // "Page #3".
  itemLine: (_, place, { displayProperty }) => `${displayProperty === 'stack' ? 'Section' : 'Page'} #${place + 1}`,
  // A collection without items has no address. A stack opens at its first item and names the
  // collection in `home`, while an index opens by its own id.
  memberRoute({ id, displayProperty }, [first]) {
    if (!first) return null;
    return displayProperty === 'stack' ? `/contentdetail/${first.id}?home=${id}` : `/content/${id}`;
  },
};
