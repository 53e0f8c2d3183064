/** Form answers: how they are stored, and how they get back into the form. */

import { dayAlone, dayIn, dayjs } from '../dates.ts';
import type { Data } from '../documents.ts';
import { decodeGeohash, encodeGeohash } from '../geohash.ts';
import { copy, isMap, put } from '../encoding.ts';
import { saysYes } from '../queries.ts';
import { holdsNumber, isShown, sentFields, settingOf, textOfAnswer } from './fields.ts';
import { type FormField, type FormRecord, type FormSubmissionRecord, type ObjectProperty, newField } from './form.ts';
import { isDay } from './presentation.ts';

/** A day and time as the date picker has it: without a zone, so that people see what they chose. */
export const dateText = (date: Date): string => dayjs(date).format('YYYY-MM-DDTHH:mm:ss');

function dateOf(field: Pick<FormField, 'configurations' | 'value'>): Date | null {
  if (field.value instanceof Date) return field.value;
  const date = dayjs((field.value as string | null) || null);
  if (!date.isValid()) return null;
  return isDay(field, date) ? dayAlone(date.format('YYYY-MM-DD')) : date.toDate();
}

const isFlagged = (field: Pick<FormField, 'type' | 'configurations'>, type: FormField['type'], flag: string) =>
  field.type === type && !!field.configurations?.some(({ key, value }) => key === flag && value === 'true');

type Answered = Pick<FormField, 'type' | 'configurations' | 'value'>;

/** The answer as it is stored: where staff ask for it, places as geohashes and dates as dates, which can be searched and sorted. */
export function storedAnswer(field: Answered): unknown {
  const { value } = field;
  if (!value) return value;
  if (isFlagged(field, 'location', 'data_as_geohash')) return String(value).includes(',') ? (encodeGeohash(String(value)) ?? value) : value;
  if (isFlagged(field, 'date', 'data_as_timestamp')) return dateOf(field) ?? value;
  return value;
}

/** And back, as the fields hold it. What was never converted stays as it is. */
export function heldAnswer(field: Answered): unknown {
  const { value } = field;
  if (value instanceof Date) return dateText(dayjs(dayIn(value) ?? value).toDate());
  const isGeohash = typeof value === 'string' && value && !value.includes(',') && isFlagged(field, 'location', 'data_as_geohash');
  return isGeohash ? decodeGeohash(value) : value;
}

export const withStoredAnswers = <F extends Answered>(fields: readonly F[]): F[] =>
  fields.map((field) => ({ ...field, value: storedAnswer(field) }));

export const withHeldAnswers = <F extends Answered>(fields: readonly F[]): F[] =>
  fields.map((field) => ({ ...field, value: heldAnswer(field) }));

/**
 * A form as somebody begins it. The address may answer fields: "?theirId=text". Dates begin with today, unless they have to be answered:
 * nobody is born today.
 */
export function begun<F extends Pick<FormRecord, 'items'>>(form: F, parameters: Readonly<Record<string, string | undefined>> = {}): F {
  // A switch that begins off has said no to nobody yet, but for another question that waits for its no
  const isUntouched = ({ id, type, value, required }: FormField) =>
    type === 'toggle' &&
    value === false &&
    !required &&
    !form.items.some(({ conditionalItemId, conditionalRequiredValue }) => conditionalItemId === id && conditionalRequiredValue === false);
  const begin = (field: FormField): FormField => {
    // Nobody else accepts a text for them
    if (field.type === 'toggle' && field.reviewToRespondMarkdown) return { ...field, value: null };
    const value = preset(field, parameters[field.id]) ?? (isUntouched(field) ? null : field.value) ?? null;
    return { ...field, value: field.type === 'date' && !value && !field.required ? dateText(new Date()) : value };
  };
  return { ...copy(form), items: copy(form.items ?? []).map(begin) };
}

/** What is filled in, with one of its fields as `change` makes it. */
export function withField(submission: FormSubmissionRecord, id: string, change: (field: FormField) => FormField): FormSubmissionRecord {
  const { form } = submission;
  return form
    ? { ...submission, form: { ...form, items: form.items.map((field) => (field.id === id ? change(field) : field)) } }
    : submission;
}

function preset(field: FormField, text: string | undefined): unknown {
  const { type } = field;
  if (!text) return null;
  if (type === 'checkbox_select') return text.split(',');
  if (type === 'toggle') return saysYes(text);
  if (holdsNumber(field)) return Number.isFinite(Number(text)) ? Number(text) : null;
  return type === 'map' || type === 'array' ? null : text;
}

/** The key under which an entity form's records keep the field's answer. Only the first blank becomes "_". */
export function answerKey({ id, name }: Pick<FormField, 'id' | 'name'>, property: ObjectProperty | null | undefined): string {
  if (property === 'id') return id;
  const text = name ?? '';
  return property === 'replace_name' ? text.trim().replace(' ', '_').toLowerCase() : text;
}

/** What a record of an entity form is to hold of what was filled in. It may have other fields, which are others' business. */
export function recordOf({ items, object_property }: Pick<FormRecord, 'items' | 'object_property'>, stored?: Data | null): Data {
  const record: Data = {};
  for (const field of sentFields(items)) {
    const value = field.type === 'date' ? dateOf(field) : (storedAnswer(field) ?? null);
    put(record, answerKey(field, object_property), value);
  }
  record['index'] = stored?.['index'] ?? Date.now();
  return record;
}

