/*
 * Shows which card pays for a subscription, lets its owner choose another, and offers to pay what
 * is still open. One answer of the payment service, kept in a signal, feeds both rows, and nothing
 * is shown until it is there. Paying and choosing both end by loading that answer again, so the
 * rows follow the provider and not a guess made here. The parent is told through an output when an
 * open amount was paid or the change of card reports success.
 */
import { Component, computed, effect, inject, input, output, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { fromCents } from '#domain/money';
import type { OpenPayment, PayingCards, StripePaymentMethod } from '#domain/payments';
import { type SubscriptionRecord, whatFollows } from '#domain/subscriptions';
import { asTitle } from '#domain/users';
import { CardOnAccountService } from '../../checkout/card-on-account.service';
import { dateWriter } from '../../core/dates';
import { moneyWriter } from '../../core/money';
import { NewCardService } from '../../core/new-card.service';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { onReturn } from '../../core/visits';
import { ListRowComponent } from '../../kit/list-row.component';
import { Overlays } from '../../platform/overlays/overlays.service';

/** The card that pays for a subscription, and what it couldn't pay: its owner does so here, with any card, and answers their bank. */
@Component({
  selector: 'app-paying-card',
  imports: [IonButton, ListRowComponent],
  template: `
    @if (known(); as its) {
      <div class="list">
        @if (its.openPayment; as open) {
          <app-list-row
            icon="alert-circle"
            [heading]="money(fromCents(open.amount), open) + ' could not be charged'"
            [line]="'Your card was refused, or your bank wants to ask you first. ' + next()"
          >
            <ion-button slot="end" (click)="pay(open)">Pay now</ion-button>
          </app-list-row>
        }
        <app-list-row icon="card" [heading]="card() ? name(card()!) : 'No card'" [line]="card() ? 'Pays for this' : 'Please choose one'">
          <ion-button slot="end" fill="outline" aria-label="Choose another card" (click)="choose(its)">Choose</ion-button>
        </app-list-row>
      </div>
    }
  `,
  styles: `
    ion-button {
      --padding-start: var(--space-12);
      --padding-end: var(--space-12);
    }
  `,
})
export class PayingCardComponent {
  protected readonly money = moneyWriter();
  protected readonly fromCents = fromCents;
  private readonly date = dateWriter();
  private readonly cards = inject(CardOnAccountService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly newCard = inject(NewCardService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);

  readonly subscription = input.required<SubscriptionRecord>();
  readonly paid = output();

  /** At the card provider. What staff gave for free has none. */
  private readonly id = computed(() => this.subscription().subscriptionId);
  protected readonly known = signal<PayingCards | null>(null);
  /**
   * Undefined when nothing is loaded yet or when the paying card isn't among the listed ones; the
   * template then says "No card" and asks for a choice.
   */
  protected readonly card = computed(() => this.known()?.cards.find(({ id }) => id === this.known()!.card));
  /**
   * Empty unless the subscription has something unpaid, so the line in the template ends after its
   * fixed sentence.
   */
  protected readonly next = computed(() => {
    const { unpaid } = this.subscription();
    return unpaid ? whatFollows(unpaid, (day) => this.date(day, 'day')) : '';
  });

  constructor() {
    effect(() => {
      this.id();
      // The effect hangs on the computed id alone. A new version of the subscription record with
      // the same id gives an equal value and causes no request.
      void untracked(() => this.look());
    });
    onReturn(() => this.look());
  }

  protected readonly name = ({ card }: StripePaymentMethod) => `${asTitle(card.brand)} ${card.last4}`;

  private async look(): Promise<void> {
    const id = this.id();
    // Without an id there is nothing to ask the provider, and what was known of a former
    // subscription must not stay on screen.
    if (!id) return this.known.set(null);
    try {
      this.known.set(await this.payments.payingCards(id));
    } catch (error) {
      // the list of invoices says so when the provider can't be asked
      console.error(error);
    }
  }

  protected async pay(open: OpenPayment): Promise<void> {
    try {
      // An attempt that ends unpaid emits nothing and only refreshes the rows.
      if (!(await this.payments.payOpen(this.id(), open))) return await this.look();
    } catch (error) {
      console.error(error);
      await this.feedback.presentAlert('Error', null, (error as Error).message);
      return this.look();
    }
    this.paid.emit();
    // The card row has to stay after paying, so the whole answer is loaded again instead of being
    // emptied. That runs beside the toast, and a failed look() can't reject here because it
    // catches its own errors.
    await Promise.all([this.look(), this.feedback.presentToast('Thank you. This is paid.', 2000)]);
  }

  protected async choose({ cards, card }: PayingCards): Promise<void> {
    // The card that pays already is left out, so choosing can't end in a change to the same card.
    const others = cards.filter(({ id }) => id !== card);
    // Each button carries the card's id as its role, so the role that comes back says which card
    // was pressed. With cards a and b, of which a pays, the sheet offers b, "Add a card" and
    // "Cancel".
    const { role } = await this.overlays.choose('Which card shall pay?', [
      ...others.map((one) => ({ text: this.name(one), icon: 'card', role: one.id })),
      { text: 'Add a card', icon: 'add', role: 'add' },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
    // Cancelling gives a role that matches no card, and so does a sheet closed without any role.
    // Both end as undefined and change nothing, as does a new card that wasn't saved.
    const chosen = role === 'add' ? await this.added() : others.find(({ id }) => id === role)?.id;
    if (!chosen) return;
    // The rows are loaded again whether or not the change went through, because a card added on
    // the way belongs in the list either way.
    if (await this.newCard.pays([this.subscription()], chosen)) this.paid.emit();
    await this.look();
  }

  private async added(): Promise<string | undefined> {
    return (await this.cards.save()) ? this.newCard.newest() : undefined;
  }
}
