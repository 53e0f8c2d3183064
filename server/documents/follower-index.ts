/** Inverted index of live queries: finds those that a change can affect, without asking each one. */

import type { Condition } from '#domain/documents';
import type { Followable } from '#domain/socket-protocol';
import { keysOf } from '#domain/queries';
import { keyOf, keysFor, indexScope, indexScopes, type Field } from './query-planner.ts';
import type { Changed } from './stored.ts';

/** Queries that ask for certain values of one field, by value. */
interface Shelf<T> {
  field: Field;
  byKey: Map<string, Set<T>>;
}

interface Bucket<T> {
  shelves: Map<string, Shelf<T>>;
  /** Queries without such a condition. */
  others: Set<T>;
}

/** Holds followed documents and queries by collection and by a value that they ask for. */
export class FollowerIndex<T> {
  private readonly places = new Map<string, Bucket<T>>();

  /** Returns a function that removes it. */
  add(item: T, what: Followable): () => void {
    const name = typeof what === 'string' ? what : indexScope(what);
    const place: Bucket<T> = this.places.get(name) ?? { shelves: new Map(), others: new Set() };
    this.places.set(name, place);
    const takeAway = typeof what === 'string' ? null : sort(place, item, what.where);
    if (!takeAway) place.others.add(item);
    return () => {
      if (takeAway) takeAway();
      else place.others.delete(item);
      if (place.others.size + place.shelves.size === 0) this.places.delete(name);
    };
  }

  /** Those that a change can affect, in groups as they are kept here: thousands can follow the same place. */
  concernedBy({ path, collection, before, after }: Changed): Set<ReadonlySet<T>> {
    const found = new Set<ReadonlySet<T>>();
    for (const name of [path, ...indexScopes(collection)]) {
      const place = this.places.get(name);
      if (!place) continue;
      found.add(place.others);
      for (const { field, byKey } of place.shelves.values()) {
        for (const record of [before, after]) {
          for (const key of record ? keysFor([field], record) : []) if (byKey.has(key)) found.add(byKey.get(key)!);
        }
      }
    }
    return found;
  }
}

/** Files a query under the condition that fewest others share: a person's id rather than a status. */
function sort<T>({ shelves }: Bucket<T>, item: T, where: Condition[]): (() => void) | null {
  const choices = where.flatMap(({ field, op, value }) => {
    if (op !== '==' && op !== 'in' && op !== 'array-contains' && op !== 'array-contains-any') return [];
    const shelf: Shelf<T> = { field: { keys: keysOf(field), each: op.startsWith('array') }, byKey: new Map() };
    const name = JSON.stringify(shelf.field);
    const keys = new Set((op === 'in' || op === 'array-contains-any' ? (value as unknown[]) : [value]).map(keyOf));
    // What asks for nothing would leave no trace there, and its place could be given up with others in it
    if (!keys.size) return [];
    const { byKey } = shelves.get(name) ?? shelf;
    return [{ name, shelf, keys, others: [...keys].reduce((sum, key) => sum + (byKey.get(key)?.size ?? 0), 0) }];
  });
  const [best] = choices.sort((a, b) => a.others - b.others);
  if (!best) return null;

  const { name, keys } = best;
  const shelf = shelves.get(name) ?? best.shelf;
  shelves.set(name, shelf);
  for (const key of keys) shelf.byKey.set(key, (shelf.byKey.get(key) ?? new Set()).add(item));
  return () => {
    for (const key of keys) if (shelf.byKey.get(key)?.delete(item) && shelf.byKey.get(key)?.size === 0) shelf.byKey.delete(key);
    if (shelf.byKey.size === 0 && shelves.get(name) === shelf) shelves.delete(name);
  };
}
