import { Injectable, computed, inject, signal } from '@angular/core';
import { type PersonSought, whoIs } from '#domain/people-search';
import type { UserRecord } from '#domain/user-records';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';
import { fitting, orWhoBeginsWith } from './people-sought';

/** Whoever finds as many has to say more. */
const most = 5;

/** Finds members by their names, or whole numbers or addresses. What was found on one page still stands on the next. */
@Injectable({ providedIn: 'root' })
export class UserSearchPosService {
  private readonly database = inject(DATABASE);

  readonly firstName = signal('');
  readonly lastName = signal('');
  /** Goes before everything else: nobody shares it. */
  readonly email = signal('');
  readonly telephone = signal('');

  private readonly sought = computed((): PersonSought => {
    const email = this.email();
    return email.trim() ? { email } : { firstName: this.firstName(), lastName: this.lastName(), phone: this.telephone() };
  });
  private readonly filters = computed(() => whoIs(this.sought()));
  readonly displaySearch = computed(() => this.filters().length > 0);

  readonly users = orWhoBeginsWith(
    live(() => (this.displaySearch() ? fitting(this.database.collection<UserRecord>('users').limit(most), this.filters()) : null), []),
    this.sought,
    () => most,
  );
  /** Whether whoever is sought may not be among them, though they are a member. */
  readonly mayBeMore = computed(() => this.displaySearch() && this.users().length === most);
  /** Whether there is nobody like that. */
  readonly none = computed(() => this.displaySearch() && !this.users.loading() && !this.users.error() && !this.users().length);

  clear() {
    for (const text of [this.firstName, this.lastName, this.email, this.telephone]) text.set('');
  }
}
