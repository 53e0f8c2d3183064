import { computed, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { type UserRecord, fullName } from '#domain/user-records';
import { capitalise } from '#domain/users';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

/**
 * Whose page this is, and what else its address says. That is read once: while another page lies on top, the address is that
 * page's, and the member whom somebody handed over last may be another one.
 */
export function memberOfPage() {
  const [database, { paramMap, queryParamMap }] = [inject(DATABASE), inject(ActivatedRoute).snapshot];
  const uid = paramMap.get('uid')!;
  const record = live(() => database.doc<UserRecord>(`users/${uid}`));
  return { uid, path: `/controls/users/${uid}`, query: queryParamMap, record, name: computed(() => capitalise(fullName(record() ?? {}))) };
}

export type MemberOfPage = ReturnType<typeof memberOfPage>;
