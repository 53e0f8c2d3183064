import type { QuerySpec } from '#domain/documents';
import { queryRules } from '#domain/queries';
import type { Commits } from './commits.ts';
import { type Field, exactPlace, keysFor } from './query-planner.ts';
import type { Changed, Stored } from './stored.ts';

/** Shorter lists are found quickly, and there are many. */
const shortest = 5;
/** In letters, of one list and of all. */
const largest = 1_000_000;
const mostKept = 5_000_000;

const { compare } = queryRules({ collection: '', where: [], order: [] });

interface List {
  /** In the order of their ids. */
  records: Stored[];
  size: number;
}

/**
 * Answers that each write of a rush asks for, such as who comes to a class. What is stored goes into them at once, so they always say what
 * the open transaction says.
 */
export class KeptLists {
  private readonly lists = new Map<string, List>();
  /** For each collection the fields by which it was asked for. */
  private readonly kinds = new Map<string, Map<string, Field[]>>();
  /** The lists that the work at hand has made or changed. It may still be taken back. */
  private readonly fresh = new Set<string>();
  private size = 0;

  constructor(commits: Commits) {
    commits.afterWork((stays) => {
      if (!stays) for (const name of this.fresh) this.drop(name);
      this.fresh.clear();
    });
    commits.afterCommit((saved) => {
      if (!saved) this.clear();
    });
  }

  find(spec: QuerySpec): Stored[] | undefined {
    const place = this.kinds.has(spec.collection) && exactPlace(spec);
    return place ? this.lists.get(nameOf(spec.collection, place.fields, place.key))?.records : undefined;
  }

  keep(spec: QuerySpec, found: Stored[]) {
    const { collection } = spec;
    // what somebody has of their own is short, and there are as many such collections as people
    const place = found.length < shortest || collection.includes('/') ? null : exactPlace(spec);
    if (!place) return;
    const { fields, key } = place;
    const kinds = this.kinds.get(collection) ?? new Map<string, Field[]>();
    this.kinds.set(collection, kinds.set(JSON.stringify(fields), fields));
    const size = found.reduce((sum, { text }) => sum + text.length, 0);
    this.put(nameOf(collection, fields, key), { records: found, size });
  }

  /** To be called when a record is stored. */
  update({ collection, before, after }: Changed) {
    for (const fields of this.kinds.get(collection)?.values() ?? []) {
      const [old, now] = [before, after].map((record) => record && keysFor(fields, record)[0]);
      for (const key of new Set([old, now])) {
        const name = nameOf(collection, fields, key ?? '');
        const list = this.lists.get(name);
        if (list) this.put(name, changed(list, (after ?? before)!, key === now));
      }
    }
  }

  clear() {
    this.lists.clear();
    this.kinds.clear();
    this.size = 0;
  }

  private put(name: string, list: List) {
    this.drop(name);
    if (list.size > largest || list.records.length < shortest) return;
    this.size += list.size;
    this.lists.set(name, list);
    this.fresh.add(name);
    // the oldest goes first, and comes back if somebody asks for it
    for (const oldest of this.lists.keys()) {
      if (this.size <= mostKept) break;
      this.drop(oldest);
    }
  }

  private drop(name: string) {
    this.size -= this.lists.get(name)?.size ?? 0;
    this.lists.delete(name);
  }
}

const nameOf = (collection: string, fields: readonly Field[], key: string) => `${collection} ${JSON.stringify(fields)} ${key}`;

/** With this record as it is now, or without it. Whoever reads the list has it as it was. */
function changed({ records, size }: List, record: Stored, belongs: boolean): List {
  let [from, to] = [0, records.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (compare(records[middle]!, record) < 0) from = middle + 1;
    else to = middle;
  }
  const old = records[from]?.path === record.path ? [records[from]!] : [];
  const fresh = belongs ? [record] : [];
  return { records: records.toSpliced(from, old.length, ...fresh), size: size + (fresh[0]?.text.length ?? 0) - (old[0]?.text.length ?? 0) };
}
