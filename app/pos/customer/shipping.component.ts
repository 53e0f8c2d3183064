/*
 * Lets staff choose a shipping method and an address for the sale. Both are signals of
 * `PosTransaction`, set directly from here. The list offers just what is still open: methods until
 * one is chosen, addresses until one is chosen. A new address comes from the 'address' overlay, is
 * stored first if the customer has an account, and is then chosen like the others.
 */
import { Component, type WritableSignal, computed, inject, signal } from '@angular/core';
import { byIndex } from '#domain/collections';
import { type ShippingAddressRecord, type ShippingMethodRecord, shippingMethodsPath } from '#domain/shipping';
import { live } from '../../core/live';
import { moneyWriter } from '../../core/money';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ListRowComponent } from '../../kit/list-row.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { PosTransaction } from '../sale';
import { PartComponent } from '../part.component';

/** How an order reaches the customer, and where. */
@Component({
  selector: 'app-customer-shipping',
  imports: [ListRowComponent, PartComponent],
  template: `
    <app-pos-part
      heading="Manage addresses"
      icon="location"
      [line]="chosen()"
      [done]="!!(method() || address())"
      [missing]="missing()"
      [(open)]="showUserShipping"
      (remove)="clear()"
    >
      <div class="list">
        @if (!method()) {
          @for (one of methods(); track one.id) {
            <app-list-row
              opens
              class="capitalize"
              [detail]="false"
              [heading]="one.name"
              [note]="money(one.price)"
              (press)="choose(method, one)"
            />
          }
        }
        @if (!address()) {
          @for (one of pos.selectedUserShippingAddresses(); track one.id) {
            <app-list-row opens [detail]="false" [heading]="textOf(one)" (press)="choose(address, one)" />
          }
          <app-list-row opens icon="add" heading="Add" [detail]="false" (press)="manageShippingAddresses()" />
        }
      </div>
    </app-pos-part>
  `,
  styles: `
    :host {
      display: block;
    }
  `,
})
export class CustomerShippingComponent {
  protected readonly money = moneyWriter();
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  protected readonly pos = inject(PosTransaction);

  protected readonly showUserShipping = signal(false);
  /**
   * This and `address` are the sale's own signals, not copies. The template passes one of them to
   * `choose()` to say which of the two is being filled.
   */
  protected readonly method = this.pos.selectedShippingMethod;
  protected readonly address = this.pos.selectedShippingAddress;

  private readonly shippingMethods = live(() => this.database.collection<ShippingMethodRecord>(shippingMethodsPath), []);
  /**
   * `toSorted` makes a new array, so the one held by the live signal keeps its order.
   */
  protected readonly methods = computed(() => this.shippingMethods().toSorted(byIndex));

  /**
   * Empty parts are dropped before joining, so an address without a city has no double space in
   * it.
   */
  protected readonly textOf = ({ recipientName, streetAddress, city, country, postcode }: ShippingAddressRecord) =>
    [recipientName, streetAddress, city, country, postcode].filter(Boolean).join(' ');
  /**
   * A method alone gives just its name. With an address, the two are joined by a comma, and with
   * neither the line is empty.
   */
  protected readonly chosen = computed(() =>
    [this.method()?.name, this.address() && this.textOf(this.address()!)].filter(Boolean).join(', '),
  );

  /** What people collect needs no address. */
  protected readonly missing = computed(() => {
    // Comes first because it holds whatever the settings say, even if no selection is required.
    if (this.pos.undeliverable()) return true;
    if (!this.pos.cart().length || !this.pos.checkoutSettings()?.requireShippingSelection) return false;
    // Only an explicit false frees a method from the address. If `requiresAddress` isn't set, an
    // address is still asked for.
    return !this.method() || (this.method()!.requiresAddress !== false && !this.address());
  });

  protected choose<T>(what: WritableSignal<T | null>, one: T) {
    what.set(one);
    // The part folds once both are there. After the first of them it stays open for the other.
    if (this.method() && this.address()) this.showUserShipping.set(false);
  }

  protected clear() {
    this.method.set(null);
    this.address.set(null);
  }

  /** Guests have no list of addresses. Their order has it all the same. */
  protected async manageShippingAddresses() {
    // Remembered before the overlay opens, since another customer may be selected by the time it
    // closes. The last line compares the two.
    const uid = this.pos.returnUserProperty('uid');
    const { data: address, role } = await this.overlays.openNamed<ShippingAddressRecord>('address', { mode: 'add', operator: 'pos' });
    // 'pos' is the operator passed in above. If the overlay closes with another role or without an
    // address, nothing changes.
    if (role !== 'pos' || !address) return;
    // With an account, the address is chosen only after it was saved, and a failed save ends here.
    // A guest has no uid, so the write is skipped.
    if (uid && !(await this.feedback.saved(this.database.doc(`users/${uid}/shippingAddresses/${address.id}`).set(address)))) return;
    // If the customer has changed meanwhile, the address stays stored with the first one but isn't
    // put on the sale of the other.
    if (uid === this.pos.returnUserProperty('uid')) this.choose(this.address, address);
  }
}
