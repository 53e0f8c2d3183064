import type { Data } from '#domain/documents';
import { compareValues } from '#domain/queries';
import { isMap } from '#domain/values';
import { applyWrite } from '#domain/writes';

export type Change = [field: string[], value: unknown];

/** A field that is missing and one that holds nothing are the same to an editor. */
const same = (a: unknown, b: unknown) => compareValues(a ?? null, b ?? null) === 0;

/** Where a record differs from what is stored, and how. It looks into maps, so that two people can edit one address. */
export function changedFields(edited: Data, stored: Data): Change[] {
  const keys = [...new Set([...Object.keys(stored), ...Object.keys(edited)])].filter((key) => !same(edited[key], stored[key]));
  return keys.flatMap((key): Change[] => {
    const [now, before] = [edited[key], stored[key]];
    // What was taken out of a map goes only when the map is written as a whole
    const into = isMap(now) && isMap(before) && Object.keys(before).every((inner) => Object.hasOwn(now, inner));
    return into ? changedFields(now, before).map(([field, value]) => [[key, ...field], value]) : [[[key], now ?? null]];
  });
}

export const withChanges = <T extends Data>(record: T, changes: Change[]) => applyWrite(record, { type: 'update', path: '', changes }) as T;

/** A stored record with what it lacks of a new one, also in its maps: a form needs every field that it shows. */
export function complete<T extends Data>(stored: Data, fresh: T): T {
  const filled: Data = { ...fresh, ...stored };
  for (const [key, value] of Object.entries(fresh)) {
    if (isMap(value) && isMap(filled[key])) filled[key] = complete(filled[key], value);
    else if (typeof value === 'object') filled[key] ??= value;
  }
  return filled as T;
}
