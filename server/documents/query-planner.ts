/** Query planner: which index a query needs, and which ranges of its entries answer it. */

import type { Condition, Cursor, Order, QuerySpec } from '#domain/documents';
import { lastSegment } from '#domain/paths';
import { keysOf, kindOf, valueAt, type Entry } from '#domain/queries';
import type { Row } from './stored.ts';

/** Sorts after every other character. */
const last = '\u{10ffff}';
/** Ends each value in a key. Sorts before every other character. */
const end = '\u0001';
/** Marks a value that is cut off in the key. Entries behind it are in no order. */
const short = '\u0002';

export interface Field {
  keys: readonly string[];
  /** The field holds a list, and each item has its own entry. */
  each: boolean;
}

/** The position of an entry in its index. */
type IndexPosition = [key: string, id: string];

const everything: [from: IndexPosition, to: IndexPosition] = [
  ['', ''],
  [last, ''],
];

/** The ranges of entries that answer a query. They may contain too much, where keys are cut off: each record is checked again. */
interface Plan {
  fields: Field[];
  ranges: [from: IndexPosition, to: IndexPosition][];
  backwards: boolean;
  /** Whether the search can stop: neither `row` nor any after it sorts before `edge`. */
  past(edge: Row, row: Row): boolean;
}

/** What an index covers: a collection's path, or "*" and a slash before the name of a collection group. */
export const indexScope = ({ collection, group }: QuerySpec) => (group ? `*/${collection}` : collection);
/** The scopes that contain a document of this collection. */
export const indexScopes = (collection: string) => [collection, `*/${lastSegment(collection)}`];
const nameOf = (field: Condition['field']) => JSON.stringify(keysOf(field));
const isRange = ({ op }: Condition) => op === '<' || op === '<=' || op === '>' || op === '>=';

export function planFor(spec: QuerySpec): Plan | null {
  const { where, order, limit, fromEnd } = spec;
  const fields: Field[] = [];
  let starts = [''];
  const fixed = new Map(where.filter(({ op }) => op === '==').map((condition) => [nameOf(condition.field), condition]));
  for (const [, { field, value }] of [...fixed].sort(([a], [b]) => (a < b ? -1 : 1))) {
    fields.push({ keys: keysOf(field), each: false });
    starts = starts.map((start) => start + keyOf(value));
  }
  const several = where.find(
    ({ op, field }) => (op === 'in' && !fixed.has(nameOf(field))) || op === 'array-contains' || op === 'array-contains-any',
  );
  if (several) {
    fields.push({ keys: keysOf(several.field), each: several.op !== 'in' });
    const values = several.op === 'array-contains' ? [several.value] : (several.value as unknown[]);
    starts = [...new Set(values.map(keyOf))].flatMap((key) => starts.map((start) => start + key));
  }

  const open = order.filter(({ field }) => !fixed.has(nameOf(field)));
  const direction = (open[0] ?? order.at(-1))?.direction ?? 'asc';
  const turn = open.findIndex((other) => other.direction !== direction);
  const sorted = turn < 0 ? open : open.slice(0, turn);
  const range = order.length === 0 ? where.find((condition) => isRange(condition) && !fixed.has(nameOf(condition.field))) : undefined;
  for (const { field } of range ? [range] : sorted) fields.push({ keys: keysOf(field), each: false });

  const [from, to] = range ? valueBounds(where, range.field) : cursorBounds(spec, sorted, direction);
  const isBounded = fields.length > 0 && (from !== everything[0] || to !== everything[1]);
  const isOrdered = sorted.length > 0 || (spec.group === true && !range);
  const narrows = fixed.size > 0 || several !== undefined || isBounded || (limit !== undefined && isOrdered);
  if (!narrows) return null;
  // All fields of the order are in the index, so only ids can still differ.
  const isComplete = turn < 0 && (order.at(-1)?.direction ?? 'asc') === direction;
  return {
    fields,
    ranges: starts.map((start) => [
      [start + from[0], from[1]],
      [start + to[0], to[1]],
    ]),
    backwards: (direction === 'desc') !== (fromEnd ?? false),
    past(edge, row) {
      if (range) return false;
      const { key: reached = '' } = edge;
      const { key = '' } = row;
      const told = reached.indexOf(short) + 1;
      if (told > 0) return !key.startsWith(reached.slice(0, told));
      return key !== reached || (isComplete && row.id !== edge.id);
    },
  };
}

