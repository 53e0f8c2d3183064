/*
 * Edits one webhook or endpoint, and lets staff send tests to a webhook. The record's type decides
 * which rows apply, and the form takes its rules from those same rows. A test uses the draft as it
 * is on the screen, saved or not: sendTest builds a payload, has the payment service post it, and
 * shows what was sent along with the answer. Tests of "booking_written" share one made-up booking,
 * which each of them changes.
 */
import { Component, inject, input } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { fullName } from '#domain/user-records';
import { type HookAsset, type WebhookRecord, newWebhook, webhooksPath } from '#domain/webhooks';
import { AuthService } from '../core/auth.service';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { draft } from '../kit/draft';
import { EditorPageComponent } from '../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../kit/field-rows';
import { RowDirective } from '../kit/field-rows.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { webhookHelp, webhooksRoute } from './help';
import { ImportTestComponent } from './import-test.component';
import { type BookingTest, afterTest, bookingTests, newTestBooking, testPayload } from './test-payloads';

/**
 * The stored value comes first, then the label that staff see. They mostly agree, but 'reminder'
 * is shown as 'automation_element'; automation steps look for the stored value.
 */
const assets: readonly (readonly [HookAsset, string])[] = [
  ['user', 'user_created'],
  ['booking_confirmed', 'booking_confirmed'],
  ['booking_cancelled', 'booking_cancelled'],
  ['booking_written', 'booking_written'],
  ['order_received', 'order_received'],
  ['support', 'support'],
  ['feedback', 'feedback'],
  ['form_received', 'form_received'],
  ['reminder', 'automation_element'],
];

/**
 * Whatever isn't a 'hook' gets the rows of an endpoint, as the other rows ask for the opposite of
 * this.
 */
const isHook = ({ type }: WebhookRecord) => type === 'hook';

/** An address that hears of events, or an entry for data from outside. Staff try both from here. */
@Component({
  selector: 'webhook-crud',
  imports: [EditorPageComponent, ImportTestComponent, IonButton, RowDirective],
  template: `
    @let its = draft.record();
    <app-editor-page
      heading="Webhook"
      [listRoute]="listRoute + '?type=' + its.type"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [history]="false"
      [texts]="{ added: 'Added webhook', saved: 'Saved webhook' }"
      [tabs]="tabs"
    >
      <ng-template appRow="importData" let-field>
        <app-import-test [draft]="draft" [field]="field" />
      </ng-template>
      @if (its.type === 'hook' && its.asset && its.url) {
        <div class="tests">
          @if (its.asset === 'booking_written') {
            @for (test of bookingTests; track test) {
              <ion-button fill="outline" (click)="sendTest(test)">Test ({{ test }})</ion-button>
            }
          } @else {
            <ion-button fill="outline" (click)="sendTest()">Test</ion-button>
          }
        </div>
      }
    </app-editor-page>
  `,
  styles: `
    .tests {
      display: flex;
      flex-wrap: wrap;
      justify-content: center;
      gap: var(--space-8);
      margin-top: var(--space-16);
    }
  `,
})
export class WebhookCrud {
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  readonly whid = input<string>();
  protected readonly help = webhookHelp;
  protected readonly listRoute = webhooksRoute;
  protected readonly bookingTests = bookingTests;

  protected readonly draft = draft<WebhookRecord>({
    collection: webhooksPath,
    // A function, because the input has no value yet while the fields of the class are set up.
    id: () => this.whid(),
    fresh: newWebhook,
    changeType: 'webhooks',
    secret: 'password',
    isReadable: isHook,
  });

  protected readonly tabs: readonly EditorTab<WebhookRecord>[] = [
    {
      value: 'webhook',
      label: 'Webhook',
      rows: [
        {
          label: 'Type',
          key: 'type',
          control: 'choice',
          choices: [
            { value: 'hook', label: 'Webhook (send)' },
            { value: 'endpoint', label: 'Endpoint (receive)' },
          ],
          // The type can be chosen only while the draft is new. URL, asset, point and password all
          // hang on it, so changing it later would leave values of the other type behind.
          locked: () => this.draft.state() !== 'new',
        },
        { label: 'Name', key: 'name', control: 'text' },
        { label: 'URL', key: 'url', control: 'textarea', expected: true, when: isHook },
        {
          label: 'Type',
          key: 'asset',
          control: 'choice',
          choices: assets.map(([value, label]) => ({ value, label })),
          placeholder: 'Choose',
          expected: true,
          when: isHook,
        },
        {
          label: 'Point',
          key: 'point',
          control: 'choice',
          choices: [{ value: 'import_data', label: 'import_data' }],
          placeholder: 'Choose',
          expected: true,
          // Shown for endpoints alone. The import row below also waits until 'import_data' is
          // chosen here.
          when: (its) => !isHook(its),
        },
        { label: 'Import', key: 'importData', control: 'own', when: (its) => !isHook(its) && its.point === 'import_data' },
        { label: 'Password', key: 'password', control: 'password', when: isHook },
        {
          label: 'Password',
          key: 'password',
          control: 'secret',
          expected: true,
          help: 'Other systems name it with all that they send. Without one, nothing comes in.',
          // Two rows share the key 'password', and their conditions exclude each other, so one of
          // them applies at a time. A webhook may go without a password, while an endpoint is
          // expected to have one.
          when: (its) => !isHook(its),
        },
      ],
    },
  ];
  /**
   * Has to come after draft and tabs, since fields are set in the order in which they are written
   * and this one reads both at once.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));

  /**
   * Made once for each opening of the page, so that the ids stay the same and a receiver can tell
   * that add, edit and delete concern one booking. It is never stored.
   */
  private booking = newTestBooking(new Date());

  protected async sendTest(test?: BookingTest) {
    // A missing password becomes null, because JSON leaves out keys that are undefined and the
    // receiver would not see the key at all.
    const { asset, password = null, url } = this.draft.record();
    if (!asset || !url) return;
    // The changed booking is kept for the next test, even if sending fails. Pressing edit twice
    // therefore moves it by two days, and the second payload names the times of the first as old.
    if (test) this.booking = afterTest(this.booking, test);
    const user = this.auth.userObject();
    const sender = {
      uid: this.auth.uid(),
      name: fullName(user ?? {}),
      email: user?.email ?? null,
      location_id: this.auth.getCurrentActiveLocationLid(),
    };
    const payload = testPayload(asset, password, sender, new Date(), this.booking);
    // A failed request gives its message in place of an answer. Nothing is thrown from here, so
    // the alert below appears either way and staff can read why an address didn't respond.
    const answer = await this.overlays.busy(() =>
      this.payments.testWebhook(url, payload).then(
        (said) => said.answer,
        ({ message }: Error) => message,
      ),
    );
    // A copy with the password masked, for the screen; the payload that was posted had the real
    // one. Null stays null, which shows that none was sent.
    const shown = JSON.stringify({ ...payload, password: payload['password'] && '***' });
    await this.feedback.presentAlert('Test(Response)', url, `${shown}\n\n${answer}`);
  }
}
