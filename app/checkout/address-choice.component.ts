/*
 * Shows the address book as a group of radio buttons and keeps the choice in the shared
 * `ShippingService`, not in the component itself. The group takes its value from the
 * `selectedShippingAddress` signal, a change comes back as an id, and `select` turns that id into
 * the whole record before it writes the signal.
 */
import { Component, inject } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { ShippingService } from './shipping.service';

/** The person's addresses, of which one is chosen for whatever they are buying. It stands in a list. */
@Component({
  selector: 'app-address-choice',
  imports: [IonItem, IonRadio, IonRadioGroup],
  template: `
    <ion-radio-group
      allowEmptySelection
      aria-label="Address"
      [value]="shipping.selectedShippingAddress()?.id"
      (ionChange)="select($event.detail.value)"
    >
      @for (address of shipping.shippingAddresses(); track address.id) {
        <ion-item>
          <ion-radio justify="space-between" [value]="address.id">
            <h3>{{ address.recipientName }}</h3>
            <p>{{ address.streetAddress }}, {{ address.city }}</p>
            <p>
              {{ address.state }} {{ address.postcode || '' }} <span class="country">{{ address.country }}</span>
            </p>
          </ion-radio>
        </ion-item>
      }
    </ion-radio-group>
  `,
  styles: `
    :host {
      display: block;
    }
    ion-radio {
      width: 100%;
    }
    ion-radio::part(label) {
      flex: 1;
      white-space: normal;
    }
    ion-radio :is(h3, p) {
      margin: 0;
    }
    .country {
      text-transform: uppercase;
    }
  `,
})
export class AddressChoiceComponent {
  protected readonly shipping = inject(ShippingService);

  protected select(id: string | null | undefined): void {
    // With `allowEmptySelection` the chosen radio can be cleared, and then `id` is undefined. It
    // matches no address, so `find` gives undefined and null is stored. An id that has left the
    // list ends the same way.
    this.shipping.selectedShippingAddress.set(this.shipping.shippingAddresses().find((one) => one.id === id) ?? null);
  }
}
