import { type Signal, computed, inject } from '@angular/core';
import { haveSameClocks, knownZone } from '#domain/time-zones';
import { deviceZone } from '#domain/home-zone';
import { everyMinute } from '../../core/clock';
import { LocationService } from '../../core/location.service';

/** Staff's pages show times on this device's clocks. Its zone, for where a location's clocks show something else; there it has to be named. */
export function otherZone(location: () => string | null | undefined): Signal<string | null> {
  const locations = inject(LocationService);
  return computed(() => {
    const [here, there] = [deviceZone(), knownZone(locations.returnLocationObjectFromId(location())?.openingHoursTz)];
    return haveSameClocks(here, there, everyMinute()) ? null : here;
  });
}
