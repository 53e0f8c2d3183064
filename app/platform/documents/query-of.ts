/*
 * Rebuilds a chained query from its plain description, adding the orders before the cursors,
 * because a record given as a cursor is resolved by the orders known at that moment.
 */
import type { Data, QuerySpec } from '#domain/documents';
import type { Database, Query } from './database';

/** The query that a plain description of it asks for. */
export function queryOf(database: Database, { collection, group, where, order, start, end, limit }: QuerySpec): Query<Data> {
  let query: Query = group ? database.collectionGroup(collection) : database.collection(collection);
  for (const { field, op, value } of where) query = query.where(field, op, value);
  for (const { field, direction } of order) query = query.orderBy(field, direction);
  if (start) query = start.inclusive ? query.startAt(...start.values) : query.startAfter(...start.values);
  if (end) query = query.endAt(...end.values);
  // A limit of 0 counts as no limit.
  return limit ? query.limit(limit) : query;
}
