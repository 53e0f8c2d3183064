import { Injectable, computed, inject, signal } from '@angular/core';
import { whoIs } from '#domain/people-search';
import type { UserRecord } from '#domain/user-records';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

/** Finds members by their whole names, numbers or addresses. What was found on one page still stands on the next. */
@Injectable({ providedIn: 'root' })
export class UserSearchPosService {
  private readonly database = inject(DATABASE);

  readonly firstName = signal('');
  readonly lastName = signal('');
  /** Goes before everything else: nobody shares it. */
  readonly email = signal('');
  readonly telephone = signal('');

  private readonly filters = computed(() => {
    const email = this.email();
    return whoIs(email.trim() ? { email } : { firstName: this.firstName(), lastName: this.lastName(), phone: this.telephone() });
  });
  readonly displaySearch = computed(() => this.filters().length > 0);

  /** Five at most: whoever finds more has to say more. */
  readonly users = live(() => {
    if (!this.displaySearch()) return null;
    return this.filters().reduce(
      (query, { field, op, value }) => query.where(field, op, value),
      this.database.collection<UserRecord>('users').limit(5),
    );
  }, []);
  /** Whether there is nobody like that. */
  readonly none = computed(() => this.displaySearch() && !this.users.loading() && !this.users.error() && !this.users().length);

  clear() {
    for (const text of [this.firstName, this.lastName, this.email, this.telephone]) text.set('');
  }
}
