/*
 * Shows a member's orders and cart as two tabs of one list component. Both queries are live
 * whichever tab is chosen, since neither looks at `segment`. Orders come newest first and up to a
 * limit that the tab can change, while the cart is read whole. Each order row sums up its items,
 * price and state and links to the order's page.
 */
import { Component, inject, signal } from '@angular/core';
import type { CartLineRecord, OrderRecord } from '#domain/orders';
import { asTitle } from '#domain/users';
import { copyAddress } from '../../core/live-copy';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { DATABASE } from '../../platform/hosts';
import { memberOfPage } from '../member-of-page';
import { timeBadge } from '../../kit/relative-time';
import { UserTabComponent, listTab } from '../user-tab.component';

/** What a member has bought, the latest first, and what lies in their cart. */
@Component({
  selector: 'user-orders',
  imports: [UserTabComponent],
  template: `<app-user-tab heading="Orders" sells="store" [member]="member" [tabs]="tabs" [(tab)]="segment" [(limit)]="limit" />`,
})
export class UserOrdersPage {
  protected readonly money = moneyWriter();
  private readonly database = inject(DATABASE);
  protected readonly member = memberOfPage();
  protected readonly segment = signal<string | undefined>('order');

  /**
   * Bound both ways with the tab. The query below reads it, so a higher value fetches more orders.
   */
  protected readonly limit = signal<number | undefined>(50);
  private readonly userPurchases = live(() =>
    this.database.collection<OrderRecord>(`users/${this.member.uid}/orders`).orderBy('time', 'desc').limit(this.limit()!),
  );
  private readonly userCart = live(() => this.database.collection<CartLineRecord>(`users/${this.member.uid}/cart`));

  protected readonly tabs = [
    listTab({
      value: 'order',
      label: 'Orders',
      of: this.userPurchases,
      none: 'What this member buys appears here.',
      // The first entry of a badge is its text, or false where it doesn't apply. An order at 0 is
      // “free” and neither paid nor unpaid; one at 20 is “paid” or “unpaid” according to `paid`.
      // Refunded and shipped are independent of these and can stand beside them.
      row: (order: OrderRecord) => ({
        heading: `${returnOrderItemsSummary(order).join(', ')} - ${this.money(order.price, order)}`,
        badges: [
          timeBadge(order.time),
          [order.price === 0 && 'free', 'medium', 'water'],
          [!order.paid && order.price > 0 && 'unpaid', 'danger', 'close-circle'],
          [order.paid && order.price > 0 && 'paid', 'success', 'card'],
          [!!order.refundedAmount && `refunded ${this.money(order.refundedAmount, order)}`, 'warning', 'refresh'],
          [order.shipped && 'shipped', 'success', 'cube'],
          [order.status, 'dark'],
        ],
        link: copyAddress('/staffDetailOrder', { id: order.id, uid: this.member.uid }),
      }),
    }),
    listTab({
      value: 'cart',
      label: 'Cart',
      of: this.userCart,
      none: 'What this member has put into the cart appears here.',
      row: ({ product }: CartLineRecord) => ({ heading: asTitle(product.title) }),
    }),
  ];
}

/**
 * One title for each line of the cart, in the order stored. Two lines become “Mug, Shirt” in the
 * heading, and a product that is on two lines is named twice.
 */
const returnOrderItemsSummary = ({ cart }: OrderRecord) => cart.map(({ product }) => asTitle(product.title));
