/*
 * Checks the CSV export from record to file: finding the paths in a record, choosing and sorting
 * rows, adding up totals, writing lines, and the columns that each kind of record begins with. The
 * tests on presets read cells the way an export does, by looking up a column's key in the prepared
 * row with valueOf. Expected values are written out by hand, so they also pin down rounding,
 * quoting and order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { asTyped } from './formulas.ts';
import { presetFor } from './presets.ts';
import { type RowChoice, addToTotals, csvLine, isItemToBeIncluded, orderArray } from './table.ts';
import { pathsIn, readable, valueOf } from './values.ts';

/**
 * A choice that neither filters nor sorts. Each test spreads it and sets just the fields it is
 * about.
 */
const choice: RowChoice = {
  rangeProperty: null,
  rangeStart: null,
  rangeEnd: null,
  filterProperty: null,
  filterValue: '',
  orderType: null,
  orderProperty: null,
};

test('every value of a record has a path, and is found by it', () => {
  const date = new Date(0);
  const record = {
    name: 'ann',
    address: { city: 'Perth', 'a.b': 5 },
    tags: ['a', 'b'],
    cart: [{ q: 1 }, { q: 2 }],
    empty: [],
    scores: [1],
    date,
    'Mr. Who': 'x',
    list: [{ 'No. 1': { deep: true } }],
  };
  const paths = pathsIn(record);
  // A list of texts has one path as a whole, a list of maps has one for each key at each place,
  // and `empty` and `scores` have none. Keys with dots stay as they are, so valueOf has to find
  // 'address.a.b' although 'a.b' is a single key.
  assert.deepEqual(paths, [
    ...['name', 'address.city', 'address.a.b', 'tags', 'cart[0].q', 'cart[1].q', 'date', 'Mr. Who', 'list[0].No. 1.deep'],
  ]);
  assert.deepEqual(
    paths.map((path) => valueOf(record, path)),
    ['ann', 'Perth', 5, ['a', 'b'], 1, 2, date, 'x', true],
  );
  // 'toString' is there because each object inherits it: only a record's own values may be found.
  for (const path of ['cart[2].q', 'cart.q', 'name.first', '', null, 'toString']) assert.equal(valueOf(record, path), undefined);
});

test('rows are chosen by their time and by what was typed', () => {
  // Months count from zero, so this is March 2027 in local time.
  const [rangeStart, rangeEnd] = [new Date(2027, 2, 1), new Date(2027, 2, 31, 23, 59, 59, 999)];
  const passes = (at: unknown) => isItemToBeIncluded({ at }, { ...choice, rangeProperty: 'at', rangeStart, rangeEnd });
  // Both ends are left out: one millisecond after the start passes, the start and the end
  // themselves don't. Dates, date texts and milliseconds are all accepted.
  for (const at of [new Date(2027, 2, 1, 0, 0, 0, 1), '2027-03-02', '2027-03-31T23:59', +rangeStart + 1]) assert.ok(passes(at), String(at));
  for (const at of [rangeStart, rangeEnd, '2027-03-01', '2027-04-01', 'March', '', null, undefined]) assert.ok(!passes(at), String(at));

  const equals = (value: unknown, filterValue: string) =>
    isItemToBeIncluded({ value }, { ...choice, filterProperty: 'value', filterValue });
  const date = new Date();
  // The filter is always typed text, so values of other types have to match it loosely: 5 is found
  // by ' 5.0 ', true by '1' and a list by its items joined with commas.
  for (const [value, typed] of [
    ['Ann', 'Ann'],
    [5, ' 5.0 '],
    [true, '1'],
    [false, '0'],
    [['a', 'b'], 'a,b'],
    [date, String(date)],
  ] as const)
    assert.ok(equals(value, typed), typed);
  // A blank is not zero here, although 0 == ' ' holds in JavaScript. Capitals count, and missing
  // values match no text, not even 'null'.
  for (const [value, typed] of [
    ['Ann', 'ann'],
    [0, ' '],
    [true, 'true'],
    [null, 'null'],
    [undefined, '0'],
  ] as const)
    assert.ok(!equals(value, typed), typed);
});

