/** Searches a large collection that has no index for the question: SQLite passes over most records, which is quicker than decoding them. */

import type { DatabaseSync } from 'node:sqlite';
import type { Condition, FieldPath, QuerySpec } from '#domain/documents';
import { encode } from '#domain/encoding';
import { keysOf, kindOf, valueAt, type Entry } from '#domain/queries';
import type { Scan } from './reader.ts';
import { isNested, type Row } from './stored.ts';

/** How many rows are looked at in one go. */
const atOnce = 4000;
/** Fewer are decoded as quickly. */
const many = 5000;
/** The rows of all collections lie beside each other. Those of a smaller share are looked up one by one. */
const smallestShare = 1 / 8;
/** The backend may ask for more than a statement can take. */
const mostValues = 1000;

/** Texts between which all stored dates lie, as far as their years have four digits. */
const [dawn, dusk] = ['\x7f0', '\x7f:'];

export class Sweep {
  private readonly db: DatabaseSync;
  private readonly table: string;

  constructor(db: DatabaseSync, table: string) {
    this.db = db;
    this.table = table;
  }

  /** Null where it isn't worth it. `edge` gives the last record that is inside the limit so far. The rows contain all results, and maybe more. */
  scans(spec: QuerySpec, edge: () => Entry | null): Iterable<Scan> | null {
    const { collection, group } = spec;
    const { table } = this;
    const number = (sql: string, ...values: string[]) => Number(Object.values(this.db.prepare(sql).get(...values)!)[0]);
    const nested = group ? number(`SELECT count(*) FROM ${table} WHERE name = ? AND ${isNested}`, collection) : 0;
    const count = nested + number(`SELECT count(*) FROM ${table} WHERE collection = ?`, collection);
    const last = number(`SELECT max(row) FROM ${table}`);
    return count < many || count < last * smallestShare ? null : this.go(spec, last, edge);
  }

  private *go(spec: QuerySpec, last: number, edge: () => Entry | null): Generator<Scan> {
    const { collection, group, where, order, fromEnd } = spec;
    const conditions = where.flatMap((condition) => conditionOf(condition) ?? []);
    const [first] = order;
    const place = first && placeOf(first.field);
    const isDown = (first?.direction === 'desc') !== (fromEnd ?? false);
    // Only dates are left out by their order: it is them that most lists are sorted by.
    const beyond = isDown ? `>= '${dawn}' AND data ->> ${place} < ?` : `< '${dusk}' AND data ->> ${place} > ?`;
    const statement = this.db.prepare(
      `SELECT row, collection, id, version, data FROM ${this.table} NOT INDEXED WHERE ${[
        'row > ? AND row <= ?',
        group ? '(collection = ? OR name = ?)' : 'collection = ?',
        ...conditions.map(({ sql }) => sql),
        ...(place ? [`NOT coalesce(data ->> ${place} ${beyond}, 0)`] : []),
      ].join(' AND ')}`,
    );
    const values = [...(group ? [collection] : []), collection, ...conditions.flatMap((condition) => condition.values)];
    for (let from = 0; from < last; from += atOnce) {
      const reached = place && edge();
      const bound = (reached && dateText(valueAt(reached, keysOf(first.field)))) || (isDown ? dawn : dusk);
      const rows = statement.iterate(from, from + atOnce, ...values, ...(place ? [bound] : [])) as unknown as Iterable<Row>;
      yield { rows: () => rows, skipped: atOnce, past: () => false };
    }
  }
}

/** Where a field is in the JSON, for SQL. Null for names that would need more care, and for `id`, which a record needn't have. */
function placeOf(field: FieldPath): string | null {
  const keys = keysOf(field);
  if (!keys.every((key) => /^\w+$/.test(key)) || (keys.length === 1 && keys[0] === 'id')) return null;
  return `'$.${keys.map((key) => `"${key}"`).join('.')}'`;
}

/** What all records that meet the condition have in common, or null where that can't be said in SQL. */
function conditionOf({ field, op, value }: Condition): { sql: string; values: string[] } | null {
  const place = placeOf(field);
  if (!place) return null;
  const values = (op === 'in' ? (value as unknown[]) : [value]) as unknown[];
  if ((op === '==' || op === 'in') && values.length <= mostValues && values.every((one) => kindOf(one) <= 4)) {
    return { sql: `data -> ${place} IN (${values.map(() => '?').join()})`, values: values.map(encode) };
  }
  const date = dateText(value);
  return date && ['<', '<=', '>', '>='].includes(op) ? { sql: `data ->> ${place} ${op} ?`, values: [date] } : null;
}

/** A date as it is stored, if it sorts like its text. */
function dateText(value: unknown): string | null {
  const text = value instanceof Date ? (JSON.parse(encode(value)) as string | null) : null;
  return text && text >= dawn && text < dusk ? text : null;
}
