/** Geohashes: positions as short texts that can be searched by area. */

import { geohashForLocation } from 'geofire-common';
import type { Point } from './locations.ts';

const alphabet = '0123456789bcdefghjkmnpqrstuvwxyz';

/** Moves the lower or the upper end of the interval to its middle. */
export function refineInterval(interval: [number, number], value: number, mask: number): void {
  interval[value & mask ? 0 : 1] = (interval[0] + interval[1]) / 2;
}

/** "latitude,longitude" of the middle of the cell. */
export function decodeGeohash(geohash: string): string {
  const latitude: [number, number] = [-90, 90];
  const longitude: [number, number] = [-180, 180];
  let bits = 0;
  for (const letter of geohash.toLowerCase()) {
    const value = Math.max(0, alphabet.indexOf(letter));
    for (const mask of [16, 8, 4, 2, 1]) refineInterval(bits++ % 2 ? latitude : longitude, value, mask);
  }
  return [latitude, longitude].map(([low, high]) => (low + high) / 2).join(',');
}

/** "latitude,longitude" as a point. Null for any other text. */
export function pointOf(place: unknown): Point | null {
  const [lat = NaN, lng = NaN] = String(place ?? '')
    .split(',')
    .map((part) => (part.trim() ? Number(part) : NaN));
  return Math.abs(lat) <= 90 && Math.abs(lng) <= 180 ? { lat, lng } : null;
}

/** Null for a text that isn't "latitude,longitude". */
export function encodeGeohash(place: string): string | null {
  const point = pointOf(place);
  return point && geohashForLocation([point.lat, point.lng]);
}
