import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { GivenRole } from './cloud-operations';
import { PaymentService } from './payment.service';
import { passwordTaker } from './with-password';

/** Gives people roles, which takes the password of whoever does it. False when that failed, of which they are told, or was called off. */
export function roleGiver() {
  const payments = inject(PaymentService);
  const takePassword = passwordTaker();

  return (given: readonly GivenRole[]) => takePassword((password) => firstValueFrom(payments.giveRoles(given, password)));
}
