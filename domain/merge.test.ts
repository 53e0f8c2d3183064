/*
 * Tests the three-way merge with tables of cases and with random edits. List cases are written in
 * a shorthand that `list` turns into elements and `text` turns back, and text cases have spaces
 * for line breaks. The random rounds have no expected results, but check rules that hold for
 * whatever was edited: an unchanged side leaves the other as it is, a second merge changes
 * nothing, and what either side wrote is still there.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { threeWayMerge } from './merge.ts';
import { copy } from './encoding.ts';

/** "1ab" is an element with the id 1, "-ab" one without an id, and "ab" a plain value. Each letter is a field. */
const list = (text: string) =>
  text.split(' ').flatMap((word): (string | object)[] => {
    // The first character is skipped here, so `id` holds the first field: "1ab" becomes an element
    // with id "1", f0 "a" and f1 "b".
    const [, id, ...held] = word;
    // Splitting an empty string gives one empty word. It must yield no element, so that '' can
    // stand for an empty list.
    if (!/^[\d-]/.test(word)) return word ? [word] : [];
    const fields = Object.fromEntries([id, ...held].map((letter, i) => [`f${i}`, letter]));
    return [word[0] === '-' ? fields : { id: word[0], ...fields }];
  });
/**
 * The way back from `list`: the id goes in front, or "-" where there is none, and the other values
 * follow in the order of their keys.
 */
const text = (items: unknown) =>
  (items as (string | Record<string, string>)[])
    .map((item) =>
      typeof item === 'string'
        ? item
        : (item['id'] ?? '-') +
          Object.keys(item)
            .flatMap((key) => (key === 'id' ? [] : item[key]))
            .join(''),
    )
    .join(' ');

test('lists are joined element by element', () => {
  // The stored order is the base. In "both add", 2m and 3t both follow 1a, and the stored 3t goes
  // first. In "both move", 2 1 3 4 is taken over, and then 4, the one that this edit moved, is put
  // in front.
  const cases: [what: string, read: string, mine: string, stored: string, result: string][] = [
    ['two people edit two elements', '1a 2a', '1b 2a', '1a 2c', '1b 2c'],
    ['two fields of one', '1ax', '1bx', '1ay', '1by'],
    ['the same field: the later save stands', '1a', '1b', '1c', '1b'],
    ['both add', '1a', '1a 2m', '1a 3t', '1a 3t 2m'],
    ['one adds, one deletes', '1a 2a', '1a 2a 3m', '2a', '2a 3m'],
    ['one moves, one edits', '1a 2a 3a', '3a 1a 2a', '1a 2t 3a', '3a 1a 2t'],
    ['one moves, one adds', '1a 2a 3a', '3a 1a 2a', '1a 4t 2a 3a', '3a 1a 4t 2a'],
    ['both move', '1a 2a 3a 4a', '4a 1a 2a 3a', '2a 1a 3a 4a', '4a 2a 1a 3a'],
    ['deleted there, edited here: it stays', '1a 2a 3a', '1a 2m 3a', '1a 3a', '1a 2m 3a'],
    ['deleted there, untouched here', '1a 2a 3a', '1a 2a 3m', '1a 3a', '1a 3m'],
    ['deleted here, written there: it goes', '1a 2a 3a', '1a 3a', '1a 2t 3a', '1a 3a'],
    ['without an id, two elements', '-a -b -c', '-a -m -c', '-a -b -t', '-a -m -t'],
    ['without an id, next to each other', '-a -b -c', '-a -b -m', '-a -t -c', '-a -t -m'],
    ['without an id, the same one: both are kept', '-a -b', '-m -b', '-t -b', '-t -m -b'],
    ['without an id, moved and edited', '-a -b -c', '-c -a -b', '-a -t -c', '-c -a -t'],
    ['copies that share an id', '1a 1a', '1a 1m', '1t 1a', '1t 1m'],
    ['somebody duplicates what is edited', '1a 2a', '1m 2a', '1a 2a 1a', '1m 2a 1a'],
    ['one copy is deleted', '1a 1a 1a', '1a 1a', '1a 1t 1a', '1a 1t'],
    ['plain values', 'a b c', 'c a b m', 'a c t', 'c a t m'],
    ['plain values that both add or take out', 'a b', 'a m', 'a m', 'a m'],
    ['an earlier save whose answer was lost', '1a -a', '1a -a 2m -m', '1a -a 2m -m 3t', '1a -a 2m -m 3t'],
    ['the whole list emptied', '1a 2a', '', '1a 2t 3t', '3t'],
  ];
  for (const [what, read, mine, stored, result] of cases) {
    // Each version is built anew, so elements can only be matched by what they hold, not by being
    // the same object.
    assert.equal(text(threeWayMerge(list(read), list(mine), list(stored))), result, what);
  }
});

