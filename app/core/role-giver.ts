import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { Overlays } from '../platform/overlays/overlays.service';
import type { GivenRole } from './cloud-operations';
import { PaymentService } from './payment.service';
import { UiFeedbackService } from './ui-feedback.service';
import { withPassword } from './with-password';

/** Gives people roles, which takes the password of whoever does it. False when that failed, of which they are told, or was called off. */
export function roleGiver() {
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);
  const payments = inject(PaymentService);

  return async (given: readonly GivenRole[]): Promise<boolean> => {
    let isGiven = false;
    const giving = async () => (isGiven = await withPassword(overlays, (password) => firstValueFrom(payments.giveRoles(given, password))));
    return (await feedback.saved(giving())) && isGiven;
  };
}
