import { Injectable } from '@angular/core';
import { Geopoint, distanceBetween, geohashForLocation, geohashQueryBounds } from 'geofire-common';
import type { Data } from '#domain/documents';

const alphabet = '0123456789bcdefghjkmnpqrstuvwxyz';

/**
 * Places as texts that a database can order and search by, and the answers of form fields in the shape in which they are stored.
 * Staff's own page scripts call all of it.
 */
@Injectable({ providedIn: 'root' })
export class GeohashService {
  geohashForLocation = (point: Geopoint) => geohashForLocation(point);
  geohashQueryBounds = geohashQueryBounds;
  distanceBetween = distanceBetween;

  /** "latitude,longitude" of the middle of the cell. */
  decodeGeohash(geohash: string): string {
    const latitude: [number, number] = [-90, 90];
    const longitude: [number, number] = [-180, 180];
    let bits = 0;
    for (const letter of geohash.toLowerCase()) {
      const value = Math.max(0, alphabet.indexOf(letter));
      for (const mask of [16, 8, 4, 2, 1]) this.refineInterval(bits++ % 2 ? latitude : longitude, value, mask);
    }
    return [latitude, longitude].map(([low, high]) => (low + high) / 2).join(',');
  }

  refineInterval(interval: [number, number], value: number, mask: number): void {
    interval[value & mask ? 0 : 1] = (interval[0] + interval[1]) / 2;
  }

  /** Puts the answers of the fields that ask for it into their stored shape. */
  encodeFormItemGeoHashLocation<F extends Data>(fields: F[]): F[] {
    for (const field of fields as Data[]) {
      if (!field['value']) continue;
      if (isFlagged(field, 'location', 'data_as_geohash')) {
        const [latitude = NaN, longitude = NaN] = String(field['value']).split(',').map(Number);
        if (Number.isFinite(latitude) && Number.isFinite(longitude)) field['value'] = geohashForLocation([latitude, longitude]);
      }
      if (isFlagged(field, 'date', 'data_as_timestamp')) field['value'] = new Date(field['value']);
    }
    return fields;
  }

  /** And back, as the fields hold them. Dates come out of the database as dates already. */
  decodeFormItemLocation<F extends Data>(fields: F[], override?: string): F[] {
    for (const field of fields as Data[]) {
      if (field['value'] && isFlagged(field, 'location', 'data_as_geohash'))
        field['value'] = this.decodeGeohash(override ?? field['value']);
    }
    return fields;
  }
}

const isFlagged = (field: Data, type: string, flag: string): boolean =>
  field['type'] === type && !!field['configurations']?.some(({ key, value }: Data) => key === flag && value === 'true');
