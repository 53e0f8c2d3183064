import { computed, inject } from '@angular/core';
import { recordText } from '#domain/forms/records';
import { type FormRecord, formsPath } from '#domain/forms/form';
import {
  type PermissionLetter,
  type RelatorImplementationRecord,
  type RelatorRecord,
  implementationsPath,
  peopleIn,
} from '#domain/relators';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { PeopleService } from '../../core/people.service';
import { DATABASE } from '../../platform/hosts';
import { RelatorHelpersService } from '../relator-helpers.service';

export type SharedRecord = ReturnType<typeof sharedRecord>;

/** One shared record as its pages follow it: its kind, its base form, and what this person may do in it. */
export function sharedRecord(rid: string, riid: string | null) {
  const auth = inject(AuthService);
  const database = inject(DATABASE);
  const helpers = inject(RelatorHelpersService);
  const people = inject(PeopleService);

  const path = `${implementationsPath(rid)}/${riid}`;
  const relator = live(() => database.doc<RelatorRecord>(`relators/${rid}`));
  const record = live(() => (auth.uid() && riid ? database.doc<RelatorImplementationRecord>(path) : null));
  const base = live(() => (relator()?.baseFormId ? database.doc<FormRecord>(`${formsPath}/${relator()!.baseFormId}`) : null));
  const rights = computed(() => (relator() && record() ? helpers.rightsIn(relator()!, record()!) : null));
  const followed = [relator, record, base];

  return {
    rid,
    riid,
    path,
    relator,
    record,
    base,
    rights,
    may: (entry: string | null | undefined, letter: PermissionLetter): boolean => rights()?.isPermissionAvailable(entry, letter) ?? false,
    /** What its page is called. Of a record that somebody doesn't share, or no longer, only the kind has a name. */
    name: computed(() => {
      if (!relator() || [record, base].some(({ loading }) => loading())) return null;
      const heading = base() && record() ? recordText(base()!, record()!, base()!.object_heading_property) : '';
      return { name: heading || (relator()!.name ?? '') };
    }),
    peopleOn: (level: string) => people.byId(peopleIn(record()?.[level])),
    /** Everybody who holds a level, once. */
    everybody: computed(() => {
      const lists = relator()?.permissions.flatMap(({ id }) => peopleIn(record()?.[id])) ?? [];
      return people.byId([...new Set(lists)]);
    }),
    waiting: {
      loading: () => !auth.viewerKnown() || followed.some(({ loading }) => loading()),
      error: () => followed.map(({ error }) => error()).find((error) => error) ?? null,
    },
  };
}
