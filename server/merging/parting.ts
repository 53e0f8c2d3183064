import type { Data } from '#domain/documents';
import { textOf } from '#domain/encoding';
import { threeWayMerge } from '#domain/merge';
import { weekLists } from '#domain/opening-hours';
import { compareValues, keysOf } from '#domain/queries';
import type { Documents } from '../business.ts';
import { fieldOf } from './hanging.ts';
import type { Kind } from './kinds.ts';
import type { Gained, MergedRecord } from './successor.ts';

const isSame = (a: unknown, b: unknown) => compareValues(a, b) === 0;

export function gainedBy({ gets = [] }: Kind, before: Data | null, after: Data): Gained[] {
  if (!before) return [];
  return gets.flatMap((field) => {
    const [was, got] = [before, after].map((record) => fieldOf(record, field));
    return isSame(was, got) ? [] : { field, was, got };
  });
}

/** What a record never had is left out again, since nobody expects null there. */
function withField(record: Data, [key, ...deeper]: readonly string[], value: unknown): Data {
  const { [key!]: held, ...others } = record;
  const now = deeper.length ? withField(held ?? {}, deeper, value) : value;
  return now === undefined ? others : { ...record, [key!]: now };
}

const withFields = (record: Data, fields: readonly [string, unknown][]): Data =>
  fields.reduce((changed, [field, value]) => withField(changed, keysOf(field), value), record);

/** With what the other one got by the merge. Stands for that one where it is deleted by now. */
export const withGained = (record: Data, gained: readonly Gained[]): Data =>
  withFields(
    record,
    gained.map(({ field, got }) => [field, got]),
  );

/** The fields in which a record becomes another one. */
export const changed = (was: Data, is: Data): Data =>
  Object.fromEntries(
    Object.keys({ ...was, ...is })
      .filter((field) => textOf(is[field]) !== textOf(was[field]))
      .map((field) => [field, is[field] ?? null]),
  );

/** As it was before the merge, with what staff have changed since. */
function before({ field, was, got }: Gained, now: Data): [string, unknown] {
  const value = fieldOf(now, field);
  if (isSame(value, got)) return [field, was];
  return [field, Array.isArray(value) ? threeWayMerge(got ?? [], was ?? [], value, weekLists) : value];
}

/** Both records, once one of them has come `back` from the other, and what that doesn't sell any more. */
export function part({ sells, parted }: Kind, gained: readonly Gained[], back: Data, other: Data) {
  const left = withFields(
    other,
    gained.map((one) => before(one, other)),
  );
  const both = (gained.length && parted?.(back, left, other, Object.fromEntries(gained.map(({ field, was }) => [field, was])))) || {
    back,
    other: left,
  };
  const kept = new Set(sells?.(both.other));
  const sold = sells ? [...sells(other), ...sells(withGained(other, gained))] : [];
  return { ...both, gone: [...new Set(sold)].filter((id) => !kept.has(id)) };
}

/** Earlier versions haven't noted what the other one got, nor when. The history has it. */
export function asNoted(documents: Pick<Documents, 'query'>, kind: Kind, note: MergedRecord): MergedRecord {
  if (note.gained) return note;
  const changes = documents.query({
    collection: 'trackedChanges',
    where: [{ field: 'path', op: '==', value: `${note.collection}/${note.to}` }],
    order: [{ field: 'date', direction: 'desc' }],
  });
  const merge = changes.find(({ operation, new: now }) => operation === 'merge' && now?.mergedFrom === note.from);
  return merge ? { ...note, time: merge['date'], gained: gainedBy(kind, merge['old'], merge['new']) } : { ...note, gained: [] };
}
