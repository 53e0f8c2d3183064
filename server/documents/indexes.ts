import type { DatabaseSync, StatementSync } from 'node:sqlite';
import type { Condition, QuerySpec } from '#domain/documents';
import { lastSegment } from '#domain/paths';
import { keysOf, kindOf, valueAt, type Entry } from '#domain/queries';
import type { Commits } from './commits.ts';
import { Stored, type Changed, type Row } from './stored.ts';

/** A query that looks at more rows than this gets an index for the next time. */
export const manyRows = 500;
const mostPerPlace = 30;
const atOnce = 500;

/** After everything that a key can go on with. */
const last = '\u{10ffff}';
/** Ends a value in a key, and sorts before every other character. */
const end = '\u0001';
/** Where a key holds less than the value, so that what follows is in no order. */
const short = '\u0002';

interface Field {
  keys: readonly string[];
  /** One entry for each item of the list that the field holds. */
  each: boolean;
}

interface Index {
  number: number;
  /** A collection's path, or "*" and a slash before the name of a group. */
  place: string;
  fields: Field[];
  ready: boolean;
  used: number;
}

/** Rows that hold all that a query looks for, and more where a key can't tell. */
export interface Scan {
  rows(): Iterable<Row>;
  /** Whether no row from here on can come before `edge` in the answer. */
  past(edge: Row, row: Row): boolean;
}

/**
 * Indexes are made for the queries that are really asked. The entries of one hold the values of its fields as text
 * that sorts like the values, so that one range of entries answers a query, in order.
 */
export class Indexes {
  private readonly commits: Commits;
  private readonly sql: Record<'add' | 'remove' | 'clear' | 'keep' | 'drop' | 'up' | 'down' | 'ofCollection' | 'ofGroup', StatementSync>;
  private readonly byPlace = new Map<string, Index[]>();
  private count = 0;
  private uses = 0;

  constructor(db: DatabaseSync, commits: Commits, table: string) {
    this.commits = commits;
    db.exec(`
      CREATE TABLE IF NOT EXISTS ${table}_indexes (number INTEGER PRIMARY KEY, place TEXT NOT NULL, fields TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS ${table}_entries (
        number INTEGER NOT NULL, key TEXT NOT NULL, id TEXT NOT NULL, row INTEGER NOT NULL, PRIMARY KEY (number, key, id, row)
      ) WITHOUT ROWID;
      DELETE FROM ${table}_entries WHERE number NOT IN (SELECT number FROM ${table}_indexes);`);
    const found = `SELECT key, ${table}.* FROM ${table}_entries AS entries CROSS JOIN ${table} ON ${table}.row = entries.row
      WHERE entries.number = ? AND key >= ? AND key < ?`;
    this.sql = {
      add: db.prepare(`INSERT OR IGNORE INTO ${table}_entries (number, key, id, row) VALUES (?, ?, ?, ?)`),
      remove: db.prepare(`DELETE FROM ${table}_entries WHERE number = ? AND key = ? AND id = ? AND row = ?`),
      clear: db.prepare(`DELETE FROM ${table}_entries WHERE number = ?`),
      keep: db.prepare(`INSERT INTO ${table}_indexes (number, place, fields) VALUES (?, ?, ?)`),
      drop: db.prepare(`DELETE FROM ${table}_indexes WHERE number = ?`),
      up: db.prepare(`${found} ORDER BY key, entries.id, entries.row`),
      down: db.prepare(`${found} ORDER BY key DESC, entries.id DESC, entries.row DESC`),
      ofCollection: db.prepare(`SELECT * FROM ${table} WHERE collection = ? AND id > ? ORDER BY id LIMIT ${atOnce}`),
      ofGroup: db.prepare(`SELECT * FROM ${table} WHERE name = ? AND row > ? ORDER BY row LIMIT ${atOnce}`),
    };
    for (const { number, place, fields } of db.prepare(`SELECT * FROM ${table}_indexes`).all() as Record<string, string | number>[]) {
      this.remember({ number: Number(number), place: String(place), fields: JSON.parse(String(fields)), ready: true, used: 0 });
    }
  }

  /** Where to look for the answer, or null when there is no index for this. */
  scans(spec: QuerySpec): Scan[] | null {
    const plan = planFor(spec);
    if (!plan) return null;
    const index = this.find(placeOf(spec), plan.fields);
    if (!index?.ready) return null;
    index.used = ++this.uses;
    const statement = plan.backwards ? this.sql.down : this.sql.up;
    return plan.ranges.map(([from, to]) => ({
      rows: () => statement.iterate(index.number, from, to) as unknown as Iterable<Row>,
      past({ key: reached = '', id }, { key = '', id: nextId }) {
        if (!plan.inOrder) return false;
        const told = reached.indexOf(short) + 1;
        if (told > 0) return !key.startsWith(reached.slice(0, told));
        return key !== reached || (plan.complete && nextId !== id);
      },
    }));
  }

  /** For a query that had to look at many rows. */
  propose(spec: QuerySpec) {
    const plan = planFor(spec);
    const place = placeOf(spec);
    if (!plan || this.commits.closed || this.find(place, plan.fields)) return;
    const others = this.byPlace.get(place) ?? [];
    if (others.length >= mostPerPlace) this.forget(others.reduce((a, b) => (a.used <= b.used ? a : b)));
    const index = { number: ++this.count, place, fields: plan.fields, ready: false, used: ++this.uses };
    this.remember(index);
    setImmediate(() => this.fill(index, spec, spec.group ? 0 : ''));
  }

