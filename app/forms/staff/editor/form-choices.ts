import { inject } from '@angular/core';
import type { FormRecord } from '#domain/forms/form';
import type { Choice } from '../../../kit/field-rows';
import { FormService } from '../../form.service';

/** All forms, for a field that is filled in with one of them. Those that are made for it come first. */
export function formChoices(): () => readonly Choice[] | null {
  const service = inject(FormService);
  const place = ({ subordinate }: FormRecord) => (subordinate ? 0 : 1);
  return () =>
    service.forms.loading()
      ? null
      : service
          .forms()
          .toSorted((a, b) => place(a) - place(b))
          .map(({ id, name }) => ({ value: id, label: name || 'unnamed' }));
}
