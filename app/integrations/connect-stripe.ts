import { inject } from '@angular/core';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { AnalyticsService } from '../core/analytics.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';

/** Stores the keys of the business's account at the card service, both or neither. Says so where that fails. */
export function connectStripe() {
  const analytics = inject(AnalyticsService);
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);

  return async (publishable: string, secret: string): Promise<boolean> => {
    const [publishableKey, secretKey] = [publishable.trim(), secret.trim()];
    const write = database.batch().set(stripePublishablePath, { publishableKey }).set(stripeSecretPath, { secretKey }).commit();
    if (!(await feedback.saved(write))) return false;
    await analytics.trackChange('integration-stripe-publishable', stripePublishablePath, 'set', {}, { publishableKey });
    await analytics.trackChange('integration-stripe-secret', stripeSecretPath, 'set', {}, { redacted: 'true' });
    return true;
  };
}
