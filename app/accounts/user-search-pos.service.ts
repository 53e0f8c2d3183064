import { Injectable, computed, inject, signal } from '@angular/core';
import type { UserRecord } from '#domain/user-records';
import { storedName } from '#domain/users';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

/** Finds members by their whole names. What was found on one page still stands on the next. */
@Injectable({ providedIn: 'root' })
export class UserSearchPosService {
  private readonly database = inject(DATABASE);

  readonly firstName = signal('');
  readonly lastName = signal('');
  readonly displaySearch = computed(() => !!(storedName(this.firstName()) || storedName(this.lastName())));

  /** Five at most: whoever finds more has to say more. */
  readonly users = live(() => {
    if (!this.displaySearch()) return null;
    const names = Object.entries({ firstName: storedName(this.firstName()), lastName: storedName(this.lastName()) });
    return names
      .filter(([, name]) => name)
      .reduce((query, [field, name]) => query.where(field, '==', name), this.database.collection<UserRecord>('users').limit(5));
  }, []);

  clear() {
    this.firstName.set('');
    this.lastName.set('');
  }
}
