import { computed, inject } from '@angular/core';
import { type BookableRecord, bookablesPath, freeTimes } from '#domain/bookables';
import { haveSameClocks, knownZone } from '#domain/time-zones';
import { deviceZone } from '#domain/home-zone';
import { everyMinute } from '../../core/clock';
import { live } from '../../core/live';
import { LocationService } from '../../core/location.service';
import type { Database } from '../../platform/documents/database';
import { DATABASE } from '../../platform/hosts';
import { BookingService } from '../booking.service';

/** A bookable without its free times. */
export const leanBookable = (database: Database, id: string) =>
  database.collection<BookableRecord>(bookablesPath).without(freeTimes).where('id', '==', id).limit(1);

/**
 * Follows a bookable for the pages on the way to a booking, with its free times only where one is chosen. Until it has been read it is
 * as the page before had it.
 */
export function oneBookable(id: () => string | null, { withTimes = false } = {}) {
  const booking = inject(BookingService);
  const database = inject(DATABASE);
  const locations = inject(LocationService);
  const whole = live(() => (withTimes && id() ? database.doc<BookableRecord>(`${bookablesPath}/${id()}`) : null));
  const lean = live(() => (!withTimes && id() ? leanBookable(database, id()!) : null));
  const stored = withTimes
    ? whole
    : Object.assign(
        computed(() => lean()?.[0] ?? null),
        { loading: lean.loading, error: lean.error },
      );
  const device = deviceZone();

  const bookable = computed(() => {
    const before = booking.bookable();
    return stored() ?? (stored.loading() && before?.id === id() ? before : null);
  });
  /** Where it takes place. */
  const zone = computed(() => knownZone(locations.returnLocationObjectFromId(bookable()?.availableAt)?.openingHoursTz));
  return {
    bookable,
    loading: computed(() => stored.loading() || locations.loading()),
    error: stored.error,
    zone,
    device,
    /** Whether the clocks there show something else than this device's. */
    isElsewhere: computed(() => !locations.loading() && !haveSameClocks(zone(), device, everyMinute())),
  };
}
