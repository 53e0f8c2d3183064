/*
 * Lets a member pick one of their addresses and closes with it as the answer. The choice isn't
 * kept here but read from the shared `ShippingService`, and `chosen` accepts it only if it is
 * among the member's own addresses. `select` then answers, opens the form for a new address or
 * points to the list, depending on what is there.
 */
import { Component, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { AddressChoiceComponent } from '../../checkout/address-choice.component';
import { ShippingService } from '../../checkout/shipping.service';
import { missingGuide } from '../../core/to-missing';
import { EmptyComponent } from '../../kit/empty.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';

/** Answers with the address to which a subscription is delivered. */
@Component({
  selector: 'app-delivery-address',
  imports: [AddressChoiceComponent, EmptyComponent, IonButton, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Addresses">
      <ion-button end fill="clear" aria-label="Add address" (click)="manageShippingAddresses('add')">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
    </app-modal-header>
    <div class="page">
      @if (addresses().length) {
        <div class="list"><app-address-choice /></div>
      } @else {
        <app-empty
          icon="map-outline"
          line="Addresses for your deliveries appear here."
          button="Add address"
          [of]="addresses"
          (press)="manageShippingAddresses('add')"
        />
      }
    </div>
    <div class="foot">
      <ion-button expand="block" (click)="select()">
        <ion-icon slot="start" name="cube" aria-hidden="true" />
        Select
      </ion-button>
    </div>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      background: var(--ground);
    }
    .page {
      width: 100%;
      overflow-y: auto;
    }
    .foot {
      width: 100%;
      padding-bottom: calc(var(--space-16) + var(--ion-safe-area-bottom, 0px));
    }
  `,
})
export class DeliveryAddressModal {
  protected readonly overlays = inject(Overlays);
  private readonly shipping = inject(ShippingService);
  /**
   * The service's own signal and not a copy, so an address that is added to it shows up here while
   * the modal is open.
   */
  protected readonly addresses = this.shipping.shippingAddresses;
  /** What was chosen at the checkout may be the address of a location. */
  protected readonly chosen = computed(() => this.addresses().find(({ id }) => id === this.shipping.selectedShippingAddress()?.id));

  private readonly toMissing = missingGuide();

  protected select(): Promise<unknown> {
    // The address goes along as data, and the role tells the opener that this is an answer and not
    // a mere closing.
    if (this.chosen()) return this.overlays.closeModal(this.chosen(), 'selected');
    // Has to come before the last step: without addresses the template draws no `.list` to which
    // the guide could point.
    if (!this.addresses().length) return this.manageShippingAddresses('add');
    return this.toMissing('.list', 'Please choose an address first.');
  }

  /**
   * Serves both add buttons as well as `select`. It doesn't close this modal, so the member still
   * has to press Select afterwards.
   */
  protected manageShippingAddresses(mode: 'add') {
    return this.overlays.openNamed('address', { mode });
  }
}
