/*
 * Builds the document, collection and query objects of one database, which hold only a path or a
 * query description and ask the channel when they are read, followed or written. What arrives goes
 * through `toRecord`, which notes each record's origin in a shared weak map; cursors and `pathOf`
 * look it up there. Batches and transactions gather their writes in a list and send it as one
 * request.
 */
import { DocumentError, newId, type Condition, type Data, type FieldPath, type QuerySpec, type Write } from '#domain/documents';
import type { DatabaseName, SentRecord } from '#domain/socket-protocol';
import { checkCollectionPath, checkDocumentPath, lastSegment } from '#domain/paths';
import { checkQuery, keysOf, leaveOut, queryRules, valueAt, type Entry } from '#domain/queries';
import { copy, encode } from '#domain/encoding';
import type { Batch, Changes, Collection, Database, Doc, Query, Transaction } from './database.ts';
import type { Channel } from './client.ts';
import { readAsKind } from './kinds.ts';

/** The path of each record that was read, for cursors and `pathOf`. */
const origins = new WeakMap<object, Entry>();

/**
 * Includes the first run: the eighth conflict in a row goes to the caller.
 */
const triesOfATransaction = 8;

/** One database over the connection. */
export function openNamespace(channel: Channel, db: DatabaseName): Database {
  const collection = <T>(path: string): Collection<T> => {
    checkCollectionPath(path);
    // The query is the target of `Object.assign`, so its `key` and `subject` remain getters
    // instead of being computed here once.
    return Object.assign(query<T>({ collection: path, where: [], order: [] }, false), {
      path,
      doc: (id = newId()) => doc<T>(`${path}/${id}`),
      async add(data: Data) {
        const id = newId();
        // `id` comes last, so it wins over an `id` within `data`.
        await channel.write(db, [{ type: 'set', path: `${path}/${id}`, data: { ...data, id } }]);
        return doc<T>(`${path}/${id}`);
      },
    });
  };

  const doc = <T>(path: string): Doc<T> => {
    checkDocumentPath(path);
    const write = async (change: Write) => channel.write(db, [change]);
    return {
      id: lastSegment(path),
      path,
      key: `${db} ${path}`,
      subject: `${db} ${path}`,
      collection: (name) => collection(`${path}/${name}`),
      async get() {
        const [found] = (await channel.get(db, path)).records;
        return found ? (toRecord(found) as T) : null;
      },
      known() {
        const found = channel.known(db, path);
        return found && (toRecord(found) as T);
      },
      follow: (next, failed = report) =>
        channel.follow(
          db,
          path,
          (change) => {
            // A dropped document leaves `put` empty, so `found` is undefined and the follower gets
            // null.
            const [found] = 'records' in change ? change.records : change.put;
            next(found ? (toRecord(found) as T) : null);
          },
          failed,
        ),
      set: (data) => write({ type: 'set', path, data }),
      merge: (data) => write({ type: 'merge', path, data }),
      update: (changes) => write({ type: 'update', path, changes: toPairs(changes) }),
      edit: (read, now, byPlace) => write({ type: 'edit', path, read, now, byPlace }),
      delete: () => write({ type: 'delete', path }),
    };
  };

  const query = <T>(spec: QuerySpec, asStored: boolean): Query<T> => {
    const asked = { asStored, without: spec.without };
    // Each step gives a new query and leaves this one as it was, so one base query can be extended
    // in several ways.
    const next = (more: Partial<QuerySpec>) => query<T>(checkQuery({ ...spec, ...copy(more) }), asStored);
    // Resolved at once against the orders so far, so `orderBy` has to come before a cursor that is
    // given as a record.
    const cursor = (position: unknown[], inclusive: boolean) => ({ values: place(spec, position), inclusive });
    return {
      get key() {
        // `asStored` is part of the key because the same description then gives different records.
        return encode([db, spec, asStored]);
      },
      get subject() {
        return encode([db, spec.collection, spec.group, spec.where.filter(namesSomething)]);
      },
      where: (field, op, value) => next({ where: [...spec.where, { field, op, value }] }),
      orderBy: (field, direction = 'asc') => next({ order: [...spec.order, { field, direction }] }),
      // Shares its fields with `limitToLast`, so the later call of the two wins.
      limit: (limit) => next({ limit, fromEnd: false }),
      limitToLast: (limit) => next({ limit, fromEnd: true }),
      startAt: (...position) => next({ start: cursor(position, true) }),
      startAfter: (...position) => next({ start: cursor(position, false) }),
      endAt: (...position) => next({ end: cursor(position, true) }),
      endBefore: (...position) => next({ end: cursor(position, false) }),
      without: (...fields) => next({ without: fields }),
      asStored: () => query<T>(spec, true),
      async get() {
        return (await channel.get(db, spec)).records.map((sent) => toRecord(sent, asked) as T);
      },
      follow(update, failed = report) {
        const { compare } = queryRules(spec);
        // Kept between changes, as a change may carry only differences: with a and b shown,
        // dropping a and putting c leaves b and c. Records that a difference doesn't mention stay
        // the same objects.
        const shown = new Map<string, { entry: Entry; record: T }>();
        return channel.follow(
          db,
          spec,
          (change) => {
            if ('records' in change) shown.clear();
            else for (const path of change.drop) shown.delete(path);
            for (const sent of 'records' in change ? change.records : change.put) {
              const [path, data] = sent;
              shown.set(path, { entry: { path, id: lastSegment(path), data }, record: toRecord(sent, asked) as T });
            }
            // Sorted by the data as sent, since the finished record may lack a field that the
            // order needs.
            update([...shown.values()].sort((a, b) => compare(a.entry, b.entry)).map(({ record }) => record));
          },
          failed,
        );
      },
    };
  };

  return {
    collection,
    collectionGroup: (name) => query(checkQuery({ collection: name, group: true, where: [], order: [] }), false),
    doc,
    newId,
    // Goes by object identity: a copy of a record has no origin and gives an empty string.
    pathOf: (record) => origins.get(record)?.path ?? '',
    batch(): Batch {
      const writes: Write[] = [];
      // `self` is a function because `batch` has no value yet while `writer` runs.
      const batch: Batch = { ...writer(writes, () => batch), commit: () => channel.write(db, writes) };
      return batch;
    },
    // `work` can run up to eight times, each time with empty lists, so whatever else it does is
    // repeated too. Its reads go to the channel and don't show writes gathered in the same run. An
    // error thrown by `work` itself ends the transaction without a write.
    async transaction(work) {
      for (let tries = 1; ; tries++) {
        const writes: Write[] = [];
        const read = new Map<string, number>();
        const transaction: Transaction = {
          ...writer(writes, () => transaction),
          async get<T>(path: string, asked?: { asStored: true }) {
            const { records, version } = await channel.get(db, checkDocumentPath(path));
            read.set(path, version);
            return records[0] ? (toRecord(records[0], asked) as T) : null;
          },
        };
        const result = await work(transaction);
        try {
          // The versions that were read go along with the writes; a "conflict" in reply starts the
          // next run.
          await channel.write(db, writes, [...read]);
          return result;
        } catch (error) {
          // Other errors aren't repeated: after "offline", for example, the writes may already
          // have been made.
          if (!(error instanceof DocumentError && error.code === 'conflict') || tries === triesOfATransaction) throw error;
        }
      }
    },
  };
}

