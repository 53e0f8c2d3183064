import { inject } from '@angular/core';
import { asTitle } from '#domain/users';
import { GroupsService } from '../core/groups.service';
import type { Choice } from './field-rows';

/** Every group that a rule can name, for a row with choices. Null until all are there. */
export function groupChoices(): () => Choice[] | null {
  const groups = inject(GroupsService);
  return () => (groups.loading() ? null : groups.allgroups().map(({ id, name }) => ({ value: id, label: asTitle(name) })));
}
