import { inject } from '@angular/core';
import { dateText } from '#domain/dates';
import { AuthService } from './auth.service';
import { LocationService } from './location.service';

/**
 * Writes dates on a page: `protected readonly date = dateWriter()`, then `{{ date(order.time) }}`. They are those of the business's
 * clocks: of the member's own location, or of the one that is named.
 */
export function dateWriter() {
  const [auth, locations] = [inject(AuthService), inject(LocationService)];
  return (date: Date | number | null | undefined, only?: 'day' | 'time', location?: string | null): string => {
    const place = locations.returnLocationObjectFromId(location ?? auth.getCurrentActiveLocationLid());
    return date == null ? '' : dateText(new Date(date), place?.openingHoursTz, only);
  };
}
