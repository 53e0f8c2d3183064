/*
 * Follows the delivery record of one notification live and turns its counters into a short list of
 * facts. While the record counts late messages, a card asks staff to send or delete them, and
 * their choice goes to the cloud through PaymentService. Nothing here edits the counters: the card
 * and the facts change when the record does.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { dateText } from '#domain/dates';
import { type Delivery, deliveriesPath } from '#domain/notifications';
import { live } from '../core/live';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { type Fact, FactsComponent } from '../kit/facts.component';
import { DATABASE } from '../platform/hosts';

/** What became of a notification: how many it reached, how many failed and why. What is late is sent or deleted here. */
@Component({
  selector: 'app-delivery',
  imports: [FactsComponent, IonButton],
  template: `
    @if (delivery()?.late; as late) {
      <div class="card">
        <h2>{{ late }} {{ late === 1 ? 'message is' : 'messages are' }} late</h2>
        <p>They couldn’t be sent in time. Are they still worth reading?</p>
        <div class="foot shared">
          <ion-button fill="outline" color="danger" [disabled]="working()" (click)="decide(false)">Delete</ion-button>
          <ion-button [disabled]="working()" (click)="decide(true)">Send</ion-button>
        </div>
      </div>
    }
    @if (facts().length) {
      <h2 class="section">What became of it</h2>
      <app-facts [of]="facts()" />
    }
  `,
})
export class DeliveryComponent {
  private readonly database = inject(DATABASE);
  private readonly cloud = inject(PaymentService);
  private readonly feedback = inject(UiFeedbackService);
  /** The notification's id. */
  readonly of = input.required<string>();

  /**
   * Disables both buttons while a decision is on its way, so that a second press can't send the
   * opposite one.
   */
  protected readonly working = signal(false);
  protected readonly delivery = live(() => this.database.doc<Delivery>(`${deliveriesPath}/${this.of()}`));
  protected readonly facts = computed((): Fact[] => {
    const { all, time, reached = 0, failed = 0, late = 0, reasons = [] } = this.delivery() ?? {};
    // Without a total the rest can't be worked out. The empty list also hides the heading above
    // the facts.
    if (all === undefined) return [];
    // What is on the way is what remains: of 100 with 80 reached, 5 failed and 3 late, it is 12. A
    // reason that occurred once stands without a count, one that occurred 3 times ends in “(3
    // times)”.
    return [
      ['Sent', dateText(time)],
      ['Reached', `${reached} of ${all}`],
      ['On the way', all - reached - failed - late],
      ['Failed', failed],
      ['Because', reasons.map(({ text, count }) => (count > 1 ? `${text} (${count} times)` : text)).join('; ')],
    ];
  });

  protected async decide(send: boolean) {
    this.working.set(true);
    await this.feedback.saved(this.cloud.decideOnLate(this.of(), send));
    this.working.set(false);
  }
}
