import { DocumentError, FieldChange, type Data } from './documents.ts';

/**
 * Serialization: values as JSON text, the same on the wire and in the database. Dates are strings with a marker in front. Texts that
 * begin with the marker are escaped, so everything comes back as it was.
 */

/** The marker: a character that nobody types and that JSON doesn't escape. */
const mark = '\x7f';

const changeMarks = { increment: '+', arrayUnion: 'u', arrayRemove: 'r' } as const;
const deepest = 100;

export function encode(value: unknown): string {
  return JSON.stringify(plain(value, '', 0)) ?? 'null';
}

export function decode(text: string): unknown {
  const value: unknown = JSON.parse(text);
  return text.includes(mark) ? revive(value) : value;
}

/** A deep copy. */
export const copy = <T>(value: T): T => decode(encode(value)) as T;

export const isMap = (value: unknown): value is Data =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Date) && !(value instanceof FieldChange);

/** Sets a key safely, also "__proto__" (prototype pollution). */
export function put(map: Data, key: string, value: unknown) {
  if (key === '__proto__') Object.defineProperty(map, key, { value, enumerable: true, configurable: true, writable: true });
  else map[key] = value;
}

/** A text that is equal for equal values, whatever the order of their keys. */
export const textOf = (value: unknown) => encode(sorted(value));

function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sorted);
  if (!isMap(value)) return value;
  const keys = Object.keys(value).sort();
  return Object.fromEntries(keys.map((key) => [key, sorted(value[key])]));
}

function plain(value: unknown, at: string, depth: number): unknown {
  switch (typeof value) {
    case 'string':
      return value.startsWith(mark) ? mark + value : value;
    case 'number':
      // NaN, as from an empty number field, becomes null.
      return Number.isFinite(value) ? value : null;
    case 'boolean':
      return value;
    case 'undefined':
      return undefined;
    case 'object':
      break;
    default:
      throw new DocumentError('invalid', `${at ? `"${at}"` : 'This'} is a ${typeof value}, which can't be stored.`);
  }
  if (value === null) return null;
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : mark + dateText(value);
  if (value instanceof FieldChange) return mark + changeMarks[value.kind] + encode(value.operand);
  if (depth > deepest) throw new DocumentError('invalid', `"${at.slice(0, 100)}" is nested too deeply, or holds itself.`);
  if (Array.isArray(value)) {
    const list: unknown[] = [];
    // holes in the list become null
    for (const item of value) list.push(plain(item, at, depth + 1) ?? null);
    return list;
  }
  if (value instanceof Map || value instanceof Set || ArrayBuffer.isView(value) || (typeof Blob === 'function' && value instanceof Blob)) {
    throw new DocumentError('invalid', `${at ? `"${at}"` : 'This'} is a ${value.constructor.name}, which can't be stored.`);
  }
  const map: Data = {};
  for (const key of Object.keys(value)) {
    const item = plain((value as Data)[key], at ? `${at}.${key}` : key, depth + 1);
    if (item !== undefined) put(map, key, item);
  }
  return map;
}

function revive(value: unknown): unknown {
  if (typeof value === 'string') return value.startsWith(mark) ? unmark(value) : value;
  if (typeof value !== 'object' || value === null) return value;
  const holder = value as Data;
  for (const key of Object.keys(holder)) {
    const item = holder[key];
    if (typeof item === 'string' ? item.startsWith(mark) : typeof item === 'object') put(holder, key, revive(item));
  }
  return holder;
}

function unmark(text: string): unknown {
  const body = text.slice(2);
  switch (text[1]) {
    case mark:
      return mark + body;
    case '+':
      return change('increment', decode(body));
    case 'u':
      return change('arrayUnion', decode(body));
    case 'r':
      return change('arrayRemove', decode(body));
    default: {
      const date = new Date(text[1] === ':' ? `+${body}` : text.slice(1));
      if (Number.isNaN(date.getTime())) throw new DocumentError('invalid', 'There is a date that is none.');
      return date;
    }
  }
}

function change(kind: FieldChange['kind'], operand: unknown): FieldChange {
  const fits = kind === 'increment' ? typeof operand === 'number' : Array.isArray(operand);
  if (!fits) throw new DocumentError('invalid', kind === 'increment' ? 'A field can only be raised by a number.' : 'Items are missing.');
  return new FieldChange(kind, operand);
}

const minute = 60_000;
const day = 24 * 60 * minute;
let lastDay = { number: NaN, text: '' };
const minutes = Array.from({ length: day / minute }, (_, at) => new Date(at * minute).toISOString().slice(10));

/** Fast path for dates, since calendars hold tens of thousands: mostly the same day as the one before, without seconds. */
function dateText(date: Date): string {
  const time = date.getTime();
  if (time % minute) return isoText(date);
  const number = Math.floor(time / day);
  if (number !== lastDay.number) lastDay = { number, text: isoText(date).slice(0, -14) };
  return lastDay.text + minutes[(time - number * day) / minute]!;
}

/** A year with five digits begins with "+", which would clash with the other marks. */
const isoText = (date: Date) => date.toISOString().replace('+', ':');
