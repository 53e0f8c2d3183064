import { inject } from '@angular/core';
import type { Data } from '#domain/documents';
import { underAllNames } from '#domain/forms/answers';
import { settingOf, summaryOf } from '#domain/forms/fields';
import { type FormRecord, formsPath } from '#domain/forms/form';
import { live } from '../../core/live';
import { DATABASE } from '../../platform/hosts';
import type { Question } from './question';

/** Says in a line what a dictionary holds, by the patterns of the field that asks for it. */
export function summaries({ item }: Question) {
  const database = inject(DATABASE);
  const form = live(() => {
    const id = settingOf(item(), 'form_id');
    return id && settingOf(item(), 'map_heading_key') ? database.doc<FormRecord>(`${formsPath}/${id}`) : null;
  }, null);
  return (dictionary: Data | null) => summaryOf(item(), form() && dictionary ? underAllNames(form()!, dictionary) : dictionary);
}
