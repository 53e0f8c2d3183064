import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { AnalyticsService } from '../core/analytics.service';
import { PaymentService } from '../core/payment.service';
import { passwordTaker } from '../core/with-password';
import { Overlays } from '../platform/overlays/overlays.service';

/**
 * Stores the keys of the business's account at the card service once they work there, both or neither. In the place of others they take a
 * manager's password. Says so where that fails.
 */
export function connectStripe() {
  const analytics = inject(AnalyticsService);
  const overlays = inject(Overlays);
  const payments = inject(PaymentService);
  const takePassword = passwordTaker();

  return async (publishable: string, secret: string): Promise<boolean> => {
    const [publishableKey, secretKey] = [publishable.trim(), secret.trim()];
    let typed: string | undefined;
    let stays: string | undefined;
    const store = (moves: boolean) =>
      takePassword(
        async (password = typed) => {
          typed = password;
          ({ stays } = await firstValueFrom(payments.setCardKeys(publishableKey, secretKey, moves, password)));
        },
        { asks: false },
      );
    if (!(await store(false))) return false;
    if (stays && !((await overlays.confirm('Another account?', stays, 'Use the new keys')) && (await store(true)))) return false;
    await analytics.trackChange('integration-stripe-publishable', stripePublishablePath, 'set', {}, { publishableKey });
    await analytics.trackChange('integration-stripe-secret', stripeSecretPath, 'set', {}, { redacted: 'true' });
    return true;
  };
}
