/** Reads documents and runs queries on one table, in time slices (cooperative scheduling). */

import type { DatabaseSync, StatementSync } from 'node:sqlite';
import { DocumentError, type Data, type QuerySpec } from '#domain/documents';
import type { DatabaseName } from '#domain/socket-protocol';
import { encode } from '#domain/encoding';
import { splitPath } from '#domain/paths';
import { keysOf, limited, queryRules, type Entry } from '#domain/queries';
import { keysFor, indexScope, planFor, type Field } from './query-planner.ts';
import { largest } from './recent.ts';
import { Stored, isNested, recordOf, toBytes, type Row } from './stored.ts';
import type { Sweep } from './sweep.ts';

export const tables: Record<DatabaseName, string> = { business: 'documents', maker: 'maker_documents' };

/** Length of a time slice in milliseconds. After it a search pauses, so that others can go on. */
export const moment = 5;
/** A search that has read fewer characters than this is never called slow: then the machine is busy. */
const little = 200_000;
/** The largest answer, in characters. */
export const largestAnswer = 48 * 1024 * 1024;
/** A search with a limit sorts out what it doesn't need once it has so many characters. */
const firstSorting = 2 * 1024 * 1024;
const entriesAtOnce = 100_000;
/** Sorts after every id. */
const last = '\u{10ffff}';

/** Large documents are cached after decoding, up to so many characters in all: calendars with all their free times are read at every booking. */
const mostKnown = 5_000_000;

export interface Found {
  records: Stored[];
  /** How many rows were read. */
  looked: number;
}

export interface Entries {
  /** Key, id and row of each entry, as JSON on a line of its own. */
  lines: Buffer;
  /** Where to continue, or null at the end. */
  next: string | number | null;
}

/** How much a search may have in memory. */
export interface Room {
  /** The largest answer, in characters, also of a search with a limit. */
  most: number;
  /** Hears how many characters it has now. True when others should go on first. */
  isTight(characters: number): boolean;
}

/** Candidate rows for a query. They contain all results, and maybe more. */
export interface Scan {
  rows(): Iterable<Row>;
  /** How many rows were passed over without being read. */
  skipped?: number;
  /** Whether no row from here on can come before `edge` in the answer. */
  past(edge: Row, row: Row): boolean;
}

/** Reads one table of documents. */
export class Reader {
  private readonly sql: Record<
    'find' | 'at' | 'indexFor' | 'up' | 'down' | 'inCollection' | 'backInCollection' | 'inGroup' | 'afterInCollection' | 'afterInGroup',
    StatementSync
  >;

  /** Cache of large documents, the last used at its end. */
  private readonly known = new Map<string, Stored>();
  private knownLength = 0;
  private readonly sweep: Sweep | null;

  /** `sweep` is for a thread in which a search may take its time. */
  constructor(db: DatabaseSync, table: string, sweep: Sweep | null = null) {
    this.sweep = sweep;
    const columns = `SELECT row, collection, id, version, data FROM ${table}`;
    const indexed = `SELECT key, ${table}.* FROM ${table}_entries AS entries CROSS JOIN ${table} ON ${table}.row = entries.row
      WHERE entries.number = ? AND (key, entries.id) >= (?, ?) AND (key, entries.id) <= (?, ?)`;
    const inCollection = `${columns} WHERE collection = ? AND id >= ? AND id <= ?`;
    this.sql = {
      find: db.prepare(`${columns} WHERE collection = ? AND id = ?`),
      at: db.prepare(`${columns} WHERE row = ?`),
      indexFor: db.prepare(`SELECT number FROM ${table}_indexes WHERE place = ? AND fields = ?`),
      up: db.prepare(`${indexed} ORDER BY key, entries.id, entries.row`),
      down: db.prepare(`${indexed} ORDER BY key DESC, entries.id DESC, entries.row DESC`),
      inCollection: db.prepare(`${inCollection} ORDER BY id`),
      backInCollection: db.prepare(`${inCollection} ORDER BY id DESC`),
      inGroup: db.prepare(`${columns} WHERE collection = ?1 UNION ALL ${columns} WHERE name = ?1 AND ${isNested}`),
      afterInCollection: db.prepare(`${columns} WHERE collection = ? AND id > ? ORDER BY id`),
      afterInGroup: db.prepare(`${columns} WHERE name = ? AND ${isNested} AND row > ? ORDER BY row`),
    };
  }

  find(path: string): Stored | null {
    const { collection, id } = splitPath(path);
    const row = this.sql.find.get(collection, id) as Row | undefined;
    if (!row) return null;
    if (row.data.length < largest) return new Stored(row);
    const known = this.known.get(path);
    const found = known?.version === row.version ? known : new Stored(row);
    if (known) this.forget(known);
    this.known.set(path, found);
    this.knownLength += found.text.length;
    for (const oldest of this.known.values()) {
      if (this.knownLength <= mostKnown || oldest === found) break;
      this.forget(oldest);
    }
    return found;
  }

  private forget({ path, text }: Stored) {
    this.known.delete(path);
    this.knownLength -= text.length;
  }

  at(row: number): Stored | null {
    const found = this.sql.at.get(row) as Row | undefined;
    return found ? new Stored(found) : null;
  }

  read(path: string): Data | null {
    const found = this.find(path);
    return found && recordOf(found);
  }

  /** The index for such a query, or null. */
  indexFor(spec: QuerySpec): number | null {
    const plan = planFor(spec);
    const found = plan && this.sql.indexFor.get(indexScope(spec), JSON.stringify(plan.fields));
    return found ? Number(found['number']) : null;
  }

