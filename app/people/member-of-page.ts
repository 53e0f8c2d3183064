import { computed, inject } from '@angular/core';
import { type UserRecord, nameOf } from '#domain/user-records';
import { pagePath, pageQuery } from '../core/address';
import { liveRecord } from '../core/live-copy';
import { DATABASE } from '../platform/hosts';

/** Whose page this is, and what else its address says. While another page lies on top, the address is that page's. */
export function memberOfPage() {
  const database = inject(DATABASE);
  const uid = pagePath().get('uid')!;
  const query = pageQuery();
  const record = liveRecord(() => database.doc<UserRecord>(`users/${uid}`));
  return {
    uid,
    path: `/controls/users/${uid}`,
    query,
    record,
    name: computed(() => (record() ? nameOf(record()) : '')),
  };
}

export type MemberOfPage = ReturnType<typeof memberOfPage>;
