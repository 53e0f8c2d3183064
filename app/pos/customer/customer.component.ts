/*
 * Shows the search until the sale has a customer, and from then on the parts that belong to that
 * customer. Guests get no segments, and notes only once there are paid lines. The choices live in
 * `PosTransaction`, so the parts don't pass anything to each other, and clearing the user there is
 * how the sale lets go of the customer.
 */
import { Component, inject } from '@angular/core';
import { PosTransaction } from '../sale';
import { PartComponent } from '../part.component';
import { PosPaymentComponent } from '../payment.component';
import { CustomerNotesComponent } from './notes.component';
import { customerOffers } from './offers';
import { CustomerRewardsComponent } from './rewards.component';
import { CustomerSearchComponent } from './search.component';
import { CustomerSegmentsComponent } from './segments.component';
import { CustomerShippingComponent } from './shipping.component';

/** Whom the sale is for, and all that staff settle about them. */
@Component({
  selector: 'app-pos-customer',
  imports: [
    PosPaymentComponent,
    CustomerNotesComponent,
    CustomerRewardsComponent,
    CustomerSearchComponent,
    CustomerSegmentsComponent,
    CustomerShippingComponent,
    PartComponent,
  ],
  template: `
    @if (pos.hasCustomer()) {
      <div class="list">
        <app-pos-part heading="User" icon="person" done [opens]="false" [line]="pos.customerName()" (remove)="pos.clearUser()" />
        <app-customer-rewards />
        <app-pos-payment />
        <app-customer-shipping />
        @if (!pos.guestDesignation()) {
          <app-customer-segments />
        }
        @if (!pos.guestDesignation() || pos.hasPaidLines()) {
          <app-customer-notes />
        }
      </div>
    } @else {
      <app-customer-search />
    }
  `,
})
export class CustomerComponent {
  protected readonly pos = inject(PosTransaction);

  constructor() {
    // It injects services and starts effects, which works only in an injection context such as
    // this constructor. The effects end with this component, and do nothing as long as no user
    // with a uid is selected.
    customerOffers();
  }
}
