/** Query evaluation: which documents match, and in which order. App and backend use the same rules. */

import {
  DocumentError,
  type Condition,
  type Cursor,
  type Data,
  type FieldPath,
  type Operator,
  type Order,
  type QuerySpec,
} from './documents.ts';
import { checkCollectionPath } from './paths.ts';
import { isMap } from './encoding.ts';

/** A document with its path. */
export interface Entry {
  /**
   * Decides between entries of the same id, which different collections may hold.
   */
  path: string;
  id: string;
  data: Data;
}

/** The compiled query, used for the first answer and for every update. */
export interface QueryRules {
  /** Whether the entry belongs to the answer, whatever the limit leaves out. */
  matches(entry: Entry): boolean;
  /**
   * Negative if `a` comes first. It is 0 only if id and path are equal too, so the order doesn't
   * depend on how the entries arrived.
   */
  compare(a: Entry, b: Entry): number;
}

/**
 * Field names and operands are prepared once here, and the returned functions then only read
 * values. Each `op` must be a key of `tests`, which `checkQuery` makes sure of.
 */
export function queryRules(spec: QuerySpec): QueryRules {
  const conditions = spec.where.map(({ field, op, value }) => ({ keys: keysOf(field), test: tests[op](value) }));
  const order = spec.order.map(({ field, direction }) => ({ keys: keysOf(field), sign: direction === 'desc' ? -1 : 1 }));
  // Ids run in the direction of the last order, or ascending if there is none, so that a fully
  // reversed query gives exactly the reversed answer.
  const idSign = order.at(-1)?.sign ?? 1;

  /** Compares with a cursor. Missing values aren't compared. */
  const place = (entry: Entry, cursor: Cursor) => {
    // Values pair up with the orders by index, and the one after them is compared with the id. A
    // cursor with fewer values is at distance 0 from every entry that shares them: an exclusive
    // start at `n` 1 skips all entries with 1.
    for (const [index, value] of cursor.values.entries()) {
      const by = order[index];
      const name = index === order.length ? entry.id : entry.path;
      // The sign turns the difference into the direction of the answer. With `n` descending and a
      // cursor at 2, an entry with 3 gives -1 * (3 - 2) = -1: it comes before the cursor.
      const difference = by ? by.sign * compareValues(valueAt(entry, by.keys), value) : idSign * compareText(name, String(value));
      if (difference !== 0) return difference;
    }
    return 0;
  };

  return {
    // An entry without an ordered field is left out, while one with null there stays. The distance
    // to the end is negated, so that `isWithin` can test both sides alike.
    matches: (entry) =>
      conditions.every(({ keys, test }) => test(valueAt(entry, keys))) &&
      order.every(({ keys }) => valueAt(entry, keys) !== undefined) &&
      (!spec.start || isWithin(place(entry, spec.start), spec.start)) &&
      (!spec.end || isWithin(-place(entry, spec.end), spec.end)),
    compare(a, b) {
      for (const { keys, sign } of order) {
        const difference = compareValues(valueAt(a, keys), valueAt(b, keys));
        if (difference !== 0) return sign * difference;
      }
      return idSign * (compareText(a.id, b.id) || compareText(a.path, b.path));
    },
  };
}

const isWithin = (distance: number, { inclusive }: Cursor) => (inclusive ? distance >= 0 : distance > 0);

/** Applies the limit to a sorted answer. */
export function limited<T>(sorted: T[], { limit, fromEnd }: QuerySpec): T[] {
  // Counting from the length matters for a limit of 0: `slice(-0)` would return everything,
  // `slice(sorted.length)` returns nothing.
  if (limit === undefined || sorted.length <= limit) return sorted;
  return fromEnd ? sorted.slice(sorted.length - limit) : sorted.slice(0, limit);
}

/**
 * A text is split at its dots, a list is taken literally: "address.city" reaches into a map,
 * ['address.city'] names one key.
 */
export const keysOf = (field: FieldPath): readonly string[] => (typeof field === 'string' ? field.split('.') : field);

/** The record without these fields, also in each map of a list: "options.items.times". */
export const leaveOut = (data: Data, fields: readonly string[]): Data =>
  fields.reduce((left, field) => withoutField(left, field.split('.')) as Data, data);

function withoutField(value: unknown, keys: readonly string[]): unknown {
  // A list uses up no key, so the same path goes on in each of its items. Changed maps and lists
  // are copies, and the record passed in stays as it was.
  if (Array.isArray(value)) return value.map((one) => withoutField(one, keys));
  const [key, ...deeper] = keys as [string, ...string[]];
  if (!isMap(value) || !Object.hasOwn(value, key)) return value;
  const { [key]: found, ...others } = value;
  return deeper.length ? { ...value, [key]: withoutField(found, deeper) } : others;
}

