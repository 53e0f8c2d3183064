/*
 * Shows staff one member's subscription and lets them change its plan, pause it or end it. The
 * record comes live from the page's copy, and the rest is derived from it: what is offered now,
 * the price, the plans to change to, and whether the member holds the same thing twice. Beside
 * that, the subscription is fetched from the payment service and asked for again on return.
 * Changing and ending go through the subscribables service, pausing writes to the database
 * directly. The actions assume that the subscription has loaded.
 */
import { Component, computed, inject, resource } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { firstValueFrom } from 'rxjs';
import { addressLine } from '#domain/shipping';
import { type SubscribablePlan, type SubscriptionRecord, plansToChangeTo, priceOf } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import { dateWriter } from '../../core/dates';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { updateCopies } from '../../core/update-copies';
import { copyOfPage } from '../../core/live-copy';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { onReturn } from '../../core/visits';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { FactsComponent } from '../../kit/facts.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SubscribablesService } from '../subscribables.service';

const help: Help = { paragraphs: [], lessons: 'subscribables' };

/**
 * Asked when this is the member's only active subscription to the subscribable, so ending it also
 * takes them out of its groups.
 */
const endsAll =
  'This will permanently unsubscribe the customer, cancel payments & remove from any groups. This cannot be undone. Are you sure?';
const endsOneOfTwo =
  'The customer has this twice. Only this one ends, and they stay in its groups. This cannot be undone. ' +
  'The app has no refund for subscriptions: if a payment was one too many, give it back in your Stripe dashboard, under "Payments".';

/** One member's subscription, for staff: its plan, whether it rests, and its end. */
@Component({
  selector: 'subscription-detail',
  imports: [
    EmptyComponent,
    FactsComponent,
    IonBadge,
    IonButton,
    IonFooter,
    IonIcon,
    IonList,
    IonToolbar,
    ListRowComponent,
    StaffPageComponent,
  ],
  templateUrl: './subscription-detail.page.html',
  styles: `
    .card h2 {
      margin: var(--space-8) 0 var(--space-4);
    }
    .card p {
      margin: 0 0 var(--space-12);
    }
  `,
})
export class SubscriptionDetail {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  protected readonly nameOf = nameOf;
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly service = inject(SubscribablesService);
  protected readonly router = inject(Router);
  protected readonly help = help;
  protected readonly addressLine = addressLine;

  protected readonly subscription = copyOfPage('subscriptions');
  /**
   * Follows the active subscriptions of the member on the page. Until the uid is known there is no
   * query, and the empty list stands in.
   */
  private readonly held = live(() => {
    const uid = this.subscription()?.uid;
    return uid ? this.database.collection<SubscriptionRecord>(`users/${uid}/subscriptions`).where('status', '==', 'active') : null;
  }, []);
  /**
   * The subscription on the page counts itself when it is active, so one match is normal and two
   * mean it is held twice. While the list is still empty the answer is false.
   */
  private readonly isHeldTwice = computed(
    () => this.held().filter(({ subscribableId }) => subscribableId === this.subscription()?.subscribableId).length > 1,
  );
  /** As it is offered by now, or was when somebody subscribed to what has been deleted since. */
  protected readonly subscribable = computed(() => {
    const held = this.subscription();
    // Waiting for the service matters: before its list is there, the search would find nothing and
    // the old copy would show as if the subscribable were deleted.
    if (!held || this.service.loading()) return null;
    return this.service.subscribables().find(({ id }) => id === held.subscribableId) ?? held.subscribable;
  });
  /**
   * Computed only when read, so the template must not read it before the subscription is there.
   */
  protected readonly price = computed(() => priceOf(this.subscription()!));
  protected readonly plans = computed(() => plansToChangeTo(this.subscribable(), this.subscription()));
  /**
   * The loader doesn't run while the id is undefined. It runs once the id is known, and again when
   * that changes or reload() is called.
   */
  private readonly checked = resource({
    params: () => this.subscription()?.subscriptionId,
    loader: ({ params: id }) => firstValueFrom(this.payments.fetchSubscription(id)),
  });

  constructor() {
    // The record follows the database by itself, but this answer was fetched once, so it is asked
    // for again when staff come back to the page.
    onReturn(() => this.checked.reload());
  }

  /**
   * Asks hasValue() first, because reading the value of a resource that failed throws. Loading and
   * failure both come out as null.
   */
  protected readonly stripeSubscriptionCheck = computed(() => (this.checked.hasValue() ? this.checked.value() : null));

  protected changePlan(plan: SubscribablePlan) {
    return this.service.changePlan(this.subscription()!, plan, {
      header: 'Change?',
      message: 'Press change to proceed.',
      done: 'Subscription has been changed to a new plan. The next invoice will reflect this new plan along with any prorations entitled.',
    });
  }

  protected togglePause() {
    const subscription = this.subscription()!;
    // A subscription that was never paused may lack the flag; that counts as false, so the first
    // press pauses it.
    return this.feedback.saved(updateCopies(this.database, 'subscriptions', subscription, { manualPause: !subscription.manualPause }));
  }

  protected async unsubscribe() {
    // Read once, before the question. The dialog can stay open for a while, and what ends must be
    // the subscription the text was written for.
    const subscription = this.subscription()!;
    // The message is awaited before the dialog opens. Its wording depends on whether the member
    // holds this twice, since then only one ends and the groups stay.
    const { data, role } = await this.overlays.ask({
      header: 'Unsubscribe',
      cssClass: 'keeps-line-breaks',
      message: await this.service.whatEnds(subscription, this.isHeldTwice() ? endsOneOfTwo : endsAll),
      inputs: [{ name: 'why', type: 'text', placeholder: 'customer can see ...' }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Unsubscribe', role: 'unsubscribe' },
      ],
    });
    // Only the button itself goes on. Cancelling, or closing the dialog any other way, changes
    // nothing.
    if (role !== 'unsubscribe') return;
    // An empty reason is replaced as well as a missing one, so some text is passed on in either
    // case.
    await this.service.unsubscribe(subscription, subscription.uid, data?.values['why'] || 'did not provide', true);
  }
}
