import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { AnalyticsService } from '../core/analytics.service';
import { PaymentService } from '../core/payment.service';
import { passwordTaker } from '../core/with-password';

/**
 * Stores the keys of the business's account at the card service, both or neither. In the place of others they take a manager's password.
 * Says so where that fails.
 */
export function connectStripe() {
  const analytics = inject(AnalyticsService);
  const payments = inject(PaymentService);
  const takePassword = passwordTaker();

  return async (publishable: string, secret: string): Promise<boolean> => {
    const [publishableKey, secretKey] = [publishable.trim(), secret.trim()];
    const store = (password?: string) => firstValueFrom(payments.setCardKeys(publishableKey, secretKey, password));
    if (!(await takePassword(store, { asks: false }))) return false;
    await analytics.trackChange('integration-stripe-publishable', stripePublishablePath, 'set', {}, { publishableKey });
    await analytics.trackChange('integration-stripe-secret', stripeSecretPath, 'set', {}, { redacted: 'true' });
    return true;
  };
}
