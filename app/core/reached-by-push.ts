import { type Signal, computed, inject } from '@angular/core';
import { isOpenApp } from '#domain/push-tokens';
import { DATABASE } from '../platform/hosts';
import { AuthService } from './auth.service';
import { live } from './live';

/** Whether push messages reach this person while the app is closed, on whichever device. Undefined until that is known. */
export function reachedByPush(): Signal<boolean | undefined> {
  const [auth, database] = [inject(AuthService), inject(DATABASE)];
  const devices = live(() => {
    const uid = auth.uid();
    return uid ? database.collection<{ id: string }>(`users/${uid}/pushTokens`) : null;
  });
  return computed(() => devices()?.some(({ id }) => !isOpenApp(id)));
}
