import { inject } from '@angular/core';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import type { StripePaymentMethod } from '#domain/payments';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** Who stands at the counter often doesn't know of these settings. */
export const noWayInStore = 'There is no way to pay in store yet. Add one under Editor, Settings, Store, In-store Payment.';

interface Offered {
  /** Those that its member has saved. */
  cards?: readonly StripePaymentMethod[];
  /** Which of the ways to pay in store. */
  fits?: (method: string) => boolean;
}

/** For staff's pages: asks how something is paid, in store or by card. Null when nothing was chosen. */
export function paymentQuestion() {
  const database = inject(DATABASE);
  const overlays = inject(Overlays);
  const stored = database.doc<CheckoutSettings>(checkoutSettingsPath);
  const settings = live(() => stored);

  return async (header: string, { cards, fits = () => true }: Offered = {}): Promise<string | StripePaymentMethod | null> => {
    // On a slow line the page is there before its settings
    const known = settings() ?? (await stored.get().catch(() => null));
    const methods = (known?.instorePaymentMethods ?? []).filter(fits);
    const { data, role } = await overlays.ask<string | StripePaymentMethod>({
      header,
      message: methods.length || cards?.length ? undefined : noWayInStore,
      inputs: [
        ...methods.map((name) => ({ type: 'radio' as const, label: cards ? `${name} (in-store)` : name, value: name })),
        ...(cards ?? []).map((saved) => ({
          type: 'radio' as const,
          value: saved,
          label: `Charge ${saved.card.brand} ${saved.card.last4}`,
        })),
      ],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Ok', role: 'paid' },
      ],
    });
    return (role === 'paid' && data?.values) || null;
  };
}
