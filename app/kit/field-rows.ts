import type { FieldTree, SchemaFn, SchemaPath } from '@angular/forms/signals';
import { email, minLength, required } from '@angular/forms/signals';
import type { Data } from '#domain/documents';

export interface Choice {
  value: unknown;
  label: string;
  /** What the field itself shows, where that is less than the label. */
  short?: string;
}

/** Fixed choices, or a function where they arrive later. It gives null until then. */
export type Choices = readonly Choice[] | (() => readonly Choice[] | null);

/** The names of a record's fields, with "address.city" for what lies in a map. Any name for a record of unknown make. */
type KeyOf<T> = string extends keyof T ? string : { [K in keyof T & string]-?: K | `${K}.${KeyIn<NonNullable<T[K]>>}` }[keyof T & string];
type KeyIn<V> = V extends readonly unknown[] | Date ? never : V extends object ? KeyOf<V> : never;

interface Row<T extends Data> {
  label: string;
  key: KeyOf<T>;
  /** A line below the control that says what it is for. */
  help?: string;
  /** Shown only while this holds for the record. */
  when?: (record: T) => boolean;
  required?: boolean;
}

/** One line of an editor: what it is called, which control, which field. */
export type FieldRow<T extends Data = Data> = Row<T> &
  (
    | { control: 'text' | 'email' | 'tel' | 'number' | 'textarea'; placeholder?: string }
    | { control: 'toggle' }
    /** One of a few, or with `several` any of them. With `search` for long lists. */
    | { control: 'choice'; choices: Choices; heading?: string; several?: boolean; search?: boolean; placeholder?: string }
    | { control: 'icon' | 'sound' | 'images' }
    /** One from the media library. */
    | { control: 'image' | 'video' | 'audio' }
    /** Drawn by the page: `<ng-template appRow="key" let-field>` inside the rows. */
    | { control: 'own' }
  );

/** A form's field by its name in the record. */
export const fieldAt = (form: FieldTree<Data>, key: string) => reach(form, key) as FieldTree<unknown>;

const reach = (from: unknown, key: string) => key.split('.').reduce((at, part) => (at as Data)[part], from);

/** What the rows ask of a record: `form(draft.record, rulesOf(rows))`. A row that isn't shown asks for nothing. */
export function rulesOf<T extends Data>(rows: readonly FieldRow<T>[]): SchemaFn<T> {
  return (record) => {
    for (const row of rows) {
      const field = reach(record, row.key) as SchemaPath<string>;
      const shown = (of: { valueOf(path: SchemaPath<T>): T }) => !row.when || row.when(of.valueOf(record as unknown as SchemaPath<T>));
      const missing = { message: `${row.label} is missing`, when: shown };
      if (row.required) required(field, missing);
      if (row.required && (row.control === 'images' || (row.control === 'choice' && row.several))) minLength(field, 1, missing);
      if (row.control === 'email') email(field, { message: 'This e-mail address is not complete', when: shown });
    }
  };
}
