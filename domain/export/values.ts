/** CSV export: values of a record by path, and as text. */

import type { Data } from '../documents.ts';
import { isMap } from '../encoding.ts';
import { isoText } from '../time-zones.ts';

/** What stands at a path such as "cart[0].product.title". A name may hold dots itself. */
export function valueOf(value: unknown, path: string | null | undefined): unknown {
  if (!path) return undefined;
  if (Array.isArray(value)) {
    const [step, place] = /^\[(\d+)\]\.?/.exec(path) ?? [];
    if (step === undefined) return undefined;
    const element: unknown = value[Number(place)];
    return step.length === path.length ? element : valueOf(element, path.slice(step.length));
  }
  if (!isMap(value)) return undefined;
  if (Object.hasOwn(value, path)) return value[path];
  for (let end = 1; end < path.length; end++) {
    const next = path[end];
    if (next !== '.' && next !== '[') continue;
    const name = path.slice(0, end);
    const found = Object.hasOwn(value, name) ? valueOf(value[name], path.slice(next === '.' ? end + 1 : end)) : undefined;
    if (found !== undefined) return found;
  }
  return undefined;
}

/** The paths of all values in a record. A list of texts is one value. */
export const pathsIn = (record: Data): string[] =>
  Object.entries(record).flatMap(([name, value]) => {
    if (isMap(value)) return pathsIn(value).map((path) => `${name}.${path}`);
    if (!Array.isArray(value) || typeof value[0] === 'string') return [name];
    return value.flatMap((element: unknown, place) => (isMap(element) ? pathsIn(element).map((path) => `${name}[${place}].${path}`) : []));
  });

/** As it stands in a file. */
export const textOf = (value: unknown, zone?: string | null): string =>
  written(value, (date) => (zone ? isoText(date, zone) : date.toISOString()));

/** As people read it. */
export const readable = (value: unknown): string => written(value, String);

function written(value: unknown, time: (date: Date) => string): string {
  if (value == null) return '';
  if (value instanceof Date) return isNaN(value.getTime()) ? '' : time(value);
  if (typeof value !== 'object') return String(value);
  const isPlain = Array.isArray(value) && value.every((entry) => entry === null || typeof entry !== 'object');
  return isPlain ? value.join(',') : JSON.stringify(value);
}

/** In milliseconds; a text without a zone is in local time. Null for what tells no time. */
export function instantOf(value: unknown): number | null {
  if (value instanceof Date) return isNaN(value.getTime()) ? null : value.getTime();
  if (typeof value === 'number') return value;
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d(T|$)/.test(value)) return null;
  const time = new Date(value.length === 10 ? `${value}T00:00` : value).getTime();
  return isNaN(time) ? null : time;
}
