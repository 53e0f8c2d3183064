/*
 * Shows what the sale holds and what else submitting it will do, and carries the button that
 * submits it. No copy of the sale is kept here: rows, tasks and the button's words are computed
 * from `PosTransaction` and `SaleService`, so a change made in another step appears by itself. A
 * row brings its own `remove`, which changes the transaction, and the rows are then computed anew.
 * They come in two lists because the fees stand between them. The button hands everything over to
 * `SubmissionService`.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { type BookingLine, type ProductLine, membershipPrice } from '#domain/pos';
import { sum } from '#domain/money';
import { countsAsPaid } from '#domain/payments';
import { asTitle, capitalise } from '#domain/users';
import { placeTimeWriter } from '../core/dates';
import { moneyWriter } from '../core/money';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { PosTransaction } from './sale';
import { SaleService } from './sale.service';
import { plural } from './stop';
import { SubmissionService } from './submission.service';
import { codeText, soldName, sumsText } from './texts';
import { PosTotalComponent } from './total.component';

/**
 * One shape for products, shipping, bookings, memberships and forms, so that a single template
 * draws them all. `price` is finished text, since a membership adds its interval to it, while
 * `before` stays a number that the template formats.
 */
interface Row {
  id: string;
  heading: string;
  line?: string;
  price?: string;
  /** What it cost before a code or a claim. */
  before?: number | null;
  /**
   * For cart lines this holds the line's place in its cart. Removing a line shifts the places
   * after it, which is why rows have to be computed from the cart again and never kept.
   */
  remove(): void;
}

/** Everything that `submit()` is going to do. */
@Component({
  selector: 'app-pos-review',
  imports: [
    EmptyComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonList,
    IonNote,
    IonToggle,
    ListRowComponent,
    NgTemplateOutlet,
    PosTotalComponent,
  ],
  template: `
    <h2 class="section">Review transaction</h2>
    @if (sale.unstored(); as unstored) {
      <div class="card" role="status">
        <h3>Not saved yet</h3>
        <p>{{ unstored.reason }}</p>
        @if (unstored.charged !== null) {
          <p>
            The card has paid {{ money(unstored.charged) }}. “Finish sale” saves it without charging it again. If you change something, the
            money goes back.
          </p>
        }
      </div>
    }
    @if (isEmpty()) {
      <app-empty icon="receipt-outline" heading="Nothing here yet" line="Add something to the transaction." />
    }
    @if (!isEmpty() || hasAccount()) {
      <ion-list>
        @if (!pos.addDesignation()) {
          <app-list-row icon="person" [heading]="pos.hasCustomer() ? pos.customerName() : 'No customer'" />
        }
        @for (task of tasks(); track task.heading) {
          <app-list-row [icon]="task.icon" [heading]="task.heading" [line]="task.line" />
        }
        @if (pos.unconfirmed().length) {
          <app-list-row
            icon="alert-circle"
            [heading]="'Not added yet: ' + pos.unconfirmed().join(', ')"
            line="“Customer” has a button for it."
          />
        }
        @if (hasAccount()) {
          <ion-item>
            <ion-toggle [checked]="submission.toUserOnSubmit()" (ionChange)="submission.toUserOnSubmit.set($event.detail.checked)">
              To the user's page afterwards
            </ion-toggle>
          </ion-item>
        }
        @if (pos.formComplete()) {
          <ion-item>
            <ion-toggle [checked]="pos.onChargeCard()" (ionChange)="pos.onChargeCard.set($event.detail.checked)">
              Don't charge card
            </ion-toggle>
          </ion-item>
        }
      </ion-list>
    }
    @if (pos.hasLines()) {
      <div class="list">
        @for (row of paidRows(); track row.id) {
          <ng-container *ngTemplateOutlet="line; context: { $implicit: row }" />
        }
        @if (pos.hasPaidLines() && pos.paysByCard()) {
          <app-list-row heading="Fees">
            <ion-note slot="end">{{ money(pos.calculateTotal().inappFee) }}</ion-note>
            <ion-button
              actions
              fill="clear"
              color="medium"
              [attr.aria-label]="pos.applyInappPaymentFees() ? 'Remove fees' : 'Apply fees'"
              (click)="pos.applyInappPaymentFees.set(!pos.applyInappPaymentFees())"
            >
              <ion-icon slot="icon-only" [name]="pos.applyInappPaymentFees() ? 'trash' : 'checkmark'" aria-hidden="true" />
            </ion-button>
          </app-list-row>
        }
        @for (row of otherRows(); track row.id) {
          <ng-container *ngTemplateOutlet="line; context: { $implicit: row }" />
        }
        <app-pos-total [line]="pos.hasToBePaid() ? asTitle(pos.paidWith() ?? 'Not paid') : null" />
      </div>
    }
    <ion-button expand="block" [disabled]="(isEmpty() && !sale.begun()) || pos.isPricing()" (click)="submission.submit()">
      {{ deed() }}
    </ion-button>
    <ng-template #line let-row>
      <app-list-row class="capitalize" [heading]="row.heading" [line]="row.line">
        @if (row.price) {
          <ion-note slot="end">
            @if (row.before) {
              <s>{{ money(row.before) }}</s>
            }
            {{ row.price }}
          </ion-note>
        }
        <ion-button actions fill="clear" color="medium" [attr.aria-label]="'Remove ' + row.heading" (click)="row.remove()">
          <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
        </ion-button>
      </app-list-row>
    </ng-template>
  `,
  styles: `
    :host {
      display: block;
    }
    .card > :first-child {
      margin-top: 0;
    }
    .card > :last-child {
      margin-bottom: 0;
    }
  `,
})
export class PosReviewComponent {
  protected readonly money = moneyWriter();
  protected readonly asTitle = asTitle;
  protected readonly time = placeTimeWriter();
  protected readonly pos = inject(PosTransaction);
  protected readonly sale = inject(SaleService);
  protected readonly submission = inject(SubmissionService);

