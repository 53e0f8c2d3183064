/*
 * Finds the customer by name, email or phone and tells the sale who it is. The fields write
 * straight into the signals of `UserSearchPosService`, whose matches fill the list. Pressing a
 * match selects that user. The guest row shows only without an email, and the row for a new
 * account only if nobody was found and the trimmed email is valid. For matches by email, a lookup
 * of past payments decides whether staff are warned.
 */
import { Component, computed, inject, resource } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { IonList } from '@ionic/angular/ion-list';
import { isEmail } from '#domain/users';
import { contactOf, mayBeStranger, nameOf } from '#domain/user-records';
import { EmailEndingsComponent } from '../../accounts/email-endings.component';
import { UserSearchPosService } from '../../accounts/user-search-pos.service';
import { PaymentService } from '../../core/payment.service';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { PosTransaction } from '../sale';

/** Whom the sale is for: a member, a guest, or somebody who gets an account with it. */
@Component({
  selector: 'app-customer-search',
  imports: [EmailEndingsComponent, EmptyComponent, IonInput, IonList, ListRowComponent],
  template: `
    <h2 class="section">Select customer</h2>
    <div class="search" role="search">
      @for (field of fields; track field.placeholder) {
        <ion-input
          class="boxed"
          autocomplete="off"
          [type]="field.type"
          [placeholder]="field.placeholder"
          [aria-label]="field.placeholder"
          [value]="field.text()"
          (ionInput)="field.text.set($event.detail.value ?? '')"
        />
      }
    </div>
    <app-email-endings [email]="search.email()" (completed)="search.email.set($event)" />
    @if (search.users.error()) {
      <app-empty [of]="search.users" />
    }
    <ion-list>
      @for (user of search.displaySearch() ? search.users() : []; track user.id) {
        <app-list-row
          opens
          icon="person-circle"
          [heading]="nameOf(user)"
          [line]="contactOf(user)"
          [image]="user.photo"
          (press)="pos.selectUser(user)"
        />
      }
      @if (!search.email()) {
        <app-list-row opens icon="person" heading="Guest checkout" (press)="pos.guestDesignation.set(true)" />
      }
      @if (search.none() && isEmail(search.email().trim())) {
        <app-list-row opens icon="add-circle" heading="Add user" [line]="search.email()" (press)="pos.addDesignation.set(true)" />
      }
    </ion-list>
    @if (isUnsure()) {
      <p class="muted" role="status">Nobody has confirmed this address yet. Make sure that it is the right person.</p>
    }
    @if (search.none() && !search.email()) {
      <p class="muted" role="status">No member found. Numbers have to be complete. For somebody new, type their email, too.</p>
    } @else if (search.mayBeMore()) {
      <p class="muted" role="status">These are the first that fit. Type more of the name to see others.</p>
    } @else if (!search.displaySearch()) {
      <p class="muted">Type a name or a whole number to find a member.</p>
    }
  `,
  styles: `
    .search {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(140px, 1fr));
      gap: var(--space-8);
    }
    app-email-endings {
      margin-top: var(--space-4);
    }
  `,
})
export class CustomerSearchComponent {
  protected readonly contactOf = contactOf;
  protected readonly nameOf = nameOf;
  protected readonly pos = inject(PosTransaction);
  protected readonly search = inject(UserSearchPosService);
  protected readonly isEmail = isEmail;

  /**
   * Ids of the matches that may be strangers, and empty unless an email is typed and the results
   * are shown. Each run builds a new array, so equality goes by content: 'a,b' after 'a,b' counts
   * as unchanged. Without that, each new search result would send the payment lookup off again,
   * even with the same people in it. Order counts, so 'b,a' is a change.
   */
  private readonly unconfirmed = computed(
    () => (this.search.email() && this.search.displaySearch() ? this.search.users().filter(mayBeStranger) : []).map(({ id }) => id),
    { equal: (a, b) => a.join() === b.join() },
  );
  private readonly payments = inject(PaymentService);
  /**
   * Feeds `isUnsure`. If a and b are unconfirmed and only a has paid, b is not in the answer and
   * the warning shows; if both have paid, it doesn't. While the answer is loading there is no
   * value, so no warning yet. The error has to be looked at separately, as a failed lookup has no
   * value either.
   */
  private readonly paid = resource({
    // With undefined the resource stays idle and the loader isn't called, so no request goes out
    // for an empty list.
    params: () => (this.unconfirmed().length ? this.unconfirmed() : undefined),
    loader: ({ params }) => this.payments.havePaid(params),
  });
  /** Also when nobody can say who has paid. */
  protected readonly isUnsure = computed(
    () => !!this.paid.error() || (this.paid.hasValue() && this.unconfirmed().some((uid) => !this.paid.value()!.includes(uid))),
  );
  /**
   * Holds the signals themselves, not their values, so that one loop in the template can both read
   * and write them. The placeholder is also the label for screen readers and the key of the loop,
   * so it has to be different for each field.
   */
  protected readonly fields = [
    { placeholder: 'first', type: 'text', text: this.search.firstName },
    { placeholder: 'last', type: 'text', text: this.search.lastName },
    { placeholder: 'email', type: 'email', text: this.search.email },
    { placeholder: 'phone', type: 'tel', text: this.search.telephone },
  ] as const;
}
