/** Locations of the business: address, currency, tax, opening hours, distance. */

import type { OpeningHoursDay, OpeningSplit } from './opening-hours.ts';
import type { FormerRate } from './tax.ts';

/** A point on the map, in degrees. */
export interface Point {
  lat: number;
  lng: number;
}

/** What "-33.86,151.2" stands for. A part that is no number is 0. */
export function pointOf(text: string | null | undefined): Point | null {
  const [lat, lng] = text?.split(',') ?? [];
  return lng === undefined ? null : { lat: parseFloat(lat!) || 0, lng: parseFloat(lng) || 0 };
}

export interface LocationAddress {
  streetAddress: string | null;
  city: string | null;
  state: string | null;
  /** The number 0 until somebody types one. */
  postcode: string | number | null;
  country: string | null;
  /** Without the "+". */
  internationalCallingPrefix?: string;
}

export type AutoSet = 'never' | 'ifGeolocateAndClosest' | 'ifGeolocateAndOnlyLocationWithinXKms';
export type ManualSelect = 'always' | 'never' | 'geolocateUnavailable' | 'geolocateAndWithinXKms';

/** `location/location/locations/{id}`: one place where the business trades. */
export interface LocationRecord extends Point {
  address: LocationAddress;
  name: string;
  id: string;
  /** Whole kilometres from this device. Always null in the database. */
  distance: number | null;
  /** Stands in wherever no other is named. The backend sees to it that there is exactly one. */
  default: boolean;
  /** Percent. */
  taxRate: number | null;
  email: string | null;
  phone: string | null;
  taxName: string;
  /** What the tax rate was until sales kept their own. See `taxRateOf`. */
  formerTax?: FormerRate | null;
  /** See `taxRateOn`. */
  formerRates?: readonly FormerRate[] | null;
  /** ISO 4217, in lower case. */
  currency: string;
  index: number;
  /** Members check out only while the location is open. */
  applyOpeningHours: boolean;
  /** Sunday first. */
  openingHours: OpeningHoursDay[];
  openingHoursSplits: (OpeningSplit | null)[] | null;
  /** The zone in which hours and breaks are read. */
  openingHoursTz: string;
  manualSelect: ManualSelect;
  allowManualSelectOnlyWithinXKms: number | null;
  autoSet: AutoSet;
  autoSetIfOnlyWithinXKms: number | null;
  photos: string[];
}

export const locationsPath = 'location/location/locations';

/** Whether anybody has said where it is on the map. */
export const isPlaced = ({ lat, lng }: Point) => lat !== 0 && lng !== 0;

/** Without the country. A postcode that nobody has typed is the number 0. */
export const addressText = ({ streetAddress, city, state, postcode }: LocationAddress) =>
  [streetAddress, city, state, postcode].filter(Boolean).join(' ');

/** "Studio, 12 Long Road Perth": where to go. */
export const placeText = (location: Pick<LocationRecord, 'name' | 'address'> | null | undefined): string =>
  location ? [location.name, addressText(location.address)].filter(Boolean).join(', ') : '';

const radians = Math.PI / 180;
const earthDiameter = 12742;

/** Kilometres along the earth's surface. */
export function distance(lat1: number, lng1: number, lat2: number, lng2: number): number {
  const a =
    0.5 -
    Math.cos((lat2 - lat1) * radians) / 2 +
    (Math.cos(lat1 * radians) * Math.cos(lat2 * radians) * (1 - Math.cos((lng2 - lng1) * radians))) / 2;
  // rounding can carry opposite points of the globe a hair above 1
  return earthDiameter * Math.asin(Math.sqrt(Math.min(1, a)));
}

/** Sorted by distance, or in their own order while the position is unknown. */
export function nearestFirst<T extends Point>(locations: readonly T[], position: Point | null): (T & { distance: number | null })[] {
  if (!position) return locations.map((location) => ({ ...location, distance: null }));
  return locations
    .map((location) => ({ ...location, distance: Math.ceil(distance(position.lat, position.lng, location.lat, location.lng)) }))
    .sort((a, b) => a.distance - b.distance);
}

/** The one that stands in wherever none is named. */
export const defaultOf = <T extends Pick<LocationRecord, 'default'>>(locations: readonly T[]): T | null =>
  locations.find((one) => one.default) ?? locations[0] ?? null;

type Candidate = Pick<LocationRecord, 'id' | 'distance' | 'autoSet' | 'autoSetIfOnlyWithinXKms'>;

/** The location that is chosen for a member automatically, or null. Expects the nearest first, with distances. */
export function locationToSet(locations: readonly Candidate[], activeLocation: string | null): string | null {
  const nearest = locations[0];
  if (!nearest || locations.length < 2 || nearest.distance === null || nearest.id === activeLocation) return null;
  if (nearest.autoSet === 'ifGeolocateAndClosest') return nearest.id;
  if (nearest.autoSet !== 'ifGeolocateAndOnlyLocationWithinXKms') return null;
  const radius = nearest.autoSetIfOnlyWithinXKms ?? 0;
  return locations.filter((location) => location.distance !== null && location.distance < radius).length === 1 ? nearest.id : null;
}

/** Whether a member may choose this location. Distances exist only while the device's position is known. */
export function displayManualSelectionButton(
  location: Pick<LocationRecord, 'id' | 'distance' | 'manualSelect' | 'allowManualSelectOnlyWithinXKms'>,
  activeLocation: string | null,
): boolean {
  if (location.id === activeLocation) return false;
  switch (location.manualSelect) {
    case 'always':
      return true;
    case 'geolocateUnavailable':
      return location.distance === null;
    case 'geolocateAndWithinXKms':
      return location.distance !== null && location.distance < (location.allowManualSelectOnlyWithinXKms ?? 0);
    default:
      return false;
  }
}
