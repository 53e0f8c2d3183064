/*
 * Turns one booking into a list row with photo, name, time span and badges. Everything shown is
 * computed from the booking input; the "now" and "past" marks also read the shared clock, so they
 * can change while the booking stays the same. A press is only passed on, and the parent decides
 * where it leads.
 */
import { Component, computed, input, output } from '@angular/core';
import { dateText } from '#domain/dates';
import { type BookingRecord, isLeftOver, isUnpaid } from '#domain/bookings';
import { deviceZone } from '#domain/home-zone';
import { nameOf } from '#domain/user-records';
import { everyMinute } from '../../core/clock';
import { moneyWriter } from '../../core/money';
import { type Badge, BadgesComponent } from '../../kit/badges.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { isNow, isPast } from './item-entries';

/**
 * Looked up by booking status for the status badge, so a status without an entry here would get
 * undefined as its color.
 */
export const statusColors = { confirmed: 'success', request: 'warning', cancelled: 'danger' } as const;

/** A booking in a list: who comes when, and what there is to know about it. */
@Component({
  selector: 'app-booking-row',
  imports: [BadgesComponent, ListRowComponent],
  template: `
    <app-list-row opens class="pictures" icon="person" [image]="booking().photo" [heading]="name()" (press)="press.emit()">
      <p>
        @if (now()) {
          <strong>(now)</strong>
        }
        {{ time() }}
      </p>
      <app-badges [of]="badges()" />
    </app-list-row>
  `,
  styles: `
    :host {
      display: block;
    }
    strong {
      color: var(--good);
    }
  `,
})
export class BookingRowComponent {
  protected readonly money = moneyWriter();
  readonly booking = input.required<BookingRecord>();
  readonly press = output();

  protected readonly name = computed(() => {
    const { number } = this.booking();
    // The number shows from 2 on: 3 adds " (3)" after the full stop, 1 adds nothing.
    return `${nameOf(this.booking())}.${number > 1 ? ` (${number})` : ''}`;
  });
  protected readonly now = computed(() => isNow(this.booking(), everyMinute()));
  protected readonly time = computed(() => {
    // An empty text is dropped before joining, so the dash stands only between two texts.
    const { startTime, endTime } = this.booking();
    // The page says once whose time it is
    return [dateText(startTime, deviceZone()), dateText(endTime, deviceZone(), 'time')].filter(Boolean).join(' - ');
  });
  /**
   * The order here is the order of the badges. An entry whose condition fails keeps its place with
   * a falsy label instead of a text.
   */
  protected readonly badges = computed((): Badge[] => {
    const booking = this.booking();
    const { status, bookableItem, rewardProgramActive, refundedAmount, refundedPoints, activeDiscountCode } = booking;
    // A missing item or price counts as 0, and the unpaid badge would then name that amount.
    const price = bookableItem?.price ?? 0;
    return [
      [isPast(booking, everyMinute()) && 'past', 'medium'],
      [status, statusColors[status]],
      [rewardProgramActive && !refundedPoints && 'reward', 'dark'],
      [!!activeDiscountCode && 'discounted', 'dark'],
      [!!refundedAmount && `refunded ${this.money(refundedAmount, booking)}`, 'warning'],
      [!!refundedPoints && `refunded ${refundedPoints}`, 'warning'],
      [status !== 'cancelled' && isLeftOver(booking) && 'membership ended', 'warning'],
      [isUnpaid(booking) && `unpaid ${this.money(price, booking)}`, 'danger'],
    ];
  });
}