  /** Part of the transaction that makes the change. */
  update({ collection, before, after }: Changed, row: number) {
    for (const place of [collection, `*/${lastSegment(collection)}`]) {
      for (const index of this.byPlace.get(place) ?? []) {
        const old = new Set(before && keysFor(index, before));
        const fresh = new Set(after && keysFor(index, after));
        for (const key of old) if (!fresh.has(key)) this.sql.remove.run(index.number, key, before?.id ?? '', row);
        for (const key of fresh) if (!old.has(key) || !index.ready) this.sql.add.run(index.number, key, after?.id ?? '', row);
      }
    }
  }

  /** A part at a time, so that everybody else goes on being served. */
  private fill(index: Index, spec: QuerySpec, from: string | number) {
    if (this.commits.closed || !this.byPlace.get(index.place)?.includes(index)) return;
    const rows = (spec.group ? this.sql.ofGroup : this.sql.ofCollection).all(spec.collection, from) as unknown as Row[];
    const saved = this.commits.run(() => {
      for (const row of rows) for (const key of keysFor(index, new Stored(row))) this.sql.add.run(index.number, key, row.id, row.row);
      if (rows.length < atOnce) this.sql.keep.run(index.number, index.place, JSON.stringify(index.fields));
    });
    saved.then(
      () => {
        const next = rows.at(-1);
        if (rows.length < atOnce || !next) index.ready = true;
        else this.fill(index, spec, spec.group ? next.row : next.id);
      },
      () => this.leaveOut(index),
    );
  }

  private find(place: string, fields: Field[]) {
    const wanted = JSON.stringify(fields);
    return this.byPlace.get(place)?.find((index) => JSON.stringify(index.fields) === wanted);
  }

  private remember(index: Index) {
    this.count = Math.max(this.count, index.number);
    this.byPlace.set(index.place, [...(this.byPlace.get(index.place) ?? []), index]);
  }

  private leaveOut(index: Index) {
    this.byPlace.set(index.place, this.byPlace.get(index.place)?.filter((other) => other !== index) ?? []);
  }

  private forget(index: Index) {
    this.leaveOut(index);
    void this.commits.run(() => {
      this.sql.clear.run(index.number);
      this.sql.drop.run(index.number);
    });
  }
}

interface Plan {
  fields: Field[];
  ranges: [from: string, to: string][];
  backwards: boolean;
  /** The entries come in the order of the answer, at least by the fields that the index has. */
  inOrder: boolean;
  /** The index has all of the order's fields, so that only the id is left to decide. */
  complete: boolean;
}

const placeOf = ({ collection, group }: QuerySpec) => (group ? `*/${collection}` : collection);
const nameOf = (field: Condition['field']) => JSON.stringify(keysOf(field));
const isRange = ({ op }: Condition) => op === '<' || op === '<=' || op === '>' || op === '>=';

function planFor(spec: QuerySpec): Plan | null {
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

  const first = range?.field ?? sorted[0]?.field;
  const [from, to] = first === undefined ? ['', last] : bounds(spec, nameOf(first), direction === 'desc');
  const narrows = fixed.size > 0 || several !== undefined || from !== '' || to !== last || (limit !== undefined && sorted.length > 0);
  if (!narrows) return null;
  return {
    fields,
    ranges: starts.map((start) => [start + from, start + to]),
    backwards: (direction === 'desc') !== (fromEnd ?? false),
    inOrder: range === undefined,
    complete: turn < 0 && (order.at(-1)?.direction ?? 'asc') === direction,
  };
}

/** How far the values of this field can lie apart. */
function bounds({ where, order, start, end: stop }: QuerySpec, name: string, descending: boolean): [from: string, to: string] {
  let from = '';
  let to = last;
  const atLeast = (key: string) => (from = key > from ? key : from);
  const atMost = (key: string) => (to = key + last < to ? key + last : to);
  for (const condition of where) {
    if (!isRange(condition) || nameOf(condition.field) !== name) continue;
    const kind = String(kindOf(condition.value));
    atLeast(condition.op.startsWith('>') ? keyOf(condition.value) : kind);
    atMost(condition.op.startsWith('<') ? keyOf(condition.value) : kind);
  }
  const [by] = order;
  if (by && nameOf(by.field) === name) {
    const [low, high] = descending ? [stop, start] : [start, stop];
    if (low && low.values.length > 0) atLeast(keyOf(low.values[0]));
    if (high && high.values.length > 0) atMost(keyOf(high.values[0]));
  }
  return [from, to];
}

function keysFor({ fields }: Index, entry: Entry): string[] {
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

function keyOf(value: unknown): string {
  const kind = kindOf(value);
  if (kind === 0) return `0${end}`;
  if (kind <= 3) return kind + sortable(Number(value)) + end;
  if (kind > 4) return kind + short + end;

  const [text = ''] = /^[^\0-\u0002]{0,120}/.exec(value as string) ?? [];
  return kind + text + (text.length < (value as string).length ? short : '') + end;
}

/** Texts of numbers that sort like the numbers. */
function sortable(value: number): string {
  bits.setFloat64(0, value + 0);
  const high = bits.getUint32(0);
  const low = bits.getUint32(4);
  const negative = high >= 0x80000000;
  const hex = (part: number) => part.toString(16).padStart(8, '0');
  return negative ? hex(~high >>> 0) + hex(~low >>> 0) : hex(high + 0x80000000) + hex(low);
}