test('maps are joined field by field, at any depth, and weekdays by their place', () => {
  const day = (open: string, close: string) => ({ open, close });
  // In the row where `stored` is an empty map, null and a missing field count as the same. So this
  // edit hasn't touched `a`, and it is missing from the result as it is from `stored`.
  const cases: [read: unknown, mine: unknown, stored: unknown, result: unknown][] = [
    [
      { a: 1, b: 1 },
      { a: 2, b: 1 },
      { a: 1, b: 3, c: 3 },
      { a: 2, b: 3, c: 3 },
    ],
    [{ a: 1, b: 1 }, { a: 1 }, { a: 1, b: 1, c: 3 }, { a: 1, c: 3 }],
    [{ a: 1, b: 1 }, { a: 1, b: 2 }, { a: 1 }, { a: 1, b: 2 }],
    [{ a: null }, { a: null, b: 2 }, {}, { b: 2 }],
    [{}, { a: { b: 1 } }, { a: { c: 1 } }, { a: { b: 1, c: 1 } }],
    [{ a: { b: 1 } }, { a: null }, { a: { b: 2 } }, { a: null }],
    [null, ['a'], ['b'], ['b', 'a']],
    [{ on: new Date(1) }, { on: new Date(1) }, { on: new Date(2) }, { on: new Date(2) }],
    [
      { steps: [{ id: 1, name: 'a', mails: [{ id: 1, to: 'a' }], count: 1 }] },
      { steps: [{ id: 1, name: 'a', mails: [{ id: 1, to: 'm' }], count: 1 }] },
      { steps: [{ id: 1, name: 't', mails: [{ id: 1, to: 'a' }, { id: 2 }], count: 7 }] },
      { steps: [{ id: 1, name: 't', mails: [{ id: 1, to: 'm' }, { id: 2 }], count: 7 }] },
    ],
    [
      { week: [day('8', '17'), day('8', '17'), null] },
      { week: [day('9', '17'), day('8', '17'), null] },
      { week: [day('8', '18'), null, day('8', '17')] },
      { week: [day('9', '18'), null, day('8', '17')] },
    ],
    [{ week: null }, { week: [null, day('9', '17')] }, { week: [day('8', '12'), null] }, { week: [day('8', '12'), day('9', '17')] }],
  ];
  // `week` is joined by index, while `steps` goes by ids. In the longer `week` case the first day
  // takes 9 from this edit and 18 from the stored one, and the second becomes null, as only the
  // stored side changed it.
  for (const [read, mine, stored, result] of cases) assert.deepEqual(threeWayMerge(read, mine, stored, ['week']), result);
});

test('whatever people do to a list, nothing is lost, and joining twice changes nothing', () => {
  // A fixed start gives the same rounds on each run, so a failure can be repeated. It can't be 0,
  // which would stay 0.
  let seed = 7;
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
  // A plain value, an element with an id and one without, since the merge matches each kind
  // differently.
  const fresh = (who: string) => [who + random(1e6), { id: random(1e6), by: who }, { by: who, n: random(1e6) }][random(3)]!;
  // Adds, moves and changes items but deletes none. The search for lost values below relies on
  // that.
  const edit = (items: unknown[], who: string) => {
    const result = copy(items);
    for (let steps = random(4); steps >= 0; steps--) {
      // May be one past the end, so that an insertion can append. A move or a change then finds no
      // item and does nothing.
      const at = random(result.length + 1);
      const item = result[at];
      // Each side writes under its own name, so two edits of one element set different fields and
      // both can be kept.
      if (random(3) === 0) result.splice(at, 0, fresh(who));
      else if (random(2)) result.splice(random(result.length), 0, ...result.splice(at, 1));
      else if (typeof item === 'object') result[at] = { ...item, [who]: random(1e6) };
    }
    return result;
  };
  for (let round = 0; round < 500; round++) {
    const read = Array.from({ length: random(7) }, () => fresh('first'));
    const [mine, stored] = [edit(read, 'mine'), edit(read, 'stored')];
    const result = threeWayMerge(read, mine, stored) as unknown[];
    const about = JSON.stringify({ read, mine, stored, result }, null, 1);

    assert.deepEqual(threeWayMerge(read, mine, read), mine, about);
    assert.deepEqual(threeWayMerge(read, read, stored), stored, about);
    // Stands for a save that is sent again after its result was already stored.
    assert.deepEqual(threeWayMerge(read, mine, result), result, about);
    const [there, all] = [JSON.stringify(result), JSON.stringify([mine, stored])];
    // Finds what the two sides wrote: a field set on an item, a plain value, or a new element
    // without an id.
    for (const [written] of all.matchAll(/"(mine|stored)":\d+|"(mine|stored)\d+"|"by":"(mine|stored)","n":\d+/g))
      assert.ok(there.includes(written), about);
  }
});

test('texts are joined line by line, and joining twice changes nothing', () => {
  // Where both changed the same line, both versions stay, the stored one first: "b" becomes "t"
  // and "m".
  const cases: [what: string, read: string, mine: string, stored: string, result: string][] = [
    ['far from each other', 'a b c d e', 'm a b c d', 'a b t d e', 'm a b t d'],
    ['two lines next to each other', 'a b c', 'a m c', 't b c', 't m c'],
    ['the same line', 'a b c', 'a m c', 'a t c', 'a t m c'],
    ['both at the start', 'a', 'm a', 't a', 't m a'],
    ['the same change', 'a b', 'a m', 'a m', 'a m'],
    ['lines that look alike', '{ a } { b }', '{ a } { m } { b }', '{ a } { b t }', '{ a } { m } { b t }'],
    ['one takes out what the other leaves', 'a b c d', 'a d', 'a b c d t', 'a d t'],
  ];
  for (const [what, ...texts] of cases) {
    const [read, mine, stored, result] = texts.map((text) => text.replaceAll(' ', '\n'));
    assert.equal(threeWayMerge(read, mine, stored), result, what);
    assert.equal(threeWayMerge(read, mine, result), result, `${what}, again`);
  }
  // With no line break in any version there is no joining by line, and this edit stands.
  assert.equal(threeWayMerge('one line', 'mine', 'theirs'), 'mine');

  // 30,000 lines are over the limit for comparing, so the result is this edit alone.
  const long = (end: string) => Array.from({ length: 30_000 }, (_, i) => `${i % 7}${end}`).join('\n');
  assert.equal(threeWayMerge(long(''), long('m'), long('t')), long('m'));
});