/** The value of a field. `id` falls back to the document's id. */
export function valueAt({ data, id }: Entry, keys: readonly string[]): unknown {
  let value: unknown = data;
  for (const key of keys) {
    // A stored field `id` wins over the document's id. Only own keys count, so a name such as
    // "constructor" finds nothing unless the record holds it.
    if (!isMap(value) || !Object.hasOwn(value, key)) return keys.length === 1 && key === 'id' ? id : undefined;
    value = value[key];
  }
  return value;
}

/** null, booleans, numbers, dates, texts, lists, maps, in this order. */
export function kindOf(value: unknown): number {
  // A missing value ranks with null here, so whoever must tell them apart checks for undefined
  // first, as `same` and `ranged` do.
  if (value === null || value === undefined) return 0;
  if (typeof value === 'boolean') return 1;
  if (typeof value === 'number') return 2;
  if (value instanceof Date) return 3;
  if (typeof value === 'string') return 4;
  return Array.isArray(value) ? 5 : 6;
}

export function compareValues(a: unknown, b: unknown): number {
  if (a === b) return 0;
  const kind = kindOf(a);
  const difference = kind - kindOf(b);
  if (difference !== 0) return difference;
  if (kind === 0) return 0;
  // Two `Date` objects of the same time aren't identical, but their numbers are, so the difference
  // is 0. False counts as 0 and true as 1.
  if (kind <= 3) return Number(a) - Number(b);
  if (kind === 4) return compareText(a as string, b as string);
  // Maps are compared as lists of key, value, key, value with sorted keys, so {a: 1, b: 2} equals
  // {b: 2, a: 1}.
  return kind === 5 ? compareLists(a as unknown[], b as unknown[]) : compareLists(inOrder(a as Data), inOrder(b as Data));
}

const inOrder = (map: Data) =>
  Object.keys(map)
    .sort(compareText)
    .flatMap((key) => [key, map[key]]);

/**
 * The first difference decides. If one list begins with the whole other, the shorter comes first:
 * [1, 2] before [1, 2, 0].
 */
function compareLists(a: unknown[], b: unknown[]): number {
  for (let i = 0; i < a.length && i < b.length; i++) {
    const difference = compareValues(a[i], b[i]);
    if (difference !== 0) return difference;
  }
  return a.length - b.length;
}

/** By character, as the database sorts: a plain comparison puts emoji before some letters. */
function compareText(a: string, b: string): number {
  const shorter = Math.min(a.length, b.length);
  for (let i = 0; i < shorter; i++) {
    const x = a.charCodeAt(i);
    const y = b.charCodeAt(i);
    // A surrogate is half of a character above 0xffff, so it must sort after every other unit,
    // even those above 0xdfff. For 0xd83d against 0xff21 a plain difference would be negative, but
    // here the result is 1.
    if (x !== y) return isSurrogate(x) === isSurrogate(y) ? x - y : isSurrogate(x) ? (y > 0xdfff ? 1 : x - y) : x > 0xdfff ? -1 : x - y;
  }
  return a.length - b.length;
}

const isSurrogate = (unit: number) => unit >= 0xd800 && unit <= 0xdfff;

/**
 * Without the check for undefined, a comparison with null would also match documents that lack the
 * field.
 */
const same = (a: unknown, b: unknown) => a !== undefined && compareValues(a, b) === 0;

/** Values of different types are never smaller or larger than each other. */
const ranged = (fits: (difference: number) => boolean) => (operand: unknown) => (value: unknown) =>
  value !== undefined && kindOf(value) === kindOf(operand) && fits(compareValues(value, operand));

/** No condition matches a document without the field. */
const tests: Record<Operator, (operand: unknown) => (value: unknown) => boolean> = {
  '==': (operand) => (value) => same(value, operand),
  '!=': (operand) => (value) => value !== undefined && !same(value, operand),
  '<': ranged((difference) => difference < 0),
  '<=': ranged((difference) => difference <= 0),
  '>': ranged((difference) => difference > 0),
  '>=': ranged((difference) => difference >= 0),
  in: (operand) => (value) => (operand as unknown[]).some((item) => same(value, item)),
  'not-in': (operand) => (value) => value !== undefined && !(operand as unknown[]).some((item) => same(value, item)),
  'array-contains': (operand) => (value) => Array.isArray(value) && value.some((item) => same(item, operand)),
  'array-contains-any': (operand) => (value) =>
    Array.isArray(value) && value.some((item) => (operand as unknown[]).some((wanted) => same(item, wanted))),
};

