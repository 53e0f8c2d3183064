import { diffArrays } from 'diff';
import { isMap } from './encoding.ts';

/** Line diff for the change history. Records become JSON with sorted keys first, so that two versions can be compared. */
export const sortObjectProperties = (value: unknown): string => JSON.stringify(value === undefined ? null : sorted(value), null, 2);

function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map((element: unknown) => (isMap(element) ? sorted(element) : element));
  if (!isMap(value)) return value;
  const keys = Object.keys(value).sort((a, b) => (a < b ? -1 : 1));
  return Object.fromEntries(keys.map((key) => [key, sorted(value[key])]));
}

/** A row of a side-by-side diff. Null where one side has no line; a number stands for that many equal lines. */
export type DiffLine = { old: string | null; new: string | null; same: boolean } | number;

/** How many lines around a change are shown. */
const around = 2;

export function lineDiff(old: string, now: string): DiffLine[] {
  const rows: Exclude<DiffLine, number>[] = [];
  const parts = diffArrays(old.split('\n'), now.split('\n'));
  for (let i = 0; i < parts.length; i++) {
    const { value, added, removed } = parts[i]!;
    const next = parts[i + 1];
    if (!added && !removed) rows.push(...value.map((line) => ({ old: line, new: line, same: true })));
    else {
      // What was replaced stands beside what replaces it
      const pair = next && next.added !== added && (next.added || next.removed) ? next.value : [];
      const [left, right] = removed ? [value, pair] : [pair, value];
      for (let line = 0; line < Math.max(left.length, right.length); line++) {
        rows.push({ old: left[line] ?? null, new: right[line] ?? null, same: false });
      }
      if (pair.length) i++;
    }
  }
  const isNear = (at: number) => rows.slice(Math.max(0, at - around), at + around + 1).some(({ same }) => !same);
  const result: DiffLine[] = [];
  rows.forEach((row, at) => {
    if (isNear(at)) result.push(row);
    else if (typeof result.at(-1) === 'number') result[result.length - 1] = (result.at(-1) as number) + 1;
    else result.push(1);
  });
  return result;
}