/** For a question by equality alone: its fields, and the key that exactly its answers have. */
export function exactPlace({ where, order, group, limit, start, end }: QuerySpec): { fields: Field[]; key: string } | null {
  if (!where.length || order.length || group || limit !== undefined || start || end || where.some(({ op }) => op !== '==')) return null;
  const named = where.map((condition) => ({ ...condition, name: nameOf(condition.field) })).sort((a, b) => (a.name < b.name ? -1 : 1));
  const key = named.map(({ value }) => keyOf(value)).join('');
  const isTwice = named.some(({ name }, at) => name === named[at + 1]?.name);
  return isTwice || key.includes(short) ? null : { fields: named.map(({ field }) => ({ keys: keysOf(field), each: false })), key };
}

type Bounds = Plan['ranges'][number];

const narrower = ([from, to]: Bounds, [low, high]: Bounds): Bounds => [isBefore(from, low) ? low : from, isBefore(high, to) ? high : to];

/** The range of entries that `<`, `>` and the like leave. */
function valueBounds(where: Condition[], field: Condition['field']): Bounds {
  return where
    .filter((condition) => isRange(condition) && nameOf(condition.field) === nameOf(field))
    .map(({ op, value }): Bounds => {
      const kind = String(kindOf(value));
      return [
        [op.startsWith('>') ? keyOf(value) : kind, ''],
        [(op.startsWith('<') ? keyOf(value) : kind) + last, ''],
      ];
    })
    .reduce(narrower, everything);
}

/** The same for an ordered query, with its start and end cursors. */
function cursorBounds({ where, order, start, end: stop }: QuerySpec, sorted: Order[], direction: Order['direction']): Bounds {
  const [first] = sorted;
  const bounds = first ? valueBounds(where, first.field) : everything;
  if (sorted.some((by, index) => by !== order[index])) return bounds;
  const place = (cursor: Cursor) => placeAt(cursor, sorted.length, order.length);
  const [low, high] = (direction === 'desc' ? [stop, start] : [start, stop]).map((cursor) => (cursor ? place(cursor) : null));
  const highest: IndexPosition = !high ? everything[1] : high[1] === '' ? [high[0] + last, ''] : high;
  return narrower(bounds, [low ?? everything[0], highest]);
}

const isBefore = (a: IndexPosition, b: IndexPosition) => a[0] < b[0] || (a[0] === b[0] && a[1] < b[1]);

/** The position of a cursor, up to the first value that is cut off. */
function placeAt({ values }: Cursor, sorted: number, orders: number): IndexPosition {
  let key = '';
  for (const value of values.slice(0, sorted)) {
    key += keyOf(value);
    if (key.includes(short)) return [key, ''];
  }
  return [key, sorted === orders && values.length > orders ? String(values[orders]) : ''];
}

/** The keys of a document in an index of these fields. */
export function keysFor(fields: readonly Field[], entry: Entry): string[] {
  let keys = [''];
  for (const field of fields) {
    const value = valueAt(entry, field.keys);
    if (value === undefined || (field.each && !Array.isArray(value))) return [];
    const parts = field.each ? [...new Set((value as unknown[]).map(keyOf))] : [keyOf(value)];
    keys = parts.flatMap((part) => keys.map((key) => key + part));
  }
  return keys;
}

const bits = new DataView(new ArrayBuffer(8));

export function keyOf(value: unknown): string {
  const kind = kindOf(value);
  if (kind === 0) return `0${end}`;
  if (kind <= 3) return kind + sortable(Number(value)) + end;
  if (kind > 4) return kind + short + end;

  const [text = ''] = /^[^\0-\u0002]{0,120}/.exec(value as string) ?? [];
  return kind + text + (text.length < (value as string).length ? short : '') + end;
}

/** A number as text that sorts like the number. */
function sortable(value: number): string {
  bits.setFloat64(0, value + 0);
  const high = bits.getUint32(0);
  const low = bits.getUint32(4);
  const negative = high >= 0x80000000;
  const hex = (part: number) => part.toString(16).padStart(8, '0');
  return negative ? hex(~high >>> 0) + hex(~low >>> 0) : hex(high + 0x80000000) + hex(low);
}