  /**
   * A customer alone leaves the review empty, while a new account, a note, a task or a change of
   * groups does not. The button still works on an empty review if a sale has been begun.
   */
  protected readonly isEmpty = computed(() => !this.pos.hasLines() && !this.tasks().length);

  /**
   * An account that is yet to be created counts as well, as it will exist once the sale is
   * submitted. A guest has none, and so no page to go to afterwards.
   */
  protected readonly hasAccount = computed(() => !!this.pos.selectedUser() || this.pos.addDesignation());

  /** What the button does, with the sum where money is taken. */
  protected readonly deed = computed(() => {
    const { pos } = this;
    // Comes first, because a card that has paid must not be offered another charge. The comparison
    // is with null, so a charge of 0 counts as well, and `?? null` covers the case that nothing is
    // unstored.
    if ((this.sale.unstored()?.charged ?? null) !== null) return 'Finish sale';
    if (!pos.hasToBePaid()) return 'Save';
    const due = sumsText(pos.dues().now, this.money);
    // With $20 due now, a card gives "Charge $20" and a method that counts as paid "Take $20".
    // What remains is saved as unpaid.
    if (pos.paysByCard()) return `Charge ${due}`;
    return countsAsPaid(pos.paymentMethod()) ? `Take ${due}` : 'Save as unpaid';
  });

  /** What happens beside the sale. */
  protected readonly tasks = computed(() => {
    const { pos } = this;
    // The template tracks tasks by `heading`, so no two of them may read the same.
    const tasks: { icon: string; heading: string; line?: string }[] = [];
    if (pos.addDesignation()) {
      // Fields left empty drop out, so a missing phone number leaves no stray space at the end.
      const person = [pos.firstNameSearch(), pos.lastNameSearch(), pos.telephoneSearch()].filter(Boolean).join(' ');
      const heading = `Will create user with email: "${pos.emailNameSearch()?.trim()}". ${capitalise(person)}`;
      tasks.push({ icon: 'person-add', heading, line: pos.addsCard() ? 'Will also add a card to the account.' : undefined });
    }
    // For a new account the card is already mentioned in that account's own line, so this
    // condition keeps it from being listed twice.
    if (pos.addsCard() && !pos.addDesignation()) tasks.push({ icon: 'card', heading: 'Will add a card to the account.' });
    if (pos.addTask()) tasks.push({ icon: 'checkbox', heading: 'Will add crm "task"' });
    const note = pos.noteMode() === 'record' ? 'Will add "record"' : 'Will add the note to the invoice';
    if (pos.addNote()) tasks.push({ icon: 'document-text', heading: note });
    if (pos.addUserGrouping()) {
      // The two directions are asked for separately, and an empty one gets no line: two groups
      // joined and none left gives a single task that says "2".
      const [joined, left] = [pos.returnGroups('activate'), pos.returnGroups('deactivate')];
      if (joined.length) tasks.push({ icon: 'people', heading: `Will add user to "${joined.length}" group${plural(joined)}.` });
      if (left.length) tasks.push({ icon: 'people', heading: `Will remove user from "${left.length}" group${plural(left)}.` });
    }
    return tasks;
  });

