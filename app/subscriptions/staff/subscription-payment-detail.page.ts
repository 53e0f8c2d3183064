/*
 * Shows staff one subscription payment with its member, amounts and plan, and lets them delete or
 * archive it. The plan is derived from the payment, and the template reads both, with an empty
 * state while there is no record. Deleting and archiving each hand their pending work to the same
 * leaving helper, together with the address of the list. Both take a loaded payment for granted,
 * which the condition around the footer ensures.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { planPaid } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { dateWriter } from '../../core/dates';
import { pageLeaver } from '../../core/leave-page';
import { copyOfPage } from '../../core/live-copy';
import { moneyWriter } from '../../core/money';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { FactsComponent } from '../../kit/facts.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { statusFlow } from '../../statuses/status-flow';

const help: Help = { paragraphs: [], lessons: 'subscribables' };
/**
 * Serves as the back link in the heading and as the place to go after deleting or archiving, so
 * these stay the same.
 */
const list = '/subscriptions/subscription-payment-manager';

/** One payment of a subscription, as the card service told of it. */
@Component({
  selector: 'subscription-payment-detail',
  imports: [EmptyComponent, FactsComponent, IonButton, IonFooter, IonIcon, IonToolbar, StaffPageComponent],
  template: `
    <app-staff-page heading="Subscription payment" badge="Manager" [backTo]="list" [help]="help">
      @if (payment()?.subscription?.uid; as uid) {
        <ion-button actions fill="clear" aria-label="Member" (click)="router.navigateByUrl('/controls/users/' + uid)">
          <ion-icon slot="icon-only" name="person" aria-hidden="true" />
        </ion-button>
      }
      @if (payment(); as its) {
        <h2 class="section">Payment</h2>
        <app-facts
          [of]="[
            ['Name:', nameOf(its.subscription)],
            ['Status:', asTitle(its.status)],
            ['Paid:', money(its.invoice.data.object.amount_paid / 100, its.invoice.data.object)],
            ['Refunded:', !!its.refundedAmount && money(its.refundedAmount, its.invoice.data.object)],
            ['Due:', money(its.invoice.data.object.amount_due / 100, its.invoice.data.object)],
            ['Date:', date(its.date)],
            ['Email:', its.subscription.email],
            ['Id:', its.id],
          ]"
        />
        <h2 class="section">Subscribable</h2>
        <app-facts
          [of]="[
            ['Subscribable:', its.subscribable?.title],
            ['Plan:', plan()?.name],
            ['Price:', plan() && money(plan()!.amount, its.invoice.data.object) + ' / ' + plan()!.interval],
          ]"
        />
      } @else {
        <app-empty icon="card-outline" [of]="payment" />
      }
      @if (payment() && !payment()!.archived) {
        <ion-footer>
          <ion-toolbar>
            <div class="foot shared">
              <ion-button fill="outline" color="danger" (click)="delete()">
                <ion-icon slot="start" name="trash" aria-hidden="true" />
                Delete
              </ion-button>
              <ion-button fill="outline" (click)="archiveOrder()">
                <ion-icon slot="start" name="file-tray" aria-hidden="true" />
                Archive
              </ion-button>
            </div>
          </ion-toolbar>
        </ion-footer>
      }
    </app-staff-page>
  `,
})
export class SubscriptionPaymentDetail {
  /**
   * The template divides the invoice's amounts by 100 before handing them over, so 1250 goes in as
   * 12.5, while refundedAmount and the plan's amount go in as stored. Find out which kind a new
   * amount is before adding it.
   */
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  /**
   * A template reaches imported functions and constants through the class, hence the fields that
   * repeat an import's name.
   */
  protected readonly nameOf = nameOf;
  protected readonly asTitle = asTitle;
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly flow = statusFlow('subscriptionPayments');
  private readonly leaveAfter = pageLeaver();
  protected readonly router = inject(Router);
  protected readonly help = help;
  protected readonly list = list;

  /**
   * While this is empty the template shows the empty state and leaves out the footer and the
   * button to the member.
   */
  protected readonly payment = copyOfPage('subscriptionPayments');

  /**
   * planPaid is given a payment or isn't called. Null stands in until then, and the template
   * checks for it before it reads a name or an amount.
   */
  protected readonly plan = computed(() => (this.payment() ? planPaid(this.payment()!) : null));

  protected async delete() {
    // The path is fixed before anything is awaited, so the write doesn't depend on payment() still
    // holding the record by then.
    const path = `subscriptionPayments/${this.payment()!.id}`;
    const question = 'It leaves your records and reports. Nothing is refunded.';
    // The deletion goes in as a function, so building the arguments deletes nothing; it runs when
    // deleted() calls it.
    await this.leaveAfter(
      this.feedback.deleted(question, () => this.database.doc(path).delete()),
      list,
    );
  }

  protected async archiveOrder() {
    // Archiving starts at once, with no question asked here. The footer hides for an archived
    // payment, so this isn't offered twice.
    await this.leaveAfter(this.flow.archive(this.payment()!), list);
  }
}
