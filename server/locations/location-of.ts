import type { BookableRecord } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { type LocationRecord, defaultOf, locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { moneyText } from '#domain/money';
import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';

type Reader = Pick<Documents, 'read' | 'query'>;

export const allLocations = (documents: Pick<Documents, 'query'>) =>
  documents.query({ collection: locationsPath, where: [], order: [] }) as LocationRecord[];

/** The location of a record: its own, else its owner's, else the default one. */
export function locationOf(documents: Reader, { location, uid }: Data): string | null {
  const isLocation = (id: unknown) => !!find(documents, locationsPath, id);
  if (isLocation(location)) return location;
  const own: unknown = uid ? documents.read(`users/${uid}`)?.['activeLocation'] : null;
  if (isLocation(own)) return own as string;
  return defaultOf(allLocations(documents))?.id ?? null;
}

/** On whose clocks the days of a record are counted. */
export const zoneOf = (documents: Reader, record: Data): string | undefined =>
  find(documents, locationsPath, locationOf(documents, record))?.['openingHoursTz'];

/** The same among all locations, for what has no owner. */
export const standsAt = (locations: readonly LocationRecord[], id: unknown): LocationRecord | null =>
  locations.find((one) => one.id === id) ?? defaultOf(locations);

/** Where it takes place. All its times are read on the clocks there. */
export function locationOfBookable(documents: Reader, { availableAt }: Pick<BookableRecord, 'availableAt'>): LocationRecord {
  const id = locationOf(documents, { location: availableAt });
  const fresh = newLocation('UTC');
  const location = { ...fresh, ...(id && documents.read(`${locationsPath}/${id}`)) } as LocationRecord;
  // one that was never told its hours isn't closed
  return location.openingHours.length ? location : { ...location, openingHours: fresh.openingHours };
}

/** The currency of a sale: the one it was made in, else that of its location. */
export function currencyOf(documents: Reader, sale: Data): string {
  if (typeof sale['currency'] === 'string' && sale['currency']) return sale['currency'];
  const location = locationOf(documents, sale);
  return (location && documents.read(`${locationsPath}/${location}`)?.['currency']) || 'aud';
}

/** Writes an amount for people. */
export function priceText(documents: Reader, amount: number, sale: Data): string {
  return moneyText(amount, currencyOf(documents, sale), allLocations(documents).map(({ currency }) => currency)); // prettier-ignore
}
