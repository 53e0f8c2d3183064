/*
 * Describes segment collections to the shared collection pages: their paths, wording, tabs and
 * help. The list page, the collection editor and the draft of a single segment take this same
 * object, so a change here reaches those three places.
 */
import { features } from '#domain/collections';
import { type SegmentCollectionRecord, type SegmentRecord, newSegmentCollection } from '#domain/segments';
import type { CollectionPages } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';

/**
 * The lists and the single collection differ in their heading alone; both point to the same
 * lessons.
 */
const help = (heading: string) => ({ heading, paragraphs: [], lessons: 'segments' });

/**
 * The spread has to stay first: keys written below it win over keys of the same name in
 * features.segments, and would lose if it came last.
 */
export const segmentCollections: CollectionPages<SegmentCollectionRecord, SegmentRecord> = {
  ...features.segments,
  newCollection: newSegmentCollection,
  changeType: 'groups',
  saved: 'Saved segment',
  itemType: 'segment',
  merge: false,
  capitalizesItems: true,
  tabs: [
    { value: 'group', label: 'Detail', rows: [{ key: 'name', label: 'Name', control: 'text', required: true }] },
    {
      value: 'restrict',
      label: 'Restrict',
      rows: [
        {
          key: 'singleSegmentOnly',
          label: 'Single segment',
          control: 'toggle',
          help:
            'This setting will restrict the user to only be in one segment within this collection at a time. ' +
            'This is perfect for sales funnels or feature toggles which are mutually exclusive. ' +
            'Only currently supported for when users are manually toggling themselves between segments and require immediate feedback ' +
            'where the delay on an automation would not be acceptable. In other cases we recommend using an automation.',
        },
      ],
      restrict: restrictLines,
    },
  ],
  help: { id: 'segment', list: help('Segment collections'), collection: help('Segment collection') },
};
