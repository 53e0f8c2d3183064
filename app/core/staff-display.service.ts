import { Injectable, computed, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import { DATABASE } from '../platform/hosts';
import { AuthService } from './auth.service';
import { live } from './live';

/** What staff pages know about their location: its counters, set-up flags and own pages. */
@Injectable({ providedIn: 'root' })
export class StaffDisplayService {
  private readonly database = inject(DATABASE);
  private readonly auth = inject(AuthService);

  /** Which groups of built-in pages this app offers. */
  readonly features = live<Data | null, null>(() => (this.auth.uid() ? this.database.doc('features/features') : null), null);
  readonly activeLocationStaffDisplay = computed(() => (this.auth.userObject() ? this.auth.getCurrentActiveLocationLid() : null));
  readonly staffDisplay = live<Data | null, null>(() => {
    const location = this.activeLocationStaffDisplay();
    return location ? this.database.doc(`staffDisplay/${location}`) : null;
  }, null);
}
