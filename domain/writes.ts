/** Applies writes to documents, and validates those from outside. */

import { DocumentError, FieldChange, type Data, type FieldPath, type Write } from './documents.ts';
import { threeWayMerge } from './merge.ts';
import { withElementIds } from './element-ids.ts';
import { checkDocumentPath } from './paths.ts';
import { asRead } from './records.ts';
import { keysOf } from './queries.ts';
import { encode, isMap, put, textOf } from './encoding.ts';

/** A limit on the work of a write, in characters. Each change to a list reads the whole list. */
export interface Effort {
  left: number;
}

export function spend(effort: Effort, characters: number) {
  effort.left -= characters;
  if (effort.left < 0) throw new DocumentError('invalid', 'This is too much to be changed at once. Please do it in parts.');
}

/** The document after the write. Nothing is changed in place, but the result shares values with both. */
export function applyWrite(before: Data | null, write: Write, effort: Effort = { left: Infinity }): Data | null {
  switch (write.type) {
    case 'set':
      return applyFieldChanges(write.data, effort) as Data;
    case 'merge':
      return merged(before ?? {}, write.data, effort);
    case 'delete':
      return null;
    case 'edit':
      return edited(known(before), write, effort);
    case 'update':
      return updated(known(before), write.changes, effort);
  }
}

function known(before: Data | null): Data {
  if (!before) throw new DocumentError('missing', 'This has been deleted meanwhile.');
  return before;
}

/** Lists are compared by the text of each element, at every depth. */
const readingsOfEdit = 2;

function edited(before: Data, { path, read, now, byPlace }: Write & { type: 'edit' }, effort: Effort): Data {
  if (effort.left < Infinity) spend(effort, readingsOfEdit * encode([read, now, before]).length);
  return threeWayMerge(read, applyFieldChanges(now, effort), asEdited(path, before, read), byPlace) as Data;
}

/**
 * Elements of lists are found again by what they held when they were read, and people read whole ones. Apps that are older than
 * `asRead` read what is stored.
 */
function asEdited(path: string, before: Data, read: Data): Data {
  const whole = asRead(path, before);
  const isSeenWhole = (key: string) =>
    Array.isArray(before[key]) && whole[key] !== before[key] && textOf(withElementIds(before[key])) !== textOf(read[key]);
  const keys = whole === before ? [] : Object.keys(read).filter(isSeenWhole);
  return keys.length ? { ...before, ...Object.fromEntries(keys.map((key) => [key, whole[key]])) } : before;
}

function merged(old: Data, data: Data, effort: Effort): Data {
  const result = { ...old };
  for (const key of Object.keys(data)) {
    const before = valueOf(old, key);
    const value: unknown = data[key];
    // An empty map has nothing to go deep into: it empties the field.
    const deep = isMap(value) && isMap(before) && Object.keys(value).length > 0;
    const now = deep ? merged(before, value, effort) : applyFieldChanges(value, effort, before);
    if (now === undefined) delete result[key];
    else put(result, key, now);
  }
  return result;
}

/** Copies each map once, however many of its fields change. */
function updated(before: Data, changes: [FieldPath, unknown][], effort: Effort): Data {
  const result = { ...before };
  const copies = new Set<unknown>([result]);
  for (const [field, value] of changes) {
    const keys = keysOf(field);
    const last = keys.at(-1) ?? '';
    let map = result;
    for (const key of keys.slice(0, -1)) {
      let inner: unknown = valueOf(map, key);
      if (!copies.has(inner)) {
        copies.add((inner = isMap(inner) ? { ...inner } : {}));
        put(map, key, inner);
      }
      map = inner as Data;
    }
    put(map, last, applyFieldChanges(value, effort, valueOf(map, last)));
  }
  return result;
}

const valueOf = (map: Data, key: string): unknown => (Object.hasOwn(map, key) ? map[key] : undefined);

/** Applies relative changes (increment and the like), at any depth. What comes out is what is read again once it is stored. */
function applyFieldChanges(value: unknown, effort: Effort, before?: unknown): unknown {
  if (value instanceof FieldChange) return changed(value, effort, before);
  if (Array.isArray(value)) return Array.from(value, (item) => applyFieldChanges(item, effort) ?? null);
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : new Date(value);
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (!isMap(value)) return value;
  const result: Data = {};
  for (const key of Object.keys(value)) {
    const item = applyFieldChanges(value[key], effort);
    if (item !== undefined) put(result, key, item);
  }
  return result;
}

function changed({ kind, operand }: FieldChange, effort: Effort, before: unknown): unknown {
  if (kind === 'increment') {
    return applyFieldChanges((typeof before === 'number' ? before : 0) + (operand as number), effort);
  }
  const items = applyFieldChanges(operand, effort) as unknown[];
  const old = Array.isArray(before) ? before : [];
  const read = (item: unknown) => {
    const text = textOf(item);
    spend(effort, text.length);
    return text;
  };
  if (kind === 'arrayRemove') {
    const gone = new Set(items.map(read));
    return old.filter((item) => !gone.has(read(item)));
  }
  const known = new Set(old.map(read));
  return [...old, ...items.filter((item) => known.size < known.add(read(item)).size)];
}

/** Validates a write from outside. */
export function checkWrite(write: unknown): Write {
  if (!isMap(write)) throw new DocumentError('invalid', 'There is no write.');
  const path = checkDocumentPath(write['path']);
  const type: unknown = write['type'];
  if (type === 'delete') return { type, path };
  if (type === 'set' || type === 'merge') {
    if (!isMap(write['data'])) throw new DocumentError('invalid', `What is written to "${path}" is no record.`);
    return { type, path, data: write['data'] };
  }
  if (type === 'update') {
    const changes: unknown = write['changes'];
    if (!Array.isArray(changes) || !changes.every((change) => Array.isArray(change) && isField(change[0]))) {
      throw new DocumentError('invalid', `The changes of "${path}" make no sense.`);
    }
    return { type, path, changes: changes.filter(([, value]) => value !== undefined) as [FieldPath, unknown][] };
  }
  if (type === 'edit') {
    const { read, now, byPlace = [] } = write;
    const places = Array.isArray(byPlace) && byPlace.length <= 100 && byPlace.every((name) => typeof name === 'string');
    if (!isMap(read) || !isMap(now) || !places) throw new DocumentError('invalid', `The edit of "${path}" makes no sense.`);
    return { type, path, read, now, byPlace };
  }
  throw new DocumentError('invalid', `"${String(type)}" is no kind of write.`);
}

function isField(field: unknown): field is FieldPath {
  if (typeof field === 'string') return !field.split('.').includes('');
  return Array.isArray(field) && field.length > 0 && field.length <= 100 && field.every((key) => typeof key === 'string');
}