/** Validates a query from outside, and returns a clean copy. */
export function checkQuery(spec: unknown): QuerySpec {
  if (!isMap(spec)) throw wrong('There is no query.');
  // Only known parts are copied, so anything else in the spec is dropped. Both lists must be
  // given, even if empty.
  const clean: QuerySpec = {
    collection: spec['group'] ? checkName(spec['collection']) : checkCollectionPath(spec['collection']),
    where: list(spec['where'], 'conditions').map(checkCondition),
    order: list(spec['order'], 'orders').map(checkOrder),
  };
  // Lists of values count by their items: two conditions with `in` and 600 values each make 1200
  // and are refused.
  if (clean.where.flatMap(({ value }) => value).length > 1000) throw wrong('A query compares with a thousand values at most.');
  if (spec['group']) clean.group = true;
  // 0 is a valid limit. `fromEnd` is taken over only with a limit, as it means nothing without
  // one.
  if (spec['limit'] !== undefined) {
    if (!Number.isInteger(spec['limit']) || spec['limit'] < 0) throw wrong('A limit must be a whole number.');
    clean.limit = spec['limit'];
    if (spec['fromEnd']) clean.fromEnd = true;
  }
  for (const side of ['start', 'end'] as const) {
    if (spec[side] !== undefined) clean[side] = checkCursor(spec[side], clean.order.length);
  }
  if (spec['without'] !== undefined) clean.without = list(spec['without'], 'fields').map(String);
  return clean;
}

const wrong = (message: string) => new DocumentError('invalid', message);

function list(value: unknown, what: string): unknown[] {
  if (!Array.isArray(value)) throw wrong(`The query's ${what} are missing.`);
  if (value.length > 100) throw wrong(`The query has too many ${what}.`);
  return value;
}

function checkName(name: unknown): string {
  if (typeof name !== 'string' || name === '' || name.includes('/')) throw wrong('A collection group is named by one word, without "/".');
  return name;
}

function checkField(field: unknown): FieldPath {
  const keys = typeof field === 'string' ? field.split('.') : field;
  if (!Array.isArray(keys) || keys.length === 0 || keys.length > 100 || keys.some((key) => typeof key !== 'string')) {
    throw wrong('A field must be named by a text or by a list of keys.');
  }
  // "a..b" would give an empty key. In a list, an empty key is allowed, since there it was named
  // on purpose.
  if (typeof field === 'string' && keys.includes(''))
    throw wrong(`"${field}" names no field. Name it by a list of keys if they hold dots.`);
  return field as FieldPath;
}

function checkCondition(condition: unknown): Condition {
  if (!isMap(condition)) throw wrong('A condition is missing.');
  const { field, op, value } = condition;
  // Own keys only: "toString" is no operator, although every object inherits it.
  if (typeof op !== 'string' || !Object.hasOwn(tests, op)) throw wrong(`"${String(op)}" is no comparison.`);
  if (value === undefined) throw wrong(`The value that "${String(field)}" is compared with is missing.`);
  if ((op === 'in' || op === 'not-in' || op === 'array-contains-any') && !Array.isArray(value)) {
    throw wrong(`"${op}" needs a list of values.`);
  }
  return { field: checkField(field), op: op as Operator, value };
}

function checkOrder(order: unknown): Order {
  if (!isMap(order)) throw wrong('An order is missing.');
  if (order['direction'] !== 'asc' && order['direction'] !== 'desc') throw wrong('An order goes "asc" or "desc".');
  return { field: checkField(order['field']), direction: order['direction'] };
}

function checkCursor(cursor: unknown, orders: number): Cursor {
  if (!isMap(cursor) || !Array.isArray(cursor['values'])) throw wrong('The place where the answer begins or ends is missing.');
  if (cursor['values'].length > orders + 1)
    throw wrong('The place where the answer begins or ends has more values than the query has orders.');
  // With two orders, `values[2]` is the id. As null is of type "object" it is refused too, while a
  // shorter cursor has undefined there and passes.
  if (typeof cursor['values'][orders] === 'object') throw wrong('After its values in the order, a place has the id of a document.');
  return { values: cursor['values'], inclusive: cursor['inclusive'] === true };
}

/** Whether what an address says or somebody has typed turns a toggle on. */
export const saysYes = (value: unknown): boolean => value === true || /^(true|1|yes|on)$/i.test(String(value));
