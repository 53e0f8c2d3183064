import { type BookableItem, type BookableRecord, placeholdersPath } from '#domain/bookables';
import type { BookingRecord } from '#domain/bookings';
import type { Data } from '#domain/documents';
import { type Calendar, freeTimes } from '#domain/free-times';
import { type LocationRecord, locationsPath, newLocation } from '#domain/locations';
import { placesTaken } from '#domain/places';
import type { Documents } from '../business.ts';
import { locationOf } from '../locations/location-of.ts';

type Reader = Pick<Documents, 'read' | 'query'>;

const day = 24 * 60 * 60 * 1000;

/** Where it takes place. All its times are read on the clocks there. */
export function placeOf(documents: Reader, { availableAt }: Pick<BookableRecord, 'availableAt'>): LocationRecord {
  const id = locationOf(documents, { location: availableAt });
  return { ...newLocation('UTC'), ...(id && documents.read(`${locationsPath}/${id}`)) } as LocationRecord;
}

/** The bookings that take a place or a time from somebody. `others` are being paid for right now. */
export interface Taken {
  others?: readonly Data[];
  /** It doesn't stand in its own way. */
  except?: string;
}

const confirmed = (bookings: readonly Data[], { others = [], except }: Taken, bookableId: string) =>
  [...bookings, ...others].filter(
    (one) => one['id'] !== except && one['bookableId'] === bookableId && one['status'] === 'confirmed',
  ) as BookingRecord[];

const same = (field: string, value: string) => ({ field, op: '==' as const, value });

/** How many people have a place in a class, or a ticket. */
export function peopleIn(documents: Reader, bookableId: string, itemId: string, taken: Taken = {}): number {
  const where = [same('bookableId', bookableId), same('bookableItemId', itemId), same('status', 'confirmed')];
  return placesTaken(confirmed(documents.query({ collection: 'bookings', where, order: [] }), taken, bookableId), bookableId, itemId);
}

/** What takes time of a calendar between two moments. */
export function calendarOf(documents: Reader, bookable: BookableRecord, from: Date, until: Date, taken: Taken = {}): Calendar {
  const bookings = documents.query({
    collection: 'bookings',
    where: [
      same('bookableId', bookable.id),
      same('status', 'confirmed'),
      // one from the day before may still go on
      { field: 'startTime', op: '>=', value: new Date(from.getTime() - day) },
      { field: 'startTime', op: '<=', value: new Date(until.getTime() + day) },
    ],
    order: [],
  });
  const placeholders = documents.query({
    collection: placeholdersPath,
    where: [same('bookable', bookable.id), { field: 'end', op: '>', value: from }],
    order: [],
  });
  return {
    bookable,
    location: placeOf(documents, bookable),
    placeholders: placeholders as unknown as Calendar['placeholders'],
    bookings: confirmed(bookings, taken, bookable.id),
  };
}

export function isFree(documents: Reader, bookable: BookableRecord, item: BookableItem, time: Date, taken: Taken = {}): boolean {
  return freeTimes(item, calendarOf(documents, bookable, time, time, taken), time, time).length > 0;
}
