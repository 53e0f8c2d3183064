import type { Data } from '#domain/documents';
import { threeWayMerge } from '#domain/merge';
import { compareValues } from '#domain/queries';
import { isMap } from '#domain/encoding';

/** A field that is missing and one that holds nothing are the same to an editor. */
const same = (a: unknown, b: unknown) => compareValues(a ?? null, b ?? null) === 0;

/** The fields that somebody has changed since they read the record, before and after. */
export function edits(read: Data, now: Data): { read: Data; now: Data } | null {
  const keys = [...new Set([...Object.keys(read), ...Object.keys(now)])].filter((key) => !same(read[key], now[key]));
  const only = (record: Data) => Object.fromEntries(keys.map((key) => [key, record[key] ?? null]));
  return keys.length ? { read: only(read), now: only(now) } : null;
}

/** A stored record with every field that a form over it needs. What it lacks is empty, whatever a new record begins with. */
export function complete<T extends Data>(stored: Data, fresh: T): T {
  const filled: Data = { ...stored };
  for (const [key, value] of Object.entries(fresh)) {
    if (isMap(value) && isMap((filled[key] ??= {}))) filled[key] = complete(filled[key], value);
    else filled[key] ??= Array.isArray(value) ? [] : null;
  }
  return filled as T;
}

/** The same record, with what has come meanwhile in fields that were empty. */
export function filled<T extends Data>(record: T, now: T): T {
  const isEmpty = (value: unknown) => value == null || (Array.isArray(value) && !value.length);
  const late = Object.entries(now).filter(([key, value]) => isEmpty(record[key]) && !isEmpty(value));
  return late.length ? { ...record, ...Object.fromEntries(late) } : record;
}

/** A working copy, what it was made from, and what was last sent to be stored, as long as it hasn't come back. */
interface Work<T> {
  read: T;
  now: T;
  sent: T | null;
}

/** The working copy after a new version of the record has arrived. */
export function arrive<T extends Data>({ read, now, sent }: Work<T>, stored: T, byPlace?: readonly string[]): Work<T> {
  const expected = sent && (threeWayMerge(read, sent, stored, byPlace) as T);
  // People may type during a save, so their text is based on what was sent.
  const isThere = sent !== null && same(expected, stored);
  return { read: stored, now: threeWayMerge(isThere ? sent : read, now, stored, byPlace) as T, sent: isThere ? null : expected };
}
