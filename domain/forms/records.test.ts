/*
 * Checks how records of an entity form are sorted, placed, filtered, titled and edited. The tests
 * build a form from the same five fields and change single settings of it, then compare short
 * strings of ids or texts with what is expected. Filters go one step further: their conditions are
 * run through queryRules, so that a test sees which records match. Placing is likewise followed by
 * sorting, because the two have to agree on the direction.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { queryRules } from '../queries.ts';
import { recordOf, rewritten, withRecord } from './answers.ts';
import { type FormField, type FormRecord, newField, newForm } from './form.ts';
import { filterConditions, placesInOrder, recordText, sortedRecords, submissionTitle, useAllRoute } from './records.ts';

/**
 * Option ids are the positions as text, so for a field with the options low and high the answer
 * "1" reads "high".
 */
const field = (name: string, type: FormField['type'], options: string[] = []): FormField => ({
  ...newField(name),
  name,
  type,
  configurations: options.length
    ? [
        { key: 'radio_options', value: options },
        { key: 'radio_options_ids', value: options.map((_option, at) => `${at}`) },
      ]
    : [],
});
const form = (more: Partial<FormRecord> = {}): FormRecord => ({
  ...newForm(),
  id: 'f',
  items: [
    field('Name', 'input_text'),
    field('Age', 'input_number'),
    field('Seen', 'date'),
    field('Done', 'toggle'),
    field('Mood', 'radio_select', ['low', 'high']),
  ],
  ...more,
});

test('a page of records is sorted by what its field holds', () => {
  const records = [
    { id: 'a', index: 3, name: 'ben', age: 10, seen: new Date(2), done: false },
    { id: 'b', index: 2, name: 'Anna', age: '9', seen: null, done: true },
    { id: 'c', index: 1, name: 'anna', seen: new Date(1), done: true },
  ];
  // Names are compared in capitals, so "Anna" and "anna" are equal and b stays before c, as they
  // came. Ages mix numbers and text: c has none and counts as -Infinity, "9" counts as 9, which
  // gives c, b, a. A toggle that is on sorts as 0 and one that is off as 1, so "asc" puts b and c
  // first. Without a direction, or with a key that no field has, the page comes back as it was.
  const cases: [key: string | null, direction: string | null, order: string][] = [
    ['name', 'asc', 'bca'],
    ['age', 'asc', 'cba'],
    ['age', 'desc', 'abc'],
    ['seen', 'asc', 'bca'],
    ['done', 'asc', 'bca'],
    ['done', 'desc', 'abc'],
    ['index', 'asc', 'cba'],
    ['name', null, 'abc'],
    ['gone', 'asc', 'abc'],
  ];
  for (const [key, direction, order] of cases) {
    // The form has to get object_sort_frontend from newForm, since sortedRecords leaves the page
    // alone without it.
    const sorted = form({ object_sort_byproperty: key, object_sort_direction: direction as 'asc' });
    assert.equal(
      sortedRecords(sorted, records)
        .map(({ id }) => id)
        .join(''),
      order,
      `${key} ${direction}`,
    );
  }
});

test('records stay in the order in which somebody has put them', () => {
  for (const object_sort_direction of ['asc', 'desc', null] as const) {
    const sorted = form({ object_sort_byproperty: 'index', object_sort_direction });
    // Two records share the index 9, so the old places can't simply be dealt out again. As one
    // page of several, the range from 7 to 9 is divided evenly: ascending, b, c and a get 7, 8 and
    // 9; otherwise 9, 8 and 7.
    const records = [
      { id: 'b', index: 7 },
      { id: 'c', index: 9 },
      { id: 'a', index: 9 },
    ];
    for (const isAll of [true, false]) {
      const places = placesInOrder(sorted, records, isAll);
      // As the database gives them
      const found = places.toSorted((a, b) => b.index - a.index);
      assert.equal(
        sortedRecords(sorted, found)
          .map(({ id }) => id)
          .join(''),
        'bca',
        `${object_sort_direction}`,
      );
      // The places were sorted downwards, so the last holds the lowest index and the first the
      // highest.
      const range = [found[2]!.index, found[0]!.index];
      assert.deepEqual(range, isAll ? [0, 2] : [7, 9], 'one page of several stays between the others');
    }
  }
});

