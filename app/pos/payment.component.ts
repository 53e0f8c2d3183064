/*
 * Offers the ways to pay and writes the choice into the shared `PosTransaction`, from which the
 * review reads it. While nothing is chosen, the part lists in-store methods and saved cards, and a
 * press on one of them toggles it in the transaction. A new card takes another way: `showAddCard`
 * makes the effect mount the provider's fields, and the resulting entry is left in
 * `pos.cardEntry`. Its `submit` and `confirm` are not called here; the second "Add card" button
 * only marks the card as one to be added.
 */
import { Component, ElementRef, computed, effect, inject, linkedSignal, signal, untracked, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { type StripePaymentMethod, countsAsPaid } from '#domain/payments';
import { asTitle } from '#domain/users';
import { noWayInStore } from '../checkout/payment-question';
import { PaymentService } from '../core/payment.service';
import { ListRowComponent } from '../kit/list-row.component';
import { Payments } from '../platform/payments/payments';
import { isNative } from '../platform/phone/device';
import { PosTransaction } from './sale';
import { PartComponent } from './part.component';
import { cardName } from './texts';
import { PosTotalComponent } from './total.component';

/**
 * How the customer pays: in store, by a card that they have saved, or by a new one. What was typed into its fields stays for as long as
 * this component does, so the page hides it and never takes it away.
 */
@Component({
  selector: 'app-pos-payment',
  imports: [IonButton, IonList, IonSpinner, ListRowComponent, PartComponent, PosTotalComponent],
  template: `
    <app-pos-total />
    <app-pos-part
      heading="Manage payment"
      icon="card"
      [line]="asTitle(chosen())"
      [missing]="isMissing()"
      [done]="pos.isPaymentChosen()"
      [(open)]="showPaymentOptions"
      (remove)="pos.clearPaymentDetails()"
    >
      @if (!pos.isPaymentChosen()) {
        @if (!pos.showAddCard()) {
          <ion-list>
            @for (method of methods(); track method) {
              <app-list-row opens icon="cash" [detail]="false" [heading]="paidWith(method)" (press)="choose(method)" />
            }
            @for (card of pos.selectedCustomerPaymentMethods(); track card.id) {
              <app-list-row opens icon="card" [detail]="false" [heading]="'Charge ' + quoted(cardName(card))" (press)="charge(card)" />
            }
          </ion-list>
          @if (pos.selectedCustomerPaymentMethodsLoading()) {
            <ion-spinner aria-label="Loading" />
          }
          @if (pos.checkoutSettings() && !methods().length && !pos.subscribableCart().length) {
            <p class="in-line muted">{{ noWayInStore }}</p>
          } @else if (isNothingOffered()) {
            <p class="in-line muted">There is no way to pay yet.</p>
          }
        }
        @if (offersEntry()) {
          <ion-button class="in-line" fill="outline" (click)="pos.showAddCard.set(!pos.showAddCard())">
            {{ pos.showAddCard() ? 'Close' : 'Add card' }}
          </ion-button>
        }
      }
    </app-pos-part>
    <div class="entry" [hidden]="!showPaymentOptions() || !pos.showAddCard() || pos.addCardDesignation()">
      @if (mounting()) {
        <ion-spinner aria-label="Loading" />
      }
      <div #fields></div>
      <p class="problem" role="alert">{{ formError() }}</p>
      @if (pos.formComplete()) {
        <ion-button expand="block" (click)="addCardMarker()">Add card</ion-button>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
    }
    ion-spinner {
      display: block;
      margin: var(--space-12) auto;
    }
    .in-line {
      margin: var(--space-8) var(--space-16);
    }
    .entry {
      padding: 0 var(--space-16) var(--space-16);
    }
    .entry ion-button {
      margin-top: var(--space-12);
    }
    .problem {
      margin: var(--space-4) 0;
      color: var(--ion-color-danger);
      font-size: var(--text-14);
    }
    .problem:empty {
      display: none;
    }
  `,
})
export class PosPaymentComponent {
  protected readonly asTitle = asTitle;
  protected readonly noWayInStore = noWayInStore;
  protected readonly pos = inject(PosTransaction);
  private readonly payments = inject(PaymentService);
  private readonly provider = inject(Payments);
  private readonly fields = viewChild.required<ElementRef<HTMLElement>>('fields');

  /** They stand there until one is chosen. */
  protected readonly showPaymentOptions = linkedSignal(() => !this.pos.isPaymentChosen());
  protected readonly mounting = signal(false);
  protected readonly formError = signal<string | null>(null);

  /** Subscriptions are paid by card, again and again. */
  protected readonly methods = computed(() =>
    this.pos.subscribableCart().length ? [] : (this.pos.checkoutSettings()?.instorePaymentMethods ?? []),
  );
  /** On phones the provider has no fields of its own, and a guest has no card to save. */
  protected readonly offersEntry = computed(
    () => !isNative() && this.payments.stripeKeyAvailable() && (!!this.pos.selectedUser() || this.pos.addDesignation()),
  );
  /**
   * A sale that does not have to be paid misses nothing, hence the second condition.
   */
  protected readonly isMissing = computed(() => !this.pos.isPaymentChosen() && this.pos.hasToBePaid());
  /**
   * The loading flag counts as one card, so the line about there being no way to pay does not
   * flash up while saved cards are on their way: no cards yet and loading gives 0 + 1, and the
   * answer is false.
   */
  protected readonly isNothingOffered = computed(() => {
    const cards = this.pos.selectedCustomerPaymentMethods().length + Number(this.pos.selectedCustomerPaymentMethodsLoading());
    return !this.methods().length && !cards && !this.offersEntry();
  });
  protected readonly chosen = computed(() => {
    const card = this.pos.paymentSource();
    const added = this.pos.addCardDesignation() ? 'new card' : null;
    return [this.pos.paymentMethod(), card && cardName(card), added].filter(Boolean).join(', ');
  });

  constructor() {
    // Only `showAddCard` and `cardEntry` rerun this; `mount` touches other signals and therefore
    // runs untracked. As `cardEntry` is checked, closing and reopening the form finds the same
    // fields and mounts no second set.
    effect(() => {
      if (this.pos.showAddCard() && !this.pos.cardEntry()) void untracked(() => this.mount());
    });
  }

  protected readonly quoted = (text: string) => `"${text}"`;
  /**
   * The review's button asks `countsAsPaid` as well, so both have to agree: a method that counts
   * reads "Paid with" here and "Take" there, another one "To be paid" and "Save as unpaid".
   */
  protected readonly paidWith = (method: string) => `${countsAsPaid(method) ? 'Paid with' : 'To be paid'} ${this.quoted(asTitle(method))}`;
  protected readonly cardName = cardName;

  /**
   * The transaction toggles, but the list is drawn only while nothing is chosen, so a press here
   * chooses. Undoing goes through the part's cross and `clearPaymentDetails()`.
   */
  protected choose(method: string) {
    this.pos.togglePaymentMethod(method);
  }

  protected charge(card: StripePaymentMethod) {
    this.pos.togglePaymentSource(card);
  }

  protected addCardMarker() {
    this.pos.addCardDesignation.set(true);
  }

  /**
   * Gives the provider's fields a div of their own, so that a failed mount or a later `remove` can
   * take it away and leave the template's element as it was.
   */
  private async mount(): Promise<void> {
    // The entry is set only after the wait below, so until then this flag is what keeps a second
    // run from adding more fields.
    if (this.mounting()) return;
    this.mounting.set(true);
    this.formError.set(null);
    const host = this.fields().nativeElement.appendChild(document.createElement('div'));
    try {
      const entry = await this.provider.mountCardElement(host, {
        publishableKey: this.payments.publishableKey()!,
        // Signals compare objects by identity, so the copy below makes `cardEntry` count as
        // changed although its members are the same. If the fields report before there is an
        // entry, `entry &&` leaves it empty.
        change: ({ error, complete }) => {
          this.formError.set(error);
          this.pos.formComplete.set(complete);
          // what is typed next is another card
          if (!complete) this.pos.cardEntry.update((entry) => entry && { ...entry });
        },
      });
      const remove = () => {
        entry.remove();
        host.remove();
      };
      // The arrow functions keep calling the provider's own object even from the copies that
      // `change` makes. The entry is set before the check below, so that `clearCardAdd()` runs
      // with it in place.
      this.pos.cardEntry.set({ submit: () => entry.submit(), confirm: (secret) => entry.confirm(secret), remove });
      // the customer has been replaced while it was loading
      if (!this.pos.showAddCard()) this.pos.clearCardAdd();
    } catch (error) {
      // `cardEntry` is still empty here, so with `showAddCard` back at false the next press on
      // "Add card" reruns the effect and tries again.
      host.remove();
      this.formError.set((error as Error).message);
      this.pos.showAddCard.set(false);
    } finally {
      this.mounting.set(false);
    }
  }
}
