/*
 * Turns the member's subscriptions into rows that lead to the page for managing each one, and
 * shows past invoices once no subscription is left. The rows come from joining the member's
 * subscriptions with the subscribables on offer now, falling back on the copy inside the
 * subscription. The list gets this as one object, a signal with loading and error attached. A
 * separate live query decides whether the invoices appear, and it asks only when the member has
 * nothing running.
 */
import { Component, computed, inject } from '@angular/core';
import { byIndex } from '#domain/collections';
import { type SubscribableRecord, type SubscriptionRecord, priceOf } from '#domain/subscriptions';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';
import { SubscribablesService } from '../subscribables.service';
import { ownSubscriptions } from './own-subscriptions';
import { SubscriptionInvoicesComponent } from './subscription-invoices.component';

/** Of what somebody has twice, each has its own id and price. */
type Held = SubscribableRecord & { price?: string };

/** What somebody has subscribed to. */
@Component({
  selector: 'subscriptions-index',
  imports: [MemberListComponent, MemberPageComponent, SubscriptionInvoicesComponent],
  template: `
    <app-member-page [named]="{ name: 'Subscriptions', icon: 'repeat' }">
      <app-member-list
        capitalize
        none="What you subscribe to appears here."
        from="subscribables"
        [of]="subscribed"
        [shows]="all"
        [row]="row"
      />
      @if (ended()?.length) {
        <app-subscription-invoices />
      }
    </app-member-page>
  `,
})
export class SubscriptionsIndex {
  private readonly money = moneyWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly own = ownSubscriptions();
  private readonly service = inject(SubscribablesService);

  /** Also what staff have deleted since, because it is still paid for. */
  protected readonly subscribed = Object.assign(
    computed(() => {
      // Indexed by id once, so each subscription below finds its subscribable without another
      // search through the list.
      const current = new Map(this.service.subscribables().map((one) => [one.id, one]));
      const held = this.auth.mySubscriptions().map((subscription): Held => {
        const { id, subscribableId, subscribable } = subscription;
        // The copy inside the subscription stands in when the subscribable is gone. Its id is set
        // to subscribableId, so both cases carry the same kind of id.
        const its = current.get(subscribableId) ?? { ...subscribable, id: subscribableId };
        // Held once, a row keeps the subscribable's id. Held twice, that id would be the same on
        // both rows, so each takes the id of its subscription, and its price as a second line to
        // tell them apart.
        return this.own.isTwice(subscribableId) ? { ...its, id, price: this.priceOf(subscription) } : its;
      });
      return held.toSorted(byIndex);
    }),
    { loading: () => this.service.loading() || this.own.loading(), error: this.service.error },
  );
  protected readonly all = () => true;

  /** Each subscription has the invoices of all on its page. Who has left the last one finds them here. */
  protected readonly ended = live(() => {
    // An empty list proves nothing while subscriptions still load, and the path below needs a uid.
    // Until all three hold, null is returned and there is no query. One record is enough, since
    // the template only asks whether there is any.
    const hasLeft = !this.own.loading() && this.auth.uid() && this.auth.noSubscriptions();
    return hasLeft
      ? this.database.collection<SubscriptionRecord>(`users/${this.auth.uid()}/subscriptions`).orderBy('created', 'desc').limit(1)
      : null;
  });

  private priceOf(subscription: SubscriptionRecord): string {
    const price = priceOf(subscription);
    // An amount of 10 with interval "month" gives the written amount followed by "each month".
    return `${this.money(price.amount, price)} each ${price.interval}`;
  }

  /**
   * The price is set only on what is held twice, so other rows have no line. The id in the link is
   * therefore a subscribable's or a subscription's.
   */
  protected readonly row = ({ price, ...its }: Held): MemberRow => ({
    heading: its.title ?? '',
    line: price,
    mark: { icon: 'settings', label: 'Manage' },
    arrow: false,
    link: `/subscriptions/unsubscribe/${its.id}`,
  });
}
