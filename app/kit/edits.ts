import type { Data } from '#domain/documents';
import { compareValues } from '#domain/queries';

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
