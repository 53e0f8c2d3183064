/*
 * Settles how collections of sequences are edited, in one constant shared by the two manager pages
 * and the sequence editor's draft. The feature's own entries are spread in first, so a key written
 * out after them replaces one of the same name.
 */
import { features } from '#domain/collections';
import { type SequenceGroupRecord, type SequenceRecord, newSequenceGroup } from '#domain/sequences';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';

export const sequenceCollections: CollectionPages<SequenceGroupRecord, SequenceRecord> = {
  ...features.sequences,
  newCollection: newSequenceGroup,
  changeType: 'sequenceGroups',
  saved: 'Saved collection',
  itemType: 'sequence',
  capitalizesItems: true,
  tabs: [
    { value: 'group', label: 'Group', rows: aboutRows({}) },
    {
      value: 'restrict',
      label: 'Restrict',
      restrict: [...restrictLines, 'restrictedMessage', 'restrictedRoute', 'noneMessage', 'noneRoute'],
    },
  ],
  help: collectionHelp('sequence', 'sequences'),
};
