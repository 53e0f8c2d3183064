/*
 * Keeps the subscribables and their settings live for the whole app, and carries out changes of
 * plan and endings of subscriptions. A change asks the card provider for the cost, has it
 * confirmed, and then sends it off with the date of that cost. An ending goes to the provider
 * first and is written to the record after that, or after staff have chosen to force it. Errors
 * are sorted by whether the outcome is known, since that decides what may be told or offered.
 */
import { Injectable, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { byIndex } from '#domain/collections';
import { fromCents } from '#domain/money';
import type { PlanChange } from '#domain/payments';
import {
  type SubscribablePlan,
  type SubscribableRecord,
  type SubscriptionRecord,
  type SubscriptionSettings,
  subscribablesPath,
  subscriptionSettingsPath,
} from '#domain/subscriptions';
import type { UserRecord } from '#domain/user-records';
import type { ApiError } from '../core/cloud-api';
import { updateCopies } from '../core/update-copies';
import { pageLeaver, stillHere } from '../core/leave-page';
import { live } from '../core/live';
import { moneyWriter } from '../core/money';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/**
 * Shown to staff by end. It names the button Force app, so the label there has to stay the same.
 */
const stillCharged =
  'The customer has not been unsubscribed on Stripe. They will continue to be charged. You can press “Force app” to force the app to mark them as ' +
  'unsubscribed in the case where you have manually updated Stripe. DO NOT DO THIS unless you are sure you have unsubscribed them on Stripe.';

/** What people can subscribe to, and ending what they have subscribed to. */
@Injectable({ providedIn: 'root' })
export class SubscribablesService {
  private readonly money = moneyWriter();
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly router = inject(Router);

  private readonly stored = live(() => this.database.collection<SubscribableRecord>(subscribablesPath), []);
  /**
   * toSorted makes a copy, so the array held by the live signal isn't reordered in place.
   */
  readonly subscribables = computed(() => this.stored().toSorted(byIndex));
  /**
   * A record without an archived field counts as active.
   */
  readonly activeSubscribables = computed(() => this.subscribables().filter(({ archived }) => !archived));
  readonly archivedSubscribables = computed(() => this.subscribables().filter(({ archived }) => archived));
  readonly loading = this.stored.loading;
  readonly error = this.stored.error;

  private readonly storedSettings = live(() => this.database.doc<SubscriptionSettings>(subscriptionSettingsPath), null);
  /** Null until they arrive, and where staff have deleted them. */
  readonly settings = computed(() => this.storedSettings() ?? null);
  readonly settingsLoading = computed(() => this.settings() === null);

  /** Whoever has the record before them sees the new plan, since the backend writes it there. */
  editPlan = (
    { subscriptionId, planId }: SubscriptionRecord,
    { stripePlanId, prorationBehaviour }: SubscribablePlan,
    asSeen?: PlanChange,
  ): Promise<unknown> => firstValueFrom(this.payments.editPlan(subscriptionId, stripePlanId!, planId, prorationBehaviour, asSeen?.date));

  /** Says what it costs and asks first, and then says how it went. */
  async changePlan(subscription: SubscriptionRecord, plan: SubscribablePlan, texts: { header: string; message: string; done: string }) {
    const { subscriptionId, planId } = subscription;
    try {
      // Asks with the same subscription, plans and proration that the change will use, so the
      // price fits what is confirmed. Busy covers the call alone, and the question comes after it.
      const cost = await this.overlays.busy(() =>
        this.payments.costOfPlan(subscriptionId, plan.stripePlanId!, planId, plan.prorationBehaviour),
      );
      // The amount is in cents, so 1250 is written as 12.50 in the cost's currency, and 0 gives
      // the other sentence.
      const charged = cost.amount ? `${this.money(fromCents(cost.amount), cost)} is charged now.` : 'Nothing is charged now.';
      // Declining ends here with no message, and nothing has been changed.
      if (!(await this.overlays.confirm(texts.header, `${charged} ${texts.message}`, 'Change'))) return;
      // The cost goes along because editPlan passes on its date, tying the change to the price
      // that was shown.
      await this.overlays.busy(() => this.editPlan(subscription, plan, cost));
    } catch (error) {
      console.error(error);
      const { status, isOpen, message } = error as ApiError;
      const unknown = 'An error occurred. Your subscription plan has not been updated. Please contact staff for assistance.';
      // Looked at after isOpen. A 402 that isn't open gets its message and the assurance that the
      // plan stays; an open one gets its message alone, as nothing can be promised. A 500, or an
      // error without a status, gets the general text.
      const isRefused = status >= 400 && status < 500;
      return this.feedback.presentAlert('Error', null, isOpen ? message : isRefused ? `${message} The plan stays as it was.` : unknown);
    }
    await this.feedback.presentAlert('Change complete', null, texts.done);
  }

  /** What ending it means, in numbers, above the question whether it shall end. */
  async whatEnds({ id }: SubscriptionRecord, question: string): Promise<string> {
    // A failed lookup still gives a line to show, so the question can be asked without the
    // details.
    const { told } = await this.overlays
      .busy(() => this.payments.whatEnds(id))
      .catch((error: unknown) => {
        console.error(error);
        return { told: ['Access ends now, and what is paid ahead doesn’t come back.'] };
      });
    // The empty entry makes a blank line: one told line T and question Q become T, a blank line,
    // then Q.
    return [...told, '', question].join('\n');
  }

  /** Ends it at the card provider, then here. Says how that went, and leaves the page if it went well. */
  async unsubscribe(subscription: SubscriptionRecord, uid: string, reason: string, staff: boolean): Promise<void> {
    // Made before the ending starts, as the check is about the page that was open at that moment.
    const isHere = stillHere(this.router);
    // Started once and awaited in several places; awaiting the same promise again gives its result
    // and doesn't end anything twice.
    const ending = this.end(subscription, uid, reason, staff);
    // Going back closes whatever lies over the page
    if (staff) await this.leaveAfter(ending, '/subscriptions/manager');
    else if ((await ending) && isHere()) await this.router.navigateByUrl('/subscriptions');
    // Comes after leaving the page, which would otherwise close the alert.
    if (await ending)
      await this.feedback.presentAlert('Unsubscribed', subscription.subscribable.title, staff ? 'Done.' : 'Sorry to see you go.');
  }

  /**
   * Gives true once the record says cancelled, and false if the ending was refused, left open or
   * given up.
   */
  private async end(subscription: SubscriptionRecord, uid: string, reason: string, staff: boolean): Promise<boolean> {
    try {
      await this.overlays.busy(async () => {
        // The record's own customer comes first, and the user's document is read where the record
        // has none.
        const customerId = subscription.customerId ?? (await this.database.doc<UserRecord>(`users/${uid}`).get())?.stripeCustomerId;
        // Sends the record's id, whereas changing a plan sends its subscriptionId.
        await firstValueFrom(this.payments.unsubscribeToPlan(subscription.planId, customerId ?? '', subscription.id));
      });
    } catch (failure) {
      console.error(failure);
      const { isOpen, message } = failure as ApiError;
      // Forcing is offered to staff for a failure whose outcome is known. While it is open nobody
      // may force it, since the provider may yet have ended it or not.
      if (isOpen || !staff) {
        await (isOpen
          ? this.feedback.presentAlert('Not known yet', null, message)
          : this.feedback.presentAlert('Error', 'See staff', message));
        return false;
      }
      const { role } = await this.overlays.ask({
        header: 'Error',
        message: stillCharged,
        buttons: [
          { text: 'Ok', role: 'cancel' },
          { text: 'Force app', role: 'force' },
        ],
      });
      // Force app falls through to the write below; any other answer leaves the record as it was.
      if (role !== 'force') return false;
    }
    return this.reconcileDataWithUnsubscribe(subscription, uid, reason);
  }

  /** The backend takes away what came with the subscription as soon as its record says that it has ended. */
  private async reconcileDataWithUnsubscribe(subscription: SubscriptionRecord, uid: string, reason: string): Promise<boolean> {
    // The status is the value that the staff list's Cancelled tab asks for, so change both
    // together.
    const ended = { status: 'cancelled', cancelledDate: new Date(), reasonWhyCancelled: reason };
    try {
      // The uid handed in takes the place of the record's own, as it stands after the spread.
      await this.overlays.busy(() => updateCopies(this.database, 'subscriptions', { ...subscription, uid }, ended));
    } catch (failure) {
      console.error(failure);
      await this.feedback.presentToastWithOptions((failure as Error).message);
      // Keeps unsubscribe from telling of success. By now the provider has ended it or staff have
      // forced it, so false here speaks of the record alone.
      return false;
    }
    return true;
  }
}
