import { Injectable, computed, effect, inject, signal } from '@angular/core';
import { round } from '#domain/money';
import { type CartLineRecord, orderTotals } from '#domain/orders';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { Overlays } from '../platform/overlays/overlays.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { Batch } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';

/** The person's cart. */
@Injectable({ providedIn: 'root' })
export class OrderService {
  private readonly database = inject(DATABASE);
  private readonly auth = inject(AuthService);
  private readonly analytics = inject(AnalyticsService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  private readonly stored = live(() => {
    const user = this.auth.userObject();
    return user ? this.database.collection<CartLineRecord>(`users/${user.id}/cart`) : null;
  }, null);
  private readonly guestCart = signal<CartLineRecord[]>([]);

  /** A guest's lines stay here until the member's own have arrived, so that signing in can take them along. */
  readonly cart = computed(() => this.stored() ?? this.guestCart());
  readonly total = computed(() => orderTotals(this.cart()).total);

  readonly round = round;

  constructor() {
    effect(() => {
      if (this.stored()) this.guestCart.set([]);
    });
  }

  /** Empties the cart as a part of another change, which says whether it was made. */
  async emptyWith(change: (empty: (batch: Batch) => void) => Promise<boolean>): Promise<void> {
    const lines = this.cart();
    const path = `users/${this.auth.uid()}/cart`;
    if (!(await change((batch) => lines.forEach(({ id }) => batch.delete(`${path}/${id}`))))) return;
    for (const { product } of lines) this.analytics.sendEvent('remove_from_cart', product['id'], product['title']);
    this.feedback.utilityMode.set('utility');
  }

  displayCart(): void {
    void this.overlays.openNamed('cart');
  }
}