  protected readonly paidRows = computed((): Row[] => {
    const { pos } = this;
    const shipping = pos.selectedShippingMethod();
    const products = pos.cart().map((line, place) => {
      return { ...this.rowOf(line, line.quantity, 'Discount: '), heading: soldName(line), remove: () => pos.removeFromCart(place) };
    });
    const bookings = pos.bookingCart().map((line, place) => {
      const when = line.startTime && this.time(line.startTime, line.bookable.availableAt);
      const waits = line.waits && '(Waitlist)';
      // The reduction is taken out of the row here to be joined with the time and the waitlist
      // mark below. Left in the spread, it would be one `line` and the joined text another.
      // Whichever of the three is missing drops out.
      const { line: reduced, ...row } = this.rowOf(line, 1, '');
      return {
        ...row,
        heading: soldName(line),
        line: [when, waits, reduced].filter(Boolean).join(' '),
        remove: () => pos.removeFromBookingCart(place),
      };
    });
    const sent = shipping && {
      id: 'shipping',
      heading: shipping.name,
      price: this.money(shipping.price),
      // Shipping is in no cart, so removing it means clearing the choice.
      remove: () => pos.selectedShippingMethod.set(null),
    };
    // A chosen shipping method is listed only beside at least one product; with bookings alone it
    // gets no row.
    return [...products, ...(sent && products.length ? [sent] : []), ...bookings];
  });

  protected readonly otherRows = computed((): Row[] => [
    ...this.pos.subscribableCart().map((line, place) => {
      // The price becomes text such as "$20/month", so the interval can't be taken for a single
      // payment. Forms below get no price at all, and the template then leaves the note out.
      const { amount, interval } = membershipPrice(line);
      return {
        id: line.id,
        heading: soldName(line),
        price: `${this.money(amount, line.subscribable)}/${interval}`,
        remove: () => this.pos.removeFromSubscribableCart(place),
      };
    }),
    ...this.pos.formCart().map(({ id, form }, place) => ({
      id,
      heading: soldName({ form }),
      remove: () => this.pos.removeFromFormCart(place),
    })),
  ]);

  /**
   * Shared by products and bookings. `price` is what is left after the discount, so `before` adds
   * the two up again: a price of 15 with a discount of 5 shows 20 struck out beside 15. Without a
   * discount it is null and nothing is struck out.
   */
  private rowOf(line: ProductLine | BookingLine, quantity: number, word: string) {
    const { id, price, discount, discountActive, rewardActive, rewardEligibleClaimer: rule } = line;
    // The cost grows with the quantity and the percentage does not: a claim cost of 50, a quantity
    // of 3 and a discount of 10 read "(Reward: 150 for 10% discount)". In `line`, an active code
    // is shown in place of the reward, and the closing `|| undefined` keeps a false out of the
    // row.
    const reward = rewardActive && `(Reward: ${(rule?.claimCost ?? 0) * quantity} for ${rule?.claimDiscount ?? 0}% discount)`;
    return {
      id,
      price: this.money(price),
      before: discount ? sum([price, discount]) : null,
      line: (discountActive && `(${word}${codeText(discountActive, 6, '...', this.money)})`) || reward || undefined,
    };
  }
}
