/*
 * Builds the one configuration that the collection list, the collection editor and the editor of a
 * single notebook share, so a change here reaches all three.
 */
import { features } from '#domain/collections';
import { type NoteCollectionGroupRecord, type NoteCollectionRecord, newNotebookCollection } from '#domain/notes';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';

const help = collectionHelp('notebook', 'notebooks', { id: 'note', toAdd: 'a notebook', lessons: 'notes' });
/**
 * Skips the first three stock paragraphs, which the three written below replace; if there were
 * five, the last two would follow them.
 */
const [, , , ...more] = help.list.paragraphs;
const paragraphs = [
  'Welcome to the notebooks collections editor.',
  'Notebooks collections help you keep the notebooks in your app organised. So you can display them to your users and manage them as an ' +
    'administrator. For this reason, every notebook must be created inside a notebook collection.',
  'To create a notebook collection press the :add-circle: button. This will take you to the notebook collection editor where you can ' +
    'set up your collection and begin adding notebooks.',
  ...more,
];

/**
 * features.notebooks is spread first so that the keys after it win. help and its list are copied,
 * which leaves the objects from collectionHelp as they were.
 */
export const notebookCollections: CollectionPages<NoteCollectionGroupRecord, NoteCollectionRecord> = {
  ...features.notebooks,
  newCollection: newNotebookCollection,
  changeType: 'noteCollectionGroups',
  saved: 'Saved collection',
  itemType: 'note_collection',
  tabs: [
    { value: 'group', label: 'Group', rows: aboutRows({}) },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ],
  help: { ...help, list: { ...help.list, paragraphs } },
};