/** The form with the answers that a record holds. A field that the record lacks keeps what it has. */
export function withRecord<F extends Pick<FormRecord, 'items' | 'object_property'>>(form: F, record: Data): F {
  const answer = (field: FormField): FormField => {
    const key = answerKey(field, form.object_property);
    return Object.hasOwn(record, key) ? { ...field, value: heldAnswer({ ...field, value: record[key] }) } : { ...field };
  };
  return { ...form, items: form.items.map(answer) };
}

/** A stored record as its form would write it again, to tell what somebody has changed since. */
export function rewritten(form: Pick<FormRecord, 'items' | 'object_property'>, stored: Data): Data {
  const again = recordOf(withRecord(form, stored), stored);
  return Object.fromEntries(Object.entries(again).filter(([key]) => Object.hasOwn(stored, key)));
}

/** "id" or "name": what the answers in a dictionary are called, as the field that holds it says. */
export const dictionaryKey = (field: Pick<FormField, 'configurations'>): 'id' | 'name' =>
  settingOf(field, 'map_key') === 'id' ? 'id' : 'name';

/** What a sub-form gives to the field that opened it. What was answered there `before` under names that it doesn't have stays. */
export function dictionaryOf(fields: readonly FormField[], key: 'id' | 'name', before: Data | null = null): Data {
  const dictionary: Data = {};
  for (const field of sentFields(fields)) put(dictionary, field[key] ?? '', field.value ?? null);
  for (const name of otherNames(fields, before)) put(dictionary, name, before![name]);
  return dictionary;
}

/** Under which names a dictionary holds what its form doesn't ask, or calls otherwise by now. */
function otherNames(fields: readonly FormField[], dictionary: Data | null): string[] {
  const names = new Set(fields.flatMap(({ id, name }) => [id, name]));
  return Object.keys(dictionary ?? {}).filter((name) => !names.has(name));
}

/** These answers as fields of their own, but for what is hidden from somebody in these groups. */
export function otherAnswers(
  { items, formerItems = [] }: Pick<FormRecord, 'items'> & Partial<FormRecord>,
  dictionary: Data | null,
  groups: readonly string[],
): FormField[] {
  const answered = withDictionary(items, dictionary, 'empty');
  const others = otherNames(items, dictionary).flatMap((name): FormField[] => {
    const value: unknown = dictionary![name] ?? '';
    const asked = formerItems.find((field) => field.name === name);
    return value === '' ? [] : [{ ...newField(name), ...asked, name, value: asked ? value : textOfAnswer(value) }];
  });
  // An answer from before forms knew what they had asked could belong to whatever is hidden now
  const mayBeHidden = answered.some((field) => field.value == null && !isShown(field, answered, groups));
  const shown = others.filter(({ id, name }) => {
    const rule = items.find((field) => field.id === id) ?? formerItems.find((field) => field.name === name);
    return rule ? isShown(rule, [...others, ...answered], groups) : !mayBeHidden;
  });
  return shown.map((field) => ({ ...field, id: field.name! }));
}

/** The dictionary with each answer under all names that its question has had: patterns for a summary may have any of them. */
export function underAllNames({ items, formerItems = [] }: Pick<FormRecord, 'items'> & Partial<FormRecord>, dictionary: Data): Data {
  const all: Data = { ...dictionary };
  for (const field of items) {
    const names = [field, ...formerItems.filter(({ id }) => id === field.id)].map(({ name }) => name ?? '');
    const newest = names.find((name) => Object.hasOwn(dictionary, name) && textOfAnswer(dictionary[name]));
    if (newest !== undefined) for (const name of names) put(all, name, dictionary[newest]);
  }
  return all;
}

/** The fields of a sub-form with the answers of a dictionary. What it lacks is empty, or to be read as the form begins. */
export function withDictionary(fields: readonly FormField[], dictionary: Data | null, missing: 'empty' | 'default'): FormField[] {
  return fields.map((field) => {
    const key = [field.name, field.id].find((name) => name != null && dictionary && Object.hasOwn(dictionary, name));
    if (key != null) return { ...field, value: copy(dictionary![key]) };
    return { ...field, value: missing === 'empty' ? null : field.value };
  });
}

/** What a field begins with, as staff type it. */
export function defaultText({ type, value }: Pick<FormField, 'type' | 'value'>): unknown {
  if (!value) return null;
  if (type === 'checkbox_select') return Array.isArray(value) ? value.join(',') : value;
  if (type === 'map') return JSON.stringify(value, null, 4);
  return type === 'array' ? JSON.stringify({ value }, null, 4) : value;
}

/** And back. Throws where the text can't be read. */
export function defaultValue({ type, name, value }: Pick<FormField, 'type' | 'name' | 'value'>): unknown {
  if (!value) return null;
  if (type === 'checkbox_select') return Array.isArray(value) ? value : String(value).split(',');
  if (type !== 'map' && type !== 'array') return value;
  if (typeof value !== 'string') return value;
  const read = parsed(value);
  const answer = type === 'map' || !isMap(read) ? read : (read['value'] ?? null);
  if (type === 'map' ? isMap(answer) : answer === null || (Array.isArray(answer) && answer.every(isMap))) return answer;
  throw new Error(`The default value of "${name ?? ''}" can't be read.`);
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
