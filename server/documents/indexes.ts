/** Automatic database indexes, built for the queries that turn out to be slow. */

import type { DatabaseSync, StatementSync } from 'node:sqlite';
import type { QuerySpec } from '#domain/documents';
import { splitPath } from '#domain/paths';
import { toLog } from '../disk-errors.ts';
import type { Commits } from './commits.ts';
import { keysFor, indexScope, indexScopes, planFor, type Field } from './query-planner.ts';
import { moment, type Entries, type Reader } from './reader.ts';
import type { Listing } from './query-worker.ts';
import type { Changed } from './stored.ts';

/** A query that reads more rows than this gets an index. */
const manyRows = 500;
const mostPerPlace = 30;
/** How many entries are deleted in one go. */
const atOnce = 500;

interface Index {
  number: number;
  place: string;
  fields: Field[];
  ready: boolean;
  used: number;
  /** Never dropped to make room for another index. */
  stays: boolean;
  /** Rows that changed while the index is being built. */
  touched: Set<number>;
}

export const indexTables = (table: string) => `
  CREATE TABLE IF NOT EXISTS ${table}_indexes (number INTEGER PRIMARY KEY, place TEXT NOT NULL, fields TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS ${table}_entries (
    number INTEGER NOT NULL, key TEXT NOT NULL, id TEXT NOT NULL, row INTEGER NOT NULL, PRIMARY KEY (number, key, id, row)
  ) WITHOUT ROWID;`;

/** An entry holds the values of the indexed fields as text that sorts like the values, so one range of entries answers a query in order. */
export class Indexes {
  private readonly commits: Commits;
  private readonly reader: Reader;
  private readonly list: (what: Omit<Listing, 'db'>) => Entries | Promise<Entries>;
  private readonly sql: Record<'add' | 'remove' | 'clear' | 'after' | 'keep' | 'drop', StatementSync>;
  private readonly byPlace = new Map<string, Index[]>();
  private count = 0;
  private uses = 0;
  private busy = Promise.resolve();

  constructor(db: DatabaseSync, table: string, commits: Commits, reader: Reader, list: Indexes['list']) {
    this.commits = commits;
    this.reader = reader;
    this.list = list;
    this.sql = {
      add: db.prepare(`INSERT OR IGNORE INTO ${table}_entries (number, key, id, row) VALUES (?, ?, ?, ?)`),
      remove: db.prepare(`DELETE FROM ${table}_entries WHERE number = ? AND key = ? AND id = ? AND row = ?`),
      clear: db.prepare(`DELETE FROM ${table}_entries WHERE number = ?1 AND (key, id, row) IN
        (SELECT key, id, row FROM ${table}_entries WHERE number = ?1 LIMIT ${atOnce})`),
      after: db.prepare(`SELECT min(number) AS number FROM ${table}_entries WHERE number > ?`),
      keep: db.prepare(`INSERT INTO ${table}_indexes (number, place, fields) VALUES (?, ?, ?)`),
      drop: db.prepare(`DELETE FROM ${table}_indexes WHERE number = ?`),
    };
    for (const { number, place, fields } of db.prepare(`SELECT * FROM ${table}_indexes`).all() as Record<string, string | number>[]) {
      this.remember({ ...newIndex(Number(number), String(place), JSON.parse(String(fields)) as Field[]), ready: true });
    }
    this.tidy();
  }

  /** The index for this query, or null when there is none. */
  fitting(spec: QuerySpec): number | null {
    const plan = planFor(spec);
    const index = plan && this.find(indexScope(spec), plan.fields);
    if (!index?.ready) return null;
    index.used = ++this.uses;
    return index.number;
  }

  /** Builds an index if this query read many rows (`looked`) and found few. */
  learn(spec: QuerySpec, looked: number, found: number) {
    if (looked > manyRows && looked > 2 * found) this.make(spec);
  }

  /** Builds indexes for these queries in advance. */
  expect(specs: QuerySpec[]) {
    for (const spec of specs) {
      const index = this.make(spec);
      if (index) index.stays = true;
    }
  }

  private make(spec: QuerySpec): Index | null {
    const plan = planFor(spec);
    const place = indexScope(spec);
    if (!plan || this.commits.closed) return null;
    const known = this.find(place, plan.fields);
    if (known) return known;
    const others = (this.byPlace.get(place) ?? []).filter(({ stays }) => !stays);
    if (others.length >= mostPerPlace) this.forget(others.reduce((a, b) => (a.used <= b.used ? a : b)));
    const index = { ...newIndex(++this.count, place, plan.fields), used: ++this.uses };
    this.remember(index);
    this.inTurn(() =>
      this.fill(index).catch((error: unknown) => {
        this.forget(index);
        throw error;
      }),
    );
    return index;
  }

