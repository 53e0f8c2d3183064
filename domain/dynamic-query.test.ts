/*
 * Checks how a section's settings, the address and the signed-in person turn into a read of the
 * database. Several tests unwrap the query through a helper and compare its path or conditions
 * with a table of cases; one runs the query over records in memory to see which come back and in
 * what order. Null stands for a read that can't be made, while an unknown type of data throws.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newContentPage, newDynamicOrder, newDynamicWhere, type ContentPageRecord, type DynamicWhere } from './content.ts';
import type { QuerySpec } from './documents.ts';
import { dynamicRead, type Asking } from './dynamic-query.ts';
import { limited, queryRules } from './queries.ts';

const kim: Asking = { parameters: {}, uid: 'kim' };
const guest: Asking = { parameters: {}, uid: null };

const section = (own: Partial<ContentPageRecord>) => newContentPage({ dynamicPath: 'classes', ...own });
const where = (own: Partial<DynamicWhere>) => ({ ...newDynamicWhere(), staticProperty: 'room', operator: '==' as const, ...own });

function query(page: ContentPageRecord, asking: Asking): QuerySpec | null {
  const read = dynamicRead(page, asking);
  // A document or nearby read fails the test here, and since `assert.fail` never returns, the type
  // narrows to a query or null.
  if (read && read.kind !== 'query') assert.fail(read.kind);
  return read && read.query;
}

// A parameter named `uid` wins over the signed-in person, as "lee" does over "kim". A slash or
// `..` in a value refuses the whole path, since it would change the segments. `${uid}$&` goes in
// as it is, neither filled again nor read as a replacement pattern.
test('a path is filled from the address and the person, each value into one part of it', () => {
  const cases: [path: string, asking: Asking, expected: string | null][] = [
    ['users/${uid}/orders', kim, 'users/kim/orders'],
    ['users/${uid}/orders', { ...kim, parameters: { uid: 'lee' } }, 'users/lee/orders'],
    ['users/${uid}/orders', guest, null],
    ['relators/${rid}/implementations', kim, null],
    ['users/${uid}/orders', { ...kim, parameters: { uid: 'lee/groups/x' } }, null],
    ['users/${uid}/orders', { ...kim, parameters: { uid: '..' } }, null],
    ['users/${uid}/${uid}', { ...kim, parameters: { uid: '${uid}$&' } }, 'users/${uid}$&/${uid}$&'],
  ];
  for (const [dynamicPath, asking, expected] of cases) {
    assert.equal(query(section({ dynamicPath }), asking)?.collection ?? null, expected, `${dynamicPath} ${JSON.stringify(asking)}`);
  }
});

test('conditions take their field and value from the address, else from staff', () => {
  const cases: [what: string, condition: Partial<DynamicWhere>, parameters: Asking['parameters'], expected: unknown[] | null][] = [
    ['as set', { staticValue: 5 }, {}, ['room', '==', 5]],
    ['by the address', { staticValue: 5, queryValue: 'r', queryProperty: 'by' }, { r: '7', by: 'floor' }, ['floor', '==', '7']],
    ['an empty parameter is none', { staticValue: 5, queryValue: 'r' }, { r: '' }, ['room', '==', 5]],
    ['the person', { queryValue: 'uid' }, {}, ['room', '==', 'kim']],
    ['nothing', { valueType: 'special' }, {}, ['room', '==', null]],
    ['a day', { valueType: 'date', staticValue: '2024-03-01' }, {}, ['room', '==', new Date('2024-03-01T00:00:00Z')]],
    ['a local time', { valueType: 'datetime', staticValue: '2024-03-01T09:30' }, {}, ['room', '==', new Date(2024, 2, 1, 9, 30)]],
    ['no date', { valueType: 'date' }, {}, ['room', '==', new Date(0)]],
    ['a number of the address', { valueType: 'number', queryValue: 'r' }, { r: '7' }, ['room', '==', 7]],
    ['a switch of the address', { valueType: 'boolean', queryValue: 'r', staticValue: true }, { r: 'false' }, ['room', '==', false]],
    ['a switch that nobody touched', { valueType: 'boolean' }, {}, ['room', '==', false]],
    ['a list', { operator: 'in', staticValue: 'a, b,' }, {}, ['room', 'in', ['a', 'b']]],
    ['a list of numbers', { operator: 'in', valueType: 'number', queryValue: 'r' }, { r: '1,2' }, ['room', 'in', [1, 2]]],
    ['left out', { dynamicWhereExcludeIfQueriesNotProvided: 'cat,dog' }, { cat: '1' }, null],
    ['left out too', { dynamicWhereExcludeIfQueriesProvided: 'cat,dog' }, { cat: '1' }, null],
    ['let in', { staticValue: 5, dynamicWhereExcludeIfQueriesNotProvided: 'cat' }, { cat: '1' }, ['room', '==', 5]],
  ];
  for (const [what, condition, parameters, expected] of cases) {
    // A condition that is left out still leaves a query, so `made` is undefined; a null query
    // would throw here instead.
    const [made] = query(section({ dynamicWheres: [where(condition)] }), { uid: 'kim', parameters })!.where;
    assert.deepEqual(made ? [made.field, made.op, made.value] : null, expected, what);
  }
  const own = section({ dynamicWheres: [where({ queryValue: 'uid' })] });
  const level = section({ dynamicWheres: [where({ valueType: 'number', queryValue: 'r' })] });
  // A condition that applies but has no usable value refuses the whole query. Skipping it would
  // widen the answer to records that the condition was meant to keep out.
  assert.equal(query(level, { uid: null, parameters: { r: 'high' } }), null, 'no number');
  assert.equal(query(own, guest), null, 'a guest has no records, not those of nobody');
});

test('a page has as many records as staff want, in their order', () => {
  // Twelve records are more than the default page of ten, and those with odd ids are in room 1.
  const records = Array.from({ length: 12 }, (_, i) => ({ id: `r${i + 10}`, room: i % 2 }));
  const read = (page: ContentPageRecord) => {
    const spec = query(page, kim)!;
    const { matches, compare } = queryRules(spec);
    const entries = records.map((data) => ({ path: `classes/${data.id}`, id: data.id, data }));
    return limited(entries.filter(matches).sort(compare), spec).map(({ id }) => id);
  };
  // Six records share room 1, and ties fall in descending order of id too, so r11 is the one that
  // the limit cuts off.
  const byRoom = section({ dynamicLimit: 5, dynamicOrders: [{ ...newDynamicOrder(), staticProperty: 'room', direction: 'desc' }] });
  assert.equal(read(byRoom).join(' '), 'r21 r19 r17 r15 r13');
  // Both count as unset: null becomes zero, and zero falls through to the default.
  for (const dynamicLimit of [null, 0]) assert.equal(read(section({ dynamicLimit })).length, 10);
});

test('one document, records around a place, and settings that make no sense', () => {
  assert.deepEqual(dynamicRead(section({ dynamicPath: 'a/b', dynamicPathType: 'document', dynamicPathDocumentProperty: 'x.0' }), kim), {
    kind: 'document',
    path: 'a/b',
    property: 'x.0',
  });
  const around = (staticValue: string) =>
    dynamicRead(section({ dynamicLimit: 5, dynamicWheres: [where({ valueType: 'geo', staticProperty: 'geohash', staticValue })] }), kim);
  const read = around('51.5,-0.12,2000');
  assert.ok(read?.kind === 'nearby');
  assert.deepEqual([read.field, read.center, read.metres], ['geohash', [51.5, -0.12], 2000]);
  // The library decides how many ranges cover the circle, so only their shape is checked. The
  // limit holds for each range, so together they may find more than five.
  assert.ok(read.queries.length && read.queries.every(({ order, limit }) => order[0].field === 'geohash' && limit === 5));
  // In turn: nothing, no radius, a longitude that isn't a number, and a latitude past 90.
  for (const wrong of ['', '51.5,-0.12', '51.5,here,2000', '91,0,10']) assert.equal(around(wrong), null, wrong);

  // The cast lets through a type that the compiler would refuse. The path is looked at first, so
  // this needs one that can be filled, here `classes`.
  assert.throws(() => dynamicRead(section({ dynamicPathType: 'table' as 'collection' }), kim), /"table"/);
});
