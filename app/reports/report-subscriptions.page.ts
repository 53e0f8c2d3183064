/*
 * Shows two things for one period: subscriptions that began or ended, read by the report, and the
 * charges for subscriptions, read by the card service. A search starts both, but they load and
 * fail separately, and a failed load of charges can be tried again without reading the
 * subscriptions anew. `displaySubscriptions` decides which of the two is on the screen, which help
 * is offered, what a download holds and what it has to wait for.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { dayjs } from '#domain/dates';
import { filterAllChargesTimeRestricted } from '#domain/payments';
import { revenueOfCharge } from '#domain/revenue';
import type { SubscriptionRecord } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import { dateWriter } from '../core/dates';
import { moneyWriter } from '../core/money';
import type { Help } from '../kit/editor-help.modal';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { RowsInViewComponent } from '../kit/rows-in-view.component';
import { ReportPageComponent } from './report-page.component';
import { ReportStripeService } from './report-stripe.service';
import { report } from './report';

const lessons = 'If you have any questions, click the button below to watch extensive video lessons on subscriptions.';

const subscriptionsHelp: Help = {
  paragraphs: [
    'Welcome to the subscriptions report',
    'The subscriptions report displays who has subscribed and who has cancelled. Choose a period first.',
    'Each line shows the name of the user, what they have subscribed to, and the date and time at which they subscribed or cancelled.',
    'The :download: button in the top right corner allows you to download a spreadsheet file of these subscriptions.',
    lessons,
  ],
  lessons: 'subscribables',
};

const paymentsHelp: Help = {
  paragraphs: [
    'Welcome to the payments of your subscriptions',
    'They are those of the period that you have chosen. Each line shows the amount, what was refunded of it, and whether the payment has failed.',
    lessons,
  ],
  lessons: 'subscribables',
};

/**
 * `isNew` tells which date brought the row in, not whether the subscription still runs. One that
 * began and ended within the period gives two rows, one of each kind.
 */
type Activity = SubscriptionRecord & { isNew: boolean };

/** Who has subscribed and who has left in a period, and what the card service has charged for subscriptions. */
@Component({
  selector: 'app-report-subscriptions',
  imports: [EmptyComponent, IonSpinner, ListRowComponent, ReportPageComponent, RowsInViewComponent],
  template: `
    <app-report-page
      heading="Subscriptions"
      backTo="/controls"
      about="Subscriptions by the date on which they began or ended, payments by the date of the charge."
      [report]="report"
      [help]="help()"
      [views]="views"
      [(view)]="displaySubscriptions"
      (export)="toDataExporter()"
    >
      @if (displaySubscriptions() === 'listPayments') {
        <h2 class="section">Payments ({{ payments().length }})</h2>
        @if (charges.allChargesLoading()) {
          <p role="status"><ion-spinner aria-hidden="true" /> More payments of this period may follow.</p>
        }
        @if (charges.error(); as failure) {
          <app-empty [failure]="failure" button="Try again" (press)="load()" />
        } @else if (payments().length) {
          <app-rows-in-view class="list" [items]="payments()" [height]="104">
            <ng-template let-charge>
              <app-list-row
                [heading]="charge.id"
                [line]="
                  'amount ' + money(charge.amount / 100, charge) + ' (refunded ' + money((charge.amount_refunded ?? 0) / 100, charge) + ')'
                "
              >
                <p>{{ charge.status === 'failed' ? 'failed, ' : '' }}{{ date(charge.created * 1000) }}</p>
              </app-list-row>
            </ng-template>
          </app-rows-in-view>
        } @else if (!charges.allChargesLoading()) {
          <p class="card">No subscription payments received during this period.</p>
        }
      } @else {
        <h2 class="section">Activity</h2>
        @if (activity().length) {
          <app-rows-in-view class="list" [items]="activity()" [height]="104">
            <ng-template let-one>
              <app-list-row
                class="pictures"
                icon="person"
                [image]="one.photo"
                [heading]="nameOf(one) + (one.isNew ? ' (' + one.status + ')' : ' --- ' + one.status + ' ---')"
                [line]="one.subscribableTitle"
              >
                <p>
                  Created: {{ date(one.created) }}
                  @if (one.cancelledDate) {
                    <br />Cancelled: {{ date(one.cancelledDate) }}
                  }
                </p>
              </app-list-row>
            </ng-template>
          </app-rows-in-view>
        } @else {
          <p class="card">No new or cancelled subscriptions in this period.</p>
        }
      }
    </app-report-page>
  `,
  styles: `
    [role='status'] {
      display: flex;
      gap: var(--space-8);
      align-items: center;
      color: var(--muted);
    }
  `,
})
export class ReportSubscriptionsPage {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  protected readonly nameOf = nameOf;
  /**
   * Provided in root, so its list of charges outlives this page; `load` empties it before it reads
   * again.
   */
  protected readonly charges = inject(ReportStripeService);

