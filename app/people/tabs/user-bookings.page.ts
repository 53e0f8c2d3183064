/*
 * Reads the bookings of one member live and turns each into a row for the shared tab component,
 * which does the drawing. The tab also gets the limit bound both ways, so a new limit set there
 * comes back into the query here.
 */
import { Component, inject, signal } from '@angular/core';
import { type BookingRecord, amountPaid, isLeftOver, isUnpaid } from '#domain/bookings';
import { asTitle } from '#domain/users';
import { copyAddress } from '../../core/live-copy';
import { deviceTime } from '../../core/dates';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { DATABASE } from '../../platform/hosts';
import { memberOfPage } from '../member-of-page';
import { timeBadge } from '../../kit/relative-time';
import { type UserRow, UserTabComponent } from '../user-tab.component';

/** What a member has booked, the latest first. */
@Component({
  selector: 'user-bookings',
  imports: [UserTabComponent],
  template: `<app-user-tab
    heading="Bookings"
    none="What this member books appears here."
    sells="booking"
    [member]="member"
    [of]="userBookings"
    [row]="row"
    [(limit)]="limit"
  />`,
})
export class UserBookingsPage {
  protected readonly money = moneyWriter();
  private readonly database = inject(DATABASE);
  protected readonly member = memberOfPage();

  /**
   * Being read inside the function given to live, a change of this number asks for the bookings
   * anew.
   */
  protected readonly limit = signal<number | undefined>(50);
  protected readonly userBookings = live(() =>
    this.database.collection<BookingRecord>(`users/${this.member.uid}/bookings`).orderBy('startTime', 'desc').limit(this.limit()!),
  );

  /**
   * An arrow function, because the template hands it over by itself and it still needs this for
   * the money writer and the uid.
   */
  protected readonly row = (booking: BookingRecord): UserRow => {
    const { id, bookable, bookableItem, status, startTime, paid, rewardProgramActive, activeDiscountCode } = booking;
    const { refundedAmount, refundedPoints, locationTimezone } = booking;
    // A booking without an item or price counts as 0 and gets the "free" badge. The "paid" badge
    // needs a price above 0 as well, so a free booking marked as paid shows only "free". With a
    // price of 20 and paid set it is the other way round. A cancelled booking is struck through
    // and does not mention an ended membership.
    const price = bookableItem?.price ?? 0;
    return {
      heading: asTitle(bookable?.name) + (bookableItem?.name ? ` (${bookableItem.name})` : ''),
      line: deviceTime(startTime, locationTimezone),
      look: status === 'cancelled' ? 'struck' : null,
      badges: [
        timeBadge(startTime, startTime && startTime > new Date() ? 'dark' : 'medium'),
        [!price && 'free', 'medium', 'water'],
        [isUnpaid(booking) && `unpaid ${this.money(price, booking)}`, 'danger', 'close-circle'],
        [paid && price > 0 && `paid ${this.money(amountPaid(booking), booking)}`, 'success', 'card'],
        [status !== 'cancelled' && isLeftOver(booking) && 'membership ended', 'warning', 'alert-circle'],
        [rewardProgramActive && 'reward', 'dark', 'star'],
        [!!refundedAmount && `refunded ${this.money(refundedAmount, booking)}`, 'warning', 'refresh'],
        [!!refundedPoints && `refunded ${refundedPoints}`, 'warning', 'refresh'],
        [!!activeDiscountCode && 'discounted', 'dark', 'calculator'],
        [status, 'dark'],
      ],
      link: copyAddress('/staffDetailBooking', { id, uid: this.member.uid }),
    };
  };
}
