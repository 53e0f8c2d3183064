import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { AlertInput } from '@ionic/angular';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { chosenOptions } from '#domain/cart';
import { dayjs } from '#domain/dates';
import type { OrderRecord } from '#domain/orders';
import { fullName } from '#domain/user-records';
import { UserDetailService } from '../../core/user-detail.service';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { StatusFilterComponent } from '../../statuses/status-filter.component';
import { statusFlow } from '../../statuses/status-flow';

const help: Help = {
  paragraphs: [
    'Welcome to the Orders Manager',
    "The Orders Manager page allows you to review and manage user's orders.",
    "Once a user has purchased a product, the user's name, the product purchased, and quantity will be displayed, as well as the order status, how recent the order was, and the payment status beside it.",
    'The filter section allows you to only view pending orders or completed orders by clicking on their respective tabs. If a filter is on, press the :close: icon to view all orders.',
    'Click on the transaction to view more details, manage the shipping, process refunds, or mark the order as completed.',
    'Pressing the :archive: button in the top right corner will give you options to archive past transactions.',
    'If you have any questions, click the button below to watch extensive video lessons on the Orders Manager.',
  ],
  lessons: 'products',
};

/** What this location has sold, the newest first, until it is archived. */
@Component({
  selector: 'orders-manager',
  imports: [EmptyComponent, IonBadge, IonButton, IonIcon, IonList, ListRowComponent, StaffPageComponent, StatusFilterComponent],
  template: `
    <app-staff-page heading="Orders" badge="Manager" backTo="/controls" [help]="help">
      <ion-button
        actions
        fill="clear"
        aria-label="Archive all"
        [disabled]="!flow.steps()?.length || !queue.shown().length"
        (click)="archiveAll()"
      >
        <ion-icon slot="icon-only" name="archive" aria-hidden="true" />
      </ion-button>
      <ng-container ngProjectAs="[top]">
        @if (flow.steps()?.length) {
          <app-status-filter [steps]="flow.steps()!" [(status)]="queue.status" />
        }
      </ng-container>
      @if (queue.shown().length) {
        <ion-list>
          @for (order of queue.shown(); track order.id) {
            @let name = fullName(order);
            <app-list-row
              opens
              class="pictures"
              icon="person"
              [class.capitalize]="name"
              [image]="order.photo"
              [heading]="name || order.email || 'name unknown'"
              [line]="name ? null : order.notes"
              (press)="orderDetail(order)"
            >
              @for (line of order.cart; track $index) {
                <h4>{{ line.product.title }} ({{ line.quantity }})</h4>
                @for (option of chosenOptions(line.product); track $index) {
                  @if (option.active) {
                    <p>- {{ option.name }}</p>
                  }
                }
              }
              <div class="badges">
                @if (order.status) {
                  <ion-badge color="dark">{{ order.status }}</ion-badge>
                }
                <ion-badge color="medium">{{ returnTimeSince(order.time) }}</ion-badge>
                @if (order.paid) {
                  <ion-badge color="success">paid \${{ order.price }}</ion-badge>
                }
                @if (order.refundedAmount > 0) {
                  <ion-badge color="warning">refunded \${{ order.refundedAmount }}</ion-badge>
                }
                @if (!order.paid && order.price > 0) {
                  <ion-badge color="danger">unpaid \${{ order.price }}</ion-badge>
                }
                @if (order.shipped) {
                  <ion-badge color="success">shipped</ion-badge>
                }
              </div>
            </app-list-row>
          }
        </ion-list>
      } @else {
        <app-empty [of]="queue" icon="bag-outline" />
      }
    </app-staff-page>
  `,
  styles: `
    h4 {
      margin: var(--space-4) 0 0;
      font-size: var(--text-14);
      font-weight: 400;
      text-transform: capitalize;
    }
    p {
      text-transform: lowercase;
    }
    .badges {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-4);
      margin: var(--space-8) 0 var(--space-4);
    }
    /* In a long list, full colours would shout */
    ion-badge {
      background: color-mix(in srgb, var(--ion-color-base) 16%, var(--surface));
      color: color-mix(in srgb, var(--ion-color-base) 45%, black);
    }
  `,
})
export class OrdersManager {
  private readonly details = inject(UserDetailService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  protected readonly help = help;
  protected readonly flow = statusFlow('orders');

  protected readonly queue = this.flow.queue<OrderRecord>('time');
  protected readonly chosenOptions = chosenOptions;
  protected readonly fullName = fullName;
  protected returnTimeSince = (time: Date) => dayjs(time).fromNow();

  protected orderDetail(order: OrderRecord) {
    this.details.selectedOrder.set(order);
    return this.router.navigateByUrl('/staffDetailOrder');
  }

  protected async archiveAll() {
    const last = this.flow.steps()?.at(-1)?.name;
    const choices: [label: string, fits: (order: OrderRecord) => boolean][] = [
      [`${last}`, ({ status }) => status === last],
      [`${last} and paid`, ({ status, paid }) => status === last && paid],
      ['paid', ({ paid }) => paid],
      ['all:danger', () => true],
    ];
    const { data, role } = await this.overlays.ask({
      header: 'Archive All',
      inputs: choices.map(([label], value): AlertInput => ({ type: 'checkbox', label, value })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Ok', role: 'archive' },
      ],
    });
    if (role !== 'archive') return;
    const ticked = data!.values as unknown as number[];
    const chosen = this.queue.shown().filter((order) => ticked.some((at) => choices[at]![1](order)));
    if (chosen.length) await this.flow.archiveAll(chosen);
  }
}
