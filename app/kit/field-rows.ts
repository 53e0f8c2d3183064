import type { Type } from '@angular/core';
import type { FieldTree, SchemaFn, SchemaPath } from '@angular/forms/signals';
import { REQUIRED, disabled, metadata, validate } from '@angular/forms/signals';
import { colorIn } from '#domain/colors';
import { dateText } from '#domain/dates';
import type { Data } from '#domain/documents';
import { valueAt } from '#domain/queries';
import { isEmail } from '#domain/users';
import { halfProblem, leftHalf } from './left-half';
import type { RestrictLine } from './restrict-tab.component';
import type { StyleName } from './styles/style-selectors';

export interface Choice {
  value: unknown;
  label: string;
  /** What the field itself shows, where that is less than the label. */
  short?: string;
}

/** Fixed choices, or a function where they arrive later. It gives null until then. */
export type Choices = readonly Choice[] | (() => readonly Choice[] | null);

export const valuesOf = (choices: Choices) => (typeof choices === 'function' ? choices() : choices);

/** The same, and then nothing at all. */
export const orNone =
  (choices: Choices, label = 'None') =>
  (): readonly Choice[] | null => {
    const known = valuesOf(choices);
    return known && [...known, { value: null, label }];
  };

/** "none" stands for nothing chosen. */
export const choices = (names: string[], none?: string): Choice[] => [
  ...names.map((label) => ({ value: label.toLowerCase(), label })),
  ...(none ? [{ value: null, label: none }] : []),
];

/** The names of a record's fields, with "address.city" for what lies in a map. Any name for a record of unknown make. */
type KeyOf<T> = string extends keyof T ? string : { [K in keyof T & string]-?: K | `${K}.${KeyIn<NonNullable<T[K]>>}` }[keyof T & string];
type KeyIn<V> = V extends readonly unknown[] | Date ? never : V extends object ? KeyOf<V> : never;

/** For code that takes rows of any record. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type Any = any;

interface Line<T extends Data> {
  label: string;
  /** A line below the control that says what it is for. */
  help?: string;
  /** Shown only while this holds for the record. A line that isn't shown asks for nothing. */
  when?(record: T): boolean;
}

interface Field<T extends Data> extends Line<T> {
  key: KeyOf<T>;
  required?: boolean;
  /** Marked while it is empty. The record can be stored without it. */
  expected?: boolean;
  /** Can be read, but not changed, while this holds. */
  locked?(record: T): boolean;
  /** What else is wrong with what was entered, beside what its control asks. */
  problem?(record: T): string | null;
  /** Other fields that change with this one. */
  also?(record: T): Partial<T>;
}

/** For a line whose field only scripts and code of staff can read: `{ label, key, ...unused, control }`. */
export const unused = { help: 'Kept for your own pages. The app doesn’t use it.' };

/** One line of an editor: what it is called, which control, which field. */
export type FieldRow<T extends Data = Data> =
  | (Field<T> &
      (
        | { control: 'text' | 'email' | 'tel' | 'number' | 'password' | 'textarea'; placeholder?: string }
        /** A key that is never read back. The draft has to know it as its `secret`. */
        | { control: 'secret'; placeholder?: string }
        | { control: 'toggle' }
        /** One of a few, or with `several` any of them. With `search` for long lists. */
        | { control: 'choice'; choices: Choices; heading?: string; several?: boolean; search?: boolean; placeholder?: string }
        /**
         * A `Date`, on the clock of `zone` or of this device; `asText` keeps what was typed, as "2030-12-31". `from` and `to` are its
         * limits, and its minutes go by `step`.
         */
        | { control: 'date' | 'datetime'; zone?(): string | null | undefined; asText?: boolean; from?(): Date; to?(): Date; step?: number }
        /** "18:30", "9:0": hour and minute on nobody's clock in particular. */
        | { control: 'time'; step?: number }
        /** `words` say what some of its values mean. */
        | { control: 'slider'; min: number; max: number; step?: number; words?: Record<number, string> }
        /** A colour as text, such as "#3366cc". */
        | { control: 'colour' }
        /** An address in the app or on the web, typed or picked from all there are. */
        | { control: 'link'; placeholder?: string }
        /** Any number of addresses in the app. */
        | { control: 'links' }
        | { control: 'icon' | 'sound' | 'images' }
        /** One from the media library. */
        | { control: 'image' | 'video' | 'audio' }
        /** A list in the record, whose elements are edited in a modal of their own. */
        | { control: 'list'; of: ElementKind<Any> }
        /** One style as CSS text. With `custom`, the field that keeps whether it was typed as CSS. */
        | { control: 'style'; style: StyleName; custom?: KeyOf<T> }
        /** Drawn by the page: `<ng-template appRow="key" let-field>` inside the rows. */
        | { control: 'own' }
      ))
  | (Line<T> &
      /** What stands below it belongs together, also for those who don't read it. */
      (
        | { control: 'heading'; read?(): boolean }
        /** Its label is what staff should know of the other lines. */
        | { control: 'warning' }
        /** To be read only. */
        | { control: 'reading'; text(record: T): string | null }
        /** Further lines, in a sheet that this one opens. */
        | { control: 'sheet'; heading?: string; rows: readonly FieldRow<T>[] }
      ));

