import { formatDate } from '@angular/common';
import { Component, LOCALE_ID, computed, inject, input, output } from '@angular/core';
import type { BookingRecord } from '#domain/bookings';
import { fullName } from '#domain/user-records';
import { everyMinute } from '../../core/clock';
import { type Badge, BadgesComponent } from '../../kit/badges.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { isNow, isPast } from './item-entries';

export const statusColors = { confirmed: 'success', request: 'warning', cancelled: 'danger' } as const;

/** A booking in a list: who comes when, and what there is to know about it. */
@Component({
  selector: 'app-booking-row',
  imports: [BadgesComponent, ListRowComponent],
  template: `
    <app-list-row opens class="capitalize pictures" icon="person" [image]="booking()['photo']" [heading]="name()" (press)="press.emit()">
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
  private readonly locale = inject(LOCALE_ID);
  readonly booking = input.required<BookingRecord>();
  readonly press = output();

  protected readonly name = computed(() => {
    const { number } = this.booking();
    return `${fullName(this.booking()) || 'name unknown'}.${number > 1 ? ` (${number})` : ''}`;
  });
  protected readonly now = computed(() => isNow(this.booking(), everyMinute()));
  protected readonly time = computed(() => {
    const { startTime, endTime } = this.booking();
    const shown = (time: Date | null, format: string) => (time ? formatDate(time, format, this.locale) : '');
    return [shown(startTime, 'h:mm-'), shown(endTime, 'h:mm a'), shown(startTime, 'EEE, MMM d, y')].join(' ');
  });
  protected readonly badges = computed((): Badge[] => {
    const booking = this.booking();
    const { status, paid, bookableItem, rewardProgramActive, refundedAmount, refundedPoints, activeDiscountCode } = booking;
    const price = bookableItem?.price ?? 0;
    return [
      [isPast(booking, everyMinute()) && 'past', 'medium'],
      [status, statusColors[status]],
      [rewardProgramActive && !refundedPoints && 'reward', 'dark'],
      [!!activeDiscountCode && 'discounted', 'dark'],
      [!!refundedAmount && `refunded $${refundedAmount}`, 'warning'],
      [!!refundedPoints && `refunded ${refundedPoints}`, 'warning'],
      [!paid && price > 0 && `unpaid $${price}`, 'danger'],
    ];
  });
}
