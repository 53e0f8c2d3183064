/*
 * Runs the page on which somebody subscribes: it keeps the chosen plan, the cards and the delivery
 * address, and takes payment with the first card. A press on subscribe checks for what is missing,
 * one thing at a time, and goes on to a confirmation only when all of it is there. Payment comes
 * first and the subscription record is stored after it, both under the same record id, which is
 * replaced only once the record is stored. While that runs, the page is held in its present state,
 * so that the new subscription doesn't change it before the next page opens.
 */
import { Component, computed, effect, inject, linkedSignal, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import type { StripePaymentMethod } from '#domain/payments';
import type { ShippingAddressRecord } from '#domain/shipping';
import { type SubscribablePlan, type SubscribableRecord, newSubscription } from '#domain/subscriptions';
import { asTitle } from '#domain/users';
import { CardOnAccountService } from '../../checkout/card-on-account.service';
import { NotForSaleComponent } from '../../checkout/not-for-sale.component';
import { ContentComponent } from '../../content/content.component';
import { pagePath } from '../../core/address';
import { AnalyticsService } from '../../core/analytics.service';
import { AuthService } from '../../core/auth.service';
import type { ApiError } from '../../core/cloud-api';
import { moneyWriter } from '../../core/money';
import { linkOpener } from '../../core/open-link';
import { setCopies } from '../../core/update-copies';
import { onScreen } from '../../core/live';
import { PaymentService } from '../../core/payment.service';
import { missingGuide } from '../../core/to-missing';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { NotShownComponent } from '../../kit/page/not-shown.component';
import { PictureDirective } from '../../kit/picture.directive';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { DeliveryAddressModal } from './delivery-address.modal';
import { oneSubscribable } from './own-subscriptions';

/** What there is to subscribe to, with its plans and the card that pays for it. */
@Component({
  selector: 'subscribable-detail',
  imports: [
    ContentComponent,
    GoneComponent,
    IonButton,
    IonFooter,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonSpinner,
    MemberPageComponent,
    NavbarComponent,
    NotForSaleComponent,
    NotShownComponent,
    PictureDirective,
  ],
  templateUrl: './subscribable-detail.page.html',
  styleUrl: './subscribable-detail.page.css',
})
export class SubscribableDetail {
  protected readonly asTitle = asTitle;
  protected readonly money = moneyWriter();
  protected readonly auth = inject(AuthService);
  protected readonly payments = inject(PaymentService);
  private readonly cards = inject(CardOnAccountService);
  private readonly analytics = inject(AnalyticsService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly openLink = linkOpener();

  /**
   * The id is read once, when the page is created. It may be that of a subscribable or of a
   * subscription, as oneSubscribable() looks for both.
   */
  protected readonly one = oneSubscribable(pagePath().get('id')!);
  protected readonly subscribable = this.one.subscribable;

  protected readonly subscribedAlready = computed(() => !!this.one.subscription());

  /**
   * Worked out again when the plans change, while a choice that is still on offer is kept. If B
   * was chosen and the new list is B and C, it stays B; if the list is A and C, it becomes null. A
   * single plan is chosen by itself.
   */
  protected readonly selectedPlanIdOnAdvanced = linkedSignal<readonly SubscribablePlan[] | null | undefined, string | null>({
    source: () => this.subscribable()?.plans,
    computation: (plans, before) => {
      const chosen = plans?.length === 1 ? plans[0] : plans?.find(({ stripePlanId }) => stripePlanId === before?.value);
      return chosen?.stripePlanId ?? null;
    },
  });
  /**
   * The fallback is for a subscribable without a list of plans, which has its plan id on itself.
   * Where there is a list, subscribe() insists on a choice before this is used.
   */
  protected readonly returnPlanId = computed(() => this.selectedPlanIdOnAdvanced() ?? this.subscribable()?.stripePlanId);

  /**
   * True from the start, and false once the first request has settled or the user turns out to
   * have no customer id to ask with.
   */
  protected readonly loadingCards = signal(true);
  protected readonly cardsFailed = signal(false);
  /** The first one pays. */
  protected readonly v2Methods = signal<readonly StripePaymentMethod[]>([]);
  /** The same for each try, so that nobody pays twice after a lost answer. */
  private recordId = this.database.newId();
  protected readonly shippingAddress = signal<ShippingAddressRecord | null>(null);

  private readonly toMissing = missingGuide();

  constructor() {
    const shown = onScreen();
    effect(() => {
      if (!shown() || !this.auth.signedIn()) return;
      // Cards hang on the customer id, so without one no request is made. The user is read
      // untracked, so a change to that record doesn't by itself load the cards again.
      if (untracked(this.auth.userObject)?.stripeCustomerId) void this.checkDefaultSource();
      else this.loadingCards.set(false);
    });
  }

  protected async checkDefaultSource(): Promise<void> {
    this.loadingCards.set(true);
    this.cardsFailed.set(false);
    try {
      // On failure the former list stays as it was, and cardsFailed is what tells "couldn't be
      // loaded" from "has no cards".
      this.v2Methods.set((await this.payments.getMethods(this.auth.uid()!)).data);
    } catch (failure) {
      console.error(failure);
      this.cardsFailed.set(true);
      await this.feedback.presentToast(`Your cards can't be shown. ${(failure as ApiError).message}`, 4000);
    } finally {
      this.loadingCards.set(false);
    }
  }

  protected async addCard(): Promise<void> {
    await this.cards.add();
    // Read again whatever came of adding, so the list is the provider's and its first entry is the
    // card that will be charged.
    await this.checkDefaultSource();
  }

  protected selectPlan(planId: string | null): void {
    // Pressing the chosen plan again clears it only if there is another to choose. With one plan
    // it stays chosen, since subscribe() would otherwise stop for want of a plan. The plans must
    // be there when this is called.
    const mayDrop = this.subscribable()!.plans!.length > 1;
    this.selectedPlanIdOnAdvanced.update((chosen) => (chosen === planId && mayDrop ? null : planId));
  }

  protected async setAddress(): Promise<void> {
    const { data } = await this.overlays.openSheet<DeliveryAddressModal, ShippingAddressRecord>(DeliveryAddressModal);
    // Closing the sheet without an address keeps the one entered before.
    if (data) this.shippingAddress.set(data);
  }

  protected toSubscriptions(): Promise<boolean> {
    return this.router.navigateByUrl('/subscriptions');
  }

  /** Leads to what is missing first: a plan, an account, a card or an address. */
  protected async subscribe(): Promise<void> {
    // Each of these steps ends the press after leading to what is missing, so the person presses
    // again once it is filled in.
    if (this.subscribable()!.plans && !this.selectedPlanIdOnAdvanced()) return this.toMissing('#plans', 'Please choose a plan first.');
    if (!this.auth.uid()) return void (await this.auth.toSignIn(`subscribe to ${asTitle(this.subscribable()!.title)}`));
    // This must come before the check for an empty list. After a failed request the list may be
    // empty although there are cards, and the person would be asked to add one.
    if (this.cardsFailed()) return this.checkDefaultSource();
    if (!this.v2Methods().length) return this.addCard();
    // Held in a constant from here on, so that the question, the payment and the thanks are about
    // the same version even if the record changes while somebody is deciding.
    const subscribable = this.subscribable()!;
    if (subscribable.subscriptionRequresDelivery && !this.shippingAddress()) return this.setAddress();
    const planId = this.returnPlanId()!;
    if (!(await this.isSure(subscribable, planId))) return;
    const { id, amount, interval, linkOnSubscribe } = subscribable;
    // Storing the record makes the subscription appear among the person's own. leave() keeps the
    // former value until this work is over, so the page doesn't turn into that of a subscriber
    // before the next one opens.
    await this.one.leave(async () => {
      // A refusal or failure has been told to the person by then. Nothing is counted as a
      // subscription, and the page stays open for another try.
      if (!(await this.isSubscribed(subscribable, planId))) return;
      this.analytics.sendEvent('subscription', id, null, amount, { subscribable_id: id, amount, interval });
      const thanks = `/thanks?mode=subscribable&id=${id}`;
      await this.openLink(linkOnSubscribe || thanks, thanks);
    });
  }

  /** The card that is there pays without being asked for, so one press isn't enough. */
  private isSure(subscribable: SubscribableRecord, planId: string): Promise<boolean> {
    const plan = subscribable.plans?.find(({ stripePlanId }) => stripePlanId === planId);
    // A chosen plan brings its own price and interval. Without one, those of the subscribable
    // apply, so the question names the amount that belongs to the plan id being paid.
    const [price, interval] = plan ? [plan.price, plan.interval] : [subscribable.amount, subscribable.interval];
    // Relies on subscribe() having turned back whoever has no card; with an empty list this would
    // throw.
    const { brand, last4 } = this.v2Methods()[0]!.card;
    const cost = this.money(price, subscribable);
    const message = `${cost}/${interval} from today on, paid by ${asTitle(brand)} ${last4}.`;
    return this.overlays.confirm(asTitle(subscribable.title), message, `Pay ${cost}`, 'Not now');
  }

  private async isSubscribed(subscribable: SubscribableRecord, planId: string): Promise<boolean> {
    try {
      // The await is needed: a promise returned as it is would reject outside this try, and the
      // catch below would never see it.
      return await this.payAndStore(subscribable, planId);
    } catch (error) {
      console.error(error);
      this.analytics.sendError(JSON.stringify(error));
      // Whose card or record is refused reads why, and has no use for staff
      const { status, isOpen, code, message } = error as ApiError & { code?: string };
      // A 402 shows its own message, while a 500 or an error without a status gets the general one
      // that sends people to staff.
      const isRefused = isOpen || (status >= 400 && status < 500) || code === 'denied';
      const unknown = 'Network failed to add subscription to database. Please contact staff.';
      await this.feedback.presentToast(isRefused ? message : unknown, 4000);
      return false;
    }
  }

  /** What is paid for but never stored is given back, and who tries again meanwhile doesn't pay twice. False if they think better of it. */
  private async payAndStore(subscribable: SubscribableRecord, planId: string): Promise<boolean> {
    const user = this.auth.userObject()!;
    const id = this.recordId;
    const what = { subscribableId: subscribable.id, recordId: id };
    // The record id goes along with the payment, before any record exists, and the record stored
    // below takes the same id. That ties the two together if storing fails.
    const subscriptionId = await this.payments.subscribeHere(user.uid, this.v2Methods()[0]!.id, planId, what);
    // Nothing is stored without a subscription id. The record id stays the same for the next try.
    if (!subscriptionId) return false;
    const record = newSubscription(user, subscribable, {
      id,
      subscriptionId,
      customerId: user.stripeCustomerId ?? null,
      planId,
      location: this.auth.getCurrentActiveLocationLid(),
      shippingAddress: this.shippingAddress(),
    });
    const batch = this.database.batch();
    setCopies(batch, 'subscriptions', record);
    await this.overlays.busy(() => batch.commit());
    // Reached only after the commit has succeeded. If it throws, the old id remains and the next
    // press repeats the same attempt; a new id any earlier would make that press look like another
    // purchase.
    this.recordId = this.database.newId();
    return true;
  }
}