test('texts go up, numbers and dates down, and what has no place comes last', () => {
  const sorted = (orderType: RowChoice['orderType'], ...values: unknown[]) =>
    orderArray(
      values.map((v) => ({ v })),
      { ...choice, orderType, orderProperty: 'v' },
    ).map(({ v }) => v);
  // Numbers are compared as numbers even in text order: as texts, '10' would come before '9'.
  assert.deepEqual(sorted('string', 'a', null, 'Z', 10, 9), [9, 10, 'Z', 'a', null]);
  // '30 kg' counts as 30 and leads. 12.1 and 12.9 stay in the order in which they came, and 'x',
  // which holds no number, goes last.
  assert.deepEqual(sorted('number', 4, 12.1, 'x', 12.9, '30 kg'), ['30 kg', 12.1, 12.9, 4, 'x']);
  assert.deepEqual(sorted('date', '2027-01-01', null, new Date(2027, 5)), [new Date(2027, 5), '2027-01-01', null]);
});

test('figures are added up with their decimals, whatever else stands in the column', () => {
  // addToTotals adds to this list in place, one total for each column.
  const totals: number[] = [];
  for (const cells of [
    [10.5, 'x', 0.1],
    [2.5, null, 0.2],
    ['7 kg', new Date(), true],
  ])
    addToTotals(totals, cells);
  // The first column is 10.5 + 2.5 + 7 from '7 kg'. The second never holds a number and stays a
  // hole. In the third, 0.1 + 0.2 would be 0.30000000000000004 without rounding, and true adds
  // nothing.
  assert.deepEqual(totals, [20, , 0.3]);
});

test('a line of the file can be read back, whatever people have written', () => {
  const cells = [
    'Müller',
    'a,b',
    'say "hi"',
    'two\r\nlines',
    ' edge',
    '=1+1',
    '+61412',
    12.5,
    1e21,
    false,
    new Date(0),
    ['a', 'b'],
    null,
    { lat: 1 },
  ];
  assert.equal(
    csvLine(cells),
    'Müller,"a,b","say ""hi""","two\r\nlines"," edge",\'=1+1,+61412,12.5,1e+21,false,1970-01-01T00:00:00.000Z,"a,b",,"{""lat"":1}"',
  );
  // The second argument is the number of columns: longer rows are cut, and shorter ones are filled
  // up with empty cells, as in the last check.
  assert.equal(csvLine(['a', 'b', 'c'], 2), 'a,b');
  // One moment in two zones: in Sydney it is already the next day, and St John's has an offset
  // with half an hour in it, behind UTC.
  const midwinter = new Date('2026-06-30T22:30:00Z');
  assert.equal(csvLine([midwinter], 1, 'Australia/Sydney'), '2026-07-01T08:30:00.000+10:00');
  assert.equal(csvLine([midwinter], 1, 'America/St_Johns'), '2026-06-30T20:00:00.000-02:30');
  assert.equal(csvLine([undefined], 3), ',,');
});

test('nothing that people have typed is a formula in the file, and it is read back as it was', () => {
  // "'=1" gets a second apostrophe, since asTyped would otherwise take away the one that was
  // typed. "'t Hooft" has no formula sign behind its apostrophe and stays. '-2+3' is no plain
  // number because of the second sign, while '-12.50' is one.
  const cases: [typed: unknown, inFile: string][] = [
    ['=HYPERLINK("http://x.example")', `'=HYPERLINK("http://x.example")`],
    ['@SUM(A1)', "'@SUM(A1)"],
    ['-2+3', "'-2+3"],
    ['\t=1', "'\t=1"],
    ["'=1", "''=1"],
    [['=1', 'b'], "'=1,b"],
    ["'t Hooft", "'t Hooft"],
    ['+61 (0)2 1234-5678', '+61 (0)2 1234-5678'],
    ['-12.50', '-12.50'],
    ['-', '-'],
    [-12.5, '-12.5'],
  ];
  for (const [typed, inFile] of cases) {
    const line = csvLine([typed]);
    // Undoes the CSV quoting first, as a reader of the file would, so that only the apostrophe is
    // left for asTyped.
    assert.equal(line.startsWith('"') ? line.slice(1, -1).replaceAll('""', '"') : line, inFile);
    assert.equal(asTyped(inFile), String(typed));
  }
});

