import type { QuerySpec } from '#domain/documents';
import { encode } from '#domain/encoding';
import type { Commits } from './commits.ts';
import { indexScope, indexScopes } from './query-planner.ts';
import { type Changed, type Stored } from './stored.ts';

/** In letters. Of what is larger, the reader keeps what it has decoded. */
export const largest = 16_000;
const largestList = 200_000;
const mostRecords = 2000;
const mostLists = 50;
/** There can be as many lists of a kind, each for other conditions. */
const largestOfMany = largestList / mostLists;

/**
 * Read cache: members, settings, locations and the like are asked for by each guard of each write. What the open transaction has changed is
 * not kept, since it may still be taken back.
 */
export class Recent {
  private readonly records = new Map<string, Stored | null>();
  /** By what they cover, and by their conditions. */
  private readonly lists = new Map<string, Map<string, Stored[]>>();
  private readonly changed = new Set<string>();

  constructor(commits: Commits) {
    commits.afterCommit(() => this.changed.clear());
  }

  record(path: string, find: () => Stored | null): Stored | null {
    const known = this.records.get(path);
    if (known !== undefined) return known;
    const found = find();
    if (!this.changed.has(path) && (found?.text.length ?? 0) < largest) keep(this.records, path, found, mostRecords);
    return found;
  }

  /** For queries of a whole collection, and for what is looked for below all records of a kind: people in a group, for example. */
  list(spec: QuerySpec, search: () => Stored[]): Stored[] {
    const { where, order, group, limit, start, end, fromEnd } = spec;
    if (((where.length > 0 || limit !== undefined) && !group) || order.length || start || end || fromEnd) return search();
    const place = indexScope(spec);
    const conditions = where.length || limit !== undefined ? encode([where, limit]) : '';
    const known = this.lists.get(place)?.get(conditions);
    if (known) return known;
    const found = search();
    const size = found.reduce((sum, { text }) => sum + text.length, 0);
    if (size >= (conditions ? largestOfMany : largestList) || this.changed.has(place)) return found;
    const lists = this.lists.get(place) ?? new Map<string, Stored[]>();
    keep(this.lists, place, lists, mostLists);
    keep(lists, conditions, found, mostLists);
    return found;
  }

  clear() {
    this.records.clear();
    this.lists.clear();
  }

  forget({ path, collection }: Changed) {
    this.changed.add(path);
    this.records.delete(path);
    for (const place of indexScopes(collection)) {
      this.changed.add(place);
      this.lists.delete(place);
    }
  }
}

function keep<T>(map: Map<string, T>, key: string, value: T, most: number) {
  // The oldest goes first. One that is in use comes back at once.
  if (map.size >= most && !map.has(key)) map.delete(map.keys().next().value!);
  map.set(key, value);
}
