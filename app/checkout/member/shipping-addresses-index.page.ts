/*
 * Lists the addresses that `ShippingService` holds and opens the modal named "address" to add or
 * edit one. The navbar button and the list's own button both lead to the add mode, a press on a
 * row to the edit mode with that row's record. Nothing is written here and the modal's result
 * isn't used: the page shows what the signal holds.
 */
import { Component, inject } from '@angular/core';
import type { ShippingAddressRecord } from '#domain/shipping';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ShippingService } from '../shipping.service';

/** Somebody's own address book. */
@Component({
  selector: 'shipping-addresses-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="{ name: 'Addresses', icon: 'map' }">
      <app-navbar defaultBack="profile" utilityEmit utilityIcon="add-circle" utilityLabel="Add address" (utilityPress)="handleUtility()" />
      <app-member-list
        none="Addresses for your deliveries appear here."
        adds="Add address"
        (add)="handleUtility()"
        [of]="addresses"
        [row]="row"
      >
        <ng-template let-address>
          <p>
            {{ address.state }} {{ address.postcode || '' }} <span class="country">{{ address.country }}</span>
          </p>
        </ng-template>
      </app-member-list>
    </app-member-page>
  `,
  styles: `
    .country {
      text-transform: uppercase;
    }
  `,
})
export class ShippingAddressesIndex {
  private readonly overlays = inject(Overlays);
  protected readonly addresses = inject(ShippingService).shippingAddresses;

  /**
   * An arrow function in a field, because the template hands it on as a value and it still needs
   * `this`. Empty parts are filtered out before joining, so an address without a city leaves no
   * stray comma.
   */
  protected readonly row = (address: ShippingAddressRecord): MemberRow => ({
    heading: address.recipientName,
    line: [address.streetAddress, address.city].filter(Boolean).join(', '),
    press: () => this.editShippingAddress(address),
  });

  protected handleUtility() {
    return this.overlays.openNamed('address', { mode: 'add' });
  }

  private editShippingAddress(subjectAddress: ShippingAddressRecord) {
    return this.overlays.openNamed('address', { mode: 'edit', subjectAddress });
  }
}
