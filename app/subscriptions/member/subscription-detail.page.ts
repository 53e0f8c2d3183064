/*
 * Runs the page of one subscription that somebody has: it gives the template the price, the other
 * plans and whether it is paused, and carries out a change of plan or the end of it. The
 * subscription and its subscribable come from oneSubscribable(), which finds them by either id and
 * falls back to the copy within the subscription when the subscribable is no longer listed.
 * Changing and ending both go through the subscriptions service, and ending is wrapped so that the
 * page holds still until it is done.
 */
import { Component, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { addressLine } from '#domain/shipping';
import { type SubscribablePlan, plansToChangeTo, priceOf } from '#domain/subscriptions';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ListRowComponent } from '../../kit/list-row.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { SummaryComponent } from '../../kit/page/summary.component';
import { NoneComponent } from '../../kit/page/none.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SubscribablesService } from '../subscribables.service';
import { oneSubscribable } from './own-subscriptions';
import { PayingCardComponent } from './paying-card.component';
import { SubscriptionInvoicesComponent } from './subscription-invoices.component';

/** One of somebody's own subscriptions: its plan, what has been paid, and the way out. */
@Component({
  selector: 'subscription-detail',
  imports: [
    IonButton,
    IonFooter,
    IonIcon,
    ListRowComponent,
    MemberPageComponent,
    NavbarComponent,
    SummaryComponent,
    NoneComponent,
    PayingCardComponent,
    SubscriptionInvoicesComponent,
  ],
  templateUrl: './subscription-detail.page.html',
  styles: `
    ion-item ion-button,
    app-list-row ion-button {
      --padding-start: var(--space-12);
      --padding-end: var(--space-12);
    }
  `,
})
export class SubscriptionDetail {
  protected readonly money = moneyWriter();
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly service = inject(SubscribablesService);

  protected readonly one = oneSubscribable(pagePath().get('id')!);
  protected readonly subscribable = this.one.subscribable;
  protected readonly subscription = this.one.subscription;
  protected readonly location = computed(() => this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid())?.name);
  protected readonly addressLine = addressLine;
  /**
   * Paused by hand for this one, or by the setting that pauses all of them; either is enough.
   */
  protected readonly isPaused = computed(() => this.subscription()?.manualPause || this.service.settings()?.allPaused);

  /**
   * Needs a subscription to be there. Being computed, it isn't worked out until something reads
   * it, so the template must read it only then.
   */
  protected readonly price = computed(() => priceOf(this.subscription()!));
  protected readonly plans = computed(() => plansToChangeTo(this.subscribable(), this.subscription()));

  /**
   * Without a subscription the right side is undefined, so not even a plan id of null counts as
   * selected.
   */
  protected readonly isSelectedPlan = (planId: string | null) => planId === this.subscription()?.planId;

  /**
   * The service gets the texts for asking and for the outcome, and the subscription must be there
   * when this is called.
   */
  protected changePlan(plan: SubscribablePlan): Promise<void> {
    return this.service.changePlan(this.subscription()!, plan, {
      header: 'Change subscription',
      message: 'Are you sure you want to change this subscription?',
      done: 'Your subscription has been changed to a new plan. Your next invoice will reflect this new plan along with any prorations you are entitled to.',
    });
  }

  /**
   * What would end is asked of the service before the dialog opens, as its answer is part of the
   * message.
   */
  protected async unsubscribe(): Promise<void> {
    const { data, role } = await this.overlays.ask({
      header: 'Unsubscribe?',
      cssClass: 'keeps-line-breaks',
      message: await this.service.whatEnds(
        this.subscription()!,
        'We’re sad to see you go. Please let us know why you have decided to cancel your subscription.',
      ),
      inputs: [{ name: 'why', type: 'text', placeholder: 'mind telling us why? ...' }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Unsubscribe', role: 'unsubscribe' },
      ],
    });
    // Going on takes the one button with this role. Cancelling or closing the dialog in any other
    // way ends nothing.
    if (role !== 'unsubscribe') return;
    // Read after the dialog, not before, because the subscription may have ended while it was
    // open.
    const subscription = this.subscription();
    if (!subscription) return this.feedback.presentAlert('Error', '', 'Could not find the subscription. Please contact staff.');
    // An answer left empty counts as none, so the reason passed on is never blank: "" becomes "did
    // not provide".
    const reason = data?.values['why'] || 'did not provide';
    // The subscription vanishes from the person's own as it ends. leave() keeps the last value
    // until the service is done, so the page doesn't lose what it shows halfway.
    await this.one.leave(() => this.service.unsubscribe(subscription, this.auth.uid()!, reason, false));
  }
}
