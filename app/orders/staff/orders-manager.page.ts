/*
 * Lists the orders of one location as a live queue that staff can filter by status, open one by
 * one or archive in bulk. The status flow supplies both the steps and the queue; the filter writes
 * its choice into the queue's status, and the rows, the empty text and the archive button follow
 * from what the queue then shows. A second query looks for orders still at the first step, to
 * point staff to other locations where work is waiting. Pressing a row leads to the page of that
 * order.
 */
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { chosenOptions } from '#domain/cart';
import type { OrderRecord } from '#domain/orders';
import { firstStatus } from '#domain/status-steps';
import { fullName, nameOf } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { copyAddress } from '../../core/live-copy';
import { moneyWriter } from '../../core/money';
import { BadgesComponent } from '../../kit/badges.component';
import { ColumnNamesComponent } from '../../kit/column-names.component';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { timeBadge } from '../../kit/relative-time';
import { ShowMoreComponent } from '../../kit/show-more.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { WaitingElsewhereComponent } from '../../kit/waiting-elsewhere.component';
import { waitingElsewhere } from '../../kit/waiting-elsewhere';
import { DATABASE } from '../../platform/hosts';
import { StatusFilterComponent } from '../../statuses/status-filter.component';
import { statusFlow } from '../../statuses/status-flow';

/**
 * Names between colons stand for icons: archive-outline is the very name the archive button uses,
 * so change both together.
 */
const help: Help = {
  paragraphs: [
    'Welcome to the orders manager',
    "The orders manager page allows you to review and manage user's orders.",
    "Once a user has purchased a product, the user's name, the product purchased, and quantity will be displayed, as well as the order status, how recent the order was, and the payment status beside it.",
    'The filter section allows you to only view pending orders or completed orders by clicking on their respective tabs. If a filter is on, press the :close: icon to view all orders.',
    'Click on the transaction to view more details, manage the shipping, process refunds, or mark the order as completed.',
    'Pressing the :archive-outline: button in the top right corner will give you options to archive past transactions.',
    'If you have any questions, click the button below to watch extensive video lessons on the orders manager.',
  ],
  lessons: 'products',
};

/** What this location has sold, the newest first, until it is archived. */
@Component({
  selector: 'orders-manager',
  imports: [
    BadgesComponent,
    ColumnNamesComponent,
    EmptyComponent,
    IonButton,
    IonIcon,
    IonList,
    ListRowComponent,
    ShowMoreComponent,
    StaffPageComponent,
    StatusFilterComponent,
    WaitingElsewhereComponent,
  ],
  template: `
    <app-staff-page class="grid columns" heading="Orders" badge="Manager" [place]="queue.place()" backTo="/controls" [help]="help">
      <ion-button
        actions
        fill="clear"
        aria-label="Archive all"
        [disabled]="!flow.steps()?.length || !queue.shown().length"
        (click)="archiveAll()"
      >
        <ion-icon slot="icon-only" name="archive-outline" aria-hidden="true" />
      </ion-button>
      <ng-container ngProjectAs="[top]">
        @if (flow.steps()?.length) {
          <app-status-filter [steps]="flow.steps()!" [(status)]="queue.status" />
        }
      </ng-container>
      @if (queue.shown().length) {
        <app-column-names [of]="['Name', 'Items', 'Status', 'Ordered', 'Payment']" />
        <ion-list>
          @for (order of queue.shown(); track order.id) {
            <app-list-row
              opens
              class="pictures"
              icon="person"
              [image]="order.photo"
              [heading]="nameOf(order)"
              [line]="fullName(order) ? null : order.notes"
              (press)="orderDetail(order)"
            >
              @for (line of order.cart; track $index) {
                <h4>{{ asTitle(line.product.title) }} ({{ line.quantity }})</h4>
                @for (option of chosenOptions(line.product); track $index) {
                  @if (option.active) {
                    <p>- {{ option.name }}</p>
                  }
                }
              }
              <app-badges
                [of]="[
                  [order.status, 'dark'],
                  timeBadge(order.time, 'medium'),
                  [order.paid && 'paid ' + money(order.price, order), 'success'],
                  [order.refundedAmount > 0 && 'refunded ' + money(order.refundedAmount, order), 'warning'],
                  [!order.paid && order.price > 0 && 'unpaid ' + money(order.price, order), 'danger'],
                  [order.shipped && 'shipped', 'success'],
                ]"
              />
            </app-list-row>
          }
        </ion-list>
        <app-show-more [of]="queue" />
      } @else {
        <app-empty
          [of]="queue"
          icon="bag-outline"
          [heading]="elsewhere().length ? 'None here' : 'None'"
          line="What members buy appears here until it is archived."
        />
      }
      <app-waiting-elsewhere [of]="elsewhere()" />
    </app-staff-page>
  `,
  styles: `
    h4 {
      margin: var(--space-4) 0 0;
      font-size: var(--text-14);
      font-weight: 400;
    }
  `,
})
export class OrdersManager {
  /**
   * Takes the order along with the amount, for the price and the refund alike. Badges whose
   * condition fails come out as false: an unpaid order with price 0 gets neither 'paid' nor
   * 'unpaid', while a paid one with a partial refund shows both 'paid' and 'refunded'.
   */
  protected readonly money = moneyWriter();
  protected readonly asTitle = asTitle;
  protected readonly nameOf = nameOf;
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  protected readonly help = help;
  protected readonly flow = statusFlow('orders');

  /**
   * The field name 'time' is what the queue is built on, the same field the 'Ordered' badge is
   * made from.
   */
  protected readonly queue = this.flow.queue<OrderRecord>('time');
  /** Nobody has begun with those at the first step. */
  protected readonly elsewhere = waitingElsewhere(
    this.queue.location,
    () => {
      // Steps may not be there yet. The falsy value is then returned in place of a query, because
      // the first status can't be known without them.
      const steps = this.flow.steps();
      // Matches orders whose status equals the first step exactly, across locations, and asks for
      // them without cart and invoice, so code using these records must not count on either. The
      // comparison after it tells which records belong to a given location id.
      return steps && this.database.collection<OrderRecord>('orders').where('status', '==', firstStatus(steps)).without('cart', 'invoice');
    },
    ({ location }, id) => location === id,
  );
  /**
   * Yields the options of a cart line's product; the template then prints those that are active.
   */
  protected readonly chosenOptions = chosenOptions;
  /**
   * Decides the second line of a row: the order's notes appear there when no full name is found,
   * and otherwise the line is left empty.
   */
  protected readonly fullName = fullName;
  protected readonly timeBadge = timeBadge;

  protected orderDetail(order: OrderRecord) {
    // The address is built from the whole order rather than from its id alone, so pass the record
    // as the queue gave it.
    return this.router.navigateByUrl(copyAddress('/staffDetailOrder', order));
  }

  protected archiveAll() {
    // The last step counts as the finished one, whatever the business calls it. With no steps this
    // would be undefined and the label would spell that word out, which is why the button stays
    // disabled until there is at least one step.
    const last = this.flow.steps()?.at(-1)?.name;
    // Each choice pairs a label with a test, and the tests overlap. If the last step is
    // 'completed', a paid order there fits all four, an unpaid one there fits the first and the
    // last, and a paid one at an earlier step fits 'paid' and 'all'. The tests are applied to
    // queue.all, not to the shown rows.
    return this.flow.archiveTicked(this.queue.all, [
      [`${last}`, ({ status }) => status === last],
      [`${last} and paid`, ({ status, paid }) => status === last && paid],
      ['paid', ({ paid }) => paid],
      ['all', () => true],
    ]);
  }
}
