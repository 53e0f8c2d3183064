import { type BookableGroupRecord, type BookableRecord, itemsOf, newBookableCollection } from '#domain/bookables';
import { classInPlaceOf } from '#domain/class-rules';
import { features } from '#domain/collections';
import { deviceZone } from '#domain/home-zone';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';
import { callingOff } from './calling-off';

const { collection, ...help } = collectionHelp('bookable', 'bookables');

export const bookableCollections: CollectionPages<BookableGroupRecord, BookableRecord> = {
  ...features.bookables,
  newCollection: newBookableCollection,
  changeType: 'bookableGroups',
  saved: 'Saved Collection',
  itemType: 'bookable',
  keeps: (bookable, target) => (bookable.type === 'recurring' && target?.type === 'recurring' ? classInPlaceOf(bookable, target) : {}),
  asks() {
    const callOff = callingOff();
    // By its dates: who comes along from the other one keeps their booking
    return async (bookable, target) =>
      bookable.type === target.type || !!(await callOff(target, itemsOf(target).map(({ id }) => id), deviceZone())); // prettier-ignore
  },
  tabs: [
    { value: 'details', label: 'Details', rows: aboutRows({ picture: 'image' }) },
    { value: 'restrictions', label: 'Restrictions', restrict: restrictLines },
  ],
  help: { ...help, collection: { ...collection, lessons: 'bookings' } },
};
