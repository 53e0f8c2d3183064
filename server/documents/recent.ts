import type { QuerySpec } from '#domain/documents';
import type { Commits } from './commits.ts';
import { type Changed, type Stored } from './stored.ts';

/** In letters. Of what is larger, the reader keeps what it has decoded. */
export const largest = 16_000;
const largestList = 200_000;
const mostRecords = 2000;
const mostLists = 50;

/**
 * Read cache: members, settings, locations and the like are asked for by each guard of each write. What the open transaction has changed is
 * not kept, since it may still be taken back.
 */
export class Recent {
  private readonly records = new Map<string, Stored | null>();
  private readonly lists = new Map<string, Stored[]>();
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

  /** For a query of a whole collection. */
  list({ collection, where, order, group, limit, start, end, fromEnd }: QuerySpec, search: () => Stored[]): Stored[] {
    if (where.length || order.length || group || limit !== undefined || start || end || fromEnd) return search();
    const known = this.lists.get(collection);
    if (known) return known;
    const found = search();
    const size = found.reduce((sum, { text }) => sum + text.length, 0);
    if (size < largestList && !this.changed.has(collection)) keep(this.lists, collection, found, mostLists);
    return found;
  }

  forget({ path, collection }: Changed) {
    for (const what of [path, collection]) this.changed.add(what);
    this.records.delete(path);
    this.lists.delete(collection);
  }
}

function keep<T>(map: Map<string, T>, key: string, value: T, most: number) {
  // The oldest goes first. One that is in use comes back at once.
  if (map.size >= most) map.delete(map.keys().next().value!);
  map.set(key, value);
}
