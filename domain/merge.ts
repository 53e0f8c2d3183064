/** Three-way merge: two people have edited the same value, and both edits are kept. */

import type { Data } from './documents.ts';
import { mergedLines } from './merge-lines.ts';
import { hasElementId, withElementIds } from './element-ids.ts';
import { compareValues } from './queries.ts';
import { isMap, put, textOf } from './encoding.ts';

/** Nobody nests lists any deeper, and nobody shall keep the backend busy with it. */
const deepest = 12;

/**
 * What becomes of a value that somebody has read and edited while others wrote into it. Their changes stay, and so do
 * these; where both changed the same, this edit stands.
 *
 * - Maps are joined field by field. A field that is missing and one that holds null are the same.
 * - Elements of lists are known by their `id` or their mark; copies that share one, and elements without any, by what they
 *   held when they were read; plain values by themselves. The fields named in `byPlace` hold lists with fixed places, as weekdays do.
 * - Texts with several lines, such as code, are joined line by line. Of a line that both changed, both versions stay.
 * - An element that others deleted stays if this edit changed it. One that this edit deletes goes with all that it holds.
 *
 * What is still as in `mine` is the same object, so that a form over it goes on where it was.
 */
export function threeWayMerge(read: unknown, mine: unknown, stored: unknown, byPlace: readonly string[] = []): unknown {
  return join(read, mine, stored, { byPlace, places: false, depth: 0 });
}

interface At {
  byPlace: readonly string[];
  /** Whether a list here has fixed places. */
  places: boolean;
  depth: number;
}

const same = (a: unknown, b: unknown) => a === b || compareValues(a ?? null, b ?? null) === 0;

function join(read: unknown, mine: unknown, stored: unknown, at: At): unknown {
  if (at.depth < deepest && isMap(mine) && isMap(stored)) return joinMaps(isMap(read) ? read : {}, mine, stored, at);
  if (at.depth < deepest && Array.isArray(mine) && Array.isArray(stored)) {
    const result = (at.places ? joinPlaces : joinElements)(Array.isArray(read) ? read : [], mine, stored, { ...at, places: false });
    return result.length === mine.length && result.every((item, i) => item === mine[i]) ? mine : result;
  }
  if (!same(mine, read)) {
    const isText = typeof read === 'string' && typeof mine === 'string' && typeof stored === 'string';
    // One line is a word or a name, of which the later one stands
    return isText && /\n/.test(read + mine + stored) ? mergedLines(read, mine, stored, joinLines) : mine;
  }
  return mine !== undefined && stored !== undefined && same(mine, stored) ? mine : stored;
}

const joinLines = (read: string[], mine: string[], stored: string[]) =>
  joinElements(read, mine, stored, { byPlace: [], places: false, depth: deepest }) as string[];

function joinMaps(read: Data, mine: Data, stored: Data, at: At): Data {
  const own = (map: Data, key: string): unknown => (Object.hasOwn(map, key) ? map[key] : undefined);
  let result = mine;
  for (const key of new Set([...Object.keys(mine), ...Object.keys(stored)])) {
    const value = join(own(read, key), own(mine, key), own(stored, key), {
      ...at,
      places: at.byPlace.includes(key),
      depth: at.depth + 1,
    });
    if (value === own(mine, key)) continue;
    if (result === mine) result = { ...mine };
    if (value === undefined) delete result[key];
    else put(result, key, value);
  }
  return result;
}

const joinPlaces = (read: unknown[], mine: unknown[], stored: unknown[], at: At) =>
  (mine.length > stored.length ? mine : stored).map((_, i) => join(read[i], mine[i], stored[i], { ...at, depth: at.depth + 1 }) ?? null);

/** An element in those of the three versions that have it, and its neighbours in the new order. */
interface Element {
  read?: unknown;
  mine?: unknown;
  stored?: unknown;
  before?: Element;
  after?: Element;
}

