import { type Signal, computed, inject } from '@angular/core';
import { knownZone } from '#domain/time-zones';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';

/** The time zone of the location where the person works. */
export function businessZone(): Signal<string> {
  const [auth, locations] = [inject(AuthService), inject(LocationService)];
  return computed(() => knownZone(locations.returnTimeZone(auth.userObject() && auth.getCurrentActiveLocationLid())));
}
