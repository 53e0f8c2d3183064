/*
 * Takes a pair of Stripe keys and, once they are in use, lists the webhooks that can be enabled.
 * Signals derived from the payment service and the user's groups decide which of the two parts is
 * visible. Submitting passes the pair to the function from connectStripe and, on success, empties
 * and closes the fields. Enabling a webhook first creates it through the payment service and then
 * stores a record; the live list of those records is what marks the row as enabled.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { RouterLink } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { firstValueFrom } from 'rxjs';
import { type StripeHook, type StripeHookRecord, stripeHooks, areStripeKeys, stripeHooksPath } from '#domain/integrations';
import { isManager } from '#domain/roles';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { FieldRow } from '../kit/field-rows';
import { FieldRowsComponent } from '../kit/field-rows.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { connectStripe } from './connect-stripe';
import { help, listRoute } from './help';

/**
 * Null means that nothing has been typed, or that the keys were saved and cleared.
 */
interface Keys {
  publishableKey: string | null;
  secretKey: string | null;
}

/** Takes the keys of the card service, has managers replace them, and then has it tell the business of what it charges by itself. */
@Component({
  selector: 'app-setup-stripe',
  host: { class: 'form' },
  imports: [FieldRowsComponent, IonButton, IonIcon, IonItem, IonLabel, IonSpinner, RouterLink, StaffPageComponent],
  template: `
    <app-staff-page heading="Stripe" [backTo]="listRoute" [help]="help">
      @if (takesKeys()) {
        <ion-button actions fill="clear" aria-label="Save" [disabled]="!submitable()" (click)="submit()">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      }
      @if (isConnected()) {
        <div class="list">
          @for (hook of webhooksAvailable; track hook.id) {
            <ion-item>
              <ion-label class="ion-text-wrap">{{ hook.title }}</ion-label>
              @if (enabling() === hook.id) {
                <ion-spinner slot="end" aria-label="Enabling" />
              } @else if (checkIfHookEngaged(hook)) {
                <ion-button
                  slot="end"
                  fill="clear"
                  color="success"
                  routerLink="/subscriptions/subscription-payment-manager"
                  [attr.aria-label]="hook.title + ' is enabled. Open the payments'"
                >
                  <ion-icon slot="icon-only" name="checkmark-circle" aria-hidden="true" />
                </ion-button>
              } @else {
                <ion-button
                  slot="end"
                  fill="clear"
                  [attr.aria-label]="'Enable ' + hook.title"
                  [disabled]="activeHooks.loading() || !!enabling()"
                  (click)="enableWebhook(hook)"
                >
                  <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
                </ion-button>
              }
            </ion-item>
          }
        </div>
        @if (!activeHooks.loading() && !webhooksAvailable.every(checkIfHookEngaged)) {
          <p class="muted">
            Your app enables them by itself where Stripe can reach it. Until then it asks once a day what Stripe has taken for
            subscriptions.
          </p>
        }
        @if (!isManager()) {
          <p class="muted">Managers can replace the keys of your account here.</p>
        } @else if (!replaces()) {
          <ion-button class="replace" fill="outline" (click)="replaces.set(true)">Replace the keys</ion-button>
        }
      }
      @if (takesKeys()) {
        <app-field-rows [rows]="rows" [form]="form" />
        @if (payments.testMode()) {
          <p class="muted">
            Until now no money has moved. Real keys end the test mode, and with it the subscriptions that were made in it. What people can
            subscribe to is set up again in your account by itself.
          </p>
        }
      }
    </app-staff-page>
  `,
  styles: `
    p {
      margin: var(--space-16);
      font-size: var(--text-14);
      line-height: 1.5;
    }
    .replace {
      margin: var(--space-16);
    }
  `,
})
export class SetupStripePage {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  /**
   * connectStripe injects its services when it is called, so the call has to happen while the page
   * is built. The function it returns can run at any later time.
   */
  private readonly connect = connectStripe();
  private readonly feedback = inject(UiFeedbackService);
  protected readonly payments = inject(PaymentService);
  protected readonly help = help;
  protected readonly listRoute = listRoute;

  /** The test mode has a key of its own, which stands for none. */
  protected readonly isConnected = computed(() => this.payments.stripeKeyAvailable() && !this.payments.testMode());