  /**
   * `index` is the one for such queries. The generator yields whenever its time slice is over. For `onlyPaths` it keeps of each record no
   * more than its order needs, so that there can be any number of them.
   */
  *search(
    spec: QuerySpec,
    index: number | null,
    allows: (entry: Entry) => boolean = () => true,
    onlyPaths = false,
    room: Room = { most: spec.limit === undefined ? largestAnswer : Infinity, isTight: () => false },
  ): Generator<void, Found> {
    const { limit = Infinity } = spec;
    const rules = queryRules(spec);
    let found = new Map<string, Stored>();
    const inOrder = () => limited([...found.values()].sort(rules.compare), spec);
    // an index has left out the others already
    const texts = index === null ? textsIn(spec) : [];
    const pause = new Pause();
    let looked = 0;
    let size = 0;
    let nextSorting = firstSorting;
    const shorten = () => {
      found = new Map(inOrder().map((record) => [record.path, record]));
      size = found.values().reduce((sum, { text }) => sum + text.length, 0);
      nextSorting = Math.max(firstSorting, 2 * size);
      return found;
    };
    const edgeSoFar = () => (limit && found.size >= limit ? ([...shorten().values()].at(spec.fromEnd ? 0 : -1) ?? null) : null);
    for (const { rows, past, skipped = 0 } of this.scans(spec, index, edgeSoFar)) {
      if (skipped && pause.isOver) yield pause.begin();
      looked += skipped;
      let count = 0;
      let edge: Row | null = null;
      for (const row of rows()) {
        if (pause.isDue(row)) yield pause.begin();
        if (edge && past(edge, row)) break;
        looked++;
        if (!texts.every((text) => row.data.includes(text))) continue;
        const entry = new Stored(row);
        if (!allows(entry) || !rules.matches(entry)) continue;
        const kept = onlyPaths ? entry.only(spec.order.map(({ field }) => keysOf(field)[0]!)) : entry;
        if (!found.has(kept.path)) size += kept.text.length;
        found.set(kept.path, kept);
        if (++count === limit) edge = row;
        if (found.size > 2 * limit + 1000 || (found.size > limit && size > nextSorting)) shorten();
        if (size > room.most && found.size <= limit) throw tooMuch();
        if (room.isTight(size)) yield pause.begin();
      }
    }
    return { records: inOrder(), looked };
  }

  /** Index entries for the next records, sorted, since SQLite stores them much faster that way. */
  *entries(place: string, fields: Field[], from: string | number): Generator<void, Entries> {
    const collection = place.replace('*/', '');
    // A group begins with the collection that isn't below any record, in the order of its ids.
    const isBelow = typeof from === 'number';
    const statement = isBelow ? this.sql.afterInGroup : this.sql.afterInCollection;
    const found: { key: string; line: string }[] = [];
    let next: string | number | null = place === collection || isBelow ? null : 0;
    const pause = new Pause();
    for (const row of statement.iterate(collection, from) as unknown as Iterable<Row>) {
      for (const key of keysFor(fields, new Stored(row))) found.push({ key, line: JSON.stringify([key, row.id, row.row]) });
      if (found.length > entriesAtOnce) {
        next = isBelow ? row.row : row.id;
        break;
      }
      if (pause.isDue(row)) yield pause.begin();
    }
    found.sort((a, b) => (a.key < b.key ? -1 : 1));
    return { lines: toBytes(found.map(({ line }) => line).join('\n')), next };
  }

  private scans(spec: QuerySpec, index: number | null, edge: () => Entry | null): Iterable<Scan> {
    const plan = index === null ? null : planFor(spec);
    if (!plan || index === null) return this.sweep?.scans(spec, edge) ?? [this.all(spec)];
    const statement = plan.backwards ? this.sql.down : this.sql.up;
    return plan.ranges.map(([from, to]) => ({
      rows: () => statement.iterate(index, ...from, ...to) as unknown as Iterable<Row>,
      past: plan.past,
    }));
  }

  private all({ collection, group, order, fromEnd, start, end }: QuerySpec): Scan {
    const rows =
      (statement: StatementSync, ...values: string[]) =>
      () =>
        statement.iterate(...values) as unknown as Iterable<Row>;
    if (group) return { rows: rows(this.sql.inGroup, collection), past: () => false };
    if (order.length > 0) return { rows: rows(this.sql.inCollection, collection, '', last), past: () => false };
    const [from = '', to = last] = [start?.values[0], end?.values[0]].map((id) => (id === undefined ? undefined : String(id)));
    return { rows: rows(fromEnd ? this.sql.backInCollection : this.sql.inCollection, collection, from, to), past: () => true };
  }
}

/** What stands in each record that the query can find: to look for it is much quicker than to decode them. */
const textsIn = ({ where }: QuerySpec) =>
  where.flatMap(({ field, op, value }) =>
    op === '==' && (typeof value === 'string' || value instanceof Date) && keysOf(field).join() !== 'id' ? [encode(value)] : [],
  );

const tooMuch = () => new DocumentError('invalid', 'This is too much to be read at once. Please ask for a part of it.');

/** Measures the time slice. */
class Pause {
  private began = performance.now();
  private read = 0;

  isDue({ data }: Row): boolean {
    this.read += data.length + 200;
    return this.read > little && this.isOver;
  }

  get isOver() {
    return performance.now() - this.began > moment;
  }

  begin() {
    this.began = performance.now();
    this.read = 0;
  }
}
