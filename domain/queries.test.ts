/*
 * Runs a table of queries against six small records and compares the ids that come out, joined to
 * one text. Each query passes through `queryRules` for its filter and order and then through
 * `limited`, so a case covers the whole path from spec to answer. `checkQuery` takes no part: the
 * specs here are used as they are written.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Condition, Data, Order, QuerySpec } from './documents.ts';
import { limited, queryRules } from './queries.ts';

/**
 * The records differ in what the rules must tell apart: `n` is a number, null, a text or missing,
 * `tags` is a list or a plain text, and "address.city" is a nested field in `a` but one literal
 * key in `c`.
 */
const records: Record<string, Data> = {
  a: { n: 3, tags: ['x', 'y'], at: new Date(30), address: { city: 'Perth' } },
  b: { n: 1, tags: ['y'], at: new Date(10), flag: false },
  c: { n: null, tags: 'x', at: new Date(20), 'address.city': 'Perth' },
  d: { n: '2', tags: [], flag: true },
  e: { n: 2, tags: [{ k: 1 }], at: null },
  f: { other: 1 },
};

/**
 * Filters, sorts and only then cuts, since `limited` expects a sorted answer. The spec overrides
 * the empty defaults.
 */
function answer(spec: Partial<QuerySpec>): string {
  const query = { collection: 'x', where: [], order: [], ...spec };
  const rules = queryRules(query);
  const entries = Object.entries(records).map(([id, data]) => ({ id, path: `x/${id}`, data }));
  return limited(entries.filter(rules.matches).sort(rules.compare), query)
    .map(({ id }) => id)
    .join('');
}

const where = (field: Condition['field'], op: Condition['op'], value: unknown) => ({ where: [{ field, op, value }] });
/**
 * A leading "-" means descending: `by('-n')` orders by `n` from the largest down.
 */
const by = (...fields: string[]) => ({
  order: fields.map((name): Order => ({ field: name.replace('-', ''), direction: name.startsWith('-') ? 'desc' : 'asc' })),
});

test('which records a query finds, and in which order', () => {
  // In "after a record", `b` equals the cursor in both flag and id, so its distance is 0 and an
  // exclusive start drops it. `d` has true after false and stays.
  const cases: [what: string, spec: Partial<QuerySpec>, ids: string][] = [
    ['no order is by id', {}, 'abcdef'],
    ['equal is of one type', where('n', '==', 2), 'e'],
    ['null is a value', where('n', '==', null), 'c'],
    ['dates are equal by time', where('at', '==', new Date(20)), 'c'],
    ['different leaves out who has no such field', where('n', '!=', 3), 'bcde'],
    ['a range is of one type', where('n', '>=', 2), 'ae'],
    ['a range of dates', where('at', '<', new Date(30)), 'bc'],
    ['true and false', where('flag', '>=', false), 'bd'],
    ['one of several', where('n', 'in', [1, null, '2']), 'bcd'],
    ['none of several', where('n', 'not-in', [1, null]), 'ade'],
    ['a list holds', where('tags', 'array-contains', 'x'), 'a'],
    ['a list holds a map', where('tags', 'array-contains', { k: 1 }), 'e'],
    ['a list holds one of', where('tags', 'array-contains-any', ['x', 'y']), 'ab'],
    ['a whole list', where('tags', '==', ['x', 'y']), 'a'],
    ['a dot reaches into a map', where('address.city', '==', 'Perth'), 'a'],
    ['a list of keys is literal', where(['address.city'], '==', 'Perth'), 'c'],
    ['the id can be asked for', where('id', 'in', ['f', 'b']), 'bf'],
    ['null, numbers, texts; who has no such field is left out', by('n'), 'cbead'],
    ['the other way round', by('-n'), 'daebc'],
    ['the id decides between equals, in the direction of the order', by('-other'), 'f'],
    ['dates after null', by('at'), 'ebca'],
    ['the first', { ...by('n'), limit: 2 }, 'cb'],
    ['the last, still in order', { ...by('n'), limit: 2, fromEnd: true }, 'ad'],
    ['none', { limit: 0 }, ''],
    ['from a value', { ...by('n'), start: { values: [1], inclusive: true } }, 'bead'],
    ['after a value', { ...by('n'), start: { values: [1], inclusive: false } }, 'ead'],
    ['until a value, backwards', { ...by('-n'), end: { values: [2], inclusive: true } }, 'dae'],
    ['after a record', { ...by('flag'), start: { values: [false, 'b'], inclusive: false } }, 'd'],
    ['by id after an id', { start: { values: ['d'], inclusive: false }, limit: 1 }, 'e'],
  ];
  for (const [what, spec, ids] of cases) assert.equal(answer(spec), ids, what);
});
