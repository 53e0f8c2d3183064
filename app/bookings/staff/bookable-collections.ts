import { type BookableGroupRecord, type BookableRecord, newBookableCollection } from '#domain/bookables';
import { datesInPlaceOf } from '#domain/class-rules';
import { features } from '#domain/collections';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';

const { collection, ...help } = collectionHelp('bookable', 'bookables');

export const bookableCollections: CollectionPages<BookableGroupRecord, BookableRecord> = {
  ...features.bookables,
  newCollection: newBookableCollection,
  changeType: 'bookableGroups',
  saved: 'Saved Collection',
  itemType: 'bookable',
  keeps(bookable, target) {
    const { type, recurringOptions } = bookable;
    if (type !== 'recurring' || target?.type !== 'recurring') return {};
    return { recurringOptions: { ...recurringOptions, bookableItems: datesInPlaceOf(recurringOptions.bookableItems, target) } };
  },
  tabs: [
    { value: 'details', label: 'Details', rows: aboutRows({ picture: 'image' }) },
    { value: 'restrictions', label: 'Restrictions', restrict: restrictLines },
  ],
  help: { ...help, collection: { ...collection, lessons: 'bookings' } },
};
