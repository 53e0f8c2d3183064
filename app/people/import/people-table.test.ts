import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseCSV } from './csv.ts';
import { type PeopleTable, keyOf, patternOf, personIn, withRepairedPhones, withSplitNames } from './people-table.ts';

test('a file becomes rows, however it was written', () => {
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
  ];
  for (const [text, rows] of cases) assert.deepEqual(parseCSV(text), rows, JSON.stringify(text));
});

const tableOf = (text: string): PeopleTable => {
  const [headings = [], ...dataArrays] = parseCSV(text);
  return { headings, headingKeys: headings.map(keyOf), dataArrays };
};

test('phone numbers are repaired, and good ones left alone', () => {
  const phones = [
    ['0412 345 678', '+61412345678'],
    ['(04) 1234-5678', '+61412345678'],
    ['412345678', '+61412345678'],
    ['61412345678', '+61412345678'],
    ['+64 21 123 456', '+6421123456'],
    ['+6421123456', '+6421123456'],
    ['-', '-'],
    ['none', '+'],
  ];
  const table = withRepairedPhones(tableOf(`name,phone\n${phones.map(([phone]) => `x,${phone}`).join('\n')}`));
  assert.deepEqual(
    table.dataArrays.map(([, phone]) => phone),
    phones.map(([, repaired]) => repaired),
  );
  const abroad = tableOf('phone\n07400 123456\n44 7400 123456\n+44 (0)7400 123456\n0061 412 345 678');
  assert.deepEqual(withRepairedPhones(abroad, '44').dataArrays.flat(), [...Array(3).fill('+447400123456'), '+61412345678']);
  const without = tableOf('name\nx');
  assert.deepEqual(withRepairedPhones(without), without);
});

test('full names are split by patterns, beside what the file has', () => {
  const table = tableOf('fullName,email\nMary Ann Van Dyke,a@b.c\n-,d@e.f\nCher,g@h.i,more');
  const [first, last] = [patternOf('/^\\w+( Ann)?/g')!, patternOf('(?<=Ann ).*')!];
  const once = withSplitNames(table, first, last);
  assert.deepEqual(once.headings, ['fullName', 'email', 'First Name', 'Last Name']);
  assert.deepEqual(once.headingKeys, ['fullName', 'email', 'firstName', 'lastName']);
  assert.deepEqual(once.dataArrays, [
    ['Mary Ann Van Dyke', 'a@b.c', 'Mary Ann', 'Van Dyke'],
    ['-', 'd@e.f', '-', '-'],
    ['Cher', 'g@h.i', 'Cher', '-', 'more'],
  ]);
  assert.deepEqual(withSplitNames(once, first, last).headingKeys, ['fullName', 'email', 'firstName', 'lastName', null, null]);
  assert.deepEqual([patternOf(''), patternOf('(')], [null, null]);
});

test('a row tells who somebody is', () => {
  const headingKeys = ['firstName', 'lastName', 'fullName', 'email', 'email', 'phone', 'group:a', 'group:b', 'group:a', null] as const;
  const read = (...cells: string[]) => personIn({ headingKeys }, cells);
  const nobody = { email: null, phone: null, photo: null, firstName: null, lastName: null, groups: [] };
  assert.deepEqual(read('Mary Ann', 'Van Dyke', 'M', 'a@b.c', 'x@y.z', '0412', 'TRUE', 'true', '-', 'note'), {
    ...nobody,
    email: 'a@b.c',
    phone: '0412',
    firstName: 'Mary Ann',
    lastName: 'Van Dyke',
    groups: ['a'],
  });
  assert.deepEqual(read('-', 'Van Dyke', 'M', '-', 'x@y.z', '+', '-', 'TRUE', 'TRUE'), { ...nobody, lastName: 'Van Dyke', groups: ['b'] });
  assert.deepEqual(read('-', '-', 'Mary Van Dyke'), { ...nobody, firstName: 'Mary', lastName: 'Van Dyke' });
  assert.equal(read('-', ' ', '-', '-', '-', '-', 'TRUE', '-', '-', 'note'), null);
});