  /**
   * The call goes to the imported function; the member of the same name is reached only through
   * "this", so the two do not clash. It chooses between the replace button and the note for other
   * staff.
   */
  protected readonly isManager = computed(() => isManager(this.auth.mygroups()));
  /**
   * Raised by the replace button and lowered after a successful save. It matters only while
   * connected, since the fields are open without it otherwise.
   */
  protected readonly replaces = signal(false);
  /**
   * Without a connection, or in test mode, the fields are open. With one they stay closed until
   * replaces is true, and then they stand below the list of webhooks.
   */
  protected readonly takesKeys = computed(() => !this.isConnected() || this.replaces());

  protected readonly rows: readonly FieldRow<Keys>[] = [
    { label: 'Stripe publishable', key: 'publishableKey', control: 'text', placeholder: "add: 'pk_live_51H...' here" },
    { label: 'Stripe secret', key: 'secretKey', control: 'secret', placeholder: "add: 'sk_live_51H...' here" },
    {
      label:
        'Warning. These keys are extremely sensitive and should not be stored in unsecured locations. Once submitted staff will no longer ' +
        'be able to view them from within the app. They are tried before they are stored. See our extensive video ' +
        'lessons to learn how to create & activate your Stripe account then retrieve these keys. Please feel free to contact support with ' +
        'any questions',
      control: 'warning',
    },
  ];
  /**
   * The form writes straight into this signal, so submitable follows each change.
   */
  private readonly keys = signal<Keys>({ publishableKey: null, secretKey: null });
  /**
   * Gets no rules of its own; areStripeKeys judges the two keys as a pair in submitable.
   */
  protected readonly form = form(this.keys);
  private readonly saving = signal(false);
  /**
   * False while a save is running, so the button cannot send the same pair a second time.
   */
  protected readonly submitable = computed(() => !this.saving() && areStripeKeys(this.keys().publishableKey, this.keys().secretKey));

  protected readonly webhooksAvailable = stripeHooks;
  /**
   * The empty list stands in until the first answer, so some() has something to run on. During
   * that time loading() keeps the enable buttons disabled; otherwise a webhook that is already
   * recorded could be added again.
   */
  protected readonly activeHooks = live(() => this.database.collection<StripeHookRecord>(stripeHooksPath), []);
  /**
   * Compares addresses, not ids: a webhook counts as enabled once a record has its url. The
   * template also hands this function to every(), which works because an arrow function keeps its
   * "this". With two webhooks and one record, every() gives false and the note about enabling
   * stays.
   */
  protected readonly checkIfHookEngaged = ({ url }: StripeHook) => this.activeHooks().some((hook) => hook.url === url);
  /**
   * The id of the webhook that is being added, or null. Its row shows the spinner, and the other
   * enable buttons are disabled meanwhile, so they are added one at a time.
   */
  protected readonly enabling = signal<string | null>(null);

  /**
   * The assertions rest on the save button, which is enabled only when areStripeKeys has accepted
   * both keys.
   */
  protected async submit() {
    this.saving.set(true);
    const saved = await this.connect(this.keys().publishableKey!, this.keys().secretKey!);
    this.saving.set(false);
    // False when the keys were not stored or the question about another account was declined. The
    // typed keys and the open fields are kept, so staff can try again.
    if (!saved) return;
    // Comes before the alert, so the secret is gone from the fields while the alert is open.
    this.keys.set({ publishableKey: null, secretKey: null });
    this.replaces.set(false);
    await this.feedback.presentAlert(
      'Stripe added',
      'Keys added',
      'Thanks for adding Stripe to your app. You can now begin taking payments immediately. Because your Stripe keys are so sensitive ' +
        'they will no longer be accessible from within the app. Please contact support should you have any issues.',
    );
  }

  protected async enableWebhook(hook: StripeHook) {
    // The button is disabled too, but only once the template has been drawn again; this also stops
    // a second press before that.
    if (this.enabling()) return;
    this.enabling.set(hook.id);
    try {
      // The secret comes with the answer, so the webhook has to be created before it can be
      // recorded. If this call fails, no record is written and the row still offers to enable it.
      const { secret } = await firstValueFrom(this.payments.addWebhook(hook.url, hook.enabledEvents));
      // The record carries the webhook's own fields along with the secret. Its url is what
      // checkIfHookEngaged looks for.
      await this.database
        .collection(stripeHooksPath)
        .doc()
        .set({ ...hook, secret });
    } catch (error) {
      // Failures of either step end up here, the request as well as the write.
      console.error(error);
      await this.feedback.presentToast('Error occurred. Try again or contact support.', 4000);
    }
    // Reached after success and after a failure that was caught, so the other buttons can be used
    // again.
    this.enabling.set(null);
  }
}
