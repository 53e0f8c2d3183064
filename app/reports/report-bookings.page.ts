/*
 * Reports what the archived bookings of a chosen period have brought in, grouped by the way of
 * paying, and lets staff export them or take them back out of the archive. The shared report loads
 * the records, and the bookings and the grouped table are derived from it, with the revenue of
 * each booking worked out by one function for list, sums and export alike. After bookings are
 * restored they are dropped from the report, so that what is derived from it follows.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { BookingRecord } from '#domain/bookings';
import { paymentMethodTable, revenueOfBooking } from '#domain/revenue';
import { taxRateOf } from '#domain/tax';
import { nameOf } from '#domain/user-records';
import { dateWriter } from '../core/dates';
import { moneyWriter } from '../core/money';
import { restoreCopies } from '../core/update-copies';
import { forEverybody } from '../core/for-everybody';
import { LocationService } from '../core/location.service';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { Help } from '../kit/editor-help.modal';
import { ListRowComponent } from '../kit/list-row.component';
import { OrderService } from '../orders/order.service';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { PaymentMethodsComponent, revenueViews } from './payment-methods.component';
import { ReportPageComponent } from './report-page.component';
import { report } from './report';

const help: Help = {
  paragraphs: [
    'Welcome to the bookings report',
    'The bookings report displays what your archived bookings have brought in. Choose a period first: it counts the bookings that begin in it.',
    'The list shows the bookings for each payment method. The table adds up what was paid, and what is left of it after refunds.',
    'Press a booking to take it back out of the archive, or the :archive: button to do so with all bookings of a payment method.',
    'The :download: button in the top right corner allows you to download a spreadsheet file of all these bookings, and the one beside a payment method a file of its bookings.',
    'If you have any questions, click the button below to watch extensive video lessons on bookings.',
  ],
  lessons: 'products',
};

/**
 * The fields that the list reads on top of the booking itself. Both may be missing, and the refund
 * line is then left out.
 */
type Archived = BookingRecord & { refundedAmount?: number; photo?: string | null };

/**
 * The end of both questions below. It starts in lower case because the words for one booking or
 * for several come before it.
 */
const consequence =
  "back into your bookings manager. If it's an upcoming confirmed booking it will immediately take up time on a calendar or capacity in a class or event.";

/** What the archived bookings of a period have brought in. From here they can be taken back out of the archive. */
@Component({
  selector: 'app-report-bookings',
  imports: [IonButton, IonIcon, ListRowComponent, PaymentMethodsComponent, ReportPageComponent],
  template: `
    <app-report-page
      heading="Bookings"
      about="What bookings bring in, once you have archived them, by the date on which they begin."
      [report]="report"
      [help]="help"
      [views]="views"
      [(view)]="displayBookings"
      (export)="toDataExporter(bookings())"
    >
      <app-payment-methods what="bookings" [table]="paymentMethodTable()" [view]="displayBookings()" [actions]="actions">
        <ng-template let-booking let-row="row">
          <app-list-row
            opens
            class="pictures"
            icon="person"
            [image]="booking.photo"
            [heading]="titleOf(booking)"
            [line]="date(booking.startTime, undefined, booking.location)"
            (press)="unarchive(booking)"
          >
            <p>Paid: {{ money(taken(booking).gross, booking) }}</p>
            @if (booking.refundedAmount) {
              <p>Refunded: {{ money(booking.refundedAmount, booking) }}</p>
            }
            @if (row.name !== 'total' && !booking.paid) {
              <p>Price: {{ money(booking.bookableItem?.price, booking) }}</p>
            }
          </app-list-row>
        </ng-template>
      </app-payment-methods>
    </app-report-page>
    <ng-template #actions let-row>
      <ion-button fill="clear" [attr.aria-label]="'Download ' + row.name" (click)="toDataExporter(row.records)">
        <ion-icon slot="icon-only" name="download" aria-hidden="true" />
      </ion-button>
      <ion-button fill="clear" [attr.aria-label]="'Unarchive ' + row.name" (click)="unarchiveAll(row.records)">
        <ion-icon slot="icon-only" name="archive" aria-hidden="true" />
      </ion-button>
    </ng-template>
  `,
})
export class ReportBookingsPage {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly settings = inject(OrderService).checkoutSettings;
  private readonly forEverybody = forEverybody();

