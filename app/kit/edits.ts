import type { Data } from '#domain/documents';
import { compareValues } from '#domain/queries';
import { isMap } from '#domain/values';

/** A field that is missing and one that holds nothing are the same to an editor. */
export const same = (a: unknown, b: unknown) => compareValues(a ?? null, b ?? null) === 0;

/** The fields in which a record differs from what is stored, with their new values. */
export function changedFields(edited: Data, stored: Data): [key: string, value: unknown][] {
  const keys = new Set([...Object.keys(stored), ...Object.keys(edited)]);
  return [...keys].filter((key) => !same(edited[key], stored[key])).map((key) => [key, edited[key] ?? null]);
}

/** What somebody else has stored meanwhile goes into every field that this person hasn't changed. */
export function takeOver<T extends Data>(edited: T, stored: Data, arrived: T): T {
  return { ...arrived, ...Object.fromEntries(changedFields(edited, stored)) };
}

/** A stored record with what it lacks of a new one, also in its maps: a form needs every field that it shows. */
export function complete<T extends Data>(stored: Data, fresh: T): T {
  const filled: Data = { ...fresh, ...stored };
  for (const [key, value] of Object.entries(fresh)) {
    if (isMap(value) && isMap(filled[key])) filled[key] = complete(filled[key], value);
    else if (typeof value === 'object') filled[key] ??= value;
  }
  return filled as T;
}
