import { TitleCasePipe } from '@angular/common';
import { inject } from '@angular/core';
import { GroupsService } from '../core/groups.service';
import type { Choice } from './field-rows';

/** Every group that a rule can name, for a row with choices. Null until all are there. */
export function groupChoices(): () => Choice[] | null {
  const groups = inject(GroupsService);
  const titleCase = new TitleCasePipe();
  return () =>
    groups.loading() ? null : groups.allgroups().map(({ id, name }) => ({ value: id, label: titleCase.transform(name ?? '') }));
}