test('what lists, filters and links say of records', () => {
  // Built in local time, as the days typed into the filters below are read, so the test doesn't
  // depend on the machine's zone.
  const record = { name: 'Anna', mood: '1', seen: new Date(2024, 1, 7, 15, 5) };
  assert.deepEqual(
    ['name', 'mood', 'seen', 'age', null].map((key) => recordText(form(), record, key)),
    ['Anna', 'high', '7 February 2024', '', ''],
  );
  // The key stands in a list of its own in the condition, which keeps "v1.0" one name despite its
  // dot.
  const filter = { object_filter_name: 'Done', object_filter_id: 'd', object_filter_byproperty: 'v1.0', object_filter_operator: '==' };
  assert.deepEqual(filterConditions({ ...filter, object_filter_value: 'true' }, form()), [{ field: ['v1.0'], op: '==', value: true }]);
  // Only "true" and "false" are converted here; turning "5" into a number is left to comparable.
  assert.equal(filterConditions({ ...filter, object_filter_value: '5' }, form())[0]?.value, '5');
  const found = (object_filter_operator: string, object_filter_value: string) => {
    const conditions = filterConditions(
      { ...filter, object_filter_byproperty: 'seen', object_filter_operator, object_filter_value },
      form(),
    );
    return queryRules({ collection: 'x', where: conditions, order: [] }).matches({ id: 'x', path: 'x/x', data: record });
  };
  // The record is from 15:05 on 7 February. "==" with that day becomes from midnight up to, but
  // without, the next midnight, and "<=" takes in the whole day as well. ">" with the day starts
  // at 8 February and misses the record, while ">" with 12:00 compares the moment itself and finds
  // it.
  assert.deepEqual(
    [
      found('==', '2024-02-07'),
      found('==', '2024-02-06'),
      found('<=', '2024-02-07'),
      found('>', '2024-02-07'),
      found('>', '7 Feb 2024 12:00'),
    ],
    [true, false, true, false, true],
  );
  for (const [typed, done, untouched] of [
    ['true', true, false],
    ['no', false, true],
  ] as const) {
    // "no" becomes "not equal to true" instead of "equal to false", which is how an untouched
    // toggle that holds null is found too.
    const where = filterConditions({ ...filter, object_filter_byproperty: 'done', object_filter_value: typed }, form());
    const { matches } = queryRules({ collection: 'x', where, order: [] });
    const finds = (value: unknown) => matches({ id: 'x', path: 'x/x', data: { done: value } });
    assert.deepEqual([finds(true), finds(null)], [done, untouched], typed);
  }
  assert.deepEqual(useAllRoute(form({ object_use_allformobjects: '/chart/${fid}?heading=My%20mood&location=fab-bottom-right' })), {
    route: '/chart/f?heading=My%20mood&location=fab-bottom-right',
    heading: 'My mood',
    icon: 'apps',
    color: null,
    location: 'fab-bottom-right',
  });
});

test('an edit writes what was changed, and leaves the rest to others', () => {
  const stored = { name: 'Anna', seen: new Date(1234567), index: 7, assignedUids: ['u'] };
  const open = withRecord(form(), stored);
  open.items[0]!.value = 'Anne';
  const [before, after] = [rewritten(open, stored), recordOf(open, stored)];
  // As text, two Date objects of the same moment are equal, which they wouldn't be by reference,
  // while undefined and null still differ. Age, done and mood are listed because the stored record
  // lacks them.
  const changed = Object.keys(after).filter((key) => String(before[key]) !== String(after[key]));
  assert.deepEqual(changed, ['name', 'age', 'done', 'mood']);
});

test('a submission is called by the answer that its form names', () => {
  const own = form({
    name: 'Waiver',
    object_heading_property: 'full_name',
    items: [field('Full name', 'input_text'), field('Age', 'input_number')],
  });
  const sent = form({ items: own.items.map((one, at) => ({ ...one, value: ['Anna Bell', 0][at] })) });
  // In the third case the field was renamed after sending, and the answer is found by the field's
  // id. The answer 0 is a title like any other; a heading that names no field falls back to the
  // form's name.
  const cases: [changes: Partial<FormRecord>, title: string][] = [
    [{}, 'Anna Bell'],
    [{ object_heading_property: 'Full name' }, 'Anna Bell'],
    [{ object_heading_property: 'name', items: [{ ...own.items[0]!, name: 'Name' }] }, 'Anna Bell'],
    [{ object_heading_property: 'age' }, '0'],
    [{ object_heading_property: 'gone' }, 'Waiver'],
    [{ object_heading_property: null }, 'Waiver'],
  ];
  for (const [changes, title] of cases) assert.equal(submissionTitle({ ...own, ...changes }, sent), title, JSON.stringify(changes));
  const signed = { items: [{ ...own.items[0]!, type: 'signature' as const, value: 'data:image/png;base64,' }] };
  assert.equal(submissionTitle(own, signed), 'Waiver');
});
