import { firstValueFrom } from 'rxjs';
import type { Data } from '#domain/documents';
import type { ApiError } from '../core/cloud-api';
import type { PaymentService } from '../core/payment.service';

export interface NewUser {
  email: string;
  emailVerified: boolean;
  phoneNumber: string | null;
  password: string | null;
  displayName: string | null;
  photoUrl: string | null;
}

export const newImportUser = (): NewUser => ({
  email: '',
  emailVerified: false,
  phoneNumber: null,
  password: null,
  displayName: null,
  photoUrl: null,
});

/** Has an account made for somebody, or finds the one that their address has already. */
export async function accountFor(payments: PaymentService, user: NewUser & Data, source: string): Promise<{ uid: string; isNew: boolean }> {
  try {
    const { uid } = await firstValueFrom(payments.addUserPasswordUnset(user, source));
    return { uid, isNew: true };
  } catch (failure) {
    // An answer that is no JSON names the one who was there already
    const { status, error } = failure as ApiError;
    if (status !== 200 || !error['text']) throw failure;
    return { uid: error['text'], isNew: false };
  }
}
