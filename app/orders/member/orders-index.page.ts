/*
 * Lists the signed-in person's orders, the latest first, and keeps the list live. The list
 * component can change `limit` through its two-way binding; the query reads that signal, so it
 * runs again with the new number. Each record then goes through `row`, which gives the list its
 * texts and the link to the order's page.
 */
import { Component, inject, signal } from '@angular/core';
import { type OrderRecord, orderTitle } from '#domain/orders';
import { outcomeOf } from '#domain/refunds';
import { asTitle } from '#domain/users';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** What somebody has ordered, the latest first, and how far it is. */
@Component({
  selector: 'orders-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Orders', icon: 'person' }">
      <app-member-list none="Your orders appear here." from="products" [of]="orders" [row]="row" [(limit)]="limit">
        <ng-template let-order
          ><p>Ordered: {{ date(order.time) }}</p></ng-template
        >
      </app-member-list>
    </app-member-page>
  `,
})
export class OrdersIndex {
  protected readonly date = dateWriter();
  private readonly money = moneyWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);

  protected readonly limit = signal(10);
  protected readonly orders = live(() => {
    const uid = this.auth.uid();
    // Null while nobody is signed in, so no query is made with an empty id in its path.
    return uid
      ? this.database.collection<OrderRecord>(`users/${uid}/orders`).where('uid', '==', uid).orderBy('time', 'desc').limit(this.limit())
      : null;
  });

  /**
   * An outcome such as a refund goes before the order's status. A price of 0 leaves the note out.
   */
  protected readonly row = (order: OrderRecord): MemberRow => ({
    heading: asTitle(orderTitle(order)),
    line: outcomeOf(order) ?? (order.status && `Order: ${asTitle(order.status)}`),
    note: order.price ? this.money(order.price, order) : null,
    link: `/order-detail?id=${order.id}`,
  });
}
