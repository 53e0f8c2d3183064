import { type WritableSignal, inject, linkedSignal } from '@angular/core';
import { AuthService } from './auth.service';

/** A signal that is reset when another person signs in. */
export const perUserSignal = <T>(): WritableSignal<T | null> =>
  linkedSignal<unknown, T | null>({ source: inject(AuthService).uid, computation: () => null });
