/*
 * Writes the value of a date field as text, in the format that its `presentation` setting names.
 */
import { dayjs } from '#domain/dates';
import { settingOf } from '#domain/forms/fields';
import type { FormField } from '#domain/forms/form';

/** What a date field can ask for, and how that is written. */
const formats = {
  date: 'D MMMM YYYY',
  'date-time': 'D MMMM YYYY, h:mm a',
  month: 'MMMM',
  'month-year': 'MMMM YYYY',
  time: 'h:mm a',
  'time-date': 'h:mm a, D MMMM YYYY',
  year: 'YYYY',
} as const;

export type Presentation = keyof typeof formats;

export function presentationOf(field: Pick<FormField, 'configurations'>, usual: Presentation = 'date'): Presentation {
  const set = settingOf(field, 'presentation') ?? '';
  // `hasOwn` passes over inherited names such as "toString", so a setting that is missing or
  // unknown gives `usual`.
  return Object.hasOwn(formats, set) ? (set as Presentation) : usual;
}

export function writtenDate(field: Pick<FormField, 'configurations' | 'value'>): string {
  const date = dayjs(field.value as string);
  // The value is tested as well, since dayjs reads `undefined` as the present moment. Text that is
  // no date is shown as it stands.
  return field.value && date.isValid() ? date.format(formats[presentationOf(field)]) : String(field.value ?? '');
}