function joinElements(read: unknown[], mine: unknown[], stored: unknown[], at: At): unknown[] {
  // What was stored before there were marks has none yet, nor has what is inside a new element
  if ([read, mine, stored].some((list) => list.some(hasElementId)))
    [read, mine, stored] = [read, mine, stored].map((list) => withElementIds(list));
  const known = read.map((item): Element => ({ read: item }));
  const theirs = identify(read, stored).map((from, i): Element => Object.assign(known[from] ?? {}, { stored: stored[i] }));
  const added = theirs.filter((element) => !('read' in element));
  const from = identify(read, mine);
  // What is new on both sides may be one thing: an earlier save brought it there, and its answer was lost
  const twins = identify(
    added.map((element) => element.stored),
    mine.filter((_, i) => from[i] === -1),
  ).values();
  const edited = mine.map((item, i): Element => Object.assign(known[from[i]!] ?? added[twins.next().value!] ?? {}, { mine: item }));

  // The order is the stored one. What is gone from there keeps its old place; what this edit added or moved comes where it put it.
  const start: Element = {};
  theirs.forEach((element, i) => place(element, theirs[i - 1] ?? start));
  known.forEach((element, i) => 'stored' in element || place(element, known[i - 1] ?? start, (next) => !('read' in next)));
  const stayed = longestRise(from);
  edited.forEach((element, i) => {
    if ('read' in element ? stayed.has(i) : 'stored' in element) return;
    place(element, edited[i - 1] ?? start, (next) => !('read' in next || 'mine' in next));
  });

  const result: unknown[] = [];
  for (let element = start.after; element; element = element.after) {
    const [isMine, isStored] = ['mine' in element, 'stored' in element];
    if (isMine && isStored) result.push(join(element.read, element.mine, element.stored, { ...at, depth: at.depth + 1 }));
    else if (!('read' in element)) result.push(isMine ? element.mine : element.stored);
    else if (isMine && !same(element.read, element.mine)) result.push(element.mine);
  }
  return result;
}

/** Puts an element behind another one, and behind those next to it that go before. */
function place(element: Element, behind: Element, goesBefore: (next: Element) => boolean = () => false) {
  let before = behind;
  while (before.after && before.after !== element && goesBefore(before.after)) before = before.after;
  if (before.after === element) return;
  if (element.before) element.before.after = element.after;
  if (element.after) element.after.before = element.before;
  Object.assign(element, { before, after: before.after });
  if (before.after) before.after.before = element;
  before.after = element;
}

/** For each element of a list, which one of the earlier list it was, or -1. */
function identify(earlier: unknown[], list: unknown[]): number[] {
  const [was, is] = [earlier.map(textOf), list.map(textOf)];
  const found = list.map(() => -1);
  // From both ends first: of several equal ones, these are where they were
  let [start, end, past] = [0, list.length, earlier.length];
  while (start < end && start < past && is[start] === was[start]) found[start] = start++;
  while (end > start && past > start && is[end - 1] === was[past - 1]) found[--end] = --past;

  const open = new Set(was.keys());
  for (const i of found) open.delete(i);
  const pair = (earlierKeys: (string | null)[], keys: (string | null)[]) => {
    const byKey = new Map<string | null, number[]>();
    for (const i of open) {
      const same = byKey.get(earlierKeys[i]!);
      if (same) same.push(i);
      else byKey.set(earlierKeys[i]!, [i]);
    }
    for (const same of byKey.values()) same.reverse();
    for (let i = start; i < end; i++) {
      const match = found[i] === -1 && keys[i] !== null ? byKey.get(keys[i]!)?.pop() : undefined;
      if (match === undefined) continue;
      found[i] = match;
      open.delete(match);
    }
  };
  pair(was, is);
  const idOf = (item: unknown) => (isMap(item) && item['id'] != null ? textOf(item['id']) : hasElementId(item) ? item.listMark : null);
  pair(earlier.map(idOf), list.map(idOf));
  return found;
}

/** Where the longest rising part of a list lies: of all that can have been moved, the others are the fewest. Leaves out -1. */
function longestRise(list: number[]): Set<number> {
  const ends: number[] = [];
  const before: (number | undefined)[] = [];
  list.forEach((value, i) => {
    if (value < 0) return;
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (list[ends[middle]!]! < value) low = middle + 1;
      else high = middle;
    }
    before[i] = ends[low - 1];
    ends[low] = i;
  });
  const rise = new Set<number>();
  for (let i = ends.at(-1); i !== undefined; i = before[i]) rise.add(i);
  return rise;
}
