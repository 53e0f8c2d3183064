import type { QuerySpec } from '#domain/documents';
import { keysOf, queryRules, valueAt, type QueryRules } from '#domain/queries';
import { encode } from '#domain/encoding';
import type { Store } from './documents.ts';
import type { View } from './access-check.ts';
import type { Asked } from './query-worker.ts';
import { Stored, type Changed } from './stored.ts';
import { Stream } from './stream.ts';

/**
 * Incremental live query: computes the new result from the changes alone. Only at the edge of a query with a limit does it read from the
 * database.
 */
export class QueryStream extends Stream {
  private readonly spec: QuerySpec;
  private readonly rules: QueryRules;
  /** How many records the followers have. Counted only for queries with a limit. */
  private count = 0;
  /** For a query whose limit is reached: the last record inside it. Its position counts even if that record has changed since. */
  private edge: Stored | null = null;
  private search: Asked | null = null;
  /** Paths in the answer of a background search. That search has seen some of the changes made since it began, but not all. */
  private found: Set<string> | null = null;

  constructor(store: Store, view: View, spec: QuerySpec) {
    super(store, view);
    this.spec = spec;
    this.rules = queryRules(spec);
  }

  override end() {
    super.end();
    this.search?.stop();
    this.search = null;
  }

  override catchUp() {
    if (!this.search) super.catchUp();
  }

  protected load() {
    if (this.search) return null;
    const records = this.store.glance(this.spec, this.view.allows);
    if (records) this.endAt(records.length, records);
    else if (!this.begun) void this.lookLonger();
    return records;
  }

  protected difference(changes: Changed[]) {
    const { limit, fromEnd } = this.spec;
    const put = new Map<string, Stored>();
    const drop = new Set<string>();
    let { count } = this;
    for (const { path, before, after } of changes) {
      const was = this.found ? this.found.has(encode(path)) : this.includes(before);
      const is = this.includes(after);
      if (after && is) put.set(path, after);
      else if (was) drop.add(path);
      count += Number(is) - Number(was);
    }
    if (!limit) return { put: limit === 0 ? [] : put.values(), drop };

    if (count > limit) {
      const last = this.beside(true, count - limit + 1);
      if (!last) return this.again();
      const stays = fromEnd ? last.pop() : last.shift();
      for (const { path } of last) {
        put.delete(path);
        drop.add(path);
      }
      this.endAt(limit, stays ? [stays] : []);
    } else if (count < limit && this.edge) {
      const more = this.beside(false, limit - count);
      if (!more) return this.again();
      for (const record of more) {
        put.set(record.path, record);
        drop.delete(record.path);
      }
      this.endAt(count + more.length, more);
    } else this.count = count;
    return { put: put.values(), drop };
  }
  private includes(record: Stored | null): boolean {
    if (!record || !this.allows(record) || !this.rules.matches(record)) return false;
    if (!this.edge) return true;
    const distance = this.rules.compare(record, this.edge);
    return this.spec.fromEnd ? distance >= 0 : distance <= 0;
  }

  private endAt(count: number, records: Stored[]) {
    this.count = count;
    this.edge = count === this.spec.limit ? (records.at(this.spec.fromEnd ? 0 : -1) ?? null) : null;
  }

  /** The records next to `edge`, on the followers' side of it (`inside`) or beyond. */
  private beside(inside: boolean, limit: number): Stored[] | null {
    const { spec, edge } = this;
    const fromEnd = inside !== (spec.fromEnd ?? false);
    const place = edge && [...spec.order.map(({ field }) => valueAt(edge, keysOf(field))), edge.id, edge.path];
    const bound = place && { [fromEnd ? 'end' : 'start']: { values: place, inclusive: inside } };
    return this.store.glance({ ...spec, ...bound, limit, fromEnd }, this.view.allows);
  }

  private again() {
    void this.lookLonger();
    return null;
  }

  private async lookLonger() {
    const search = (this.search = this.store.ask(this.view, this.head));
    // The search sees everything up to now.
    this.noted = [];
    try {
      const { message, count, edge, paths } = await search.answer;
      if (this.search !== search) return;
      this.search = null;
      this.begun = true;
      this.endAt(count, edge ? [new Stored(edge)] : []);
      this.keep(message);
      this.tell(message);
      if (this.noted.length > 0) this.found = new Set(paths.toString().split('\n'));
      this.catchUp();
      this.found = null;
    } catch (error) {
      if (this.search === search) this.fail(error);
    }
  }
}
