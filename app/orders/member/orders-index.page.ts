import { TitleCasePipe } from '@angular/common';
import { Component, inject } from '@angular/core';
import type { OrderRecord } from '#domain/orders';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { live } from '../../core/live';
import { UserDetailService } from '../../core/user-detail.service';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

const titleCase = new TitleCasePipe();

/** What somebody has ordered lately, and how far it is. */
@Component({
  selector: 'orders-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Orders', icon: 'person' }">
      <app-member-list none="What you order stands here." [of]="orders" [row]="row" />
    </app-member-page>
  `,
})
export class OrdersIndex {
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly details = inject(UserDetailService);

  protected readonly orders = live(() => {
    const uid = this.auth.uid();
    return uid
      ? this.database.collection<OrderRecord>(`users/${uid}/orders`).where('uid', '==', uid).orderBy('time', 'desc').limit(10)
      : null;
  });

  protected readonly row = (order: OrderRecord): MemberRow => ({
    heading: `Order: ${titleCase.transform(order.status) ?? ''}`,
    line: `Sent: ${this.date(order.time)}`,
    press: () => this.details.selectedOrder.set(order),
    link: '/order-detail',
  });
}
