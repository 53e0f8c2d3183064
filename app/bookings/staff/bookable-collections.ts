/*
 * Settings with which the shared collection pages handle bookables. They start from the common
 * features and add what is special here: what a bookable keeps when it takes another's place, and
 * when staff are asked first because bookings would lose their item.
 */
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
  saved: 'Saved collection',
  itemType: 'bookable',
  // Only between two recurring ones is something carried over; any other pair, or no target,
  // changes nothing.
  keeps: (bookable, target, _moves, from) =>
    bookable.type === 'recurring' && target?.type === 'recurring' ? classInPlaceOf(bookable, target, from) : {},
  asks() {
    const callOff = callingOff();
    return async (bookable, target) => {
      const isSame = bookable.type === target.type;
      // Classes keep their dates, and calendars the appointments
      if (isSame && bookable.type !== 'event') return true;
      // With events of items a and b over b and c, only c is lost. Between different types nothing
      // is kept, so all items of the target are.
      const kept = new Set(isSame ? itemsOf(bookable).map(({ id }) => id) : []);
      const lost = itemsOf(target).filter(({ id }) => !kept.has(id));
      // By its dates: who comes along from the other one keeps their booking
      return !!(await callOff(target, lost.map(({ id }) => id), deviceZone())); // prettier-ignore
    };
  },
  tabs: [
    { value: 'details', label: 'Details', rows: aboutRows({ picture: 'image' }) },
    { value: 'restrictions', label: 'Restrictions', restrict: restrictLines },
  ],
  help: { ...help, collection: { ...collection, lessons: 'bookings' } },
};
