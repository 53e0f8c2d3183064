import { Component, computed, inject, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { firstValueFrom } from 'rxjs';
import type { StripeCharge } from '#domain/payments';
import { addressLine } from '#domain/shipping';
import type { SubscribablePlan } from '#domain/subscriptions';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { onReturn } from '../../core/visits';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { SummaryComponent } from '../../kit/page/summary.component';
import { NoneComponent } from '../../kit/page/none.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SubscribablesService } from '../subscribables.service';
import { oneSubscribable } from './own-subscriptions';

/** One of somebody's own subscriptions: its plan, what has been paid, and the way out. */
@Component({
  selector: 'subscription-detail',
  imports: [
    EmptyComponent,
    IonBadge,
    IonButton,
    IonFooter,
    IonIcon,
    IonList,
    ListRowComponent,
    MemberPageComponent,
    NavbarComponent,
    SummaryComponent,
    NoneComponent,
  ],
  templateUrl: './subscription-detail.page.html',
  styles: `
    ion-item ion-button,
    app-list-row ion-button {
      --padding-start: var(--space-12);
      --padding-end: var(--space-12);
    }
    p.failed {
      color: var(--ion-color-danger);
    }
    .dot {
      width: 10px;
      height: 10px;
      margin-inline-start: var(--space-12);
      border-radius: 50%;
      background: var(--good);
    }
    .dot.failed {
      background: var(--ion-color-danger);
    }
  `,
})
export class SubscriptionDetail {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly service = inject(SubscribablesService);

  protected readonly one = oneSubscribable(pagePath().get('id')!);
  protected readonly subscribable = this.one.subscribable;
  protected readonly subscription = this.one.subscription;
  protected readonly location = computed(() => this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid())?.name);
  protected readonly addressLine = addressLine;
  protected readonly isPaused = computed(() => this.subscription()?.manualPause || this.service.settings()?.allPaused);

  /** Of all subscriptions: the card provider doesn't say which one a charge was for. */
  protected readonly allSubscriptionCharges = signal<readonly StripeCharge[]>([]);
  protected readonly subscriptionChargesLoading = signal(true);

  protected readonly plan = computed(() => this.subscribable()?.plans?.find(({ stripePlanId }) => this.isSelectedPlan(stripePlanId)));
  protected readonly price = computed(() => {
    const [its, plan] = [this.subscribable()!, this.plan()];
    return { amount: plan?.price ?? its.amount, interval: plan?.interval ?? its.interval };
  });

  constructor() {
    void this.loadCharges();
    onReturn(() => this.loadCharges());
  }

  private async loadCharges(): Promise<void> {
    try {
      const { data } = await firstValueFrom(this.payments.listCustomerCharges());
      this.allSubscriptionCharges.set(data.filter(({ invoice }) => invoice !== null));
    } catch (error) {
      console.error(error);
    } finally {
      this.subscriptionChargesLoading.set(false);
    }
  }

  protected readonly isSelectedPlan = (planId: string | null) => planId === this.subscription()?.planId;
  protected readonly getStatusClass = (status: string) => (status === 'failed' ? 'failed' : 'fine');

  protected async displayInvoice(subscriptionCharge: StripeCharge): Promise<void> {
    if (subscriptionCharge.status !== 'succeeded') return;
    await this.overlays.openNamed('invoice', { type: 'subscription', subscriptionCharge, subscribable: this.subscribable() });
  }

  protected changePlan(plan: SubscribablePlan): Promise<void> {
    return this.service.changePlan(this.subscription()!, plan, {
      header: 'Change subscription',
      message: 'Are you sure you want to change this subscription?',
      done: 'Your subscription has been changed to a new plan. Your next invoice will reflect this new plan along with any prorations you are entitled to.',
    });
  }

  protected async unsubscribe(): Promise<void> {
    const { data, role } = await this.overlays.ask({
      header: 'Unsubscribe?',
      message: 'We’re sad to see you go. Please let us know why you have decided to cancel your subscription.',
      inputs: [{ name: 'why', type: 'text', placeholder: 'mind telling us why? ...' }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Unsubscribe', role: 'unsubscribe' },
      ],
    });
    if (role !== 'unsubscribe') return;
    const subscription = this.subscription();
    if (!subscription) return this.feedback.presentAlert('Error', '', 'Could not find the subscription. Please contact staff.');
    const reason = data?.values['why'] || 'did not provide';
    await this.one.leave(() => this.service.unsubscribe(subscription, this.auth.uid()!, reason, false));
  }
}
