/*
 * Reads and changes the record of the active location. `record` follows the active location's id,
 * while `change` writes to whichever location it is given. The commit comes first: only once it
 * has succeeded are the entries for analytics and the refresh of the calendars started, and
 * neither is waited for. The body calls `inject()`, so this function has to be called in an
 * injection context, such as a field initializer.
 */
import { computed, inject } from '@angular/core';
import { checkoutSettingsPath } from '#domain/checkout';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { BookablesService } from '../bookings/bookables.service';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { LocationService } from '../core/location.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';

/** The location that is set up: the one to which whoever does it belongs by now. */
export function ownLocation() {
  const analytics = inject(AnalyticsService);
  const auth = inject(AuthService);
  const bookables = inject(BookablesService);
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const locations = inject(LocationService);

  return {
    record: computed(() => locations.returnLocationObjectFromId(auth.getCurrentActiveLocationLid())),

    /** False when that can't be stored. A country to which parcels go first is stored with it. */
    async change(location: LocationRecord, changes: Partial<LocationRecord>, parcelsTo?: string | null): Promise<boolean> {
      const path = `${locationsPath}/${location.id}`;
      // One batch holds both updates, so a single commit gives a single answer for the two. With
      // null or an empty `parcelsTo` it holds the location alone.
      const batch = database.batch().update(path, changes);
      if (parcelsTo) batch.update(checkoutSettingsPath, { 'shippingAddressConfig.countryDefault': parcelsTo });
      if (!(await feedback.saved(batch.commit()))) return false;
      // Picks the old values of just the changed fields. A field that the location lacks becomes
      // null, so that it still shows up as changed: `{ city: 'Ulm' }` on a location without a city
      // gives `{ city: null }`.
      const before = Object.fromEntries(Object.keys(changes).map((key) => [key, location[key as keyof LocationRecord] ?? null]));
      const { name } = location;
      void analytics.trackChange('location', path, 'edit', { name, ...before }, { name, ...changes });
      if (parcelsTo) {
        const now = { shippingAddressConfig: { countryDefault: parcelsTo } };
        void analytics.trackChange('checkout-settings', checkoutSettingsPath, 'edit', {}, now);
      }
      void bookables.refreshCalendarsAt(location.id);
      return true;
    },
  };
}
