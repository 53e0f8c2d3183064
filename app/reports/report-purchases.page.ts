/*
 * Groups the archived orders of a period by payment method, together with their revenue, and lets
 * staff open or download them. Orders found by the report pass through `taken`, which works out
 * revenue and country, into the table that the payment methods component draws. The frame's tabs
 * and that component share `displayOrders`, so a change of tab changes the drawing without another
 * search.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import type { OrderRecord } from '#domain/orders';
import { owes } from '#domain/refunds';
import { paymentMethodTable, revenueOfOrder } from '#domain/revenue';
import { taxRateOf } from '#domain/tax';
import { nameOf } from '#domain/user-records';
import { copyAddress } from '../core/live-copy';
import { LocationService } from '../core/location.service';
import { moneyWriter } from '../core/money';
import { PaymentService } from '../core/payment.service';
import { ListRowComponent } from '../kit/list-row.component';
import { OrderService } from '../orders/order.service';
import { PaymentMethodsComponent, revenueViews } from './payment-methods.component';
import { ReportPageComponent } from './report-page.component';
import { report } from './report';

/** What the archived orders of a period have brought in. */
@Component({
  selector: 'app-report-purchases',
  imports: [ListRowComponent, PaymentMethodsComponent, ReportPageComponent],
  template: `
    <app-report-page
      heading="Orders"
      backTo="/controls/users"
      about="What orders bring in, once you have archived them, by the date on which they were made."
      [report]="report"
      [views]="views"
      [(view)]="displayOrders"
      (export)="toDataExporter()"
    >
      <app-payment-methods what="orders" [table]="paymentMethodTable()" [view]="displayOrders()">
        <ng-template let-order>
          <app-list-row
            opens
            [heading]="nameOf(order)"
            [line]="
              (owes(order) ? 'not paid: ' : '') +
              money(order.price, order) +
              (order.refundedAmount ? ' (' + money(-order.refundedAmount, order) + ')' : '')
            "
            (press)="open(order)"
          />
        </ng-template>
      </app-payment-methods>
    </app-report-page>
  `,
})
export class ReportPurchasesPage {
  private readonly locations = inject(LocationService);
  protected readonly money = moneyWriter();
  protected readonly nameOf = nameOf;
  protected readonly owes = owes;
  private readonly payments = inject(PaymentService);
  private readonly router = inject(Router);
  private readonly settings = inject(OrderService).checkoutSettings;

  protected readonly views = revenueViews;
  protected readonly displayOrders = signal<string | undefined>('list');
  /**
   * `open` adds a count of the orders of the same period that are still in 'orders'. They only
   * feed the frame's notice and aren't among the found ones. The count is read with a limit of
   * 500: 499 shows as '499', 500 as '500 or more', and 0 hides the notice.
   */
  protected readonly report = report({ orders: { collection: 'ordersArchive', open: 'orders', date: 'time', follow: true } });
  protected readonly orders = computed(() => this.report.found<OrderRecord>('orders'));
  /**
   * Projected content is created even while the frame doesn't show it, so without the check for
   * `loading` the table would be worked out again with every batch: three times for 1,200 orders
   * that come as 500, 500 and 200. `taken` is declared further down, which works because a
   * computed first runs when it is read, after the fields are set.
   */
  protected readonly paymentMethodTable = computed(() =>
    this.report.loading() ? [] : paymentMethodTable(this.orders(), this.settings()?.instorePaymentMethods ?? [], this.taken),
  );

  /**
   * Shared by the table and the download, so that both state the same revenue for an order. An
   * order whose location isn't found still counts, with a null country.
   */
  private readonly taken = (order: OrderRecord) => {
    const location = this.locations.returnLocationObjectFromId(this.locations.standing(order.location));
    const revenue = revenueOfOrder(order, taxRateOf(order, location), !this.payments.testMode());
    return { ...revenue, country: location?.address.country ?? null };
  };

  /** From the archive, a walk-in's order is reached from here alone. */
  protected open(order: OrderRecord) {
    return this.router.navigateByUrl(copyAddress('/staffDetailOrder', order));
  }

  protected toDataExporter() {
    // `revenue` comes after the spread, so the value worked out here replaces one that the order
    // itself may carry.
    const orders = this.orders().map((order) => ({ ...order, revenue: this.taken(order) }));
    return this.report.export(orders, 'orders', 'orders');
  }
}
