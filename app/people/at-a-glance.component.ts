/*
 * Shows staff a phone number to call, the active subscriptions and the next booking of one member,
 * each as a row to press. Two live queries under the member's own path feed two computed values,
 * and these hand the template a heading, a line, badges and a link. Pressing a subscription or
 * booking row sends its link to the router, while the phone row goes through `reaching`. As long
 * as a query has no answer its heading stays empty, so loading can be told from having nothing.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonList } from '@ionic/angular/ion-list';
import { type BookingRecord, bookingTitle, isUnpaid, requestText } from '#domain/bookings';
import { type SubscriptionRecord, priceOf } from '#domain/subscriptions';
import { asTitle } from '#domain/users';
import { everyMinute } from '../core/clock';
import { dateWriter, deviceTime } from '../core/dates';
import { live } from '../core/live';
import { copyAddress } from '../core/live-copy';
import { moneyWriter } from '../core/money';
import { type Badge, BadgesComponent } from '../kit/badges.component';
import { ListRowComponent } from '../kit/list-row.component';
import { DATABASE } from '../platform/hosts';
import type { MemberOfPage } from './member-of-page';
import { reaching } from './reaching';

const day = 24 * 3600_000;

/** What staff want to know of whoever stands before them, or is about to be called. */
@Component({
  selector: 'app-at-a-glance',
  imports: [BadgesComponent, IonList, ListRowComponent],
  template: `
    <ion-list>
      @if (member().record()?.phone || member().record()?.phoneHome; as number) {
        <app-list-row opens icon="call" [heading]="number" (press)="reaching.byPhone(number)" />
      }
      @if (subscribes()) {
        <app-list-row
          opens
          icon="repeat"
          [heading]="subscription().heading"
          [line]="subscription().line"
          (press)="open(subscription().link)"
        >
          <app-badges [of]="subscription().badges" />
        </app-list-row>
      }
      @if (books()) {
        <app-list-row opens icon="calendar" [heading]="booking().heading" [line]="booking().line" (press)="open(booking().link)">
          <app-badges [of]="booking().badges" />
        </app-list-row>
      }
    </ion-list>
  `,
  styles: `
    :host {
      display: block;
      margin-bottom: var(--space-16);
    }
    ion-list:empty {
      display: none;
    }
    /* What is pressed below stays in its place while these are loaded */
    app-list-row {
      min-height: 62px;
    }
  `,
})
export class AtAGlanceComponent {
  private readonly date = dateWriter();
  private readonly database = inject(DATABASE);
  private readonly money = moneyWriter();
  private readonly router = inject(Router);
  /**
   * The member is read inside a function, here and in the queries below: a required input has no
   * value yet while the fields are set up, and reading it then throws.
   */
  protected readonly reaching = reaching(() => this.member().uid);

  readonly member = input.required<MemberOfPage>();
  /** Whether the business has anything to book, or to subscribe to. */
  readonly books = input.required<boolean>();
  readonly subscribes = input.required<boolean>();

  private readonly subscriptions = live(() =>
    this.database.collection<SubscriptionRecord>(`users/${this.member().uid}/subscriptions`).where('status', '==', 'active'),
  );
  /** Also what is on since yesterday. */
  private readonly since = new Date(Date.now() - day);
  /**
   * Goes by the start, since that is what the list is ordered by. A booking that began 3 hours ago
   * and still runs is fetched, one that began 30 hours before this component was made isn't.
   */
  private readonly bookings = live(() =>
    this.database.collection<BookingRecord>(`users/${this.member().uid}/bookings`).where('startTime', '>', this.since).orderBy('startTime'),
  );

  protected readonly subscription = computed(() => {
    const [link, all] = [`${this.member().path}/subscriptions`, this.subscriptions()];
    const [first, ...others] = all ?? [];
    // An answer without entries says so, no answer yet leaves the heading empty. Both still link
    // to the member's list.
    if (!first) return { heading: all ? 'No subscription' : '', link, badges: [] };
    const { unpaid, manualPause } = first;
    const price = priceOf(first);
    const badges: Badge[] = [
      [unpaid && `unpaid since ${this.date(unpaid.since, 'day')}`, 'danger'],
      [manualPause && 'paused', 'warning'],
    ];
    // Several share one row: their titles are joined, as in “Gold, Sauna”, there is no price line,
    // and the link leads to the list instead of to one of them.
    return others.length
      ? { heading: all!.map(({ subscribable }) => asTitle(subscribable?.title)).join(', '), link, badges }
      : {
          heading: asTitle(first.subscribable?.title),
          line: `${this.money(price.amount, price)} each ${price.interval}`,
          link: copyAddress('/staffDetailSubscription', { id: first.id, uid: this.member().uid }),
          badges,
        };
  });

  protected readonly booking = computed(() => {
    const all = this.bookings();
    // Takes the first match, which is the earliest thanks to the query's order. One from 10:00 to
    // 11:00 is still the next at 10:30. Without an end its start counts, so it gives way after
    // 10:00.
    const next = all?.find(({ status, startTime, endTime }) => status !== 'cancelled' && (endTime ?? startTime)! > everyMinute());
    if (!next) return { heading: all ? 'No booking to come' : '', link: `${this.member().path}/bookings`, badges: [] };
    // The text comes first and is falsy where a badge doesn't apply. A missing price is written as
    // 0.
    const badges: Badge[] = [
      [next.status === 'request' && requestText(next), 'warning'],
      [isUnpaid(next) && `unpaid ${this.money(next.bookableItem.price ?? 0, next)}`, 'danger'],
    ];
    return {
      heading: asTitle(bookingTitle(next)),
      line: deviceTime(next.startTime, next.locationTimezone),
      link: copyAddress('/staffDetailBooking', { id: next.id, uid: this.member().uid }),
      badges,
    };
  });

  protected open(link: string) {
    return this.router.navigateByUrl(link);
  }
}
