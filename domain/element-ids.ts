import { type Data, newId } from './documents.ts';
import { copy, isMap, textOf } from './encoding.ts';

/**
 * Ids for list elements that have none, such as menu entries, so that edits by two people can be merged. An element without one gets a
 * hash of its content: everybody who reads it computes the same. It is stored with the first edit of the list.
 */
export interface WithElementId {
  listMark?: string;
}

/** For a new element. */
export const newElementId = (): Required<WithElementId> => ({ listMark: newId() });

export const hasElementId = (item: unknown): item is Required<WithElementId> => isMap(item) && typeof item['listMark'] === 'string';

/** A second element like this one. */
export const duplicate = <T extends object>(element: T): T => ({ ...copy(element), ...(hasElementId(element) && newElementId()) });

/** Adds an id to each element without one, at any depth. Returns the same object if nothing was missing. */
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

/** A hash of the element, with a number behind it for equal elements. */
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
