/*
 * Splits a member's bookings into those to come and the rest, both from one live query. `isNext`
 * decides with the end time, or the start where there is none, against a clock by the minute: a
 * booking from 10:00 to 11:00 stays in the upper list while it is going on. Cancelled requests and
 * the like go below whatever their date.
 */
import { Component, computed, inject } from '@angular/core';
import { type BookingRecord, bookingTitle, cameToNothing, isLeftOver, isToCome, requestText } from '#domain/bookings';
import { AuthService } from '../../core/auth.service';
import { everyMinute } from '../../core/clock';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';
import { deviceTime } from '../../core/dates';

/** Everything that somebody has booked: the next one first, then what is past, the latest first. */
@Component({
  selector: 'bookings-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Bookings', icon: 'calendar' }">
      <app-member-list capitalize none="Your next bookings appear here." from="bookables" [of]="next" [row]="row" />
      @if (past().length) {
        <h2 class="section">Past and cancelled</h2>
        <app-member-list capitalize [of]="past" [row]="row" />
      }
    </app-member-page>
  `,
})
export class BookingsIndex {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);

  private readonly bookings = live(() => {
    const uid = this.auth.uid();
    return uid ? this.database.collection<BookingRecord>(`users/${uid}/bookings`).orderBy('startTime', 'desc') : null;
  }, []);
  /**
   * Each list gets the loading and error state of the shared query attached, because the list
   * component receives only this one value.
   */
  private readonly those = (listed: () => BookingRecord[]) =>
    Object.assign(computed(listed), { loading: this.bookings.loading, error: this.bookings.error });
  /**
   * The query sorts the latest first, which suits `past`. Here it is turned round: 9 May, 5 May
   * becomes 5 May, 9 May.
   */
  protected readonly next = this.those(() => this.bookings().filter(isNext).toReversed());
  protected readonly past = this.those(() => this.bookings().filter((booking) => !isNext(booking)));

  protected readonly row = (booking: BookingRecord): MemberRow => {
    const { id, status, number, startTime } = booking;
    const isOff = cameToNothing(booking);
    // `membershipEnded` may be asserted only because `isLeftOver` is asked first.
    const isUnpaid = isLeftOver(booking) && !!booking.membershipEnded!.code;
    const notes = [
      number > 1 && ` (${number})`,
      status === 'request' && ` - ${requestText(booking).toLowerCase()}`,
      isUnpaid && ' - to be paid',
    ];
    // Two places with payment open read ' (2) - to be paid' after the title. A booking that came
    // to nothing is struck out and gets no such notes.
    const more = isOff ? '' : notes.filter(Boolean).join('');
    return {
      heading: bookingTitle(booking) + more,
      line: deviceTime(startTime, booking.locationTimezone),
      icon: status === 'confirmed' ? 'checkmark' : isOff ? 'close' : 'time',
      look: isOff ? 'struck' : null,
      link: `/booking-details?id=${id}`,
    };
  };
}

/** Until it is over: who is late looks for the place. */
const isNext = (booking: BookingRecord) =>
  !cameToNothing(booking) && isToCome({ ...booking, startTime: booking.endTime ?? booking.startTime }, everyMinute());