test('a file of sales says what came in with each, like the report', () => {
  const shared = { paid: true, paymentAmount: null, bookableItem: { price: 20 }, inappFeesApplied: 0.9, bookable: { gst: 'inclusive' } };
  const cells = (dataType: string, row: object, headings: string[]) => {
    const { columns, rows } = presetFor(dataType, [{ taxRate: 10, ...row }])!;
    return headings.map((name) => valueOf(rows![0], columns.find(([heading]) => heading === name)![1]));
  };
  // 20 and the fees of 0.9 make 20.9. After the refund 10.45 is left, and the tax of 10 % included
  // in it is 10.45 / 11 = 0.95.
  assert.deepEqual(cells('bookings', { ...shared, refundedAmount: 10.45 }, ['price_paid', 'refunded', 'tax']), [20.9, 10.45, 0.95]);
  for (const paid of [true, false]) {
    // The price is the order's own and shows either way, but an unpaid order has brought in no
    // tax.
    assert.deepEqual(cells('orders', { paid, price: 22, taxIncluded: 2 }, ['price', 'refunded', 'tax']), [22, 0, paid ? 2 : 0]);
  }
  // Revenue that a row brings along wins over what presetFor works out, even when it is all zeros.
  const revenue = { gross: 0, refunded: 0, tax: 0 };
  assert.deepEqual(cells('bookings', { ...shared, revenue }, ['price_paid', 'tax']), [0, 0], 'a report knows what was only tried');
});

test('every answer stands under its own question, in rows of several forms, too', () => {
  // Both forms use the id 'start', so the id alone can't tell their questions apart.
  const sent = (formId: string, ...items: object[]) => ({ formId, email: `${formId}@b.c`, form: { name: formId, items } });
  const place = { id: 'where', name: 'Where', value: { lat: 1, lng: 2 } };
  const rows = [
    sent('a', place, { id: 'nothing', name: 'Nothing', value: [] }, { id: 'start', name: 'Start: 9:30', value: 'yes' }),
    sent('b', { id: 'start', name: 'Start', value: 'other' }),
    sent('a', { id: 'start', name: 'Start: 9:30', value: 'no' }, place),
  ];
  const { columns, rows: aligned } = presetFor('forms', rows)!;
  // The first three columns are the same for all forms. The questions follow in the order in which
  // they first appear, in small letters.
  assert.deepEqual(columns.map(([heading]) => heading).slice(3), ['where', 'nothing', 'start: 9:30', 'start']);
  const there = '{"lat":1,"lng":2}';
  // The third row answered 'start' before 'where', yet each answer stands in the column of its
  // question.
  assert.deepEqual(
    aligned!.map((row) => columns.slice(3).map(([, key]) => readable(valueOf(row, key)))),
    [
      [there, '', 'yes', ''],
      ['', '', '', 'other'],
      [there, '', 'no', ''],
    ],
  );
  // The given rows are not padded: form b still has its one answer.
  assert.equal(rows[1]!.form.items.length, 1);
});

test('orders name their payment and have a column for ten lines each, and what nobody has prepared begins without', () => {
  const orders = [
    { chargeId: 'ch_1', paymentIntentId: 'pi_1' },
    { chargeId: null, paymentIntentId: 'pi_2' },
  ];
  const { columns, rows } = presetFor('orders', orders)!;
  const [, payment] = columns.find(([heading]) => heading === 'stripe_charge_id')!;
  // The second order has no charge, so its payment intent takes that place.
  assert.deepEqual(rows!.map((row) => valueOf(row, payment)), ['ch_1', 'pi_2']); // prettier-ignore
  assert.equal(columns.length, 44);
  // 13 columns, three for each of ten lines, and the currency make 44. The tenth line is cart[9],
  // as places count from zero.
  assert.deepEqual(columns.slice(-2), [
    ['product_10_price', 'cart[9].price'],
    ['currency', 'currency'],
  ]);
  // 'toString' must not find the method that each object inherits.
  for (const dataType of ['subscriptions_all', 'toString', null]) assert.equal(presetFor(dataType, []), undefined);
});
