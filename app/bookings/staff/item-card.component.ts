/*
 * Draws one date or ticket as a card: a head with its state, then the people who are confirmed,
 * waiting or cancelled. What it shows is computed from the bookable and the entry, with the minute
 * clock moving a date from upcoming to past while the card is open. Check-ins go through
 * checkingIn, whereas opening a booking and calling off a date are only emitted, for the parent to
 * act on.
 */
import { Component, computed, input, output } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonList } from '@ionic/angular/ion-list';
import { dateText } from '#domain/dates';
import type { BookingRecord } from '#domain/bookings';
import { nameOf } from '#domain/user-records';
import { everyMinute } from '../../core/clock';
import { type Badge, BadgesComponent } from '../../kit/badges.component';
import { ListRowComponent } from '../../kit/list-row.component';
import type { ListedBookable } from '../bookables.service';
import { checkingIn } from './checking-in';
import { type ItemEntry, byName, getLatestItem, isPast, isToRefund, placesText, returnBookingArrayByStatus } from './item-entries';

/** What staff have to know of somebody at the door. */
function badgesOf(booking: BookingRecord): Badge[] {
  const { status, paid, bookableItem } = booking;
  // A missing amount counts as 0. Any refund, even of a part, also removes the paid or unpaid
  // badge.
  const refunded = (booking.refundedAmount ?? 0) > 0;
  // Payment is of interest at the door only for a confirmed booking that costs something. With a
  // price of 20 it shows paid or unpaid; for a free class it shows neither.
  const isComing = status === 'confirmed' && !refunded && (bookableItem.price ?? 0) > 0;
  return [
    [status === 'request' && booking.placeFreeAt && 'place free', 'success'],
    [refunded && 'refunded', 'warning'],
    [isToRefund(booking) && 'to refund', 'danger'],
    [isComing && (paid ? 'paid' : 'unpaid'), paid ? 'medium' : 'danger'],
  ];
}

/** One date of a class, or one ticket: who comes, who waits for a place, and who has cancelled. */
@Component({
  selector: 'app-item-card',
  imports: [BadgesComponent, IonBadge, IonButton, IonIcon, IonItemDivider, IonList, ListRowComponent],
  template: `
    @let its = entry();
    <ion-list>
      <app-list-row class="capitalize" [heading]="its.item.name" [line]="date(its.item.startTime)">
        @if (past()) {
          <ion-badge slot="end" color="medium">Past</ion-badge>
        } @else if (upcoming()?.full) {
          <ion-badge slot="end" color="danger">Disabled</ion-badge>
        } @else if (upcoming()) {
          <ion-button slot="end" fill="clear" color="danger" (click)="disable.emit(its.id)">Disable</ion-button>
        }
      </app-list-row>
      @for (section of sections(); track section.name) {
        <ion-item-divider>
          {{ section.name }}
          <ion-badge [color]="section.isOver ? 'danger' : 'light'">{{ section.count }}</ion-badge>
        </ion-item-divider>
        @for (booking of section.bookings; track booking.id) {
          <app-list-row
            opens
            [detail]="false"
            [heading]="heading(booking)"
            [line]="namesakes().has(nameOf(booking)) ? booking.email : null"
            (press)="press.emit(booking)"
          >
            <app-badges slot="end" [of]="badgesOf(booking)" />
            @if (booking.status === 'confirmed' && !bookable().autoRedeem) {
              <ion-button
                actions
                color="success"
                [fill]="isIn(booking) ? 'solid' : 'outline'"
                [attr.aria-label]="isIn(booking) ? nameOf(booking) + ' came. Take it back' : 'Check in ' + nameOf(booking)"
                (click)="toggle(booking)"
              >
                <ion-icon slot="icon-only" name="checkmark" aria-hidden="true" />
              </ion-button>
            }
          </app-list-row>
        }
      }
    </ion-list>
  `,
  styles: `
    :host {
      display: block;
    }
    ion-item-divider {
      --background: transparent;
      --color: var(--muted);
      min-height: 36px;
      font-size: var(--text-14);
      font-weight: 600;
    }
    ion-item-divider ion-badge {
      margin-inline-start: var(--space-8);
    }
    app-badges {
      margin: 0;
    }
    ion-button[actions] {
      min-width: 48px;
      min-height: 44px;
      margin-inline-end: var(--space-16);
    }
  `,
})
export class ItemCardComponent {
  protected readonly date = dateText;
  /**
   * Has to stand above isIn and toggle, because fields are set in the order they are written and
   * both are taken from it.
   */
  private readonly checkIn = checkingIn();
  protected readonly isIn = this.checkIn.isIn;
  protected readonly toggle = this.checkIn.toggle;
  readonly bookable = input.required<ListedBookable>();
  readonly entry = input.required<ItemEntry>();
  readonly press = output<BookingRecord>();
  /** Staff call this date off. */
  readonly disable = output<string>();

  /**
   * Goes by the end, unlike the isPast of the class editor, which goes by the start. An item
   * without an end borrows that of its first booking, and a card without bookings is not called
   * past.
   */
  protected readonly past = computed(() => {
    const { item, bookings } = this.entry();
    return !!bookings.length && isPast({ endTime: item.endTime ?? bookings[0]!.endTime }, everyMinute());
  });
  /** The date of a class that is still to come, as it is by now. */
  protected readonly upcoming = computed(() => {
    const { type, isFormer } = this.bookable();
    // False for a ticket or a former bookable, which ends as null below, so the head offers
    // neither the badge Disabled nor the button.
    const item = type === 'recurring' && !isFormer && getLatestItem(this.bookable(), this.entry().item);
    // From the moment it begins a date can no longer be disabled here. Until its end the head then
    // shows no state at all.
    return item && item.startTime && item.startTime > everyMinute() ? item : null;
  });
  protected readonly sections = computed(() => {
    const of = (status: BookingRecord['status']) => returnBookingArrayByStatus(status, this.entry().bookings);
    // Only the other two lists are sorted by name further down. The waiting one keeps the order in
    // which the requests were sent, as that tells who is next.
    const [confirmed, waiting, cancelled] = [of('confirmed'), of('request'), of('cancelled')];
    // Counts people against places, such as '4 /3' with isOver true, which turns the badge red.
    // The other sections count bookings. A section without bookings is left out, along with its
    // count.
    const { text, isOver } = placesText(this.bookable(), this.entry());
    return [
      { name: 'Confirmed', bookings: byName(confirmed), count: text, isOver },
      { name: 'Waitlist', bookings: waiting, count: waiting.length },
      { name: 'Cancelled', bookings: byName(cancelled), count: cancelled.length },
    ].filter(({ bookings }) => bookings.length);
  });

  /** The names that several of them have. */
  protected readonly namesakes = computed(() => {
    // indexOf finds the first place of a name, so the filter keeps those that turn up again: Ann,
    // Ben, Ann gives a set with Ann. The template then adds the email to both. Names are compared,
    // not people, so somebody with two bookings is included as well.
    const names = this.entry().bookings.map(nameOf);
    return new Set(names.filter((name, place) => names.indexOf(name) !== place));
  });

  /**
   * A template reaches only the members of its class, so the plain functions are passed on as
   * fields.
   */
  protected readonly badgesOf = badgesOf;
  protected readonly nameOf = nameOf;
  /**
   * The number of places follows from two upwards, as in 'Ann (3)'.
   */
  protected readonly heading = (booking: BookingRecord) => `${nameOf(booking)}${booking.number > 1 ? ` (${booking.number})` : ''}`;
}
