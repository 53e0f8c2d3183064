/*
 * Lists subscription payments for staff, filtered by status, and archives them one and all or just
 * those that have reached the last step. The status flow supplies both the steps and the queue,
 * and this page adds failed as one more status to each. The template draws from the queue, while
 * the hooks of the card service decide whether archiving or setting up payments is offered.
 * Pressing a row opens that payment's own page.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { stripeHooksPath } from '#domain/integrations';
import type { SubscriptionPaymentRecord } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { copyAddress } from '../../core/live-copy';
import { dateWriter } from '../../core/dates';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ShowMoreComponent } from '../../kit/show-more.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { StatusFilterComponent } from '../../statuses/status-filter.component';
import { statusFlow } from '../../statuses/status-flow';

const help: Help = { paragraphs: [], lessons: 'subscribables' };
/**
 * Shaped like a step of the flow, so it can stand among the steps in the filter. The template also
 * compares a payment's status with its name to colour the line.
 */
const failed = { name: 'failed' };

/** What subscriptions have paid at this location, or failed to, the newest first, until it is archived. */
@Component({
  selector: 'app-subscription-payment-manager',
  imports: [EmptyComponent, IonButton, IonIcon, IonList, ListRowComponent, ShowMoreComponent, StaffPageComponent, StatusFilterComponent],
  template: `
    <app-staff-page heading="Subscription payments" badge="Manager" [place]="queue.place()" backTo="/subscriptions/manager" [help]="help">
      @if (activeHooks().length) {
        <ion-button actions fill="clear" aria-label="Archive all" [disabled]="!queue.shown().length" (click)="archiveAll()">
          <ion-icon slot="icon-only" name="archive-outline" aria-hidden="true" />
        </ion-button>
      }
      <ng-container ngProjectAs="[top]">
        @if (status(); as steps) {
          <app-status-filter [steps]="steps" [(status)]="queue.status" />
        }
      </ng-container>
      @if (queue.shown().length) {
        <ion-list>
          @for (payment of queue.shown(); track payment.id) {
            @let invoice = payment.invoice.data.object;
            <app-list-row
              opens
              class="pictures"
              icon="person"
              [image]="payment.subscription.photo"
              [heading]="nameOf(payment.subscription) + (payment.subscribable?.title ? ' - ' + payment.subscribable!.title : '')"
              [line]="'Paid: ' + money(invoice.amount_paid / 100, invoice) + ' (due: ' + money(invoice.amount_due / 100, invoice) + ')'"
              (press)="detailSubscriptionPayment(payment)"
            >
              <p [class.failed]="payment.status === failed.name">{{ asTitle(payment.status) }} - {{ date(payment.date) }}</p>
            </app-list-row>
          }
        </ion-list>
        <app-show-more [of]="queue" />
      } @else {
        <app-empty
          icon="card-outline"
          line="What members pay for their subscriptions appears here until it is archived."
          [of]="queue"
          [button]="activeHooks.loading() || activeHooks().length ? undefined : 'Set up payments'"
          (press)="noneClickHandler()"
        />
      }
    </app-staff-page>
  `,
  styles: `
    .failed {
      color: var(--ion-color-danger);
    }
  `,
})
export class SubscriptionPaymentManagerPage {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  protected readonly nameOf = nameOf;
  protected readonly asTitle = asTitle;
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly flow = statusFlow('subscriptionPayments');
  protected readonly help = help;
  protected readonly failed = failed;

  /** Without these the card service tells of no payments. */
  protected readonly activeHooks = live(() => this.database.collection(stripeHooksPath), []);
  /**
   * Stays empty until the steps are there, and the filter is left out for so long. With steps A
   * and B the filter offers A, B and failed. The spread makes a new array, so the flow's own steps
   * don't gain the extra one.
   */
  protected readonly status = computed(() => this.flow.steps() && [...this.flow.steps()!, failed]);
  /**
   * Failed has to be named here as well as in the filter's steps, since the queue is built from
   * the flow and not from status above.
   */
  protected readonly queue = this.flow.queue<SubscriptionPaymentRecord>('date', [failed]);

  protected detailSubscriptionPayment(payment: SubscriptionPaymentRecord) {
    // The address is made from the payment as well as the path, so the row's record has to be
    // handed over and not just its id.
    return this.router.navigateByUrl(copyAddress('/staffDetailSubscriptionPayment', payment));
  }

  protected noneClickHandler() {
    // Reached from the empty state's button, which has a label once the hooks have loaded and
    // there are none. While they load it has no label, so a location with payments set up isn't
    // asked to do it again.
    return this.router.navigateByUrl('/setupStripe');
  }

  /**
   * Asks which payments are meant, looks them up afresh, and hands those that fit to the flow.
   */
  protected async archiveAll() {
    const { role } = await this.overlays.ask({
      header: 'Archive all',
      message: 'Would you like to archive all payments?',
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'All', role: 'all' },
        { text: 'Final status', role: 'final' },
      ],
    });
    // Cancelling, or closing the question in some other way, gives neither of these roles and
    // changes nothing.
    if (role !== 'all' && role !== 'final') return;
    // Taken from the flow's steps and not from status, where failed comes last. With steps A and B
    // this is B, so the final choice leaves failed payments alone.
    const last = this.flow.steps()?.at(-1);
    const listed = await this.flow.found(this.queue.all);
    // For the final choice a missing last step matches nothing, so steps that haven't arrived
    // can't lead to everything being archived.
    const chosen = listed.filter(({ status }) => role === 'all' || (last && status === last.name));
    // An empty choice ends quietly, without a call to the flow.
    if (chosen.length) await this.flow.archiveAll(chosen);
  }
}
