import { type WritableSignal, inject, linkedSignal } from '@angular/core';
import { AuthService } from './auth.service';

/** What somebody has chosen in this run of the app. The next person on this device begins without. */
export const perUserSignal = <T>(): WritableSignal<T | null> =>
  linkedSignal<unknown, T | null>({ source: inject(AuthService).uid, computation: () => null });
