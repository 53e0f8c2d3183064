import { Component, inject } from '@angular/core';
import { Counter } from '../sale';
import { PartComponent } from '../part.component';
import { CounterPaymentComponent } from '../payment.component';
import { CustomerNotesComponent } from './notes.component';
import { customerOffers } from './offers';
import { CustomerRewardsComponent } from './rewards.component';
import { CustomerSearchComponent } from './search.component';
import { CustomerSegmentsComponent } from './segments.component';
import { CustomerShippingComponent } from './shipping.component';

/** Whom the sale is for, and all that staff settle about them. */
@Component({
  selector: 'app-counter-customer',
  imports: [
    CounterPaymentComponent,
    CustomerNotesComponent,
    CustomerRewardsComponent,
    CustomerSearchComponent,
    CustomerSegmentsComponent,
    CustomerShippingComponent,
    PartComponent,
  ],
  template: `
    @if (counter.hasCustomer()) {
      <div class="list">
        <app-counter-part
          heading="User"
          icon="person"
          done
          [opens]="false"
          [line]="counter.customerName()"
          (remove)="counter.clearUser()"
        />
        <app-customer-rewards />
        <app-counter-payment />
        <app-customer-shipping />
        @if (!counter.guestDesignation()) {
          <app-customer-segments />
        }
        @if (!counter.guestDesignation() || counter.hasPaidLines()) {
          <app-customer-notes />
        }
      </div>
    } @else {
      <app-customer-search />
    }
  `,
})
export class CustomerComponent {
  protected readonly counter = inject(Counter);

  constructor() {
    customerOffers();
  }
}
