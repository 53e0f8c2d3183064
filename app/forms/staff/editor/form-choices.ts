import { inject } from '@angular/core';
import { type FormRecord, formsPath } from '#domain/forms/form';
import { live } from '../../../core/live';
import type { Choice } from '../../../kit/field-rows';
import { DATABASE } from '../../../platform/hosts';

/** All forms, for a field that is filled in with one of them. Those that are made for it come first. */
export function formChoices(wanted: () => boolean): () => readonly Choice[] | null {
  const database = inject(DATABASE);
  const forms = live(() => (wanted() ? database.collection<FormRecord>(formsPath) : null), []);
  const place = ({ subordinate }: FormRecord) => (subordinate ? 0 : 1);
  return () =>
    forms.loading()
      ? null
      : forms()
          .toSorted((a, b) => place(a) - place(b))
          .map(({ id, name }) => ({ value: id, label: name || 'unnamed' }));
}
