/*
 * Shows the shipping method, the address and a map for one order, leaving out each part the order
 * lacks. The tick button appears while the order isn't marked as shipped, and pressing it closes
 * the modal with the role 'save'. The caller acts on that role, so renaming it here would silently
 * stop the order from being marked.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { pointOf } from '#domain/locations';
import type { OrderRecord } from '#domain/orders';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { MapComponent } from '../../platform/maps/map.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { FactsComponent } from '../../kit/facts.component';

/** How an order reaches its buyer, and where. Whoever opens it writes down that it is on its way. */
@Component({
  selector: 'order-shipping',
  imports: [FactsComponent, IonButton, IonContent, IonIcon, MapComponent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Shipping details">
      @if (!order().shipped) {
        <ion-button end aria-label="Mark as shipped" (click)="overlays.closeModal({ markShipped: true }, 'save')">
          <ion-icon slot="icon-only" name="checkbox" aria-hidden="true" />
        </ion-button>
      }
    </app-modal-header>
    <ion-content>
      <div class="page">
        @if (order().shippingMethod; as method) {
          <h2 class="section">Method</h2>
          <app-facts
            [of]="[
              ['Shipping method:', method.name],
              ['Description:', method.description],
            ]"
          />
        }
        @if (order().shippingAddress; as address) {
          <h2 class="section">Address</h2>
          <app-facts
            [of]="[
              ['Name:', address.recipientName],
              ['C/O:', address.co],
              ['Street address:', address.streetAddress],
              ['City:', address.city],
              ['State:', address.state],
              ['Postcode:', address.postcode],
              ['Country:', address.country],
            ]"
          />
        }
        @if (point(); as point) {
          <app-map [centre]="point" [zoom]="12" [markers]="[point]" />
        }
      </div>
    </ion-content>
  `,
})
export class OrderShippingModal {
  /**
   * Reachable from the template, whose button closes the modal directly.
   */
  protected readonly overlays = inject(Overlays);
  /**
   * Required, so reading it before the opener has set it throws.
   */
  readonly order = input.required<OrderRecord>();
  /**
   * An order without an address passes undefined to pointOf. The map is drawn when the result is
   * truthy, centred on the point and with that same point as its one marker.
   */
  protected readonly point = computed(() => pointOf(this.order().shippingAddress?.location));
}
