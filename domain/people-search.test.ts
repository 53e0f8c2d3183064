/*
 * Checks that what searchTexts stores for a person and what whoIs or whoBeginsWith ask for meet in
 * the same strings. Each search runs through the real query rules against a record built on the
 * spot, so a change to one side alone shows up here. The last test compares names directly with
 * haveSameName, without a query.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type PersonSought, haveSameName, searchTexts, whoBeginsWith, whoIs } from './people-search.ts';
import { queryRules } from './queries.ts';

const isFound = (person: Parameters<typeof searchTexts>[0], sought: PersonSought, where = whoIs) =>
  queryRules({ collection: 'users', where: where(sought), order: [] }).matches({
    path: 'users/a',
    id: 'a',
    data: { ...person, searchTexts: searchTexts(person) },
  });

test('people are found however their names are written', () => {
  const sinead = { firstName: 'sinéad', lastName: 'o’brien', email: 'sinead@example.com' };
  const found: PersonSought[] = [
    { firstName: 'Sinead', lastName: "O'Brien" },
    { firstName: 'SINÉAD' },
    { lastName: 'O´Brien ' },
    { lastName: 'obrien' },
    { firstName: " sinead  o'brien" },
    { lastName: 'Sinéad O’Brien' },
    { email: 'Sinead@example.com ' },
  ];
  for (const sought of found) assert.ok(isFound(sinead, sought), JSON.stringify(sought));
  // whoIs wants whole names, so "sin" finds nobody. A lone apostrophe is stripped to nothing and
  // asks for "last " without a name, which no record holds; it must not match everybody.
  for (const sought of [{ firstName: 'sin' }, { firstName: 'brien' }, { firstName: 'Sinead', lastName: 'Byrne' }, { lastName: '’' }])
    assert.ok(!isFound(sinead, sought), JSON.stringify(sought));
  assert.ok(isFound({ firstName: 'łukasz', lastName: 'groß' }, { firstName: 'Lukasz Gross' }));
  assert.ok(isFound({ firstName: 'مُحَمَّد' }, { firstName: 'محمد' }));
  // Signs above U+06FF stay: the first pair differs only in where its vowel sign stands, the
  // second only in a voicing mark that NFD splits off.
  for (const [one, other] of [
    ['राम', 'रमा'],
    ['たか', 'たが'],
  ]) {
    assert.ok(isFound({ firstName: one }, { firstName: one }));
    assert.ok(!isFound({ firstName: one }, { firstName: other }), `${one} is not ${other}`);
  }
});

test('people are found by halves of their names, in whichever field', () => {
  const person = { firstName: 'étienne luc', lastName: "mac o'brien-featherstonehaugh", phone: '0412 345 678' };
  // "Featherstoneha" is found although stored beginnings stop at 12 letters, because the typed
  // word is cut to "featherstone" as well. A phone number still has to be complete.
  const found: PersonSought[] = [
    { firstName: 'Eti' },
    { firstName: 'obr' },
    { lastName: 'lu' },
    { firstName: 'et', lastName: 'Featherstoneha' },
    { firstName: 'e mac' },
    { lastName: "O'B", phone: '0412345678' },
  ];
  for (const sought of found) assert.ok(isFound(person, sought, whoBeginsWith), JSON.stringify(sought));
  for (const sought of [{ firstName: 'tienne' }, { firstName: 'et', lastName: 'x' }, { lastName: 'mac', phone: '0412' }])
    assert.ok(!isFound(person, sought, whoBeginsWith), JSON.stringify(sought));
  assert.deepEqual(whoBeginsWith({ firstName: ' ', phone: '0412 345 678' }), []);
});

test('people are found by their number however it is written', () => {
  const ways = ['0412 345 678', '+61 412 345 678', '(04) 12-345-678', '0061412345678', '+61 (0)412 345 678', '412345678'];
  for (const phone of ways) {
    for (const typed of ways) assert.ok(isFound({ phone }, { phone: typed }), `${phone} by ${typed}`);
    // "none" has no digits and asks for "phone " alone, which is never stored.
    for (const other of ['0412 345 679', '12 345 678', 'none', '+61'])
      assert.ok(!isFound({ phone }, { phone: other }), `${phone} by ${other}`);
  }
  assert.ok(isFound({ phone: '61412345678' }, { phone: '+61 412 345 678' }));
  // A number stored with its code keeps its inner form without a zero, "phone 412345678", while a
  // search with a code asks for "phone 0412345678". So two countries never meet.
  assert.ok(!isFound({ phone: '+49 412 345 678' }, { phone: '+61 412 345 678' }), 'in another country');
});

test('a garbled name is known by what is left of it', () => {
  const lost = (name: string, encoding: string) => ({ firstName: new TextDecoder().decode(Buffer.from(name, encoding as BufferEncoding)) });
  const [lea, yamada] = [lost('l\u00e9a m\u00fcller', 'latin1'), lost('8e52936391be9859', 'hex')];
  const cases: [typeof lea, string, boolean][] = [
    [lea, 'Léa Müller', true],
    [lea, 'Lisa Müller', false],
    [lea, 'Léa', false],
    [lea, 'Jörg Müller', false],
    [yamada, '山田太郎', true],
    [yamada, 'Anna Bell', false],
  ];
  for (const [known, firstName, fits] of cases) assert.equal(haveSameName(known, { firstName }), fits, firstName);
  // Only the known name may be garbled; a replacement character in the told one gets no leniency.
  assert.ok(!haveSameName({ firstName: 'léa' }, { firstName: 'l\ufffda' }), 'a list never garbles a name');
});
