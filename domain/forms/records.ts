/** Lists of an entity form's records: titles, sorting and filters. */

import { dayjs } from '../dates.ts';
import type { Condition, Data, Operator } from '../documents.ts';
import { saysYes } from '../queries.ts';
import { answerKey } from './answers.ts';
import { holdsNumber } from './fields.ts';
import type { FieldType, FormField, FormObjectFilter, FormObjectRecord, FormRecord } from './form.ts';
import { readableAnswer } from './presentation.ts';

/** The field whose answers the records keep under this key. */
export const fieldOf = ({ items, object_property }: Pick<FormRecord, 'items' | 'object_property'>, key: string | null) =>
  items.find((field) => answerKey(field, object_property) === key);

/** What a record says under this key, to be read in a list. */
export function recordText(form: Pick<FormRecord, 'items' | 'object_property'>, record: Data, key: string | null): string {
  const field = key ? fieldOf(form, key) : null;
  return key ? readableAnswer({ type: null, configurations: [], ...field, value: record[key] ?? null }) : '';
}

/** What a submission is called in a list: the answer to the field that its form names for that, by its key or as it is written. */
export function submissionTitle(form: FormRecord | null | undefined, sent: Pick<FormRecord, 'items'> | null): string {
  const key = form?.object_heading_property;
  const isNamed = (field: FormField) => !!key && (answerKey(field, form.object_property) === key || field.name === key);
  // Staff may have renamed it since
  const id = form?.items.find(isNamed)?.id;
  const field = sent?.items.find((one) => one.id === id) ?? sent?.items.find(isNamed);
  return field && !(field.type && unreadable.includes(field.type)) ? readableAnswer(field) : (form?.name ?? '');
}
const unreadable: readonly FieldType[] = ['signature', 'image', 'file', 'map', 'array'];

type Comparable = string | number;

/** What records are sorted by. One that has no answer of the field's kind comes before all others. */
function sortValue(field: Parameters<typeof holdsNumber>[0], value: unknown): Comparable {
  const { type } = field;
  if (type === 'toggle') return value === true ? 0 : 1;
  if (type === 'date') return value instanceof Date ? value.getTime() : -Infinity;
  if (!holdsNumber(field)) return value == null ? '' : String(value).toUpperCase();
  return value === null || value === '' || Number.isNaN(Number(value)) ? -Infinity : Number(value);
}

type Sorted = Pick<FormRecord, 'items' | 'object_property' | 'object_sort_frontend' | 'object_sort_byproperty' | 'object_sort_direction'>;

/** A page of records, sorted as staff want it. Equal ones stay as they came. */
export function sortedRecords<R extends Data>(form: Sorted, records: readonly R[]): readonly R[] {
  const { object_sort_byproperty: key, object_sort_direction: direction } = form;
  const field = key === 'index' ? ({ type: 'input_number' } as const) : fieldOf(form, key);
  if (!form.object_sort_frontend || !key || !field || (direction !== 'asc' && direction !== 'desc')) return records;
  const sign = direction === 'asc' ? 1 : -1;
  return records.toSorted((one, other) => {
    const [a, b] = [sortValue(field, one[key]), sortValue(field, other[key])];
    return a === b ? 0 : a < b ? -sign : sign;
  });
}

type Placed = Pick<FormObjectRecord, 'id' | 'index'>;

/**
 * The places that records get which somebody has put in this order, so that the list shows them in it. Where these aren't
 * all, they stay between the other pages.
 */
export function placesInOrder(form: Sorted, records: readonly Placed[], isAll: boolean): Placed[] {
  const ascending = form.object_sort_frontend && form.object_sort_direction === 'asc';
  const last = records.length - 1;
  const places = records.map(({ index }) => index);
  const [first, end] = isAll ? [0, last] : [Math.min(...places), Math.max(...places)];
  const step = (end - first || 1) / (last || 1);
  return records.map(({ id }, at) => ({ id, index: first + step * (ascending ? at : last - at) }));
}

export const asksForValue = (filter: Pick<FormObjectFilter, 'object_filter_value'>): boolean => filter.object_filter_value === 'user_input';

/** A filter as records are compared with it: the text "5" isn't the number 5, which a number field keeps. */
export function comparable(
  { object_filter_byproperty, object_filter_value: value }: FormObjectFilter,
  form: Pick<FormRecord, 'items' | 'object_property'>,
) {
  const field = form.items.find((one) => answerKey(one, form.object_property) === object_filter_byproperty);
  const isNumber = object_filter_byproperty === 'index' || (!!field && holdsNumber(field));
  const number = typeof value === 'string' && value.trim() ? Number(value) : NaN;
  return { object_filter_value: isNumber && Number.isFinite(number) ? number : value };
}

type Asked = Pick<FormRecord, 'items' | 'object_property'>;

/** None where staff haven't said what to look at. */
export function filterConditions(filter: FormObjectFilter | null, form: Asked): Condition[] {
  if (!filter?.object_filter_byproperty) return [];
  const { object_filter_byproperty: key, object_filter_operator, object_filter_value: value } = filter;
  const op = (object_filter_operator || '==') as Operator;
  // What people call a field may hold a dot
  const field = [key];
  if (asksForDay(filter, form)) return dayConditions(op, String(value)).map((condition) => ({ field, ...condition }));
  // A toggle that nobody touched is off, and holds nothing
  if (fieldOf(form, key)?.type === 'toggle' && ['==', '!='].includes(op))
    return [{ field, op: saysYes(value) === (op === '==') ? '==' : '!=', value: true }];
  return [{ field, op, value: value === 'true' ? true : value === 'false' ? false : value }];
}

export const asksForDay = ({ object_filter_byproperty }: FormObjectFilter, form: Asked) =>
  fieldOf(form, object_filter_byproperty)?.type === 'date';

/** Records hold a moment, and people mean the whole day unless they name a time. */
function dayConditions(op: Operator, text: string): Omit<Condition, 'field'>[] {
  const from = dayjs(text);
  if (!from.isValid()) return [{ op, value: text }];
  const [start, end] = [from.toDate(), (text.includes(':') ? from : from.add(1, 'day')).toDate()];
  if (op === '==' && end > start)
    return [
      { op: '>=', value: start },
      { op: '<', value: end },
    ];
  if (op === '<=' && end > start) return [{ op: '<', value: end }];
  if (op === '>' && end > start) return [{ op: '>=', value: end }];
  return [{ op, value: start }];
}

/** A page of the app that works on all records of a form: "/chart?heading=Mood&icon=pulse&color=dark&location=button-top". */
export function useAllRoute({ id, object_use_allformobjects: address }: Pick<FormRecord, 'id' | 'object_use_allformobjects'>) {
  if (!address) return null;
  const query = new URLSearchParams(address.split('?')[1]);
  return {
    route: address.replace('${fid}', () => id ?? ''),
    heading: query.get('heading') || 'Use',
    icon: query.get('icon') || 'apps',
    color: query.get('color') || null,
    location: query.get('location'),
  };
}
