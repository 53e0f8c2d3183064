import { Component, computed, inject, linkedSignal, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import type { BookingRecord } from '#domain/bookings';
import { dayjs } from '#domain/dates';
import { deviceZone } from '#domain/time-zones';
import { pageQuery } from '../../core/address';
import { archiving } from '../../core/archiving';
import { AuthService } from '../../core/auth.service';
import { everyMinute } from '../../core/clock';
import { live } from '../../core/live';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { UserDetailService } from '../../core/user-detail.service';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { BookablesService } from '../bookables.service';
import { BookingRowComponent } from './booking-row.component';
import { callingOff } from './calling-off';
import { otherZone } from './device-zone';
import { ItemCardComponent } from './item-card.component';
import { calculateDisplay, isPast } from './item-entries';

/**
 * Who comes to what is offered at this location: appointments one by one, classes and events with everybody on their list, also those who
 * have booked when it took place elsewhere.
 */
@Component({
  selector: 'bookings-manager',
  imports: [BookingRowComponent, EmptyComponent, IonButton, IonIcon, IonList, ItemCardComponent, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page
      badge="Manager"
      backTo="/bookings/summary"
      [heading]="filteringBookable()?.name ?? 'Bookings'"
      [note]="filteringBookable() && zone() ? zone()! : undefined"
    >
      <ng-container ngProjectAs="[actions]">
        @if (filteringBookable() && !focusBookableItemId()) {
          <ion-button fill="clear" [attr.aria-label]="pastFilterOn() ? 'Show past bookings' : 'Hide past bookings'" (click)="togglePast()">
            <ion-icon slot="icon-only" [name]="pastFilterOn() ? 'timer-outline' : 'timer'" aria-hidden="true" />
          </ion-button>
          <ion-button fill="clear" aria-label="Archive all" [disabled]="!bookings()?.length" (click)="archiveAll()">
            <ion-icon slot="icon-only" name="archive" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      @if (filteringBookable(); as bookable) {
        @if (!bookings()) {
          <app-empty [of]="bookings" icon="calendar-outline" />
        } @else if (bookable.type === 'ongoing') {
          @if (bookings()!.length) {
            <ion-list>
              @for (booking of bookings(); track booking.id) {
                <app-booking-row [booking]="booking" (press)="handlePressBooking(booking)" />
              }
            </ion-list>
          } @else {
            <app-empty icon="calendar-outline" heading="No bookings" />
          }
        } @else {
          @for (entry of displayByItem(); track entry.id) {
            <app-item-card [bookable]="bookable" [entry]="entry" (press)="handlePressBooking($event)" (disable)="disable($event)" />
          } @empty {
            <app-empty icon="calendar-outline" heading="No bookings" />
          }
        }
      } @else if (locationBookables().length) {
        <ion-list>
          @for (bookable of locationBookables(); track bookable.id) {
            <app-list-row
              opens
              class="capitalize"
              [icon]="bookable.icon || 'calendar'"
              [heading]="bookable.name"
              (press)="choose(bookable.id)"
            />
          }
        </ion-list>
      } @else {
        <app-empty icon="calendar-outline" heading="No bookables" [loading]="loadingBookables()" [failure]="all.error()" />
      }
    </app-staff-page>
  `,
  styles: `
    app-item-card + app-item-card {
      margin-top: var(--space-16);
    }
  `,
})
export class BookingsManager {
  private readonly auth = inject(AuthService);
  private readonly callOff = callingOff();
  private readonly archiving = archiving('bookings');
  private readonly database = inject(DATABASE);
  private readonly details = inject(UserDetailService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly payments = inject(PaymentService);
  private readonly router = inject(Router);
  protected readonly all = inject(BookablesService);

  private readonly location = computed(() => (this.auth.userObject() ? this.auth.getCurrentActiveLocationLid() : null));
  protected readonly loadingBookables = computed(() => !this.auth.viewerKnown() || this.all.loading());
  protected readonly locationBookables = computed(() => this.all.at(this.location()));

  private readonly query = pageQuery();
  /** What the address doesn't name stays as it is. */
  private readonly named = (name: string) =>
    linkedSignal<string | null, string | null>({
      source: () => this.query.get(name),
      computation: (id, before) => id ?? before?.value ?? null,
    }).asReadonly();
  protected readonly focusBookableItemId = this.named('bookableItemId');
  private readonly bookableId = this.named('bookableId');
  protected readonly filteringBookable = computed(() => this.locationBookables().find(({ id }) => id === this.bookableId()) ?? null);
  protected readonly zone = otherZone(this.location);

  protected readonly pastFilterOn = signal(true);
  private readonly yesterday = computed(() => dayjs(everyMinute()).startOf('day').subtract(1, 'day').valueOf());
  /** Who comes from the calendar for one class sees who was there, however long ago. An event without a date is never over. */
  private readonly since = computed(() => {
    const { type, eventOptions } = this.filteringBookable()!;
    const isTimeless = type === 'event' && !eventOptions?.startTime;
    const isFocused = type !== 'ongoing' && this.focusBookableItemId();
    return this.pastFilterOn() && !isFocused && !isTimeless ? new Date(this.yesterday()) : null;
  });
  protected readonly bookings = live(() => {
    const bookable = this.filteringBookable();
    if (!bookable) return null;
    let found = this.database.collection<BookingRecord>('bookings').where('bookableId', '==', bookable.id).orderBy('startTime');
    if (this.since()) found = found.where('startTime', '>', this.since());
    const item = bookable.type !== 'ongoing' && this.focusBookableItemId();
    return item ? found.where('bookableItemId', '==', item) : found;
  });
  protected readonly displayByItem = computed(() => {
    const focus = this.focusBookableItemId();
    const entries = calculateDisplay(this.filteringBookable()!, this.bookings() ?? [], this.since());
    return focus ? entries.filter(({ id }) => id === focus) : entries;
  });

  protected choose(bookableId: string) {
    // Back leads to where people came from: the list is gone for good
    return this.router.navigate(['/bookings/manager'], { queryParams: { bookableId }, replaceUrl: true });
  }

  protected togglePast() {
    this.pastFilterOn.update((on) => !on);
    return this.feedback.presentToastWithOptions(this.pastFilterOn() ? 'hiding all bookings before today' : 'loading all past bookings');
  }

  protected handlePressBooking(booking: BookingRecord) {
    this.details.selectedBooking.set(booking);
    return this.router.navigateByUrl(`/staffDetailBooking?id=${booking.id}`);
  }

  protected async disable(date: string) {
    const bookable = this.filteringBookable()!;
    const answer = await this.callOff(bookable, [date], deviceZone());
    if (answer === 'kept') await this.feedback.saved(this.payments.callOff(bookable.id, [date], true));
  }

  protected archiveAll() {
    const isOver = (booking: BookingRecord) => isPast(booking, new Date());
    return this.archiving.archiveTicked(
      async () => this.bookings() ?? [],
      [
        ['Past & Paid', (booking) => isOver(booking) && (booking.paid || booking.bookableItem?.price === 0)],
        ['Cancelled', ({ status }) => status === 'cancelled'],
        ['Past', isOver],
      ],
    );
  }
}
