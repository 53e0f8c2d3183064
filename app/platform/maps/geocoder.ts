import { InjectionToken } from '@angular/core';
import { environment } from '../../environment';
import { serviceGeocoder, townGeocoder, type Geocoder } from './geocode';
import { towns } from './towns';

/** Finds places by name and addresses by point, from the service in the settings or from the app's own list of towns. */
export const GEOCODER = new InjectionToken<Geocoder>('geocoder', {
  providedIn: 'root',
  factory: () => {
    const offline = townGeocoder(towns);
    return environment.mapSearch ? serviceGeocoder(environment.mapSearch, offline) : offline;
  },
});