/** A tab of an editor, marked while a rule of its rows is broken. What else is on it is the page's own content. */
export interface EditorTab<T extends Data = Data> {
  value: string;
  label: string;
  when?(record: T): boolean;
  rows?: readonly FieldRow<T>[];
  /** Lines about who sees the record. */
  restrict?: readonly RestrictLine[];
  /** Whether something is missing here without which the record can be stored all the same. */
  lacks?(record: T): boolean;
}

interface ElementAction<E extends Data = Data> {
  label: string;
  icon: string;
  when?(element: E): boolean;
  run(element: E): unknown;
}

/** What the elements of a list are, and how they are edited. */
export interface ElementKind<E extends Data = Data> {
  /** "Level": what one of them is called. */
  name: string;
  /** What will stand in the list, for who can't know it by the name. */
  none?: string;
  /** A new one, with every field that its rows show. It gets an `id` only here, since a missing one has a meaning, too. */
  fresh(): E;
  rows: readonly FieldRow<E>[];
  /** What its line in the list says. Without it, the element's own name. */
  title?(element: E, place: number): string | null;
  note?(element: E): string | null;
  icon?(element: E): string | null;
  image?(element: E): string | null;
  /** Whether it is left out, until people put the list in order. */
  hidden?(element: E): boolean;
  /** Words beside its line for what is special about it. */
  badges?(element: E): readonly { text: string; color: string }[];
  /** What else is wrong with it, beside what its rows ask. */
  problem?(element: E): string | null;
  /** What is changed in it once people are done with it. `before` is how it was, null for a new one. */
  tidied?(element: E, before: E | null): Partial<E>;
  /** What is different in a duplicate, beside its id. */
  duplicated?(element: E): Partial<E>;
  /** What follows then, for a new or a changed one. */
  afterEdit?(element: E, before: E | null): unknown;
  deletable?(element: E): boolean;
  /** Asks what becomes of all that hangs on it. False keeps it. */
  beforeDelete?(element: E): Promise<boolean>;
  /** New ones are picked, not filled in. */
  pick?(): Promise<E[]>;
  /**
   * What a new one needs elsewhere before it joins the list, and what it gets from there. Then the whole record is stored at once.
   * Who gets null goes on editing. Such elements can't be duplicated: two would share what was made for one.
   */
  made?(element: E): Promise<Partial<E> | null>;
  /** Who accepts an edited one stores the whole record at once. Who closes it keeps what was changed for the next save. */
  savedAtOnce?: true;
  /** Buttons beside its line. */
  actions?: readonly ElementAction<E>[];
  /** Further new ones, picked from what there is. A single one opens, to be completed. */
  alsoPick?(): Promise<E[]>;
  /** Its modal takes the whole window. */
  large?: true;
  /** A modal with more in it than the rows. It gets `element`, and hands it to `<app-element-modal>`. */
  modal?(): Promise<Type<unknown>>;
}

/** A form's field by its name in the record. */
export const fieldAt = (form: FieldTree<Data>, key: string) => reach(form, key) as FieldTree<unknown>;

