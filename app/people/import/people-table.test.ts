/*
 * Follows a list of people from the text of its file to single persons: cutting it into rows,
 * repairing phone numbers, splitting full names and reading a row. `tableOf` builds its tables
 * with the real parser, so the tests in the middle rest on the first one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseCSV } from './csv.ts';
import { type PeopleTable, keyOf, patternOf, personIn, withRepairedPhones, withSplitNames } from './people-table.ts';

test('a file becomes rows, however it was written', () => {
  // Short rows are filled with “-” up to the width of the first, longer ones keep their extra
  // cells. A quote that isn't closed takes in all that follows. The separator is counted in the
  // headings outside of quotes.
  const cases: [text: string, rows: string[][]][] = [
    ['', []],
    ['email,phone\n', [['email', 'phone']]],
    [
      'a,b\r\n1,2\r3,4\n5,6',
      [
        ['a', 'b'],
        ['1', '2'],
        ['3', '4'],
        ['5', '6'],
      ],
    ],
    [
      'a,b\n\n1,\n,2,3\n\n',
      [
        ['a', 'b'],
        ['-', '-'],
        ['1', '-'],
        ['-', '2', '3'],
        ['-', '-'],
      ],
    ],
    [
      '"x,\r\n""y""",ab"c,d"e,""\n" z ",-',
      [
        ['x,\r\n"y"', 'abc,de', '-'],
        [' z ', '-', '-'],
      ],
    ],
    ['a\n"never closed,\n1', [['a'], ['never closed,\n1']]],
    [
      '"Name; first, last, other";email\r\n"Bell; Anna";a@b.c\r\n1,5;',
      [
        ['Name; first, last, other', 'email'],
        ['Bell; Anna', 'a@b.c'],
        ['1,5', '-'],
      ],
    ],
    [
      'name\t"email, if any"\nBell, Anna;\ta@b.c',
      [
        ['name', 'email, if any'],
        ['Bell, Anna;', 'a@b.c'],
      ],
    ],
  ];
  // Written as JSON, the line breaks and tabs of a failing text can be seen.
  for (const [text, rows] of cases) assert.deepEqual(parseCSV(text), rows, JSON.stringify(text));
});

const tableOf = (text: string): PeopleTable => {
  const [headings = [], ...dataArrays] = parseCSV(text);
  return { headings, headingKeys: headings.map(keyOf), dataArrays };
};

test('phone numbers are repaired together, and what isn’t known is left alone', async () => {
  const asked: string[][] = [];
  const known: Record<string, string> = { '0412 345 678': '+61412345678', '079 123 45 67': '+41791234567' };
  // Keeps what it is asked, and answers null for what it doesn't know.
  const read = (phones: readonly string[]) => {
    asked.push([...phones]);
    return Promise.resolve(phones.map((phone) => known[phone] ?? null));
  };
  const phones = ['0412 345 678', '+6421123456', '-', 'none', '079 123 45 67', '0412 345 678'];
  const table = await withRepairedPhones(tableOf(`name,phone\n${phones.map((phone) => `x,${phone}`).join('\n')}`), read);
  assert.deepEqual(
    table.dataArrays.map(([, phone]) => phone),
    ['+61412345678', '+6421123456', '-', 'none', '+41791234567', '+61412345678'],
  );
  // One request, with each number once. The one that is international already and the empty cell
  // aren't sent; “none” is, and stays because the answer is null.
  assert.deepEqual(asked, [['0412 345 678', 'none', '079 123 45 67']]);
});

test('full names are split by patterns, beside what the file has', () => {
  const table = tableOf('fullName,email\nMary Ann Van Dyke,a@b.c\n-,d@e.f\nCher,g@h.i,more');
  // The “g” is dropped by `patternOf`. With it, `exec` would begin the next row's search where the
  // last match ended.
  const [first, last] = [patternOf('/^\\w+( Ann)?/g')!, patternOf('(?<=Ann ).*')!];
  const once = withSplitNames(table, first, last);
  assert.deepEqual(once.headings, ['fullName', 'email', 'First name', 'Last name']);
  assert.deepEqual(once.headingKeys, ['fullName', 'email', 'firstName', 'lastName']);
  // The new cells go in at the third place, where the headings end, so “more” moves behind them
  // instead of passing for a first name.
  assert.deepEqual(once.dataArrays, [
    ['Mary Ann Van Dyke', 'a@b.c', 'Mary Ann', 'Van Dyke'],
    ['-', 'd@e.f', '-', '-'],
    ['Cher', 'g@h.i', 'Cher', '-', 'more'],
  ]);
  // Splitting again adds two more columns, but the keys stay with the first pair of that heading.
  assert.deepEqual(withSplitNames(once, first, last).headingKeys, ['fullName', 'email', 'firstName', 'lastName', null, null]);
  assert.deepEqual([patternOf(''), patternOf('(')], [null, null]);
});

test('a row tells who somebody is', () => {
  // Two keys come twice, to show that the first column of a key is the one that is read.
  const headingKeys = ['firstName', 'lastName', 'fullName', 'email', 'email', 'phone', 'group:a', 'group:b', 'group:a', null] as const;
  const read = (...cells: string[]) => personIn({ headingKeys }, cells);
  const nobody = { email: null, phone: null, photo: null, firstName: null, lastName: null, groups: [] };
  // Full name “M” gives way to the split names, and “true” in small letters puts nobody into a
  // group.
  assert.deepEqual(read('Mary Ann', 'Van Dyke', 'M', 'a@b.c', 'x@y.z', '0412', 'TRUE', 'true', '-', 'note'), {
    ...nobody,
    email: 'a@b.c',
    phone: '0412',
    firstName: 'Mary Ann',
    lastName: 'Van Dyke',
    groups: ['a'],
  });
  // A “+” without a digit is no phone number. The first email column is empty, and the second
  // doesn't fill in for it.
  assert.deepEqual(read('-', 'Van Dyke', 'M', '-', 'x@y.z', '+', '-', 'TRUE', 'TRUE'), { ...nobody, lastName: 'Van Dyke', groups: ['b'] });
  assert.deepEqual(read('-', '-', 'Mary Van Dyke'), { ...nobody, firstName: 'Mary', lastName: 'Van Dyke' });
  // Spaces count as nothing, and a group alone doesn't make a person.
  assert.equal(read('-', ' ', '-', '-', '-', '-', 'TRUE', '-', '-', 'note'), null);
});