  /**
   * 'listPayments' is compared by name in the template, in `rest`, in `help` and in the download.
   * Any other value counts as activity, so a renamed value has to change in all of these places.
   */
  protected readonly views = [
    { value: 'listActivity', label: 'Activity' },
    { value: 'listPayments', label: 'Payments' },
  ];
  protected readonly displaySubscriptions = signal<string | undefined>('listActivity');
  /**
   * Both sources read the same collection, since one query can't ask for either of two dates.
   * Neither follows, so later changes show after another search.
   */
  protected readonly report = report(
    {
      created: { collection: 'subscriptions', date: 'created' },
      cancelled: { collection: 'subscriptions', date: 'cancelledDate' },
    },
    {
      // Runs at the end of the report's own `search`, also when that is a second try after a
      // failure. `quickTime` sets the dates before it searches, so `load` already reads the new
      // period.
      search: () => {
        this.displaySubscriptions.set('listActivity');
        this.load();
      },
      // For payments, the download waits for the charges too, and their error decides whether
      // staff are asked first. Null for activity leaves that to the report's own failure, so slow
      // or failed charges don't hold up a file of subscriptions.
      rest: () =>
        this.displaySubscriptions() === 'listPayments' ? { loading: this.charges.allChargesLoading(), error: this.charges.error() } : null,
    },
  );
  /**
   * `clear` leaves the chosen tab as it is, while the tabs themselves vanish. Without the check
   * for `fetched`, the help for payments could appear beside the choice of a period.
   */
  protected readonly help = computed(() =>
    this.report.fetched() && this.displaySubscriptions() === 'listPayments' ? paymentsHelp : subscriptionsHelp,
  );
  protected readonly subscriptionsCreated = computed(() => this.report.found<SubscriptionRecord>('created'));
  /**
   * Without a period both sources bring the whole collection, so the filter is what keeps running
   * subscriptions from being listed as cancelled.
   */
  protected readonly activity = computed<Activity[]>(() => [
    ...this.subscriptionsCreated().map((one) => ({ ...one, isNew: true })),
    ...this.report
      .found<SubscriptionRecord>('cancelled')
      .filter((one) => one.cancelledDate)
      .map((one) => ({ ...one, isNew: false })),
  ]);
  /**
   * Charges come newest first and stop only after a page that reaches back beyond the start. For a
   * period that ended two months ago, the list therefore also holds the charges made since, and
   * often some from before the start, so both ends are cut here.
   */
  protected readonly payments = computed(() => {
    const { start, end } = this.days();
    return filterAllChargesTimeRestricted(this.charges.allCharges(), start, end, 'subscriptions');
  });

  /** What is on the screen. Who came and left in the same period is one row. */
  protected toDataExporter() {
    if (this.displaySubscriptions() !== 'listPayments') {
      // Keyed by id, so a subscription in both lists keeps its first place but takes the record
      // read as cancelled. With 5 new and 3 cancelled, one of them in both, the screen has 8 rows
      // and the file 7. `isNew` is left out, as it would mean nothing for a merged row.
      const rows = new Map(this.activity().map(({ isNew: _, ...subscription }) => [subscription.id, subscription]));
      return this.report.export([...rows.values()], 'subscriptions', 'subscriptions');
    }
    const rows = this.payments().map((charge) => {
      const { id, created, currency, status, booked } = charge;
      // `created` counts seconds and Date takes milliseconds. The keys after the spread win over
      // equal ones from `revenueOfCharge`.
      return { id, date: new Date(created * 1000), ...revenueOfCharge(charge), currency, status, booked };
    });
    return this.report.export(rows, 'subscription_payments', 'subscription payments');
  }

  /**
   * Not awaited: progress and failure reach the screen through the signals of the service. A null
   * start makes it read on to the oldest charge.
   */
  protected load() {
    void this.charges.getAllCharges(this.days().start);
  }

  /**
   * Whole days, as in the report's own query, so that payments and activity cover the same
   * stretch: an end picked at 14:30 still takes in a charge made at 20:00 that day. If either date
   * is missing both become null, which again matches the report.
   */
  private days() {
    const [start, end] = [this.report.startTime(), this.report.endTime()];
    return start && end
      ? { start: dayjs(start).startOf('day').toDate(), end: dayjs(end).endOf('day').toDate() }
      : { start: null, end: null };
  }
}
