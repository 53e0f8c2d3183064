import { geohashForLocation } from 'geofire-common';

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

/** Null for a text that isn't "latitude,longitude". */
export function encodeGeohash(place: string): string | null {
  const [latitude = NaN, longitude = NaN] = place.split(',').map((part) => (part.trim() ? Number(part) : NaN));
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? geohashForLocation([latitude, longitude]) : null;
}
