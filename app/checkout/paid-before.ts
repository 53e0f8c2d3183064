import { type Signal, computed, effect, inject, untracked } from '@angular/core';
import { AuthService } from '../core/auth.service';
import { PaymentService } from '../core/payment.service';
import { visits } from '../core/visits';

/** Tells those who come back to a page after they were cut off while paying that they have paid. `price` has cents. */
export function paidBeforeNote(price: () => number, location: () => string | null | undefined): Signal<string | null> {
  const [auth, payments] = [inject(AuthService), inject(PaymentService)];
  const visit = visits();
  effect(() => {
    visit();
    if (!auth.uid() || !payments.stripeKeyAvailable()) return;
    // "Pay" asks again
    untracked(() => void payments.findUnused().catch((error: unknown) => console.warn(error)));
  });
  return computed(() => payments.paidBefore(price(), location())?.text ?? null);
}
