import { inject } from '@angular/core';
import { type BookingRecord, isToConfirm } from '#domain/bookings';
import { AuthService } from '../../core/auth.service';
import { everyMinute } from '../../core/clock';
import { waitingElsewhere } from '../../kit/waiting-elsewhere';
import { DATABASE } from '../../platform/hosts';
import { BookablesService } from '../bookables.service';

/** Bookings that staff have to confirm at other locations. They are listed where their bookable takes place now. */
export function toConfirmElsewhere() {
  const [auth, bookables, database] = [inject(AuthService), inject(BookablesService), inject(DATABASE)];
  return waitingElsewhere(
    () => (auth.userObject() ? auth.getCurrentActiveLocationLid() : null),
    () => database.collection<BookingRecord>('bookings').where('status', '==', 'request'),
    (booking, location) => isToConfirm(booking, everyMinute()) && bookables.at(location).some(({ id }) => id === booking.bookableId),
  );
}