function writer<W>(writes: Write[], self: () => W) {
  const add = (write: Write) => {
    checkDocumentPath(write.path);
    // Copied now, so that changing the object after the call doesn't alter the gathered write.
    writes.push(copy(write));
    return self();
  };
  return {
    set: (path: string, data: Data) => add({ type: 'set', path, data }),
    merge: (path: string, data: Data) => add({ type: 'merge', path, data }),
    update: (path: string, changes: Changes) => add({ type: 'update', path, changes: toPairs(changes) }),
    edit: (path: string, read: Data, now: Data, byPlace?: readonly string[]) => add({ type: 'edit', path, read, now, byPlace }),
    delete: (path: string) => add({ type: 'delete', path }),
  };
}

/** A field without a value isn't changed. */
const toPairs = (changes: Changes): [FieldPath, unknown][] =>
  (Array.isArray(changes) ? (changes as [FieldPath, unknown][]) : Object.entries(changes)).filter(([, value]) => value !== undefined);

interface Asked {
  asStored?: boolean;
  without?: string[];
}

function toRecord([path, data]: SentRecord, { asStored, without = [] }: Asked = {}): Data {
  const id = lastSegment(path);
  // The id from the path replaces a stored `id`. With `asStored` the sent object itself is handed
  // out, not a copy.
  const record = asStored ? data : leaveOut({ ...readAsKind(path, data), id }, without);
  origins.set(record, { path, id, data });
  return record;
}

const equalities = ['==', 'in', 'array-contains', 'array-contains-any'];

/**
 * Decides which conditions belong to a query's `subject`: equality with at least one text value.
 * `customer == 'ab12'` counts, while `paid == true`, `total > 5` and `status == 'open'` don't.
 */
const namesSomething = ({ field, op, value }: Condition) =>
  field !== 'status' && equalities.includes(op) && [value].flat().some((one) => typeof one === 'string');

/** The values of a place in the order, from a record that was read or as they are. */
function place(spec: QuerySpec, position: unknown[]): unknown[] {
  const [record] = position;
  // Several values, or a single plain value or date, are already a position.
  if (position.length !== 1 || typeof record !== 'object' || record === null || record instanceof Date) return position;
  // A record without a known origin, such as a copy, is read by its own fields and `id`.
  const entry = origins.get(record) ?? { path: '', id: String((record as Data)['id']), data: record as Data };
  // Ordered by `total`, a record x7 with total 12 gives [12, 'x7']. The id at the end tells
  // records with equal values apart, and a missing field counts as null.
  return [...spec.order.map(({ field }) => valueAt(entry, keysOf(field)) ?? null), entry.id];
}

const report = (error: Error) => console.error(error);
