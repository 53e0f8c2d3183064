import { type Data, newId } from './documents.ts';
import { copy, isMap, textOf } from './encoding.ts';

/**
 * Menu entries, header bars, home rules and the like have no `id`. This tells them apart, so that two people in one list
 * keep each other's work. One without a mark gets what follows from all that it holds: everybody who reads it finds the
 * same, and it is stored along with the first edit of its list.
 */
export interface WithElementId {
  listMark?: string;
}

/** For a new element. */
export const newElementId = (): Required<WithElementId> => ({ listMark: newId() });

export const hasElementId = (item: unknown): item is Required<WithElementId> => isMap(item) && typeof item['listMark'] === 'string';

/** A second element like this one. */
export const duplicate = <T extends object>(element: T): T => ({ ...copy(element), ...(hasElementId(element) && newElementId()) });

/** The same with a mark on each element without an `id`, at any depth. What has them all is the same object. */
export function withElementIds<T>(value: T): T {
  if (isMap(value)) {
    const inner = Object.entries(value).map(([key, held]) => [key, withElementIds(held)] as const);
    return inner.every(([key, held]) => held === value[key]) ? value : (Object.fromEntries(inner) as T);
  }
  if (!Array.isArray(value)) return value;
  const taken = new Set(value.map((item) => (hasElementId(item) ? item.listMark : null)));
  const result = value.map((item: unknown) => {
    if (!isMap(item) || item['id'] != null || hasElementId(item)) return withElementIds(item);
    const mark = markFor(item, taken);
    taken.add(mark);
    return { ...withElementIds<Data>(item), listMark: mark };
  });
  return result.every((item, i) => item === value[i]) ? value : (result as T);
}

/** Equal ones are counted. */
function markFor(item: Data, taken: ReadonlySet<string | null>): string {
  let [high, low] = [1, 2];
  for (const letter of textOf(item)) {
    const code = letter.codePointAt(0)!;
    high = Math.imul(high ^ code, 0x9e3779b1);
    low = Math.imul(low ^ code, 0x5f356495) ^ (high >>> 15);
  }
  const mark = [high, low].map((half) => (half >>> 0).toString(36)).join('');
  for (let count = 1; ; count++) {
    const counted = count > 1 ? `${mark}-${count}` : mark;
    if (!taken.has(counted)) return counted;
  }
}
