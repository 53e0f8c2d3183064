import { Injectable, computed, effect, inject, signal } from '@angular/core';
import type { Data } from '#domain/documents';
import { round } from '#domain/money';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { Overlays } from '../core/overlays.service';
import { DATABASE } from '../platform/hosts';

/** `users/{uid}/cart/{id}` */
export interface CartLineRecord extends Data {
  /** Null for a guest's line, which waits in memory. */
  id: string | null;
  product: Data;
  quantity: number;
  /** For all of them, less what was taken off. */
  price: number;
}

/** The person's cart. */
@Injectable({ providedIn: 'root' })
export class OrderService {
  private readonly database = inject(DATABASE);
  private readonly auth = inject(AuthService);
  private readonly overlays = inject(Overlays);

  private readonly stored = live(() => {
    const user = this.auth.userObject();
    return user ? this.database.collection<CartLineRecord>(`users/${user.id}/cart`) : null;
  }, null);
  private readonly guestCart = signal<CartLineRecord[]>([]);

  /** A guest's lines stay here until the member's own have arrived, so that signing in can take them along. */
  readonly cart = computed(() => this.stored() ?? this.guestCart());
  readonly total = computed(() =>
    round(
      this.cart().reduce((sum, line) => sum + line.price, 0),
      2,
    ),
  );

  readonly round = round;

  constructor() {
    effect(() => {
      if (this.stored()) this.guestCart.set([]);
    });
  }

  async displayCart(): Promise<void> {
    const { CartComponent } = await import('./cart.component');
    void this.overlays.openModal(CartComponent, {}, { breakpoints: [0, 1], initialBreakpoint: 1 });
  }
}
