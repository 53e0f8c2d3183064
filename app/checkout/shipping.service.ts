/*
 * Keeps the lists of shipping methods and of the person's addresses live, and holds the choice
 * made from each. Two effects run whenever a list changes and bring the matching choice up to
 * date, so a choice follows edits made to its record. The methods are put in order by byIndex
 * before anything else here reads them.
 */
import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import { byIndex } from '#domain/collections';
import { type ShippingAddressRecord, type ShippingMethodRecord, addressNow, shippingMethodsPath } from '#domain/shipping';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { perUserSignal } from '../core/per-user-signal';
import { DATABASE } from '../platform/hosts';

/** The ways of shipping, the person's addresses, and what they have chosen for the purchase they are at. */
@Injectable({ providedIn: 'root' })
export class ShippingService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);

  private readonly methods = live(() => this.database.collection<ShippingMethodRecord>(shippingMethodsPath), []);
  readonly loading = this.methods.loading;
  readonly shippingMethods = computed(() => this.methods().toSorted(byIndex));
  readonly shippingAddresses = live(() => {
    const uid = this.auth.uid();
    return uid ? this.database.collection<ShippingAddressRecord>(`users/${uid}/shippingAddresses`) : null;
  }, []);

  readonly selectedShippingMethod = perUserSignal<ShippingMethodRecord>();
  /** It stays while they choose another method. */
  readonly selectedShippingAddress = perUserSignal<ShippingAddressRecord>();

  constructor() {
    let before: ShippingAddressRecord[] = [];
    effect(() => {
      const addresses = this.shippingAddresses();
      if (this.shippingAddresses.loading()) return;
      this.selectedShippingAddress.update((chosen) => addressNow(addresses, chosen, before));
      // This has to come after the update: addressNow compares the new list with the one from the
      // run before, and the other order would hand it the same list twice.
      before = addresses;
    });
    effect(() => {
      const methods = this.shippingMethods();
      // Read untracked, so that choosing a method does not run this effect again. A chosen method
      // is swapped for the fresh record with its id, or cleared when the id is gone.
      const chosen = untracked(this.selectedShippingMethod);
      if (chosen && !this.loading()) this.selectedShippingMethod.set(methods.find(({ id }) => id === chosen.id) ?? null);
    });
  }

  returnShippingMethodFromId(id: string): ShippingMethodRecord | undefined {
    return this.shippingMethods().find((method) => method.id === id);
  }
}
