import type { FieldTree } from '@angular/forms/signals';
import type { Data } from '#domain/documents';

export interface Choice {
  value: unknown;
  label: string;
}

interface Row<T extends Data> {
  label: string;
  /** The field's name in the record; "address.city" reaches into a map. */
  key: string;
  /** A line below the control that says what it is for. */
  help?: string;
  /** Shown only while this holds for the record. */
  when?: (record: T) => boolean;
}

/** One line of an editor: what it is called, which control, which field. */
export type FieldRow<T extends Data = Data> = Row<T> &
  (
    | { control: 'text' | 'email' | 'tel' | 'number' | 'textarea'; placeholder?: string; required?: boolean }
    | { control: 'toggle' }
    /** One of a few, or with `several` any of them. With `search` for long lists. */
    | {
        control: 'choice';
        choices: readonly Choice[] | (() => readonly Choice[]);
        several?: boolean;
        search?: boolean;
        placeholder?: string;
      }
    | { control: 'icon' | 'sound' | 'image' | 'images' }
  );

/** A form's field by its name in the record. */
export function fieldAt(form: FieldTree<Data>, key: string): FieldTree<unknown> {
  return key
    .split('.')
    .reduce<FieldTree<unknown>>(
      (field, part) => (field as unknown as Record<string, FieldTree<unknown>>)[part],
      form as FieldTree<unknown>,
    );
}