  /** To be called in the transaction of the change. */
  update({ collection, before, after }: Changed, row: number) {
    for (const place of indexScopes(collection)) {
      for (const index of this.byPlace.get(place) ?? []) {
        if (!index.ready) index.touched.add(row);
        const old = new Set(before && keysFor(index.fields, before));
        const fresh = new Set(after && keysFor(index.fields, after));
        for (const key of old) if (!fresh.has(key)) this.sql.remove.run(index.number, key, before?.id ?? '', row);
        for (const key of fresh) if (!old.has(key) || !index.ready) this.sql.add.run(index.number, key, after?.id ?? '', row);
      }
    }
  }

  /** Builds and removes indexes one after the other, in small parts. */
  private inTurn(work: () => Promise<void>) {
    this.busy = this.busy.then(work).catch((error: unknown) => {
      if (!this.commits.closed) console.error('An index could not be made or removed:', toLog(error));
    });
  }

  private async fill(index: Index) {
    const { number, place, fields } = index;
    let from: Entries['next'] = '';
    while (from !== null && this.isWanted(index)) {
      // Changes up to here are in the list; later ones are in `touched`.
      this.commits.commit();
      index.touched = new Set();
      const { lines, next } = await this.list({ place, fields, from });
      await this.store(index, linesOf(lines), (line) => {
        const [key, id, row] = JSON.parse(line) as [string, string, number];
        if (!index.touched.has(row)) this.sql.add.run(number, key, id, row);
      });
      await this.store(index, new Set(index.touched), (row) => this.storeAgain(index, row));
      from = next;
    }
    await this.store(index, [place], () => this.sql.keep.run(number, place, JSON.stringify(fields)));
    index.ready = this.isWanted(index);
  }

  private isWanted = (index: Index) => !this.commits.closed && !!this.byPlace.get(index.place)?.includes(index);

  /** Works in slices of a few milliseconds, with a pause of the same length after each. */
  private async store<T>(index: Index, items: Iterable<T>, store: (item: T) => void) {
    const left = Iterator.from(items);
    let next = left.next();
    while (!next.done && this.isWanted(index)) {
      await this.commits.run(() => {
        const began = performance.now();
        for (; !next.done && performance.now() - began < moment; next = left.next()) store(next.value);
      });
      if (!next.done) await new Promise((resolve) => setTimeout(resolve, moment));
    }
  }

  /** The transaction that changed this row may have been rolled back, and its entries with it. */
  private storeAgain({ number, place, fields }: Index, row: number) {
    const record = this.reader.at(row);
    if (!record || !indexScopes(splitPath(record.path).collection).includes(place)) return;
    for (const key of keysFor(fields, record)) this.sql.add.run(number, key, record.id, row);
  }

  private forget(index: Index) {
    this.byPlace.set(index.place, this.byPlace.get(index.place)?.filter((other) => other !== index) ?? []);
    this.inTurn(() => this.clear(index.number));
  }

  private async clear(number: number) {
    for (let gone = atOnce; gone === atOnce && !this.commits.closed;) {
      await this.commits.run(() => {
        this.sql.drop.run(number);
        gone = Number(this.sql.clear.run(number).changes);
      });
    }
  }

  /** Removes indexes that were unfinished when the process ended. */
  private tidy() {
    const known = new Set([...this.byPlace.values()].flat().map(({ number }) => number));
    const next = (number: number) => Number(this.sql.after.get(number)?.['number']);
    for (let number = next(0); number; number = next(number)) {
      this.count = Math.max(this.count, number);
      if (!known.has(number)) this.inTurn(() => this.clear(number));
    }
  }

  private find(place: string, fields: Field[]) {
    const wanted = JSON.stringify(fields);
    return this.byPlace.get(place)?.find((index) => JSON.stringify(index.fields) === wanted);
  }

  private remember(index: Index) {
    this.count = Math.max(this.count, index.number);
    this.byPlace.set(index.place, [...(this.byPlace.get(index.place) ?? []), index]);
  }
}

const newIndex = (number: number, place: string, fields: Field[]): Index => ({
  number,
  place,
  fields,
  ready: false,
  used: 0,
  stays: false,
  touched: new Set(),
});

export function* linesOf(text: Buffer) {
  for (let at = 0, end = 0; at < text.length; at = end + 1) {
    end = text.indexOf('\n', at);
    if (end < 0) end = text.length;
    yield text.toString('utf8', at, end);
  }
}
