/*
 * Puts the geohash functions of geofire-common and the domain on one injectable object, and turns
 * form answers into their stored form and back. Both form methods write into the fields they are
 * given and return the same array.
 */
import { Injectable } from '@angular/core';
import { distanceBetween, geohashForLocation, geohashQueryBounds, type Geopoint } from 'geofire-common';
import { heldAnswer, storedAnswer } from '#domain/forms/answers';
import type { FormField } from '#domain/forms/form';
import { decodeGeohash, refineInterval } from '#domain/geohash';

/** Staff's own page scripts call all of it, and rely on the fields themselves being changed. */
@Injectable({ providedIn: 'root' })
export class GeohashService {
  /**
   * Passes the point alone, so a precision given as second argument has no effect.
   */
  geohashForLocation = (point: Geopoint) => geohashForLocation(point);
  geohashQueryBounds = geohashQueryBounds;
  distanceBetween = distanceBetween;
  decodeGeohash = decodeGeohash;
  refineInterval = refineInterval;

  encodeFormItemGeoHashLocation<F extends FormField>(fields: F[]): F[] {
    for (const field of fields) field.value = storedAnswer(field);
    return fields;
  }

  decodeFormItemLocation<F extends FormField>(fields: F[], override?: string): F[] {
    for (const field of fields) {
      const isPlace = field.type === 'location' && !!field.value;
      // An override counts just for a location that holds a value already.
      field.value = heldAnswer(isPlace && override ? { ...field, value: override } : field);
    }
    return fields;
  }
}
