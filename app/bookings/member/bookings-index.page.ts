import { Component, inject } from '@angular/core';
import { type BookingRecord, bookingTitle, cameToNothing, isLeftOver } from '#domain/bookings';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';
import { deviceTime } from '../../core/dates';

/** Everything that somebody has booked, the latest first. */
@Component({
  selector: 'bookings-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Bookings', icon: 'calendar' }">
      <app-member-list capitalize none="Your bookings appear here." from="bookables" [of]="bookings" [row]="row" />
    </app-member-page>
  `,
})
export class BookingsIndex {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);

  protected readonly bookings = live(() => {
    const uid = this.auth.uid();
    return uid ? this.database.collection<BookingRecord>(`users/${uid}/bookings`).orderBy('startTime', 'desc') : null;
  });

  protected readonly row = (booking: BookingRecord): MemberRow => {
    const { id, status, number, startTime } = booking;
    const isOff = cameToNothing(booking);
    const isUnpaid = isLeftOver(booking) && !!booking.membershipEnded!.code;
    const notes = [number > 1 && ` (${number})`, status === 'request' && ' - waitlist', isUnpaid && ' - to be paid'];
    const more = isOff ? '' : notes.filter(Boolean).join('');
    return {
      heading: bookingTitle(booking) + more,
      line: deviceTime(startTime, booking.locationTimezone),
      icon: status === 'confirmed' ? 'checkmark' : 'close',
      look: isOff ? 'struck' : null,
      link: `/booking-details?id=${id}`,
    };
  };
}
