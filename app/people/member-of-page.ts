import { computed, inject, linkedSignal } from '@angular/core';
import { ActivatedRoute, type ParamMap, Router } from '@angular/router';
import { type UserRecord, nameOf } from '#domain/user-records';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

/**
 * Whose page this is, and what else its address says. While another page lies on top, the address is that page's, and the member
 * whom somebody handed over last may be another one.
 */
export function memberOfPage() {
  const [database, router, { paramMap, queryParamMap, url }] = [inject(DATABASE), inject(Router), inject(ActivatedRoute).snapshot];
  const uid = paramMap.get('uid')!;
  const record = live(() => database.doc<UserRecord>(`users/${uid}`));
  const own = `/${url.join('/')}`;
  /** The same page may be opened again, with another query or the same. */
  const query = linkedSignal<unknown, ParamMap>({
    source: router.lastSuccessfulNavigation,
    computation: (_, before) =>
      router.url.split('?')[0] === own ? router.parseUrl(router.url).queryParamMap : (before?.value ?? queryParamMap),
  });
  return {
    uid,
    path: `/controls/users/${uid}`,
    query: { get: (name: string) => query().get(name) },
    record,
    name: computed(() => (record() ? nameOf(record()) : '')),
  };
}

export type MemberOfPage = ReturnType<typeof memberOfPage>;