  protected readonly help = help;
  protected readonly views = revenueViews;
  protected readonly displayBookings = signal<string | undefined>('list');
  /**
   * The key bookings is the name under which the records are found and dropped further down. The
   * period is matched against startTime, so a booking counts when it begins and not when it was
   * paid.
   */
  protected readonly report = report(
    { bookings: { collection: 'bookingsArchive', open: 'bookings', date: 'startTime' } },
    { clear: () => this.displayBookings.set('list') },
  );
  protected readonly bookings = computed(() => this.report.found<Archived>('bookings'));
  /**
   * Stays empty while the report loads, so no sums of a former or half-loaded period are shown.
   * The function taken is declared below, which works because a computed value isn't worked out
   * before it is first read.
   */
  protected readonly paymentMethodTable = computed(() =>
    this.report.loading() ? [] : paymentMethodTable(this.bookings(), this.settings()?.instorePaymentMethods ?? [], this.taken),
  );

  /**
   * What one booking brought in, at the tax rate that holds for it at its location. The location
   * is looked up through standing first, and the last argument of the calculation is true only
   * outside the test mode of payments. The country goes along so that the sums can be told apart
   * by it, and is null if no location is found. An arrow function, since it is passed on by itself
   * to the grouping.
   */
  protected readonly taken = (booking: Archived) => {
    const location = this.locations.returnLocationObjectFromId(this.locations.standing(booking.location));
    const revenue = revenueOfBooking(booking, taxRateOf(booking, location), !this.payments.testMode());
    return { ...revenue, country: location?.address.country ?? null };
  };
  /**
   * Missing names drop out, so a booking without an item reads as the person, a hyphen and the
   * name of what was booked, with no gap at the end.
   */
  protected titleOf = (booking: Archived) =>
    [nameOf(booking), '-', booking.bookable?.name, booking.bookableItem?.name].filter(Boolean).join(' ');

  /**
   * Serves both the whole period and a single way of paying, depending on the bookings passed in.
   * The revenue is added to copies, so the exported figures are those of the list and the records
   * in the report stay as they are.
   */
  protected toDataExporter(bookings: readonly Archived[]) {
    return this.report.export(
      bookings.map((booking) => ({ ...booking, revenue: this.taken(booking) })),
      ...(['bookings', 'Bookings', false] as const),
    );
  }

  protected async unarchive(booking: Archived) {
    // Asks first, because a restored booking can take up time or capacity again at once.
    if (!(await this.overlays.confirm('Unarchive', `Unarchiving this booking will place it ${consequence}`, 'Unarchive'))) return;
    // The booking leaves the report only if the restoring was saved. Otherwise it stays in the
    // list and can be pressed again.
    if (await this.overlays.busy(() => this.feedback.saved(this.restore(booking)))) this.leave([booking]);
  }

  protected async unarchiveAll(bookings: readonly Archived[]) {
    const message = `Unarchiving these bookings will place them ${consequence}`;
    if (!(await this.overlays.confirm(`Unarchive all ${bookings.length} bookings?`, message, 'Unarchive'))) return;
    // Gives back the bookings that could not be restored, so one failure doesn't hide the success
    // of the others.
    const left = await this.forEverybody(bookings, 'Not unarchived', this.restore);
    // Of 10 bookings with 2 left over, the other 8 are taken off the list. The comparison is by
    // object, so it relies on getting back the same objects that were passed in.
    this.leave(bookings.filter((booking) => !left.includes(booking)));
  }

  /**
   * An arrow function, because unarchiveAll hands it over by itself and it still needs the
   * database of this page.
   */
  private restore = (booking: Archived) => restoreCopies(this.database, 'bookings', booking);

  /**
   * Takes the restored bookings out of the loaded report without asking the database again. They
   * are matched by id, and the set keeps that quick for a long list.
   */
  private leave(bookings: readonly Archived[]) {
    const ids = new Set<unknown>(bookings.map(({ id }) => id));
    this.report.drop('bookings', ({ id }) => ids.has(id));
  }
}
