import { DocumentError, FieldChange, type Data, type FieldPath, type Write } from './documents.ts';
import { joined } from './joined.ts';
import { checkDocumentPath } from './paths.ts';
import { keysOf } from './queries.ts';
import { isMap, put, textOf } from './values.ts';

/** What the write makes of a document. Both sides stay untouched, but the result shares values with them. */
export function applyWrite(before: Data | null, write: Write): Data | null {
  switch (write.type) {
    case 'set':
      return settle(write.data) as Data;
    case 'merge':
      return merged(before ?? {}, write.data);
    case 'delete':
      return null;
    case 'edit':
      return joined(write.read, settle(write.now), known(before, write), write.byPlace) as Data;
    case 'update':
      return write.changes.reduce((record, [field, value]) => replaced(record, keysOf(field), value), known(before, write));
  }
}

function known(before: Data | null, { path }: Write): Data {
  if (!before) throw new DocumentError('missing', `There is no record at "${path}" any more.`);
  return before;
}

function merged(old: Data, data: Data): Data {
  const result = { ...old };
  for (const key of Object.keys(data)) {
    const before = Object.hasOwn(old, key) ? old[key] : undefined;
    const value: unknown = data[key];
    // An empty map has nothing to go deep into: it empties the field.
    const deep = isMap(value) && isMap(before) && Object.keys(value).length > 0;
    put(result, key, deep ? merged(before, value) : settle(value, before));
  }
  return result;
}

function replaced(record: Data, [key = '', ...rest]: readonly string[], value: unknown): Data {
  const before: unknown = Object.hasOwn(record, key) ? record[key] : undefined;
  const result = { ...record };
  put(result, key, rest.length > 0 ? replaced(isMap(before) ? before : {}, rest, value) : settle(value, before));
  return result;
}

/** Works out the changes that stand for values, at any depth. */
function settle(value: unknown, before?: unknown): unknown {
  if (value instanceof FieldChange) return changed(value, before);
  if (Array.isArray(value)) return value.map((item) => settle(item));
  if (!isMap(value)) return value;
  const result: Data = {};
  for (const key of Object.keys(value)) put(result, key, settle(value[key]));
  return result;
}

function changed({ kind, operand }: FieldChange, before: unknown): unknown {
  if (kind === 'increment') {
    return (typeof before === 'number' ? before : 0) + (operand as number);
  }
  const items = operand as unknown[];
  const old = Array.isArray(before) ? before : [];
  if (kind === 'arrayRemove') {
    const gone = new Set(items.map(textOf));
    return old.filter((item) => !gone.has(textOf(item)));
  }
  const known = new Set(old.map(textOf));
  return [...old, ...items.filter((item) => known.size < known.add(textOf(item)).size)];
}

/** Refuses what is no write, with a sentence that says what. */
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
    if (!isMap(read) || !isMap(now) || !Array.isArray(byPlace)) throw new DocumentError('invalid', `The edit of "${path}" makes no sense.`);
    return { type, path, read, now, byPlace };
  }
  throw new DocumentError('invalid', `"${String(type)}" is no kind of write.`);
}

function isField(field: unknown): field is FieldPath {
  if (typeof field === 'string') return !field.split('.').includes('');
  return Array.isArray(field) && field.length > 0 && field.length <= 100 && field.every((key) => typeof key === 'string');
}