const reach = (from: unknown, key: string) => key.split('.').reduce((at, part) => (at as Data)[part], from);

type FieldOf<T extends Data> = Extract<FieldRow<T>, { key: unknown }>;

/** Everything that holds rows, or is one. */
type Rows<T extends Data> = readonly (FieldRow<T> | EditorTab<T>)[];

/** All fields of the rows, also in tabs and sheets, with whether each is shown. */
function fieldsOf<T extends Data>(rows: Rows<T>): { row: FieldOf<T>; shown(record: T): boolean }[] {
  return rows.flatMap((row) => {
    const shown = (record: T) => !('when' in row) || !row.when || row.when(record);
    if ('key' in row) return [{ row, shown }];
    const inner = ('rows' in row && row.rows) || [];
    return fieldsOf(inner).map((its) => ({ row: its.row, shown: (record: T) => shown(record) && its.shown(record) }));
  });
}

const isEmpty = (value: unknown) => value == null || value === '' || (Array.isArray(value) && value.length === 0);

/** What is wrong with a field, or null. */
function problemIn<T extends Data>(row: FieldOf<T>, record: T): string | null {
  const value = valueAt({ data: record, id: '', path: '' }, row.key.split('.'));
  if (isEmpty(value)) return row.required ? `${row.label} is missing` : null;
  if (row.control === 'email' && !isEmail(String(value))) return 'This email address is not complete';
  if (row.control === 'colour' && !colorIn(String(value))) return 'This is no color';
  if (row.control === 'datetime' || row.control === 'time') return timeProblem(row, value as Date | string);
  if (row.control === 'list') {
    for (const element of value as Data[]) {
      const problem = elementProblem(row.of, element);
      if (problem) return `${row.of.name}: ${problem}`;
    }
  }
  return row.problem?.(record) ?? null;
}

function timeProblem({ step = 1, from, to }: { step?: number; from?(): Date; to?(): Date }, value: Date | string): string | null {
  if (from && new Date(value) < from()) return 'This time is over';
  if (to && new Date(value) > to()) return `This is later than ${dateText(to(), null, 'day')}`;
  const minutes = value instanceof Date ? value.getMinutes() : Number(/:(\d+)/.exec(value)?.[1]);
  return minutes % step ? `The minutes go by steps of ${step}` : null;
}

/** What a form over the record has against these rows, as far as they are shown. */
export function problemsOf<T extends Data>(rows: Rows<T>, form: FieldTree<T>) {
  const record = form().value() as T;
  return fieldsOf(rows).flatMap(({ row, shown }) => (shown(record) ? fieldAt(form as never, row.key)().errors() : []));
}

/** What a row expects though the record can be stored without it. */
export function expectedIn<T extends Data>(row: FieldRow<T>, form: FieldTree<T>): string | undefined {
  if (!('key' in row) || !row.expected) return undefined;
  return isEmpty(fieldAt(form as never, row.key)().value()) ? `${row.label} is missing` : undefined;
}

export function elementProblem(kind: ElementKind, element: Data): string | null {
  const wrong = fieldsOf(kind.rows).find(({ row, shown }) => shown(element) && problemIn(row, element));
  return wrong ? problemIn(wrong.row, element) : (kind.problem?.(element) ?? null);
}

/** What the rows or tabs of an editor ask of its record: `form(draft.record, rulesOf(tabs))`. */
export function rulesOf<T extends Data>(rows: Rows<T>): SchemaFn<T> {
  return (path) => {
    for (const { row, shown } of fieldsOf(rows)) {
      const field = reach(path, row.key) as SchemaPath<unknown>;
      const record = (of: { valueOf(path: SchemaPath<T>): T }) => of.valueOf(path as unknown as SchemaPath<T>);
      validate(field, (its) => {
        const problem = () => (leftHalf(its.state)() ? halfProblem(row.label) : problemIn(row, record(its)));
        const message = shown(record(its)) && problem();
        return message ? { kind: 'row', message } : null;
      });
      if (row.required) metadata(field, REQUIRED, (its) => shown(record(its)));
      if (row.locked) disabled(field, (its) => row.locked!(record(its)));
    }
  };
}
