/*
 * Shows a member's subscriptions and the card charges for them in two tabs. The subscriptions are
 * a live query, while the charges are fetched through the payment service and fetched again when
 * somebody comes back to the page. Both are reshaped by a computed list that carries the `loading`
 * and `error` of its source, which is the form that the tabs take.
 */
import { Component, computed, inject, resource, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { StripeCharge } from '#domain/payments';
import { type SubscriptionRecord, priceOf } from '#domain/subscriptions';
import { asTitle } from '#domain/users';
import { copyAddress } from '../../core/live-copy';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { PaymentService } from '../../core/payment.service';
import { onReturn } from '../../core/visits';
import { DATABASE } from '../../platform/hosts';
import { memberOfPage } from '../member-of-page';
import { timeBadge } from '../../kit/relative-time';
import { UserTabComponent, listTab } from '../user-tab.component';

/** What a member has subscribed to, and what the card service has charged for it. */
@Component({
  selector: 'user-subscriptions',
  imports: [UserTabComponent],
  template: `<app-user-tab heading="Subscriptions" sells="subscription" [member]="member" [tabs]="tabs" [(tab)]="mode" />`,
})
export class UserSubscriptionsPage {
  protected readonly money = moneyWriter();
  private readonly database = inject(DATABASE);
  private readonly payments = inject(PaymentService);
  protected readonly member = memberOfPage();
  /**
   * Has to be the `value` of an entry in `tabs`; it decides which one is open first.
   */
  protected readonly mode = signal<string | undefined>('subscription');

  /**
   * Arrives by creation, the newest first. The sort below is stable and only compares cancelled
   * with not cancelled, so that order survives within both parts.
   */
  private readonly held = live(() =>
    this.database.collection<SubscriptionRecord>(`users/${this.member.uid}/subscriptions`).orderBy('created', 'desc'),
  );
  /** What has ended comes last. */
  private readonly userSubscriptions = Object.assign(
    computed(() => this.held()?.toSorted((a, b) => Number(a.status === 'cancelled') - Number(b.status === 'cancelled'))),
    { loading: this.held.loading, error: this.held.error },
  );

  /**
   * `firstValueFrom` makes a promise of the first answer, as the loader has to return one. It
   * fetches once and doesn't follow later changes by itself.
   */
  private readonly charges = resource({
    loader: () => firstValueFrom(this.payments.listCustomerChargesStaff(this.member.uid)),
  });

  constructor() {
    // The charges aren't live, so without this a page that is returned to would still show the old
    // ones.
    onReturn(() => this.charges.reload());
  }

  /**
   * `hasValue` has to come first, since `value()` throws when the resource has failed. Charges
   * without an invoice don't belong to a subscription and are left out.
   */
  private readonly userSubscriptionCharges = Object.assign(
    computed(() => (this.charges.hasValue() ? this.charges.value().data.filter(({ invoice }) => invoice) : [])),
    { loading: this.charges.isLoading, error: this.charges.error },
  );

  protected readonly tabs = [
    listTab({
      value: 'subscription',
      label: 'Subscriptions',
      of: this.userSubscriptions,
      none: 'What this member subscribes to appears here.',
      // The time is that of the cancellation, or of the creation if there was none. A paused
      // subscription with status "active" gets the "paused" badge beside its status, and the
      // status then goes without the play icon.
      row: (subscription: SubscriptionRecord) => {
        const { status, created, cancelledDate, subscribable, manualPause } = subscription;
        const price = priceOf(subscription);
        return {
          heading: asTitle(subscribable?.title),
          line: `${this.money(price.amount, price)} each ${price.interval}`,
          badges: [
            timeBadge(cancelledDate ?? created, status === 'active' ? 'dark' : 'medium'),
            [manualPause && 'paused', 'warning', 'pause'],
            [status, 'dark', manualPause || status === 'cancelled' ? undefined : 'play'],
          ],
          link: copyAddress('/staffDetailSubscription', { id: subscription.id, uid: this.member.uid }),
        };
      },
    }),
    listTab({
      value: 'payment',
      label: 'Payments',
      of: this.userSubscriptionCharges,
      none: 'What this member’s card is charged for subscriptions appears here.',
      // `created` counts seconds, as Stripe does, and the badge takes milliseconds: 1800000000
      // becomes 1800000000000. A badge whose condition is false has no text as its first entry.
      row: ({ created, amount, currency, paid, refunded, status }: StripeCharge) => ({
        heading: `Invoice: ${this.money(amount / 100, { currency })}`,
        badges: [
          timeBadge(created * 1000),
          [paid && 'paid', 'success', 'card'],
          [refunded && 'refunded', 'warning', 'refresh'],
          [status === 'failed' && 'failed', 'danger', 'close-circle'],
        ],
      }),
    }),
  ];
}
